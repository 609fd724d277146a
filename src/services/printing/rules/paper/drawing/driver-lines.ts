import type { DriverLine } from "../driver-lines";
import { createRoll, type PaperLine, type Style } from "./roll";

/** Draws driver lines as the driver of a printer with so many normal characters across the paper does. */
export function drawLines(lines: DriverLine[], fontSize: number, columns: number): PaperLine[] {
  const roll = createRoll(columns);
  const styleOf = (bold: boolean, scalePct: number): Style => {
    // a letter of the fixed-width fonts is 0.52 as wide as its size in points, and twice as high as wide
    const width = 0.52 * fontSize * (scalePct / 100) * (25.4 / 72) * 8;
    return { bold, underline: false, width, height: 2 * width };
  };
  for (const line of lines) {
    const segments = line.segments ?? [line];
    const right = line.rightText?.trim();
    roll.align = line.align;
    roll.spacing = styleOf(false, line.scalePct).height;
    segments.forEach((segment, index) => {
      const text = segment.text.trimEnd();
      const repeatsRight = right && index === segments.length - 1 && text.endsWith(right);
      const shown = repeatsRight ? text.slice(0, -right.length).trimEnd() : segment.text;
      for (const character of shown) roll.write(character, styleOf(segment.bold, segment.scalePct));
    });
    roll.endLine(roll.spacing, right ? { text: right, ...styleOf(line.bold, line.scalePct) } : undefined);
  }
  return roll.lines;
}
