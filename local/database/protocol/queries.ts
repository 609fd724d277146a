/*
 * Turns the JSON of a structured query into the Query that the database runs, and throws a
 * DatabaseRefusal for what it cannot express. readQuery checks the collection and the options
 * first, then has readFilter flatten the filters into one list of conditions that must all hold.
 * The sort order comes last, and checkOrder compares it with that list.
 */
import { isRecord, recordOf } from "../../../src/base/text";
import { RANGES } from "../queries";
import { DatabaseRefusal } from "../refusal";
import type { Comparison, Query } from "../types";
import { NAME } from "../values";
import { listAt, readFieldPath, readName, readValue, recordAt } from "./json";

const COMPARISONS = new Map<unknown, Comparison>(
  Object.entries({
    LESS_THAN: "<",
    LESS_THAN_OR_EQUAL: "<=",
    EQUAL: "==",
    NOT_EQUAL: "!=",
    GREATER_THAN_OR_EQUAL: ">=",
    GREATER_THAN: ">",
    ARRAY_CONTAINS: "array-contains",
    ARRAY_CONTAINS_ANY: "array-contains-any",
    IN: "in",
    NOT_IN: "not-in",
  }),
);

const LONGEST_LIST = 30;
const NEEDS_LIST = new Set<Comparison>(["array-contains-any", "in", "not-in"]);

type Where = NonNullable<Query["where"]>;

/** A query as the client kit sends it. What no screen asks for is refused, not answered wrongly. */
export function readQuery(root: string, parent: unknown, query: Record<string, unknown>): Query {
  const [from, ...others] = listAt(query, "from");
  const { collectionId, allDescendants } = recordOf(from);
  if (typeof collectionId !== "string" || others.length > 0) {
    throw new DatabaseRefusal("INVALID_ARGUMENT", "A query names one collection.");
  }
  // allDescendants sits in the entry of "from", so it is added here to be tested with the rest.
  // Only truthy values count: an offset of 0 passes.
  for (const [name, value] of Object.entries({ ...query, allDescendants })) {
    if (value && UNKNOWN.has(name)) {
      throw new DatabaseRefusal("UNIMPLEMENTED", `Queries with "${name}" are not served here.`);
    }
  }
  const path = readName(root, parent);
  const where = readFilter(root, query.where);
  const orderBy = listAt(query, "orderBy").map((order): [string, "asc" | "desc"] => [
    fieldOf(order),
    isRecord(order) && order.direction === "DESCENDING" ? "desc" : "asc",
  ]);
  checkOrder(
    where,
    orderBy.map(([field]) => field),
  );
  // Under the parent branches/A the collection notes becomes branches/A/notes; with an empty path
  // it stays notes, without a leading slash.
  return {
    collection: path === "" ? collectionId : `${path}/${collectionId}`,
    where,
    orderBy,
    limit: typeof query.limit === "number" ? query.limit : undefined,
  };
}

const UNKNOWN = new Set(["allDescendants", "startAt", "endAt", "offset", "select", "findNearest"]);

/** Refuses what a real project refuses. */
function checkOrder(where: Where, [first, ...others]: string[]): void {
  // A set, so two bounds on one field, such as > 3 and < 9, count as one. Without an order nothing
  // is checked, as readyQuery then sorts by the range's field.
  const ranges = new Set(where.filter(([, comparison]) => RANGES.has(comparison)).map(([field]) => field));
  if (first !== undefined && ranges.size === 1 && !ranges.has(first)) {
    throw new DatabaseRefusal("INVALID_ARGUMENT", `The order has to begin with "${[...ranges][0]}".`);
  }
  // The last place is cut off before the search, since the key may stand there.
  if ([first, ...others].slice(0, -1).includes(NAME)) {
    throw new DatabaseRefusal("INVALID_ARGUMENT", "Nothing can follow the key in an order.");
  }
}

function readFilter(root: string, filter: unknown): Where {
  if (!isRecord(filter)) return [];
  const { compositeFilter, fieldFilter, unaryFilter } = filter;
  // Nested ANDs are flattened by recursion; a composite with another op falls through to the
  // refusal at the end.
  if (isRecord(compositeFilter) && compositeFilter.op === "AND") {
    return listAt(compositeFilter, "filters").flatMap((inner) => readFilter(root, inner));
  }
  if (isRecord(fieldFilter)) {
    const comparison = COMPARISONS.get(fieldFilter.op);
    if (comparison) {
      const value = readValue(root, fieldFilter.value);
      if (NEEDS_LIST.has(comparison) && !(Array.isArray(value) && value.length <= LONGEST_LIST)) {
        const needs = `a list of at most ${LONGEST_LIST} values`;
        throw new DatabaseRefusal("INVALID_ARGUMENT", `The filter "${comparison}" needs ${needs}.`);
      }
      return [[fieldOf(fieldFilter), comparison, value]];
    }
  }
  if (isRecord(unaryFilter)) {
    // IS_NOT_NULL gives != null and IS_NAN gives == NaN. An op that does not match leaves wanted
    // undefined and ends in the refusal.
    const [, not, wanted] = /^IS_(NOT_)?(NULL|NAN)$/.exec(String(unaryFilter.op)) ?? [];
    if (wanted) return [[fieldOf(unaryFilter), not ? "!=" : "==", wanted === "NULL" ? null : Number.NaN]];
  }
  throw new DatabaseRefusal("UNIMPLEMENTED", "A filter of this kind is not served here.");
}

function fieldOf(holder: unknown): string {
  return readFieldPath(recordAt(holder, "field").fieldPath);
}
