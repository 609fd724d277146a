import { isDeepStrictEqual } from "node:util";
import { joinFields, newFields, updateFields } from "./changes";
import { readyQuery } from "./queries";
import { DatabaseRefusal } from "./refusal";
import { checkSize } from "./size";
import { packTime, unpackTime } from "./store/packing";
import {
  closeStore,
  countDocuments,
  findDocuments,
  LONGEST_PATH,
  openStore,
  readDocument,
  type Store,
  writeDocument,
} from "./store/store";
import {
  type Changes,
  type Database,
  type DocumentChange,
  type Fields,
  type Query,
  type StoredDocument,
  Timestamp,
  type Transaction,
} from "./types";

interface Commit {
  changes: DocumentChange[];
  time: Timestamp;
}

type CommitListener = Parameters<Database["onCommit"]>[0];

/** Opens the data folder, or makes a new one. Fails on a damaged folder and leaves it as it is. */
export async function openDatabase(folder: string): Promise<Database> {
  const store = await openStore(folder);
  const listeners = new Set<CommitListener>();
  /** Commits that wait for the disk, in their order. */
  const waiting = new Set<Commit>();
  const clock = createClock(store);

  /** What was committed before this one is on disk too. */
  function announce(safe: Commit): void {
    for (const commit of waiting.has(safe) ? waiting : []) {
      waiting.delete(commit);
      for (const listener of listeners) tell(listener, commit);
      if (commit === safe) return;
    }
  }

  return {
    time: () => unpackTime(lastTime(store)),
    moment: clock,
    get: (path) => readDocument(store, path),
    query: (query) => findDocuments(store, readyQuery(query)),
    count: (query) => countDocuments(store, readyQuery(query)),
    async transaction<T>(work: (transaction: Transaction) => T): Promise<T> {
      let result: T;
      let commit: Commit | undefined;
      try {
        await store.root.childTransaction(() => {
          const open = beginTransaction(store, clock());
          result = work(open.transaction);
          commit = open.end();
          if (commit) waiting.add(commit);
        });
        await store.root.flushed;
      } catch (error) {
        if (commit) waiting.delete(commit);
        throw reasonOf(error);
      }
      if (commit) announce(commit);
      return result!;
    },
    onCommit(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    close: () => closeStore(store),
  };
}

/** The store says only that a commit failed. What it gives as the reason is a promise that fails as well. */
function reasonOf(error: unknown): unknown {
  const { commitError } = error as { commitError?: Promise<never> };
  if (!commitError) return error;
  commitError.catch(() => undefined);
  return new Error("The data folder took no change. The disk may be full.");
}

/** A listener that fails must not make a stored write look like a failed one. */
function tell(listener: CommitListener, { changes, time }: Commit): void {
  try {
    listener(changes, time);
  } catch (error) {
    console.error("[LOCAL CLOUD] A change was stored, but not everybody heard of it:", error);
  }
}

function beginTransaction(
  store: Store,
  version: Timestamp,
): { transaction: Transaction; end(): Commit | undefined } {
  const time = Timestamp.fromMillis(Date.now());
  const changes = new Map<string, DocumentChange>();
  let ended = false;

  function write(path: string, change: (before: StoredDocument | undefined) => Fields | undefined): void {
    if (ended) throw new Error("The transaction has ended; its work must not wait for anything.");
    checkPath(path);
    const before = readDocument(store, path);
    const fields = change(before);
    // a new time would make the transactions of others start anew for nothing
    if (before && fields && isDeepStrictEqual(before.fields, fields)) return;
    if (fields) checkSize(path, fields);
    const after = fields && { path, fields, createTime: before?.createTime ?? version, updateTime: version };
    writeDocument(store, path, before, after);
    const first = changes.get(path);
    changes.set(path, { path, before: first ? first.before : before, after });
  }

  const transaction: Transaction = {
    time,
    version,
    get: (path) => readDocument(store, path),
    query: (query: Query) => findDocuments(store, readyQuery(query)),
    set: (path, fields) => write(path, () => newFields(fields, time)),
    merge: (path, fields) => write(path, (before) => joinFields(before?.fields ?? {}, fields, time)),
    update: (path, fields: Changes) =>
      write(path, (before) => {
        if (!before) throw new DatabaseRefusal("NOT_FOUND", `There is no document ${path} to update.`);
        return updateFields(before.fields, fields, time);
      }),
    delete: (path) => write(path, () => undefined),
  };

  return {
    transaction,
    end() {
      ended = true;
      if (changes.size === 0) return undefined;
      store.about.put("time", packTime(version));
      return { changes: [...changes.values()], time: version };
    },
  };
}

/** More than any pause between two commits while a screen is open: each tells every few minutes that it is there. */
const LONGEST_PAUSE = 3_600_000_000n;

/** Clients drop what seems older than what they have. So no moment comes twice, also when the clock was set back. */
function createClock(store: Store): () => Timestamp {
  let latest = lastTime(store);
  // a power cut can take the clock along, and clients have heard of moments after the last commit
  if (BigInt(Date.now()) * 1_000n < latest) latest += LONGEST_PAUSE;
  return () => {
    const now = BigInt(Date.now()) * 1_000n;
    latest = now > latest ? now : latest + 1n;
    return unpackTime(latest);
  };
}

function lastTime({ about }: Store): bigint {
  return (about.get("time") as bigint | undefined) ?? 0n;
}

/** Fails on a path that no document can have. */
export function checkPath(path: string): void {
  const names = path.split("/");
  // a path of one or two dots would lead elsewhere in an address, and half a character stands in none
  const isName = (name: string) => !/^(\.{0,2}|__.*__)$|\p{Surrogate}/u.test(name);
  const isSound = names.length % 2 === 0 && names.every(isName) && Buffer.byteLength(path) <= LONGEST_PATH;
  if (isSound) return;
  throw new DatabaseRefusal("INVALID_ARGUMENT", `"${path.slice(0, 100)}" is no path for a document.`);
}
