import { idOrder, textOf } from "../../../../base/text";
import type { QuickCustomization, QuickItem } from "../../../menu/rules/menu-types";

/** As the cloud lists them: each device's copy keeps an order of its own, and ids are made by the order. */
export function inIdOrder<Made extends { id: string }>(records: readonly Made[]): Made[] {
  return records
    .filter((record) => textOf(record?.id) !== "")
    .sort((one, other) => idOrder(one.id, other.id));
}

export function parentsOf({ parentIds, parentId }: QuickItem | QuickCustomization): string[] {
  const named = Array.isArray(parentIds) ? parentIds : [];
  return [...new Set([...named, parentId].map(textOf))].filter((id) => id !== "");
}

/**
 * A deleted category leaves its dishes in the menu, where no cashier gets to them: nobody else is to order them either.
 * `known` are the ids that are there.
 */
export function isLeftBehind(dish: QuickItem, known: { has(id: string): boolean }): boolean {
  const parents = parentsOf(dish);
  return parents.length > 0 && !parents.some((id) => known.has(id));
}
