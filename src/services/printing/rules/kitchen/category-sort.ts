import { firstText, isRecord, recordOf } from "../../../../base/text";
import type { OrderLine } from "../../../orders/rules/items/line";
import { extractKitchenItemCategoryName, type KitchenCategoryMaps } from "./category-maps";
import { cleanName, compareNames, normalizeKitchenSortName } from "./names";

/** The order in which the categories of a ticket's items print. */
export interface KitchenItemCategorySortConfig {
  version: 1;
  order: { key: string; name: string }[];
}

/** The category key of items without a category. */
export const UNCATEGORIZED = "__uncategorized__";

export function normalizeKitchenItemCategoryKey(name: unknown): string {
  return normalizeKitchenSortName(name) || UNCATEGORIZED;
}

/**
 * Makes the clean form of whatever an editor has stored. The name decides the key, not the stored key. `known` are the
 * menu's categories: those that nobody has placed follow by their names.
 */
export function sanitizeKitchenItemCategorySortConfig(
  raw: unknown,
  known: Iterable<{ key: string; name: string }> = [],
): KitchenItemCategorySortConfig {
  const stored = recordOf(raw);
  const placed = [stored.order, stored.categories].find(Array.isArray) ?? [];
  const list = [...placed, ...[...known].sort((one, other) => compareNames(one.name, other.name))];
  const order = new Map<string, string>();
  for (const element of list) {
    const entry: Record<string, unknown> = isRecord(element) ? element : { name: element };
    const name = cleanName(firstText(entry.name, entry.title, entry.category));
    const storedKey = firstText(entry.key, entry.id);
    const key =
      storedKey === UNCATEGORIZED ? UNCATEGORIZED : normalizeKitchenItemCategoryKey(name || storedKey);
    if (order.has(key)) continue;
    order.set(key, name || (key === UNCATEGORIZED ? "UNCATEGORIZED" : cleanName(storedKey)));
  }
  return { version: 1, order: [...order].map(([key, name]) => ({ key, name })) };
}

/** Nothing when the configuration names no category. */
export function findCategorySort(raw: unknown): KitchenItemCategorySortConfig | undefined {
  const config = sanitizeKitchenItemCategorySortConfig(raw);
  return config.order.length > 0 ? config : undefined;
}

/**
 * The lines in the order of their categories, then of their names. Categories that the configuration does not name
 * follow in the order of their first item.
 */
export function sortItemsByKitchenCategory(
  lines: OrderLine[],
  config: KitchenItemCategorySortConfig | undefined,
  maps: KitchenCategoryMaps,
): OrderLine[] {
  if (!config) return lines;
  const keys = lines.map(({ stored }) =>
    normalizeKitchenItemCategoryKey(extractKitchenItemCategoryName(recordOf(stored), maps)),
  );
  const places = [...new Set([...config.order.map((entry) => entry.key), ...keys])];
  return lines
    .map((line, index) => ({ line, place: places.indexOf(keys[index]!) }))
    .sort(
      (one, other) =>
        one.place - other.place ||
        compareNames(one.line.name, other.line.name) ||
        compareNames(one.line.lineId, other.line.lineId),
    )
    .map(({ line }) => line);
}
