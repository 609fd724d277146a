import type { PrintedOn } from "./rules/paper/escpos";
import type { Paint, Word } from "./rules/paper/picture";
import { type PrinterConfig, paperChars } from "./rules/printer-config";

const FAMILY = '"DejaVu Sans Mono", Consolas, Menlo, monospace';

/** What a printer's job has to know of its paper, on a device that can draw. */
export const printedOn = (config: Partial<PrinterConfig>): PrintedOn => ({
  columns: paperChars(config),
  paint: paintWords,
});

/** Draws words as a thermal head prints them: each dot is black or white. */
const paintWords: Paint = (words, width, height) => {
  const context =
    typeof OffscreenCanvas === "undefined"
      ? undefined
      : new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true });
  if (!context) return undefined;
  context.fillStyle = "#fff";
  context.fillRect(0, 0, width, height);
  context.fillStyle = "#000";
  const line = Math.max(...words.map((word) => word.height));
  for (const word of words) drawWord(context, word, line * 0.8);
  const { data } = context.getImageData(0, 0, width, height);
  const dots = new Uint8Array((width / 8) * height);
  for (let dot = 0; dot < width * height; dot++) {
    const [red = 0, green = 0, blue = 0] = data.subarray(dot * 4, dot * 4 + 3);
    if (red * 0.3 + green * 0.59 + blue * 0.11 < 150) dots[dot >> 3]! |= 0x80 >> (dot & 7);
  }
  return dots;
};

function drawWord(context: OffscreenCanvasRenderingContext2D, word: Word, baseline: number): void {
  const { text, left, width, height, bold } = word;
  context.save();
  context.font = `${bold ? "bold " : ""}${height * 0.83}px ${FAMILY}`;
  context.translate(left, baseline);
  // squeezed into the columns that the printer's letters would have; joined letters fall apart when widened
  context.scale(Math.min(1.2, width / context.measureText(text).width), 1);
  context.fillText(text, 0, 0);
  context.restore();
}
