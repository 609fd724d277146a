/*
 * Prints the labels below an item in the modifiers' own type, indented so that they start beneath
 * the item's name. Normally that type is set once around the loop; on a driven sheet with kitchen
 * columns each piece switches to it and back by itself. Both paths end with the block's type in
 * force again.
 */
import type { Detail } from "../../kitchen/detail-groups";
import { type TypeSize, writeLine } from "../../paper/steps";
import { blanks, wrapText } from "../../text";
import {
  charsAcross,
  isBold,
  line,
  ruleLine,
  setAlign,
  setBold,
  setNormalSize,
  setSize,
  withinMargins,
} from "../sheet";
import { letterWidth } from "../type-size";
import { type ItemBlock, larger, useBlockType } from "./item-block";
import { KITCHEN_LANE, noBreakSpaces } from "./kitchen-columns";

/** Writes what was chosen for an item below its name. */
export function writeDetails(block: ItemBlock, details: Detail[], indent: string): void {
  const { sheet, rules } = block;
  const { key, size } = larger(sheet, "showModifiers", rules.withPrices && "showModifierPrices");
  const bold = isBold(sheet, key);
  // a driver indents every line of the kitchen's columns by itself, in the type of that line
  const lineByLine = rules.columns && sheet.driven;
  const useType = () => {
    setSize(sheet, size);
    if (bold) setBold(sheet, true);
  };
  const endType = () => {
    if (bold) setBold(sheet, false);
  };
  const widthOfLetter = sheet.driven ? driverLetterWidth : letterWidth;
  const ratio = widthOfLetter(block.size) / widthOfLetter(size);
  const lane = KITCHEN_LANE.length;
  // Converts the lane from letters of the block's size to letters of the detail size. On a driven
  // sheet, a block at 200 percent over details at 100 gives a ratio of 2, so 6 blanks; larger
  // details still get the full 3.
  const inLane = Math.max(lane, lineByLine ? Math.floor(lane * ratio) : Math.ceil(lane * ratio));
  const space = rules.columns ? blanks(inLane) : indent;
  const chars = Math.max(10, withinMargins(sheet, charsAcross(sheet, size)) - space.length);

  const writePiece = (piece: string) => {
    if (!lineByLine) return line(sheet, space + piece);
    useType();
    // This path bypasses line(), which would add leftPad, so the margin is scaled and written
    // here.
    const margin = Math.ceil(sheet.leftPad.length * ratio);
    writeLine(sheet.steps, noBreakSpaces(margin + inLane) + piece);
    endType();
    setSize(sheet, block.size);
  };

  if (!lineByLine) useType();
  for (const detail of details) {
    if (detail !== "rule") {
      for (const piece of wrapText(detail.label, chars)) writePiece(piece);
      continue;
    }
    // The rule is as long as a line of normal type, so the detail type has to end before it and
    // start again after it.
    if (!lineByLine) endType();
    setNormalSize(sheet);
    setAlign(sheet, "left");
    ruleLine(sheet, "-");
    if (!lineByLine) useType();
  }
  if (!lineByLine) endType();
  useBlockType(block);
}

function driverLetterWidth({ percent, small }: TypeSize): number {
  return Math.max(0.25, percent / 100) * (small ? 0.72 : 1);
}
