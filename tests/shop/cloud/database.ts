/*
 * Keeps the documents in one map that is replaced, not edited, when a transaction has written
 * something. The transaction works on a copy, so its own reads see its writes while reads outside
 * still see the old state, and work that throws changes nothing. Once the copy is in place, the
 * listeners hear of it, with one change for each path written.
 */
import { joinFields, newFields, updateFields } from "../../../local/database/changes";
import { compareDocuments, matches, readyQuery } from "../../../local/database/queries";
import {
  type Database,
  type DocumentChange,
  type Fields,
  type Query,
  type StoredDocument,
  Timestamp,
  type Transaction,
} from "../../../local/database/types";

/** The cloud's database without a disk. */
export function openMemoryDatabase(now: () => number): Database {
  let documents = new Map<string, StoredDocument>();
  /** In microseconds. */
  let time = now() * 1_000;
  const listeners = new Set<Parameters<Database["onCommit"]>[0]>();

  // Compares the whole parent path, so documents of deeper subcollections stay out. The limit has
  // to come after the sorting.
  const find = (all: ReadonlyMap<string, StoredDocument>, query: Query) => {
    const ready = readyQuery(query);
    return [...all.values()]
      .filter(({ path }) => path.slice(0, path.lastIndexOf("/")) === ready.collection)
      .filter((document) => matches(ready, document))
      .sort((one, other) => compareDocuments(ready, one, other))
      .slice(0, ready.limit);
  };

  return {
    time: () => toTimestamp(time),
    moment: () => toTimestamp(++time),
    get: (path) => documents.get(path),
    query: (query) => find(documents, query),
    count: (query) => find(documents, query).length,
    async transaction(work) {
      const next = new Map(documents);
      const changes = new Map<string, DocumentChange>();
      // Stays ahead of the last commit even when the clock stands still or goes back: with time at
      // 5_000_000 and now() at 4_000 it is 5_000_001.
      const nextTime = Math.max(now() * 1_000, time + 1);
      const commit = toTimestamp(nextTime);
      const write = (path: string, fields: Fields | undefined) => {
        const before = next.get(path);
        const createTime = before?.createTime ?? commit;
        const after = fields && { path, fields, createTime, updateTime: commit };
        if (after) next.set(path, after);
        else next.delete(path);
        // Two writes to one path become one change, from the document before the transaction to
        // the last one written.
        changes.set(path, { path, before: documents.get(path), after });
      };
      const fieldsOf = (path: string) => next.get(path)?.fields;
      const transaction: Transaction = {
        time: commit,
        version: commit,
        get: (path) => next.get(path),
        query: (query) => find(next, query),
        set: (path, fields) => write(path, newFields(fields, commit)),
        merge: (path, fields) => write(path, joinFields(fieldsOf(path) ?? {}, fields, commit)),
        update(path, fields) {
          const before = fieldsOf(path);
          if (!before) throw new Error(`There is no document ${path} to update.`);
          write(path, updateFields(before, fields, commit));
        },
        delete: (path) => write(path, undefined),
      };
      const result = work(transaction);
      // The result isn't awaited before this, so work must write synchronously to be part of the
      // commit.
      if (changes.size > 0) {
        documents = next;
        time = nextTime;
        for (const listener of listeners) listener([...changes.values()], commit);
      }
      return result;
    },
    onCommit(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    async close() {},
  };
}

function toTimestamp(micros: number): Timestamp {
  return new Timestamp(Math.floor(micros / 1e6), (micros % 1e6) * 1_000);
}
