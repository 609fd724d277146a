import { joinFields, newFields, updateFields } from "./changes";
import { packTime, unpackTime } from "./packing";
import { readyQuery } from "./queries";
import { DatabaseRefusal } from "./refusal";
import { findDocuments, openStore, readDocument, type Store, writeDocument } from "./store";
import type {
  Changes,
  Database,
  DocumentChange,
  Fields,
  Query,
  StoredDocument,
  Timestamp,
  Transaction,
} from "./types";

interface Commit {
  changes: DocumentChange[];
  time: Timestamp;
}

/** Opens the data folder, or makes a new one. Fails on a damaged folder and leaves it as it is. */
export async function openDatabase(folder: string): Promise<Database> {
  const store = await openStore(folder);
  const listeners = new Set<(changes: DocumentChange[], time: Timestamp) => void>();
  /** Commits that wait for the disk, in their order. */
  const waiting: Commit[] = [];

  /** What is on disk has everything before it there too. */
  function announce(last: Commit): void {
    const safe = waiting.splice(0, waiting.indexOf(last) + 1);
    for (const { changes, time } of safe) {
      for (const listener of listeners) listener(changes, time);
    }
  }

  return {
    time: () => unpackTime(lastTime(store)),
    get: (path) => readDocument(store, path),
    query: (query) => findDocuments(store, readyQuery(query)),
    async transaction<T>(work: (transaction: Transaction) => T): Promise<T> {
      let result: T;
      let commit: Commit | undefined;
      try {
        await store.root.childTransaction(() => {
          const open = beginTransaction(store);
          result = work(open.transaction);
          commit = open.end();
          if (commit) waiting.push(commit);
        });
        await store.root.flushed;
      } catch (error) {
        if (commit) waiting.splice(waiting.indexOf(commit), 1);
        throw error;
      }
      if (commit) announce(commit);
      return result!;
    },
    onCommit(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    close: () => store.root.close(),
  };
}

function beginTransaction(store: Store): { transaction: Transaction; end(): Commit | undefined } {
  const time = nextTime(store);
  const changes = new Map<string, DocumentChange>();
  let ended = false;

  function write(path: string, change: (before: StoredDocument | undefined) => Fields | undefined): void {
    if (ended) throw new Error("The transaction has ended; its work must not wait for anything.");
    checkPath(path);
    const before = readDocument(store, path);
    const fields = change(before);
    const after = fields && { path, fields, createTime: before?.createTime ?? time, updateTime: time };
    writeDocument(store, path, before, after);
    const first = changes.get(path);
    changes.set(path, { path, before: first ? first.before : before, after });
  }

  const transaction: Transaction = {
    time,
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
      store.about.put("time", packTime(time));
      return { changes: [...changes.values()], time };
    },
  };
}

/** Later than every commit before, also when the clock was set back: clients drop what seems older. */
function nextTime(store: Store): Timestamp {
  const last = lastTime(store);
  const now = BigInt(Date.now()) * 1_000n;
  return unpackTime(now > last ? now : last + 1n);
}

function lastTime({ about }: Store): bigint {
  return (about.get("time") as bigint | undefined) ?? 0n;
}

/** A key holds a document's whole path, and has a size limit. */
const LONGEST_PATH = 1_000;

function checkPath(path: string): void {
  const names = path.split("/");
  if (names.length % 2 !== 0 || names.includes(""))
    throw new Error(`"${path}" is not the path of a document.`);
  if (Buffer.byteLength(path) > LONGEST_PATH)
    throw new Error(`The path "${path.slice(0, 80)}…" is too long.`);
}
