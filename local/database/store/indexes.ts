import { CARD_CHARGES } from "../../auth/secrets";
import file from "../firestore.indexes.json";
import type { ReadyQuery } from "../queries";
import type { StoredDocument, Value } from "../types";
import { DocumentReference, GeoPoint, Timestamp } from "../types";
import { fieldAt, fieldNames, kindOf, NAME } from "../values";

/**
 * The real cloud indexes every field by itself and needs a declaration only for fields that are ordered together.
 * Here both kinds are declared, so that an order costs only the entries which some query reads.
 */
export interface Index {
  /** Says what the index holds; a changed one is built anew. */
  name: string;
  group: string;
  fields: { field: string; names: string[] }[];
}

export type KeyPart = string | number | boolean;

/** Comes after every other part of a key. */
export const LAST = "\u{10ffff}";

/** Keys have a size limit, so long texts are found by their beginning. What is found is compared in full. */
const LONGEST_TEXT = 150;

export const INDEXES: Index[] = [
  ...file.indexes.map(({ collectionGroup, fields }) =>
    makeIndex(
      collectionGroup,
      fields.map(({ fieldPath }) => fieldPath),
    ),
  ),
  ...file.fieldOverrides.map(({ collectionGroup, fieldPath }) => makeIndex(collectionGroup, [fieldPath])),
  // no screen asks for these, so a real project has none of them
  ...[["isAtReader"], ["orderId"], ["reference"], ["at"], ["deviceId", "at"]].map((fields) =>
    makeIndex(CARD_CHARGES, fields),
  ),
];

function makeIndex(group: string, fields: string[]): Index {
  return {
    name: `${group}(${fields.join()})`,
    group,
    fields: fields.map((field) => ({ field, names: fieldNames(field) })),
  };
}

/** Collections of the same name share their indexes: the orders of all branches. */
export function groupOf(collection: string): string {
  return collection.slice(collection.lastIndexOf("/") + 1);
}

/** Where the document stands in the index; nothing when it lacks one of the fields. */
export function entryOf(index: Index, document: StoredDocument): KeyPart[] | undefined {
  const parts: KeyPart[] = [];
  for (const { names } of index.fields) {
    const value = fieldAt(document.fields, names);
    if (value === undefined) return undefined;
    parts.push(...partsOf(value));
  }
  return parts;
}

/** Ordered as the values are. Lists and records only by their kind: no query reads them in order. */
function partsOf(value: Value): KeyPart[] {
  const kind = kindOf(value);
  if (typeof value === "boolean") return [kind, value];
  // -0 is read as 0
  if (typeof value === "number" && kind === 4) return [kind, value || 0];
  if (typeof value === "string") return [kind, value.slice(0, LONGEST_TEXT)];
  if (value instanceof Timestamp) return [kind, value.seconds, value.nanos];
  if (value instanceof DocumentReference) return [kind, value.path.slice(0, LONGEST_TEXT)];
  if (value instanceof GeoPoint) return [kind, value.latitude, value.longitude];
  return [kind];
}

const isWholeInKey = (value: Value) => typeof value === "number" || value instanceof Timestamp;

/** The part of an index that holds every document of the result, and maybe others. */
export interface Plan {
  index: Index;
  start: KeyPart[];
  end: KeyPart[];
  descending: boolean;
  /** The documents come in the query's own order, so that reading can stop at its limit. */
  ordered: boolean;
  /** It holds no others. */
  exact: boolean;
}

/** The index that leaves the least to read; nothing when reading the whole collection is as good. */
export function planQuery(query: ReadyQuery): Plan | undefined {
  const group = groupOf(query.collection);
  let best: Plan | undefined;
  let bestWorth = 0;
  for (const index of INDEXES) {
    const found = index.group === group && planWith(query, index);
    if (found && found.worth > bestWorth) [best, bestWorth] = [found.plan, found.worth];
  }
  return best;
}

function planWith(query: ReadyQuery, index: Index): { plan: Plan; worth: number } | undefined {
  const start: KeyPart[] = [];
  let equal = 0;
  for (const { field } of index.fields) {
    const condition = query.where.find((one) => one.field === field && one.comparison === "==");
    if (!condition) break;
    start.push(...partsOf(condition.value));
    equal++;
  }
  const end = [...start];

  /** The field by which the rest of the index is ordered; the documents' names when all others are equal. */
  const sorted = index.fields[equal]?.field ?? NAME;
  const [first, second] = query.orderBy;
  const bounds = query.where.filter(({ field, comparison }) => field === sorted && /^[<>]/.test(comparison));
  // the index lacks documents without its fields, so the query must ask for each of them
  const asked = sorted === NAME || bounds.length > 0 || first?.field === sorted ? equal + 1 : equal;
  if (asked < index.fields.length) return undefined;

  if (sorted !== NAME && bounds.length > 0) {
    const lower = bounds.find(({ comparison }) => comparison.startsWith(">"));
    const upper = bounds.find(({ comparison }) => comparison.startsWith("<"));
    const kind = kindOf(bounds[0]!.value);
    start.push(...(lower ? partsOf(lower.value) : [kind]));
    end.push(...(upper ? partsOf(upper.value) : [kind]));
  }
  const ordered =
    first?.field === sorted &&
    (sorted === NAME || second?.descending === first.descending) &&
    !query.orderBy[2];
  const stopsEarly = ordered && query.limit < Number.POSITIVE_INFINITY;
  const ends = new Set(bounds.map(({ comparison }) => comparison));
  const exact =
    ordered &&
    query.where.length === equal + ends.size &&
    query.where.every(({ comparison, value }) => /=$/.test(comparison) && isWholeInKey(value));
  return {
    plan: { index, start, end: [...end, LAST], descending: ordered && first.descending, ordered, exact },
    worth: equal * 4 + (bounds.length > 0 ? 2 : 0) + (stopsEarly ? 1 : 0),
  };
}

const noted = new Set<string>();

/**
 * Every query works here, but the real cloud refuses one that selects by some fields and orders by others unless an
 * index over them is declared. It joins several that end with the same order. Each is remembered, so this is only
 * for queries that were allowed: a stranger could fill the memory with made-up ones.
 */
export function noteMissingIndex({ collection, where, orderBy }: ReadyQuery): void {
  const group = groupOf(collection);
  const order = orderBy.map(({ field }) => field).filter((field) => field !== NAME);
  const equal = where.map(({ field }) => field).filter((field) => !order.includes(field));
  if (order.length === 0 || order.length + equal.length < 2) return;

  const declared = INDEXES.filter((index) => index.group === group)
    .map(({ fields }) => fields.map(({ field }) => field))
    .filter((fields) => fields.slice(-order.length).join() === order.join())
    .map((fields) => fields.slice(0, -order.length))
    .filter((fields) => fields.every((field) => equal.includes(field)));
  if (declared.length > 0 && equal.every((field) => declared.flat().includes(field))) return;

  const needed = `${group}: ${[...equal, ...order].join(", ")}`;
  if (noted.has(needed)) return;
  noted.add(needed);
  console.warn(`[LOCAL CLOUD] The real cloud refuses a query until firestore.indexes.json has ${needed}`);
}
