import { columnsOf, widthOf as columnsOfText } from "../../text";
import { type PaperLine, type PictureLine, printableDots, type Run, type TextLine } from "./roll";

/** The head leaves 4 mm free on both sides of the paper. */
const MARGIN = 32;
const NOTE_HEIGHT = 44;

/** Within the drawing, so that it looks the same as a picture of its own. */
const STYLE = `
  .ink { font-family: "DejaVu Sans Mono", Menlo, Consolas, monospace; fill: #23262b; white-space: pre; }
  .bold { font-weight: 700; fill: #000; }
  .underline { text-decoration: underline; }
  .dots { stroke: #000; stroke-width: 1.3; }
  .note text { font: 600 20px Inter, system-ui, sans-serif; text-anchor: middle; fill: #43506a; }
  .note rect { fill: #e9edf5; }
  .note path { stroke: #98a2b3; stroke-width: 2; stroke-dasharray: 10 8; }
  .cut rect { fill: #fffefb; }
  .drawer rect { fill: #dbe7ff; }
  .drawer text { fill: #1d4fb8; }
  .unknown rect { fill: #ffe9c7; }
  .unknown text { fill: #7a4a00; }
`;

/** How wide the drawn paper is, in millimetres. */
export function drawnWidth(columns: number): number {
  // a head with fewer letters on the wide paper has larger dots
  return columns > 40 ? 80 : (printableDots(columns) + 2 * MARGIN) / 8;
}

/** Draws the paper as SVG, one unit a dot, so that every character stands and measures as the printer sets it. */
export function drawPaper(lines: PaperLine[], columns: number): string {
  const room = printableDots(columns);
  let top = MARGIN;
  const parts = lines.map((line) => {
    const from = top;
    if (line.kind === "text") {
      top += line.feed;
      // the letters come first, then the rest of the feed
      return drawText(line, from + Math.max(0, ...line.runs.map((run) => run.height)), room);
    }
    if (line.kind === "picture") {
      top += line.height;
      return drawPicture(line, from, room);
    }
    top += NOTE_HEIGHT;
    return drawNote(line, from, room);
  });
  const [width, height] = [room + 2 * MARGIN, Math.ceil(top + MARGIN)];
  const size = `width="${width * 0.7}" height="${height * 0.7}" viewBox="0 0 ${width} ${height}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><style>${STYLE}</style>${parts.join("")}</svg>`;
}

const widthOf = (run: Run) => columnsOfText(run.text) * run.width;

function drawText(line: TextLine, bottom: number, room: number): string {
  const free = room - line.runs.reduce((sum, run) => sum + widthOf(run), 0);
  let x = MARGIN + { left: 0, center: free / 2, right: free }[line.align];
  const runs = line.runs.flatMap(apartByWidth).map((run) => {
    const drawn = drawRun(run, x, bottom);
    x += widthOf(run);
    return drawn;
  });
  if (line.right) runs.push(drawRun(line.right, MARGIN + room - widthOf(line.right), bottom));
  return runs.join("");
}

/** Squeezed together, wide characters and others would not stand in the columns that a printer gives them. */
function apartByWidth(run: Run): Run[] {
  const parts: Run[] = [];
  for (const character of run.text) {
    const last = parts.at(-1);
    if (last && [0, columnsOf(last.text)].includes(columnsOf(character))) last.text += character;
    else parts.push({ ...run, text: character });
  }
  return parts;
}

function drawRun(run: Run, x: number, bottom: number): string {
  const looks = `${run.bold ? " bold" : ""}${run.underline ? " underline" : ""}`;
  const place = `x="${round(x)}" y="${round(bottom - run.height * 0.22)}"`;
  // the length squeezes or widens the letters, which is how a printer makes them twice as high or wide
  const size = `font-size="${round(run.height * 0.83)}" textLength="${round(widthOf(run))}"`;
  return `<text class="ink${looks}" ${place} ${size} lengthAdjust="spacingAndGlyphs">${escapeText(run.text)}</text>`;
}

/** Each row of dots as the strokes that it consists of. */
function drawPicture({ align, width, height, dots }: PictureLine, top: number, room: number): string {
  const free = room - width * 8;
  const left = MARGIN + { left: 0, center: free / 2, right: free }[align];
  const isBlack = (x: number, y: number) =>
    x < width * 8 && ((dots[y * width + (x >> 3)] ?? 0) & (0x80 >> (x & 7))) > 0;
  let strokes = "";
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width * 8; x++) {
      const from = x;
      while (isBlack(x, y)) x++;
      if (x > from) strokes += `M${from} ${y}h${x - from}`;
    }
  }
  return `<path class="dots" transform="translate(${left} ${top + 0.5})" d="${strokes}"/>`;
}

type Note = Exclude<PaperLine, TextLine | PictureLine>;

function drawNote(line: Note, top: number, room: number): string {
  const middle = MARGIN + room / 2;
  const width = line.kind === "cut" ? 150 : room;
  const dashes = line.kind === "cut" ? `<path d="M0 ${top + 22}H${room + 2 * MARGIN}"/>` : "";
  const box = `<rect x="${middle - width / 2}" y="${top + 5}" width="${width}" height="34" rx="8"/>`;
  return `<g class="note ${line.kind}">${dashes}${box}<text x="${middle}" y="${top + 29}">${nameOf(line)}</text></g>`;
}

function nameOf(line: Note): string {
  switch (line.kind) {
    case "cut":
      return line.partial ? "partial cut" : "cut";
    case "drawer":
      return `cash drawer opens (pin ${line.pin}, ${line.milliseconds} ms)`;
    case "reset":
      return "printer reset";
    case "unknown":
      return `unknown command ${line.bytes}`;
  }
}

const round = (value: number) => Math.round(value * 10) / 10;

/** Without what no drawing may hold, such as half a character: it would not show at all. */
export function escapeText(text: string): string {
  return text
    .replace(/[\p{Surrogate}\p{Control}\ufffe\uffff]/gu, "")
    .replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}
