import { textOf } from "../../../../base/text";
import { readKitchenTexts } from "../../../orders/rules/items/kitchen-texts";
import { type PathEntry, withoutCount } from "../../../orders/rules/items/line";
import type { QuickItem } from "../menu-types";
import { readMenuPrice } from "../prices";
import { isOptionOut, type QuickMenu } from "./quick-choices";
import { isSingleChoice, type QuickGroup, type QuickOption, titleOf } from "./quick-tree";

/** What a pick or a choice says on a line, for guests and for the kitchen, and what it costs. */

export function pickEntry(item: QuickItem): PathEntry {
  return {
    id: item.id,
    label: titleOf(item),
    price: priceOf(item),
    count: 1,
    ...sizeOf(item),
    ...readKitchenTexts({ ...item }),
  };
}

export function optionEntry(group: QuickGroup, option: QuickOption, count: number): PathEntry {
  const price = priceOf(option);
  const entry: PathEntry = {
    id: group.addOn ? group.id : `${group.id}:${option.id}`,
    label: option.label,
    baseLabel: option.label,
    price,
    unitPrice: price,
    count: 1,
    __src: group.addOn ? "toggle" : "customization",
    ...(isSingleChoice(group) && option.isDefault && { isDefault: true }),
    ...sizeOf(option),
    ...readKitchenTexts({ ...option }),
  };
  return withCount(entry, { count });
}

/** The id of an option that was taken off begins so. */
export const OFF = "default_off_";

/** The kitchen puts a default on unless it is told not to. Of what is sold out it has none anyway. */
export function offEntry(menu: QuickMenu, group: QuickGroup, option: QuickOption): PathEntry | undefined {
  const label = textOf(option.defaultOffLabel);
  if (!option.isDefault || label === "" || isOptionOut(menu, group, option)) return undefined;
  return {
    id: OFF + (group.addOn ? group.id : `${group.id}__${option.id}`),
    label,
    baseLabel: label,
    price: 0,
    unitPrice: 0,
    count: 1,
    __src: group.addOn ? "default_off" : "customization_default_off",
    ...sizeOf(option),
    ...readKitchenTexts({ printToKitchen: option.defaultOffPrintToKitchen }),
  };
}

/** Lines without a size of their own have the usual one. */
export function sizeOf({ receiptFontScale }: { receiptFontScale?: number }): Pick<PathEntry, "fontScale"> {
  return receiptFontScale ? { fontScale: receiptFontScale } : {};
}

export function priceOf({ price }: { price?: number }): number {
  return readMenuPrice(price) ?? 0;
}

/** As many of it, each at the price and under the words that it has. */
export function withCount(entry: PathEntry, { count }: Pick<PathEntry, "count">): PathEntry {
  if (entry.count === count) return entry;
  const counted = (text: string) => {
    const plain = withoutCount(text, entry.count);
    return count > 1 && !plain.startsWith("//") ? `${plain} (x${count})` : plain;
  };
  const { printToKitchen: first, printToKitchenSecondLanguage: second } = entry;
  return {
    ...entry,
    label: counted(entry.label),
    price: (entry.price / entry.count) * count,
    count,
    ...(first && { printToKitchen: counted(first) }),
    ...(second && { printToKitchenSecondLanguage: counted(second) }),
  };
}
