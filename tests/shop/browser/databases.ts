import { Past } from "./past";
import { type Turn, Turns } from "./turns";
import type { Later } from "./window";

/**
 * A device's IndexedDB, as far as the device store uses it: databases with one object store and texts for keys.
 * A transaction is alone at its database. It takes effect whole, at its end, or not at all: when the disk is full,
 * when it is aborted, or when its window closes before.
 */
export class DeviceDatabases {
  isFull = false;
  /** From when on the journal of unsent work opens. */
  journalSince = 0;
  private readonly databases = new Map<string, Database>();
  readonly past: Past;

  /** `pause` says how long the disk takes for one step. */
  constructor(
    private readonly now: () => number,
    readonly pause: () => number,
  ) {
    this.past = new Past(now);
  }

  for(later: Later) {
    return {
      open: (name: string) => {
        const isNew = !this.databases.has(name);
        const database = this.databases.get(name) ?? { records: new Map(), turns: new Turns() };
        this.databases.set(name, database);
        const request = new Request(() => ({
          createObjectStore() {},
          close() {},
          transaction: (_store: string, _mode?: string, options: IDBTransactionOptions = {}) =>
            new Transaction(database, later, this, options.durability === "strict"),
        }));
        const rest = name === "unsent" ? Math.max(0, this.journalSince - this.now()) : 0;
        later(rest + this.pause(), () => request.answer(isNew));
        return request;
      },
    };
  }

  /** Only strict transactions had reached the disk since then. */
  losePower(since: number): void {
    this.past.undo(since);
  }

  closeWindow(later: Later): void {
    for (const { turns } of this.databases.values()) turns.closeWindow(later);
  }
}

interface Database {
  records: Map<string, unknown>;
  turns: Turns;
}

class Request {
  result: unknown;
  onupgradeneeded?: () => void;
  onsuccess?: () => void;

  constructor(private readonly find: () => unknown) {}

  answer(isNew = false): void {
    this.result = this.find();
    if (isNew) this.onupgradeneeded?.();
    this.onsuccess?.();
  }
}

class Transaction implements Turn {
  error: DOMException | null = null;
  oncomplete?: () => void;
  onabort?: () => void;
  private isAborted = false;
  private readonly requests: Request[] = [];
  /** Undefined stands for a record that is removed. */
  private readonly changes = new Map<string, unknown>();

  constructor(
    private readonly database: Database,
    readonly later: Later,
    private readonly disk: DeviceDatabases,
    private readonly isStrict: boolean,
  ) {
    database.turns.take(this);
  }

  begin(): void {
    this.later(this.disk.pause(), () => this.goOn());
  }

  abort(): void {
    this.isAborted = true;
  }

  objectStore() {
    const ask = (find: () => unknown) => {
      const request = new Request(find);
      this.requests.push(request);
      return request;
    };
    return {
      transaction: this,
      get: (key: string) => ask(() => this.read(key)),
      getAllKeys: (range: Range) => ask(() => this.keysIn(range)),
      getAll: (range: Range) => ask(() => this.keysIn(range).map((key) => this.read(key))),
      put: (value: unknown, key: string) => {
        const copy = structuredClone(value);
        return ask(() => this.changes.set(key, copy));
      },
      delete: (key: string) => ask(() => this.changes.set(key, undefined)),
    };
  }

  private read(key: string): unknown {
    const stored = this.changes.has(key) ? this.changes.get(key) : this.database.records.get(key);
    return structuredClone(stored);
  }

  private keysIn({ lower, upper }: Range): string[] {
    const keys = new Set([...this.database.records.keys(), ...this.changes.keys()]);
    return [...keys].filter((key) => key >= lower && key <= upper && this.read(key) !== undefined).sort();
  }

  /** The transaction ends by itself when nobody has asked it for anything more. */
  private goOn(): void {
    const request = this.isAborted ? undefined : this.requests.shift();
    if (request) {
      this.begin();
      request.answer();
      return;
    }
    if (this.disk.isFull && [...this.changes.values()].some((value) => value !== undefined)) {
      this.abort();
      this.error = new DOMException("The disk is full.", "QuotaExceededError");
    }
    if (!this.isAborted) this.commit();
    this.database.turns.end(this);
    if (this.isAborted) this.onabort?.();
    else this.oncomplete?.();
  }

  private commit(): void {
    const { records } = this.database;
    const write = (key: string, value: unknown) =>
      value === undefined ? records.delete(key) : records.set(key, value);
    for (const [key, value] of this.changes) {
      const before = records.get(key);
      if (!this.isStrict) this.disk.past.note(() => write(key, before));
      write(key, value);
    }
  }
}

interface Range {
  lower: string;
  upper: string;
}

export const KeyRange = { bound: (lower: string, upper: string): Range => ({ lower, upper }) };
