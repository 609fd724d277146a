import { widthOf } from "../text";
import type { TypeSize } from "./steps";

/** Lines in scripts that printers have no letters for: they go as pictures, laid out as the printer's own letters. */

export interface Text {
  text: string;
  size: TypeSize;
  bold: boolean;
}

/** Measures are in dots of the print head. */
export interface Word {
  text: string;
  left: number;
  width: number;
  height: number;
  bold: boolean;
}

/** Row by row, 8 dots a byte, the leftmost in its highest bit. Nothing where nobody can draw. */
export type Paint = (words: Word[], width: number, height: number) => Uint8Array | undefined;

/** A printer's normal letter, and one of its small type. */
export const LETTER = { width: 12, height: 24 };
export const SMALL_LETTER = { width: 9, height: 17 };

/** Words of scripts that run from right to left stay together: each draws its own in the right order. */
const WORDS =
  / +|[\p{Script=Hebrew}\p{Script=Arabic}][\p{Script=Hebrew}\p{Script=Arabic}\p{M}]*(?: +[\p{Script=Hebrew}\p{Script=Arabic}\p{M}]+)*|[^ \p{Script=Hebrew}\p{Script=Arabic}]+/gu;

/** The commands that print the line; nothing when it cannot be drawn. */
export function toPictures(line: Text[], room: number, spacing: number, paint: Paint): string | undefined {
  const pictures = layOutWords(line, room).map((words) => {
    const width = Math.ceil(Math.max(...words.map((word) => word.left + word.width)) / 8);
    const height = Math.max(spacing, ...words.map((word) => word.height));
    const dots = paint(words, width * 8, height);
    const size = [width, 0, height % 256, Math.floor(height / 256)];
    return dots && `\x1dv0\0${toText(size)}${toText(dots)}`;
  });
  return pictures.includes(undefined) ? undefined : pictures.join("");
}

function layOutWords(line: Text[], room: number): Word[][] {
  const lines: Word[][] = [[]];
  let left = 0;
  for (const { text, size, bold } of line) {
    const letter = size.small ? SMALL_LETTER : LETTER;
    for (const word of text.match(WORDS) ?? []) {
      const width = Math.min(room, widthOf(word) * letter.width * size.width);
      const isBlank = word.trim() === "";
      if (!isBlank && left + width > room) {
        lines.push([]);
        left = 0;
      }
      if (!isBlank) {
        lines.at(-1)!.push({ text: word, left, width, height: letter.height * size.height, bold });
      }
      left += width;
    }
  }
  return lines.filter((words) => words.length > 0);
}

const toText = (bytes: Iterable<number>) => Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
