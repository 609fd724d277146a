import type { PathEntry } from "../../../../orders/rules/items/line";
import type { LineText } from "../../../../orders/rules/items/line-texts";
import { type Detail, groupKitchenOptionalDetailEntries } from "../../kitchen/detail-groups";
import {
  getKitchenOptionalSortPlacementForLine,
  type KitchenOptionalSortConfig,
} from "../../kitchen/option-sort";
import { priceText } from "../../text";

/** How the lines below a dish are written on one ticket. */
export interface LabelRules {
  /** Whether the ticket has the kitchen's columns. */
  columns: boolean;
  withPrices: boolean;
  optionSort: KitchenOptionalSortConfig | undefined;
}

/** The lines below a dish: what was chosen, its level, its note. */
export function buildItemDetailLines(
  texts: readonly LineText[],
  path: readonly PathEntry[],
  { columns, withPrices, optionSort }: LabelRules,
): Detail[] {
  const details = texts.map(({ kind, text, price, entry }) => ({
    label: text + (withPrices ? optionPrice(price, columns) : ""),
    placement:
      optionSort && kind !== "level"
        ? getKitchenOptionalSortPlacementForLine(entry ?? { label: text }, optionSort)
        : undefined,
  }));
  if (!optionSort) return details;
  const groups = path.map((entry) => getKitchenOptionalSortPlacementForLine(entry, optionSort)?.group);
  return groupKitchenOptionalDetailEntries(details, optionSort, groups);
}

function optionPrice(price: number, columns: boolean): string {
  if (Math.abs(price) < 0.0001) return "";
  return columns ? ` ${priceText(price)}` : ` (${priceText(Math.abs(price))})`;
}
