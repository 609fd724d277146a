import { runIfFree, runInTurn } from "./held-names";
import { createSignal } from "./signal";
import { MINUTE } from "./time";

/**
 * The small store of the device (localStorage), shared by all its screens: settings, drafts, queues. The only
 * module that touches it. A list is kept as one key an entry, so that a write touches one entry.
 */

export type Stored = "stored" | "full" | "unavailable";

/** Turns what was stored into a record of its type, or nothing when it is none. */
export type Decode<T> = (value: unknown) => T | undefined;

interface StoreChange {
  /** Nothing when the whole store was emptied. */
  key: string | undefined;
  value: string | undefined;
  /** Whether another window or frame of this device wrote it. */
  foreign: boolean;
}

const changes = createSignal<StoreChange>();

/** A browser can keep all of it from a page, most of all from one that another site's page shows. */
export function hasStore(): boolean {
  try {
    return typeof localStorage === "object";
  } catch {
    return false;
  }
}

if (typeof addEventListener === "function" && hasStore()) {
  addEventListener("storage", (event) => {
    if (event.storageArea !== localStorage) return;
    changes.emit({ key: event.key ?? undefined, value: event.newValue ?? undefined, foreign: true });
  });
}

export function readText(key: string): string | undefined {
  try {
    return localStorage.getItem(key) ?? undefined;
  } catch {
    return undefined;
  }
}

/** Nothing when the key is absent, its JSON is broken or `decode` refuses it. */
export function readJson<T>(key: string, decode: Decode<T>): T | undefined {
  const text = readText(key);
  if (text === undefined) return undefined;
  try {
    return decode(JSON.parse(text));
  } catch {
    return undefined;
  }
}

/** Says whether the store took it. A caller whose data would be lost must look at the answer. */
export function writeText(key: string, value: string): Stored {
  try {
    if (localStorage.getItem(key) === value) return "stored";
    localStorage.setItem(key, value);
  } catch (error) {
    return isFull(error) ? "full" : "unavailable";
  }
  changes.emit({ key, value, foreign: false });
  return "stored";
}

export function writeJson(key: string, value: unknown): Stored {
  return writeText(key, JSON.stringify(value));
}

export function remove(key: string): void {
  try {
    if (localStorage.getItem(key) === null) return;
    localStorage.removeItem(key);
  } catch {
    return;
  }
  changes.emit({ key, value: undefined, foreign: false });
}

export function keysWith(prefix: string): string[] {
  try {
    // one by one they take twice as long
    return Object.keys(localStorage)
      .filter((key) => key.startsWith(prefix))
      .sort();
  } catch {
    return [];
  }
}

/** Hears every change of the keys with this beginning, whichever window of the device made it. */
export function onStoreChange(prefix: string, listener: (change: StoreChange) => void): () => void {
  return changes.listen((change) => {
    if (change.key === undefined || change.key.startsWith(prefix)) listener(change);
  });
}

/** Work under a lock takes seconds. A window that was frozen with one, or shows a dialog, would hold up all others. */
const LOCK_LIMIT = MINUTE;

/**
 * Runs the work while no other window of the device runs work under the same name. What reads, decides and
 * writes back goes in here. The browser offers such locks to secure pages and to those of the machine itself;
 * on other pages only the work of this page is kept apart.
 */
export async function withLock<T>(name: string, work: () => T | Promise<T>): Promise<T> {
  if (typeof navigator === "object" && navigator.locks) return withBrowserLock(navigator.locks, name, work);
  const before = queues.get(name) ?? Promise.resolve();
  const run = before.then(work);
  const settled = run.then(
    () => undefined,
    () => undefined,
  );
  queues.set(name, settled);
  settled.then(() => queues.get(name) === settled && queues.delete(name));
  return run;
}

/**
 * Runs the work if no other window of the device does, however long it takes; otherwise it is left to that one. `isNew`: the
 * name was made up here just now, so nobody has to be asked.
 */
