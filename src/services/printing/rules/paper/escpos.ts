import { LATIN_TABLE, toLatin, toNearestLatin } from "./letters";
import { LETTER, type Paint, type Text, toPictures } from "./picture";
import type { Align, Step, TypeSize } from "./steps";

/** The printers' command language: text with command bytes between, one character for each byte. */
export const ESC_POS = {
  INIT: "\x1b@",
  ALIGN_LEFT: "\x1ba\x00",
  ALIGN_CENTER: "\x1ba\x01",
  ALIGN_RIGHT: "\x1ba\x02",
  FONT_NORMAL: "\x1b!\x00",
  FONT_LARGE: "\x1b!\x10",
  FONT_EXTRA_LARGE: "\x1b!\x30",
  CHAR_SIZE: (width: number, height: number) =>
    `\x1d!${String.fromCharCode((multiplier(width) - 1) * 16 + (multiplier(height) - 1))}`,
  BOLD_ON: "\x1bE\x01",
  BOLD_OFF: "\x1bE\x00",
  UNDERLINE_ON: "\x1b-\x01",
  UNDERLINE_OFF: "\x1b-\x00",
  CUT: "\x1dVA\x03",
  CUT_PARTIAL: "\x1dV\x01",
  CASH_DRAWER_0: "\x1bp\x00\x19\xfa",
  CASH_DRAWER_1: "\x1bp\x01\x19\xfa",
  /** Both pins, so that a drawer opens on whichever it hangs. */
  CASH_DRAWER: "\x1bp\x00\x19\xfa\x1bp\x01\x19\xfa",
  FEED: (lines: number) => `\x1bd${String.fromCharCode(lines || 1)}`,
  LINE_SPACING_DEFAULT: "\x1b2",
  LINE_SPACING: (dots: number) => `\x1b3${String.fromCharCode(Math.min(255, Math.max(0, dots || 0)))}`,
  SEPARATOR: `${"-".repeat(32)}\n`,
};

/** The only job that may open the cash drawer. */
export const DRAWER_JOB = ESC_POS.INIT + ESC_POS.CASH_DRAWER + ESC_POS.FEED(1);

const FONT_A = "\x1bM\x00";
const FONT_B = "\x1bM\x01";
const LINE_DOTS = 30;

/** Also for printers that start in a table of their own, or take every two bytes for one Chinese character. */
const IN_LATIN = `\x1c.\x1bt${String.fromCharCode(LATIN_TABLE)}`;

const ALIGN: Record<Align, string> = {
  left: ESC_POS.ALIGN_LEFT,
  center: ESC_POS.ALIGN_CENTER,
  right: ESC_POS.ALIGN_RIGHT,
};

export interface PrintedOn {
  /** Characters of normal type across the paper. */
  columns?: number;
  paint?: Paint;
}

export function toEscPos(steps: Step[], { columns = 48, paint = () => undefined }: PrintedOn = {}): string {
  let job = "";
  let spacing = LINE_DOTS;
  let [size, bold] = [NORMAL, false];
  let line: (string | Text)[] = [];

  const endLine = (end: string) => {
    const texts = line.filter((part) => typeof part !== "string");
    const isLatin = texts.every(({ text }) => toLatin(text) !== undefined);
    const pictures = isLatin ? undefined : toPictures(texts, columns * LETTER.width, spacing, paint);
    for (const part of line) {
      if (typeof part === "string") job += part;
      else if (pictures === undefined) job += toNearestLatin(part.text);
    }
    // a picture moves the paper by itself
    job += pictures === undefined ? end : pictures + (end === "\n" ? "" : end);
    line = [];
  };

  for (const step of steps) {
    if (step.step === "text") line.push({ text: step.text, size, bold });
    else if (step.step === "lineEnd") endLine("\n");
    else if (step.step === "feed" || step.step === "cut") endLine(command(step));
    else line.push(command(step));

    if (step.step === "reset") [size, bold, spacing] = [NORMAL, false, LINE_DOTS];
    else if (step.step === "size") [size, bold] = [step.size, false];
    else if (step.step === "bold") bold = step.on;
    else if (step.step === "lineSpacing") spacing = step.dots ?? LINE_DOTS;
  }
  endLine("");
  return job;
}

const NORMAL: TypeSize = { percent: 100, small: false, width: 1, height: 1 };

function command(step: Exclude<Step, { step: "text" | "lineEnd" }>): string {
  switch (step.step) {
    // never INIT: some printers are set to open the cash drawer on it
    case "reset":
      return (
        IN_LATIN + ESC_POS.FONT_NORMAL + ESC_POS.BOLD_OFF + ESC_POS.ALIGN_LEFT + ESC_POS.LINE_SPACING_DEFAULT
      );
    case "align":
      return ALIGN[step.align];
    case "size":
      // in this order: the size command chooses the normal type again
      return sizeCommand(step.size) + (step.size.small ? FONT_B : FONT_A);
    case "bold":
      return step.on ? ESC_POS.BOLD_ON : ESC_POS.BOLD_OFF;
    case "lineSpacing":
      return step.dots === undefined ? ESC_POS.LINE_SPACING_DEFAULT : ESC_POS.LINE_SPACING(step.dots);
    case "feed":
      return ESC_POS.FEED(step.lines);
    case "cut":
      return ESC_POS.CUT_PARTIAL;
  }
}

function sizeCommand({ width, height }: TypeSize): string {
  if (width === 1 && height === 1) return ESC_POS.FONT_NORMAL;
  if (width === 1 && height === 2) return ESC_POS.FONT_LARGE;
  if (width === 2 && height === 2) return ESC_POS.FONT_EXTRA_LARGE;
  return ESC_POS.FONT_NORMAL + ESC_POS.CHAR_SIZE(width, height);
}

function multiplier(value: number): number {
  return Math.min(8, Math.max(1, Math.trunc(value || 1)));
}

export function toBytes(job: string): number[] {
  return Array.from(job, (character) => character.charCodeAt(0) & 0xff);
}
