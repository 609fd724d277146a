import { open, type RootDatabase, type Database as Table } from "lmdb";
import { messageOf } from "../../../src/base/text";
import { compareDocuments, matches, type ReadyQuery } from "../queries";
import type { StoredDocument } from "../types";
import { checkData, sealData } from "./health";
import { entryOf, groupOf, INDEXES, type Index, type KeyPart, LAST, type Plan, planQuery } from "./indexes";
import { type PackedDocument, packDocument, unpackDocument } from "./packing";

/** Documents and their index entries on disk. Writes happen inside a transaction of `root`. */
export interface Store {
  folder: string;
  root: RootDatabase;
  /** By collection and id. */
  documents: Table<PackedDocument, KeyPart[]>;
  /** By index number, collection, values and id. */
  entries: Table<null, KeyPart[]>;
  /** What the store says about itself. */
  about: Table<bigint | Record<string, number>, string>;
  /** The number of each index in the keys of its entries. */
  numbers: Map<Index, number>;
}

export async function openStore(folder: string): Promise<Store> {
  let root: RootDatabase | undefined;
  try {
    await checkData(folder);
    // with batches of its own the store ends the program on a full disk, by an error that nobody can catch
    root = open({ path: folder, compression: true, eventTurnBatching: false });
    const store: Store = {
      folder,
      root,
      documents: root.openDB({ name: "documents" }),
      entries: root.openDB({ name: "entries" }),
      about: root.openDB({ name: "about" }),
      numbers: new Map(),
    };
    await buildIndexes(store);
    return store;
  } catch (error) {
    await root?.close();
    throw new Error(`The data folder ${folder} cannot be used: ${messageOf(error)}.`);
  }
}

export async function closeStore({ root, folder }: Store): Promise<void> {
  await root.close();
  sealData(folder);
}

export function splitPath(path: string): [collection: string, id: string] {
  const end = path.lastIndexOf("/");
  return [path.slice(0, end), path.slice(end + 1)];
}

/** In bytes. A key holds a document's whole path, and has a size limit. */
export const LONGEST_PATH = 1_000;

export function readDocument({ documents }: Store, path: string): StoredDocument | undefined {
  // the store fails on a key that is too long for it, also where somebody only asks
  if (Buffer.byteLength(path) > LONGEST_PATH) return undefined;
  const found = documents.get(splitPath(path));
  return found && unpackDocument(path, found);
}

export function writeDocument(
  store: Store,
  path: string,
  before: StoredDocument | undefined,
  after: StoredDocument | undefined,
): void {
  const key = splitPath(path);
  const [collection, id] = key;
  if (after) store.documents.put(key, packDocument(after));
  else store.documents.remove(key);
  for (const [index, number] of store.numbers) {
    if (groupOf(collection) !== index.group) continue;
    const [old, next] = [before, after].map((document) => document && entryOf(index, document));
    if (old && next && isSame(old, next)) continue;
    if (old) store.entries.remove([number, collection, ...old, id]);
    if (next) store.entries.put([number, collection, ...next, id], null);
  }
}

function isSame(one: KeyPart[], other: KeyPart[]): boolean {
  return one.length === other.length && one.every((part, at) => part === other[at]);
}

export function findDocuments(store: Store, query: ReadyQuery): StoredDocument[] {
  const found: StoredDocument[] = [];
  if (Buffer.byteLength(query.collection) > LONGEST_PATH) return found;
  const { documents, ordered } = candidates(store, query);
  for (const document of documents) {
    if (matches(query, document)) found.push(document);
    if (ordered && found.length >= query.limit) break;
  }
  // also what came in order: an index knows only the beginning of long texts
  found.sort((one, other) => compareDocuments(query, one, other));
  return found.slice(0, query.limit);
}

/** An index that tells the number by itself spares reading the documents. */
export function countDocuments(store: Store, query: ReadyQuery): number {
  const plan = planQuery(query);
  if (!plan?.exact || Buffer.byteLength(query.collection) > LONGEST_PATH)
    return findDocuments(store, query).length;
  return Math.min(query.limit, store.entries.getKeysCount(entriesOf(store, query, plan)));
}

function candidates(
  store: Store,
  query: ReadyQuery,
): { documents: Iterable<StoredDocument>; ordered: boolean } {
  const { collection, orderBy } = query;
  const plan = planQuery(query);
  if (!plan) {
    const descending = orderBy.length === 1 && orderBy[0]!.descending;
    const range = between([collection], [collection, LAST], descending);
    return {
      ordered: orderBy.length === 1,
      documents: store.documents
        .getRange(range)
        .map(({ key, value }) => unpackDocument(`${collection}/${key.at(-1)}`, value)),
    };
  }
  return {
    ordered: plan.ordered,
    documents: store.entries
      .getKeys(entriesOf(store, query, plan))
      .map((key) => readDocument(store, `${collection}/${key.at(-1)}`)!),
  };
}

function entriesOf({ numbers }: Store, { collection }: ReadyQuery, { index, start, end, descending }: Plan) {
  const prefix = [numbers.get(index)!, collection];
  return between([...prefix, ...start], [...prefix, ...end], descending);
}

function between(start: KeyPart[], end: KeyPart[], reverse: boolean) {
  return reverse ? { start: end, end: start, reverse } : { start, end };
}

/** Builds the indexes that were declared since the store was last opened, and drops those no longer declared. */
async function buildIndexes(store: Store): Promise<void> {
  const { root, about, documents, entries, numbers } = store;
  const known = (about.get("indexes") ?? {}) as Record<string, number>;
  const next: Record<string, number> = {};
  const missing: Index[] = [];
  let last = Math.max(0, ...Object.values(known));
  for (const index of INDEXES) {
    if (!(index.name in known)) missing.push(index);
    next[index.name] = known[index.name] ?? ++last;
    numbers.set(index, next[index.name]!);
  }
  const dropped = Object.keys(known).filter((name) => !(name in next));
  if (missing.length === 0 && dropped.length === 0) return;
  await root.transaction(() => {
    for (const name of dropped) {
      const number = known[name]!;
      const gone = [...entries.getKeys({ start: [number], end: [number, LAST] })];
      for (const key of gone) entries.remove(key);
    }
    for (const { key, value } of missing.length > 0 ? documents.getRange() : []) {
      const [collection, id] = key as [string, string];
      for (const index of missing) {
        const entry =
          groupOf(collection) === index.group && entryOf(index, unpackDocument(`${collection}/${id}`, value));
        if (entry) entries.put([numbers.get(index)!, collection, ...entry, id], null);
      }
    }
    about.put("indexes", next);
    // also a store without a commit has a time: clients take none from before the one that they last heard
    if (!about.get("time")) about.put("time", BigInt(Date.now()) * 1_000n);
  });
}
