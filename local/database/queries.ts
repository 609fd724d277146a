import type { Comparison, Query, StoredDocument, Value } from "./types";
import { DocumentReference } from "./types";
import { comparePaths, compareValues, fieldAt, fieldNames, kindOf, NAME } from "./values";

/** A query with its field names taken apart and its whole order written out. */
export interface ReadyQuery {
  collection: string;
  where: Condition[];
  /** Ends with the document's path, so that no two documents are equal. */
  orderBy: { field: string; names: string[]; descending: boolean }[];
  limit: number;
}

interface Condition {
  field: string;
  names: string[];
  comparison: Comparison;
  value: Value;
}

/** What orders a result by its field, when nothing else does. */
export const RANGES = new Set<Comparison>(["<", "<=", ">", ">=", "!=", "not-in"]);

export function readyQuery({ collection, where = [], orderBy = [], limit }: Query): ReadyQuery {
  const conditions = where.map(([field, comparison, value]) => ({
    field,
    names: fieldNames(field),
    comparison,
    value,
  }));
  const order: [string, "asc" | "desc"][] = [...orderBy];
  const range = conditions.find(({ comparison }) => RANGES.has(comparison));
  if (order.length === 0 && range) order.push([range.field, "asc"]);
  if (!order.some(([field]) => field === NAME)) order.push([NAME, order.at(-1)?.[1] ?? "asc"]);
  return {
    collection,
    where: conditions,
    orderBy: order.map(([field, direction]) => ({
      field,
      names: fieldNames(field),
      descending: direction === "desc",
    })),
    limit: limit ?? Number.POSITIVE_INFINITY,
  };
}

/** A document without a field that the query orders by is not in its result. */
export function matches({ where, orderBy }: ReadyQuery, document: StoredDocument): boolean {
  return (
    where.every((condition) => holds(condition, fieldOf(document, condition))) &&
    orderBy.every((order) => fieldOf(document, order) !== undefined)
  );
}

export function compareDocuments(
  { orderBy }: ReadyQuery,
  one: StoredDocument,
  other: StoredDocument,
): number {
  for (const order of orderBy) {
    const difference =
      order.field === NAME
        ? comparePaths(one.path, other.path)
        : compareValues(fieldOf(one, order)!, fieldOf(other, order)!);
    if (difference !== 0) return order.descending ? -difference : difference;
  }
  return 0;
}

function fieldOf(
  { path, fields }: StoredDocument,
  { field, names }: { field: string; names: string[] },
): Value | undefined {
  return field === NAME ? new DocumentReference(path) : fieldAt(fields, names);
}

function holds({ comparison, value: wanted }: Condition, value: Value | undefined): boolean {
  if (value === undefined) return false;
  const isWanted = (candidate: Value) => compareValues(value, candidate) === 0;
  // no value equals these in a list
  const inList = () => (wanted as Value[]).filter((one) => one !== null && !Number.isNaN(one));
  switch (comparison) {
    case "==":
      return isWanted(wanted);
    case "!=":
      return value !== null && !isWanted(wanted);
    case "in":
      return inList().some(isWanted);
    case "not-in":
      return value !== null && !(wanted as Value[]).some(isWanted);
    case "array-contains":
      return Array.isArray(value) && value.some((entry) => compareValues(entry, wanted) === 0);
    case "array-contains-any":
      return (
        Array.isArray(value) && inList().some((one) => value.some((entry) => compareValues(entry, one) === 0))
      );
  }
  // a range holds only values of the same kind as its bound
  if (kindOf(value) !== kindOf(wanted)) return false;
  const difference = compareValues(value, wanted);
  if (comparison === "<") return difference < 0;
  if (comparison === "<=") return difference <= 0;
  return comparison === ">" ? difference > 0 : difference >= 0;
}
