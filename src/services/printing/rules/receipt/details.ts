/*
 * Writes the options of one dish in their own type, indented below its name. For most paper the
 * type is set once around all lines; a driver's kitchen columns set and end it for each line.
 * Either way the block's own type is restored at the end, ready for what follows.
 */
import type { Detail } from "../kitchen/detail-groups";
import { type TypeSize, writeLine } from "../paper/steps";
import { blanks, wrapText } from "../text";
import { type ItemBlock, larger, useBlockType } from "./item-block";
import { columnChars, KITCHEN_LANE, noBreakSpaces } from "./kitchen-columns";
import { charsAt, isBold, line, ruleLine, setAlign, setBold, setNormalSize, setSize } from "./sheet";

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
  // The indent is counted in the options' characters but has to match the name's. With a lane of 3
  // and a name 1.43 times as wide, that is 4.29: 5 blanks here, 4 for a driver.
  const ratio = laneWidth(block.size) / laneWidth(size);
  const lane = KITCHEN_LANE.length;
  const space = rules.columns ? blanks(Math.max(lane, Math.ceil(lane * ratio))) : indent;
  const chars = rules.columns ? columnChars(sheet, size) - lane : charsAt(sheet, size) - indent.length;

  const writePiece = (piece: string) => {
    if (!lineByLine) return line(sheet, space + piece);
    const margin = Math.ceil(sheet.leftPad.length * ratio);
    useType();
    writeLine(sheet.steps, noBreakSpaces(margin + Math.max(lane, Math.floor(lane * ratio))) + piece);
    endType();
    setSize(sheet, block.size);
  };

  if (!lineByLine) useType();
  for (const detail of details) {
    if (detail !== "rule") {
      // At least 10 characters, so large type on narrow paper cannot shrink the width to nothing.
      for (const piece of wrapText(detail.label, Math.max(10, chars))) writePiece(piece);
      continue;
    }
    // Bold ends before the rule and returns after it, so rules look alike under any option type.
    if (!lineByLine) endType();
    setNormalSize(sheet);
    setAlign(sheet, "left");
    ruleLine(sheet, "-");
    if (!lineByLine) useType();
  }
  if (!lineByLine) endType();
  useBlockType(block);
}

/** How wide a character of this type is beside a normal one. */
function laneWidth({ percent, small }: TypeSize): number {
  // The floor of 0.25 keeps the ratio above from dividing by zero.
  return Math.max(0.25, percent / 100) * (small ? 0.72 : 1);
}