export async function ifFree(name: string, work: () => Promise<void>, { isNew = false } = {}): Promise<void> {
  if (typeof navigator !== "object" || !navigator.locks) return runIfFree(name, work, isNew ? 0 : undefined);
  await navigator.locks.request(name, { ifAvailable: true }, (lock) => (lock ? work() : undefined));
}

/** Takes the name until this window is closed, or `end` has come. Answers false when another one has it. */
function holdIfFree(name: string, end = () => new Promise<void>(() => {})): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const hold = () => {
      resolve(true);
      return end();
    };
    ifFree(name, hold).then(() => resolve(false), reject);
  });
}

/**
 * Whether this window asks first. It then has the name until `end`, which comes when the others have surely read what it has
 * stored. Only the browser is asked, never another window, so a tap can wait for it: where it has no locks, everybody is the
 * first.
 */
export async function isFirst(name: string, end: () => Promise<void>): Promise<boolean> {
  if (typeof navigator !== "object" || !navigator.locks) return true;
  return holdIfFree(name, end);
}

const MOST_WINDOWS = 9;

/**
 * Windows of one screen share this store: each takes a name that no other open one has, until it is closed. One that was
 * loaded anew has its own again; else those come first under which something was left.
 */
export async function takeWindowName(screen: string, isLeft: (name: string) => boolean): Promise<string> {
  const names = Array.from({ length: MOST_WINDOWS }, (_, at) => (at === 0 ? screen : `${screen}${at + 1}`));
  const key = `window:${screen}`;
  const own = names.filter((name) => name === sessionStorage.getItem(key));
  const free = names.filter((name) => !own.includes(name));
  for (const name of [...own, ...free.filter(isLeft), ...free.filter((other) => !isLeft(other))]) {
    if (!(await holdIfFree(`window:${name}`))) continue;
    sessionStorage.setItem(key, name);
    return name;
  }
  return screen;
}

/**
 * Keeps the work going in one window of the device, and in the next one when that is closed. `begin` answers how it ends;
 * the function given back ends it here.
 */
export function inOneWindow(name: string, begin: () => () => void): () => void {
  const stop = new AbortController();
  const work = () =>
    new Promise<void>((resolve) => {
      const end = begin();
      stop.signal.addEventListener("abort", () => {
        end();
        resolve();
      });
    });
  const { signal } = stop;
  const locks = typeof navigator === "object" ? navigator.locks : undefined;
  const turn = locks ? locks.request(name, { signal }, work) : runInTurn(name, work, signal);
  // who is told to stop while waiting fails, which is no fault
  turn.catch(() => {});
  return () => stop.abort();
}

const queues = new Map<string, Promise<void>>();

function withBrowserLock<T>(locks: LockManager, name: string, work: () => T | Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const patience = new AbortController();
    const timer = setTimeout(() => patience.abort(), LOCK_LIMIT);
    let isBegun = false;
    const begin = async () => {
      isBegun = true;
      clearTimeout(timer);
      try {
        resolve(await work());
      } catch (error) {
        reject(error);
      }
    };
    locks
      .request(name, { signal: patience.signal }, begin)
      .catch(async () => {
        // work that has begun goes on to its end, also when another window has lost its patience
        if (!isBegun) await locks.request(name, { steal: true }, begin);
      })
      .catch(reject);
  });
}

/** Reads a record, changes it and writes it back as one step among all windows. Answering nothing removes it. */
export function updateJson<T>(
  key: string,
  decode: Decode<T>,
  change: (current: T | undefined) => T | undefined,
): Promise<Stored> {
  return withLock(key, () => {
    const next = change(readJson(key, decode));
    if (next !== undefined) return writeJson(key, next);
    remove(key);
    return "stored";
  });
}

function isFull(error: unknown): boolean {
  return error instanceof DOMException && /quota/i.test(error.name);
}
