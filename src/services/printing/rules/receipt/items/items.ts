import { firstText } from "../../../../../base/text";
import { type PrintedItem, pathOf } from "../../order";
import { blanks, column, priceText, widthOf, wrapHanging, wrapText } from "../../text";
import { inWeight, isBold, line, rule, type Sheet, setBold, setNormalSize, setSize } from "../sheet";
import { sizeOf } from "../type-size";
import { writeDetails } from "./details";
import { type ItemBlock, type ItemRules, openBlock, useBlockType } from "./item-block";
import { quantityOf, totalOf } from "./item-list";
import { KITCHEN_LANE, type NameLine, writeInColumns } from "./kitchen-columns";
import {
  buildItemDetailLines,
  chosenOf,
  getEntryLabel,
  isForCustomerOnly,
  isPrintToKitchenControl,
  stripPriceInfo,
} from "./labels";

export function writeItems(sheet: Sheet, items: PrintedItem[], rules: ItemRules): void {
  const block = openBlock(sheet, rules);
  rule(sheet, "-");
  useBlockType(block);
  for (const item of items) {
    if (item.__kv2SecondLanguageLine) writeFinishedLine(block, item);
    else writeItem(block, item);
  }
  if (block.bold) setBold(sheet, false);
  setNormalSize(sheet);
}

function writeFinishedLine(block: ItemBlock, item: PrintedItem): void {
  const { sheet } = block;
  const label = stripPriceInfo(firstText(item.printToKitchen, item.title, item.name));
  if (label === "") return;
  const indent = typeof item.__kv2NameIndent === "string" ? item.__kv2NameIndent : KITCHEN_LANE;
  setSize(sheet, sizeOf(sheet.config, "kv2SecondLanguage"));
  inWeight(sheet, "kv2SecondLanguage", () => {
    const pieces = wrapText(label, Math.max(8, block.chars - indent.length));
    for (const piece of pieces) line(sheet, indent + piece);
  });
  useBlockType(block);
}

function writeItem(block: ItemBlock, item: PrintedItem): void {
  const { sheet, rules } = block;
  const quantity = quantityOf(item);
  const hidden = item.__secondLanguageItem
    ? !rules.showsSecond
    : Boolean(item.__primaryWithSecond) && !rules.showsPrimary;
  const name = itemName(item, rules);
  if (quantity <= 0 || hidden || name === undefined) return;

  const inSecond =
    rules.columns && Boolean(item.__secondLanguageItem || (rules.secondOnly && !item.__primaryWithSecond));
  const size = inSecond ? sizeOf(sheet.config, "kv2SecondLanguage") : block.size;
  const bold = inSecond ? isBold(sheet, "kv2SecondLanguage") : block.bold;
  const price = rules.pricesShow && !item.__hideItemPrice ? priceText(totalOf(item, quantity)) : undefined;
  const lane = laneOf(item, quantity, rules);
  setSize(sheet, size);
  setBold(sheet, bold);
  // below its bold second-language line the first language steps back
  const plain = !rules.columns && Boolean(item.__primaryWithSecond) && bold;
  if (plain) setBold(sheet, false);
  if (rules.columns) writeInColumns(sheet, { lane, name, price }, size);
  else writeAcross(block, { lane, name, price });
  if (plain) setBold(sheet, true);
  else if (bold) setBold(sheet, false);

  const belongsToNext = rules.columns && item.__blankQty && !item.__primaryWithSecond;
  if (sheet.config.content.showModifiers === false || belongsToNext) return;
  const details = buildItemDetailLines(item, name, rules);
  if (details.length > 0) writeDetails(block, details, rules.lane ? KITCHEN_LANE : blanks(lane.length));
}

/** Nothing for an item of which the kitchen need not know. */
function itemName(item: PrintedItem, rules: ItemRules): string | undefined {
  const [first = {}] = pathOf(item);
  const name = stripPriceInfo(
    firstText(item.name, item.title) || getEntryLabel(first, rules.forKitchen) || "Item",
  );
  if (!rules.forKitchen) return name;
  const kitchenText = firstText(item.printToKitchen);
  if (kitchenText === "" || isPrintToKitchenControl(kitchenText)) return name;
  if (!isForCustomerOnly(kitchenText)) return stripPriceInfo(kitchenText) || name;
  return chosenOf(item)
    .map((entry) => getEntryLabel(entry, true))
    .find((label) => label !== "" && label.toLowerCase() !== name.toLowerCase());
}

/** The quantity and the room it takes in front of the name. */
function laneOf(item: PrintedItem, quantity: number, rules: ItemRules): string {
  const isNote = !rules.columns && Boolean(item.__isKitchenNote || item.__noteItem) && quantity <= 1;
  const hidden = item.hideQty === true || isNote;
  const text = hidden ? "" : `${item.__blankQty ? blanks(String(quantity).length) : quantity} `;
  return rules.lane ? column(text, KITCHEN_LANE.length) : text;
}

/** The name across the paper, the price at its end. */
function writeAcross({ sheet, chars }: ItemBlock, { lane, name, price }: NameLine): void {
  const room = price === undefined || sheet.driven ? chars : Math.max(10, chars - price.length);
  const indented = chars - lane.length;
  const pieces = wrapHanging(lane + name, room, Math.min(room, indented));
  if (price !== undefined && !sheet.driven) pieces[0] = column(pieces[0]!, room) + price;
  else if (price !== undefined) {
    // a driver's type has no fixed columns: the price follows the name, or stands below it
    const last = `${pieces.at(-1)}  ${price}`;
    if (widthOf(last) <= (pieces.length === 1 ? room : indented)) pieces.splice(-1, 1, last);
    else pieces.push(price);
  }
  for (const [index, piece] of pieces.entries()) {
    line(sheet, index === 0 ? piece : blanks(lane.length) + piece);
  }
}
