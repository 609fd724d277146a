/*
 * Lays out the item part of a ticket as steps on the sheet. Each order line is turned into one or
 * two printed versions, depending on the ticket's languages, and each version gets its quantity
 * lane, name, price and details. Names go either into the kitchen's columns or across the paper,
 * and writeDetails adds what was chosen. Size and bold are state of the sheet that carries over
 * from one step to the next, so every writer here sets what it needs before it writes.
 */
import { fromCents } from "../../../../../base/money";
import { recordOf } from "../../../../../base/text";
import { getCartItemLineTotal, type OrderLine } from "../../../../orders/rules/items/line";
import { lineTexts, type TextOptions } from "../../../../orders/rules/items/line-texts";
import type { RouteLanguageMode } from "../../language";
import type { ItemMarks } from "../../order";
import { blanks, column, priceText, widthOf, wrapText } from "../../text";
import { inWeight, isBold, line, rule, type Sheet, setBold, setNormalSize, setSize } from "../sheet";
import { sizeOf } from "../type-size";
import { writeDetails } from "./details";
import { type ItemBlock, type ItemRules, openBlock, useBlockType } from "./item-block";
import { KITCHEN_LANE, type NameLine, writeInColumns } from "./kitchen-columns";
import { buildItemDetailLines } from "./labels";

/**
 * A line as it stands on one ticket. In two languages it stands there twice: above in the second one, with quantity
 * and price, below in the first for whoever reads that.
 */
interface PrintedLine {
  line: OrderLine;
  language?: TextOptions["language"];
  place: "alone" | "above" | "below";
}

export function writeItems(sheet: Sheet, lines: readonly OrderLine[], rules: ItemRules): void {
  const block = openBlock(sheet, rules);
  rule(sheet, "-");
  useBlockType(block);
  for (const line of lines) {
    // A marked line is already the second-language text of its own, so it skips the language table
    // and gets no quantity, price or details.
    if (marksOf(line).__kv2SecondLanguageLine) writeFinishedLine(block, line);
    else for (const printed of IN_LANGUAGES[rules.languages](line)) writeItem(block, printed);
  }
  if (block.bold) setBold(sheet, false);
  setNormalSize(sheet);
}

const marksOf = (line: OrderLine): ItemMarks => recordOf(line.stored);

const IN_LANGUAGES: Record<RouteLanguageMode, (line: OrderLine) => PrintedLine[]> = {
  default: (line) => [{ line, place: "alone" }],
  second: (line) => [{ line, language: "second", place: "alone" }],
  // The line is doubled only if the dish or something in its path has a second-language text;
  // otherwise the same words would stand there twice.
  both: (line) =>
    [line, ...line.path].some((part) => part.printToKitchenSecondLanguage)
      ? [
          { line, language: "second", place: "above" },
          { line, place: "below" },
        ]
      : [{ line, place: "alone" }],
};

function writeFinishedLine(block: ItemBlock, printed: OrderLine): void {
  const { sheet } = block;
  const [name] = lineTexts(printed, { on: "kitchen" });
  if (!name) return;
  const { __kv2NameIndent: given } = marksOf(printed);
  // An empty string is a valid indent and is kept; only a value that is not a string falls back to
  // the lane.
  const indent = typeof given === "string" ? given : KITCHEN_LANE;
  setSize(sheet, sizeOf(sheet.config, "kv2SecondLanguage"));
  inWeight(sheet, "kv2SecondLanguage", () => {
    // Even a very long indent leaves pieces of 8 characters to wrap into.
    const pieces = wrapText(name.text, Math.max(8, block.chars - indent.length));
    for (const piece of pieces) line(sheet, indent + piece);
  });
  useBlockType(block);
}

function writeItem(block: ItemBlock, printed: PrintedLine): void {
  const { sheet, rules } = block;
  const { line, language, place } = printed;
  const [name, ...below] = lineTexts(line, { on: rules.forKitchen ? "kitchen" : "paper", language });
  // the kitchen need not know of everything
  if (!name) return;

  const inSecond = rules.columns && language !== undefined;
  const size = inSecond ? sizeOf(sheet.config, "kv2SecondLanguage") : block.size;
  const bold = inSecond ? isBold(sheet, "kv2SecondLanguage") : block.bold;
  // The lower of two versions has no price, so the amount stands on the ticket once.
  const hasPrice = rules.pricesShow && place !== "below";
  const price = hasPrice ? priceText(fromCents(getCartItemLineTotal(line))) : undefined;
  const lane = laneOf(printed, rules);
  setSize(sheet, size);
  // Sent even when it is false: details before this item end in the block's type, which may have
  // left bold on.
  setBold(sheet, bold);
  // below its bold second-language line the first language steps back
  const plain = !rules.columns && place === "below" && bold;
  if (plain) setBold(sheet, false);
  if (rules.columns) writeInColumns(sheet, { lane, name: name.text, price }, size);
  else writeAcross(block, { lane, name: name.text, price });
  if (plain) setBold(sheet, true);
  else if (bold) setBold(sheet, false);

  // Only an explicit false drops the details; a missing setting prints them.
  if (sheet.config.content.showModifiers === false) return;
  const details = buildItemDetailLines(below, line.path, rules);
  if (details.length > 0) writeDetails(block, details, rules.lane ? KITCHEN_LANE : blanks(lane.length));
}

/** The quantity and the room it takes in front of the name. */
function laneOf({ line, place }: PrintedLine, rules: ItemRules): string {
  const { quantity } = line;
  // Outside the columns a note shows its quantity only from 2 upwards, while hideQty hides it
  // everywhere.
  const hidden = marksOf(line).hideQty === true || (!rules.columns && line.isNote && quantity <= 1);
  const count = `${rules.takesBack ? "-" : ""}${quantity}`;
  // The lower version gets blanks as wide as the count above it: for 12 taken back, "-12 " stands
  // above and four blanks below, so both names start at the same place.
  const text = hidden ? "" : `${place === "below" ? blanks(count.length) : count} `;
  return rules.lane ? column(text, KITCHEN_LANE.length) : text;
}

/** The name across the paper, the price at its end. */
function writeAcross({ sheet, chars }: ItemBlock, { lane, name, price }: NameLine): void {
  const indented = chars - lane.length;
  // a blank keeps the two apart; in large type the price stands below
  const besidePrice = price === undefined || sheet.driven ? indented : indented - price.length - 1;
  // With 32 characters, a lane of 2 and a price of 6, the name gets 30 - 6 - 1 = 23 beside the
  // price. Below 7 the name takes the whole width and the price moves to a line of its own, set to
  // the right.
  const shares = besidePrice >= 7;
  const pieces = wrapText(name, shares ? besidePrice : indented);
  if (price !== undefined && sheet.driven) {
    // a driver's type has no fixed columns: the price follows the name, or stands below it
    const last = `${pieces.at(-1)}  ${price}`;
    // Two blanks count as well: in a width of 30, a last piece of 20 with a price of 6 makes 28
    // and stays on one line, while a piece of 23 makes 31 and sends the price below.
    if (widthOf(last) <= indented) pieces.splice(-1, 1, last);
    else pieces.push(price);
  } else if (price !== undefined && shares) pieces[0] = column(pieces[0]!, besidePrice + 1) + price;
  else if (price !== undefined) pieces.push(price.padStart(indented));
  for (const [index, piece] of pieces.entries()) {
    line(sheet, (index === 0 ? lane : blanks(lane.length)) + piece);
  }
}
