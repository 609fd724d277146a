import { columnsOf } from "../../text";
import { LETTER } from "../picture";

/**
 * What comes out of a receipt printer, line by line. Sizes are in dots of the print head, 8 to the millimetre:
 * a normal character is 12 wide and 24 high, one of the small font 9 and 17.
 */
export type PaperLine =
  | TextLine
  | PictureLine
  | { kind: "cut"; partial: boolean }
  | { kind: "drawer"; pin: 2 | 5; milliseconds: number }
  /** The printer was initialised, which opens the cash drawer on some models. */
  | { kind: "reset" }
  /** A command that this printer does not know. What follows it prints as text, as it would on paper. */
  | { kind: "unknown"; bytes: string };

export interface TextLine {
  kind: "text";
  text: string;
  align: Align;
  runs: Run[];
  /** Stands flush right on the same line. */
  right?: Run;
  /** How far the paper moves. */
  feed: number;
}

export interface PictureLine {
  kind: "picture";
  align: Align;
  /** In bytes of 8 dots. */
  width: number;
  height: number;
  /** Row by row. */
  dots: number[];
}

export type Align = "left" | "center" | "right";

export interface Style {
  bold: boolean;
  underline: boolean;
  width: number;
  height: number;
}

/** Characters of one line that look alike. */
export interface Run extends Style {
  text: string;
}

/** The part of the paper that the head reaches, for so many normal characters. */
export const printableDots = (columns: number) => columns * LETTER.width;

export const LINE_SPACING = 30;

/** The paper under the head: characters become lines, which break where the paper ends. */
interface Roll {
  lines: PaperLine[];
  align: Align;
  spacing: number;
  /** Dots that the current line has used. */
  used: number;
  write(character: string, style: Style): void;
  /** Moves the paper by the line spacing or the given dots, and never by less than its text is high. */
  endLine(dots?: number, right?: Run): void;
  reset(): void;
}

export function createRoll(columns: number): Roll {
  const room = printableDots(columns);
  let runs: Run[] = [];
  const roll: Roll = {
    lines: [],
    align: "left",
    spacing: LINE_SPACING,
    used: 0,
    write(character, style) {
      const width = columnsOf(character) * style.width;
      if (roll.used > 0 && roll.used + width > room) roll.endLine();
      const last = runs.at(-1);
      if (last && looksLike(last, style)) last.text += character;
      else runs.push({ text: character, ...style });
      roll.used += width;
    },
    endLine(dots = roll.spacing, right) {
      const text = runs.map((run) => run.text).join("");
      const feed = Math.max(dots, ...runs.map((run) => run.height));
      roll.lines.push({ kind: "text", text, align: roll.align, runs, ...(right && { right }), feed });
      runs = [];
      roll.used = 0;
    },
    reset() {
      runs = [];
      Object.assign(roll, { align: "left", spacing: LINE_SPACING, used: 0 });
      roll.lines.push({ kind: "reset" });
    },
  };
  return roll;
}

function looksLike(one: Style, other: Style): boolean {
  return (
    one.bold === other.bold &&
    one.underline === other.underline &&
    one.width === other.width &&
    one.height === other.height
  );
}
