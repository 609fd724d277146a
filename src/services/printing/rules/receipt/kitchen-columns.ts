import { type TypeSize, write } from "../paper/steps";
import { paperChars } from "../printer-config";
import { column, widthOf, wrapHanging } from "../text";
import { charsAt, leftShift, line, type Sheet, sideMargin } from "./sheet";

/** The lane of the quantities; everything below an item is indented by it. */
export const KITCHEN_LANE = "   ";
const PRICE_CHARS = 9;

export interface NameLine {
  /** The quantity and the room it takes. */
  lane: string;
  name: string;
  price: string | undefined;
}

/** Quantity, name and price in the kitchen's columns. */
export function writeInColumns(sheet: Sheet, { lane, name, price }: NameLine, size: TypeSize): void {
  const chars = columnChars(sheet, size) - KITCHEN_LANE.length;
  const room = sheet.driven
    ? Math.max(6, chars - (price === undefined ? 0 : price.length + 1))
    : Math.max(10, chars - (price === undefined ? 0 : PRICE_CHARS));
  const [first, ...rest] = wrapHanging(name, room, sheet.driven ? chars : room);
  if (price === undefined) line(sheet, lane + first);
  else if (sheet.driven) writeDriverPrice(sheet, lane + first, price, size);
  else {
    const left = column(lane + first, Math.max(10, sheet.innerChars - PRICE_CHARS));
    line(sheet, left + price.padStart(PRICE_CHARS));
  }
  for (const piece of rest) line(sheet, KITCHEN_LANE + piece.trim());
}

/** The columns are set in the printer's normal type: a printer that prints larger wraps the whole line. */
export function columnChars(sheet: Sheet, size: TypeSize): number {
  return sheet.driven ? charsAt(sheet, size) : sheet.innerChars;
}

/**
 * Writes a line whose price a driver can set at the right edge. For services that cannot, the line also ends with
 * it, as far as there is room: after no-break spaces, because drivers draw a run of blanks as next to nothing.
 */
function writeDriverPrice(sheet: Sheet, text: string, price: string, size: TypeSize): void {
  const { config, leftPad, steps } = sheet;
  const left = (leftPad + text).trimEnd();
  const across = Math.max(24, paperChars(config.paperWidth) - leftShift(config) - 2 * sideMargin(config));
  const room = Math.max(14, Math.floor(((across - 1) * 100) / Math.max(100, size.percent)));
  const gap = room - widthOf(left) - price.length;
  write(steps, gap >= 2 ? left + noBreakSpaces(gap) + price : left);
  steps.push({ step: "lineEnd", rightText: price });
}

export function noBreakSpaces(count: number): string {
  return "\u00a0".repeat(count);
}
