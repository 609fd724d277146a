import type { RouteLanguageMode } from "../../language";
import type { TypeSize } from "../../paper/steps";
import type { PrinterConfig, SectionKey } from "../../printer-config";
import { charsAcross, isBold, openSheet, type Sheet, setBold, setSize, withinMargins } from "../sheet";
import { areaOf, sizeOf } from "../type-size";
import type { LabelRules } from "./labels";

/** What one ticket decides for all its items. */
export interface ItemRules extends LabelRules {
  /** Quantities stand in a lane of their own, and everything else is indented by it. */
  lane: boolean;
  pricesShow: boolean;
  /** The ticket takes its dishes back: nobody must cook them. */
  takesBack: boolean;
  /** The kitchen's own texts lead, and what is meant for the customer only stays off the ticket. */
  forKitchen: boolean;
  languages: RouteLanguageMode;
}

/** The measures of the item block. */
export interface ItemBlock {
  sheet: Sheet;
  rules: ItemRules;
  size: TypeSize;
  bold: boolean;
  /** Characters of a line in this size. */
  chars: number;
}

export function openBlock(sheet: Sheet, rules: ItemRules): ItemBlock {
  const { key, size } = larger(sheet, "showItems", rules.pricesShow && "showItemPrices");
  return {
    sheet,
    rules,
    size,
    bold: isBold(sheet, key),
    chars: withinMargins(sheet, charsAcross(sheet, size)),
  };
}

/** How much of a line without a price these settings put on one line of paper. */
export function itemChars(settings: Partial<PrinterConfig>): number {
  const sheet = openSheet(settings);
  return withinMargins(sheet, charsAcross(sheet, sizeOf(sheet.config, "showItems")));
}

/** Texts and their prices share a line, so the larger of their two types serves both. */
export function larger(
  sheet: Sheet,
  text: SectionKey,
  price: SectionKey | false,
): { key: SectionKey; size: TypeSize } {
  const size = sizeOf(sheet.config, text);
  const priceSize = price ? sizeOf(sheet.config, price) : size;
  return price && areaOf(priceSize) > areaOf(size) ? { key: price, size: priceSize } : { key: text, size };
}

export function useBlockType({ sheet, size, bold }: ItemBlock): void {
  setSize(sheet, size);
  if (bold) setBold(sheet, true);
}
