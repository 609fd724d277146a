import { type TypeSize, write } from "../../paper/steps";
import { paperChars } from "../../printer-config";
import { column, widthOf, wrapText } from "../../text";
import { charsAcross, leftShift, line, type Sheet, sideMargin, withinMargins } from "../sheet";

/** The lane of the quantities; everything below an item is indented by it. */
export const KITCHEN_LANE = "   ";
const PRICE_CHARS = 9;

export interface NameLine {
  /** The quantity and the room it takes. */
  lane: string;
  name: string;
  price: string | undefined;
}

/** Quantity, name and price in the kitchen's columns. In large type a price that has no room stands below. */
export function writeInColumns(sheet: Sheet, { lane, name, price }: NameLine, size: TypeSize): void {
  const chars = withinMargins(sheet, charsAcross(sheet, size));
  const whole = chars - lane.length;
  const besidePrice = whole - PRICE_CHARS;
  const shares = price !== undefined && (besidePrice >= 10 || widthOf(name) <= besidePrice);
  const [first = "", ...rest] = wrapText(name, shares ? besidePrice : whole);

  const writePrice = (text: string) => {
    if (sheet.driven) writeDriverPrice(sheet, text, price!, size);
    else line(sheet, column(text, chars - PRICE_CHARS) + price!.padStart(PRICE_CHARS));
  };
  if (shares) writePrice(lane + first);
  else line(sheet, lane + first);
  for (const piece of rest) line(sheet, KITCHEN_LANE + piece.trim());
  if (price !== undefined && !shares) writePrice("");
}

/**
 * Writes a line whose price a driver can set at the right edge. For services that cannot, the line also ends with
 * it, as far as there is room: after no-break spaces, because drivers draw a run of blanks as next to nothing.
 */
function writeDriverPrice(sheet: Sheet, text: string, price: string, size: TypeSize): void {
  const { config, leftPad, steps } = sheet;
  const left = (leftPad + text).trimEnd();
  const across = Math.max(24, paperChars(config) - leftShift(config) - 2 * sideMargin(config));
  const room = Math.max(14, Math.floor(((across - 1) * 100) / Math.max(100, size.percent)));
  const gap = room - widthOf(left) - price.length;
  write(steps, gap >= 2 ? left + noBreakSpaces(gap) + price : left);
  steps.push({ step: "lineEnd", rightText: price });
}

export function noBreakSpaces(count: number): string {
  return "\u00a0".repeat(count);
}
