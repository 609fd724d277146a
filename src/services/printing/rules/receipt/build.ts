/*
 * Turns an order and a printer's settings into a list of steps for the paper; nothing is sent to a
 * printer here. One sheet is opened from the settings and handed to each writer in turn. They
 * append to its `steps`, so the order of the calls is the order on the paper: header, notes,
 * items, totals. Choices about language, prices and columns are made once in `itemRules` and only
 * read further down.
 */
import { firstText, wordOf } from "../../../../base/text";
import { emptyMaps, type KitchenCategoryMaps } from "../kitchen/category-maps";
import { findCategorySort, sortItemsByKitchenCategory } from "../kitchen/category-sort";
import { findOptionSort } from "../kitchen/option-sort";
import { type RouteLanguageMode, sanitizeRouteLanguageMode } from "../language";
import type { PrintedOrder } from "../order";
import type { Step } from "../paper/steps";
import type { PrinterConfig } from "../printer-config";
import { wrapText } from "../text";
import { receiptAmounts } from "./amounts";
import { isKitchenTicket, writeHeader } from "./header";
import type { ItemRules } from "./items/item-block";
import { linesToPrint } from "./items/item-list";
import { writeItems } from "./items/items";
import { charsAt, inWeight, line, openSheet, rule, type Sheet, setNormalSize, setSize } from "./sheet";
import { writeTotals } from "./totals";
import { sizeOf } from "./type-size";

/**
 * Lays out one order for one printer: the customer's receipt, the kitchen's ticket and a report's lines differ by
 * the settings alone. `maps` tells the categories of items that do not carry their own.
 */
export function layOut(
  order: PrintedOrder,
  settings: Partial<PrinterConfig>,
  { maps = emptyMaps(), now = Date.now() }: { maps?: KitchenCategoryMaps; now?: number } = {},
): Step[] {
  const sheet = openSheet(settings);
  writeHeader(sheet, order, now);
  writeNotes(sheet, order);
  const lines = linesToPrint(order);
  const { rules, print } = itemRules(sheet, order);
  // An order without printable lines gets no item block at all, but its totals still follow.
  if (print && lines.length > 0) {
    // The printer's own sorting wins over one that came with the order.
    const categories = findCategorySort(
      sheet.config.kitchenItemCategorySortConfig || order.kitchenItemCategorySortConfig,
    );
    writeItems(sheet, sortItemsByKitchenCategory(lines, categories, maps), rules);
  }
  // Runs for kitchen tickets too; the amounts are worked out from the order itself, not from the
  // lines that were printed.
  writeTotals(sheet, order, receiptAmounts(order));
  return sheet.steps;
}

function writeNotes(sheet: Sheet, order: PrintedOrder): void {
  const notes = firstText(order.notes, order.note, order.orderNotes);
  // Stops before the rule is drawn, so an order without notes leaves no empty section.
  if (!sheet.config.content.showOrderNotes || notes === "") return;
  const size = sizeOf(sheet.config, "showOrderNotes");
  rule(sheet, "-");
  setSize(sheet, size);
  inWeight(sheet, "showOrderNotes", () => {
    // Wrapped by the width of the notes' own type: larger letters leave fewer characters to a
    // line.
    for (const piece of wrapText(notes, charsAt(sheet, size))) line(sheet, piece.trim());
  });
  setNormalSize(sheet);
}

function itemRules({ config }: Sheet, order: PrintedOrder): { rules: ItemRules; print: boolean } {
  const { content } = config;
  const mode = sanitizeRouteLanguageMode(order.__printRouteLanguageMode);
  const forKitchenRoute = wordOf(order.__printRouteContext) === "kitchen";
  const kitchenTicket = isKitchenTicket(config.template, content.kitchenStyle);
  const columns = Boolean(config.__kv2ReceiptLayout || order.__kv2ReceiptLayout);
  // A kitchen's route alone does not change the language of a receipt; it also needs a mode other
  // than the default.
  const forKitchen = kitchenTicket || (forKitchenRoute && mode !== "default");
  // A kitchen prints its dishes even with `showItems` off, since there the switch only picks the
  // language.
  return {
    print: kitchenTicket || forKitchenRoute || Boolean(content.showItems),
    rules: {
      columns,
      lane: columns || kitchenTicket,
      takesBack: order.type === "cancel_after_kitchen",
      forKitchen,
      languages: forKitchen ? kitchenLanguages(mode, content) : "default",
      pricesShow:
        Boolean(content.showItemPrices || order.__forceShowItemPrices) ||
        (!columns && (forKitchenRoute || kitchenTicket)),
      withPrices: Boolean(content.showModifierPrices),
      optionSort: findOptionSort(config.kitchenOptionalSortConfig || order.kitchenOptionalSortConfig),
    },
  };
}

/** A cook has to read the dishes: where their language is switched off, they print in the other one. */
function kitchenLanguages(mode: RouteLanguageMode, content: PrinterConfig["content"]): RouteLanguageMode {
  const showsFirst = content.showItems !== false;
  const showsSecond = content.showKv2SecondLanguage !== false;
  // Only an explicit `false` counts as off, so settings that lack these switches show both
  // languages.
  if (mode === "both" && showsFirst && showsSecond) return "both";
  return showsSecond && (mode === "second" || !showsFirst) ? "second" : "default";
}
