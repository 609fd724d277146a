import { LETTER, SMALL_LETTER } from "../picture";
import { isKnownTable, readCharacter } from "./characters";
import { type Align, createRoll, LINE_SPACING, type PaperLine } from "./roll";

const NORMAL = { bold: false, underline: false, smallFont: false, timesWide: 1, timesHigh: 1 };
const SIDES: Align[] = ["left", "center", "right"];

type Effect = (...parameters: [number, number, number, number, number]) => void;

/** The blade stands so far behind the head: a cut leaves the last 15 mm of the paper in the printer. */
const TO_BLADE = 120;
/** The table in which printers start. */
const FIRST_TABLE = 0;

/** Reads a job of ESC/POS bytes as a printer with so many normal characters across the paper does. */
export function readPaper(bytes: ArrayLike<number>, columns = 48): PaperLine[] {
  const roll = createRoll(columns);
  let style = { ...NORMAL };
  let table = FIRST_TABLE;

  function write(character: string) {
    const { bold, underline, smallFont, timesWide, timesHigh } = style;
    const { width, height } = smallFont ? SMALL_LETTER : LETTER;
    roll.write(character, { bold, underline, width: width * timesWide, height: height * timesHigh });
  }
  function cut(partial: boolean, toBlade = TO_BLADE) {
    if (roll.used > 0) roll.endLine();
    let at = roll.lines.length;
    for (let behind = 0; at > 0 && behind < toBlade; at--) behind += feedOf(roll.lines[at - 1]!);
    roll.lines.splice(at, 0, { kind: "cut", partial });
  }
  function openDrawer(connector: number, milliseconds: number) {
    roll.lines.push({ kind: "drawer", pin: connector % 48 === 0 ? 2 : 5, milliseconds });
  }

  /** By their first bytes. A command takes as many bytes after these as its effect has parameters. */
  const commands: Record<string, Effect> = {
    "09": () => {
      const stop = (Math.floor(roll.used / 96) + 1) * 96;
      while (roll.used < stop) write(" ");
    },
    "0a": () => roll.endLine(),
    "0d": () => {},
    "10 14 01": (connector, time) => openDrawer(connector, time * 100),
    "1b 21": (mode) => {
      style.smallFont = (mode & 0x01) > 0;
      style.bold = (mode & 0x08) > 0;
      style.timesHigh = mode & 0x10 ? 2 : 1;
      style.timesWide = mode & 0x20 ? 2 : 1;
      style.underline = (mode & 0x80) > 0;
    },
    "1b 2d": (dots) => {
      style.underline = dots % 48 > 0;
    },
    "1b 32": () => {
      roll.spacing = LINE_SPACING;
    },
    "1b 33": (dots) => {
      roll.spacing = dots;
    },
    "1b 40": () => {
      roll.reset();
      style = { ...NORMAL };
      table = FIRST_TABLE;
    },
    "1b 45": (value) => {
      style.bold = value % 2 === 1;
    },
    "1b 4a": (dots) => roll.endLine(dots),
    "1b 4d": (font) => {
      style.smallFont = font % 48 === 1;
    },
    "1b 61": (side) => {
      // in the middle of a line printers ignore it
      if (roll.used === 0) roll.align = SIDES[side % 48] ?? "left";
    },
    "1b 64": (count) => {
      for (let line = 0; line < Math.max(1, count); line++) roll.endLine();
    },
    "1b 70": (connector, on, _off) => openDrawer(connector, on * 2),
    "1b 74": (number) => {
      if (isKnownTable(number)) table = number;
      else roll.lines.push({ kind: "unknown", bytes: hex([0x1b, 0x74, number]) });
    },
    // the end of two-byte letters
    "1c 2e": () => {},
    "1d 21": (size) => {
      style.timesWide = (size >> 4) + 1;
      style.timesHigh = (size & 0x0f) + 1;
    },
    "1d 56 00": () => cut(false),
    "1d 56 01": () => cut(true),
    "1d 56 30": () => cut(false),
    "1d 56 31": () => cut(true),
    // these feed by themselves what the blade needs
    "1d 56 41": (_feed) => cut(false, 0),
    "1d 56 42": (_feed) => cut(true, 0),
    "1d 76 30": (_mode, width, widthHigh, height, heightHigh) => {
      if (roll.used > 0) roll.endLine();
      const across = width + 256 * widthHigh;
      // a job that was cut off has fewer rows than it says, which can be billions of dots
      const rows = Math.min(height + 256 * heightHigh, Math.ceil((bytes.length - at) / (across || 1)));
      const dots = take(across * rows);
      roll.lines.push({ kind: "picture", align: roll.align, width: across, height: rows, dots });
    },
  };

  let at = 0;
  const take = (count: number) => Array.from({ length: count }, () => bytes[at++] ?? 0);
  while (at < bytes.length) {
    if (bytes[at]! >= 0x20) {
      write(readCharacter(bytes[at++]!, table));
      continue;
    }
    const next = [bytes[at]!, bytes[at + 1] ?? 0, bytes[at + 2] ?? 0];
    const length = [3, 2, 1].find((count) => hex(next.slice(0, count)) in commands);
    const effect = length && commands[hex(next.slice(0, length))];
    if (effect && at + length + effect.length <= bytes.length) {
      take(length);
      effect(...(take(effect.length) as Parameters<Effect>));
    } else {
      const isPrefix = [0x10, 0x1b, 0x1c, 0x1d].includes(bytes[at]!);
      roll.lines.push({ kind: "unknown", bytes: hex(take(isPrefix ? 2 : 1)) });
    }
  }
  if (roll.used > 0) roll.endLine();
  return roll.lines;
}

function feedOf(line: PaperLine): number {
  if (line.kind === "text") return line.feed;
  return line.kind === "picture" ? line.height : 0;
}

function hex(bytes: number[]): string {
  return bytes.map((byte) => byte.toString(16).padStart(2, "0")).join(" ");
}
