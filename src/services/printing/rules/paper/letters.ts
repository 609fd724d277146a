import { columnsOf } from "../text";

/** The code table of Western letters, in which every job is written: Windows-1252. */
export const LATIN_TABLE = 16;

/** What the table has from byte 0x80 on. Written out, since some versions of Node.js decode it as another one. */
export const LATIN_LETTERS =
  "€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ" +
  String.fromCharCode(...Array.from({ length: 96 }, (_, at) => 0xa0 + at));
const BYTES = new Map([...LATIN_LETTERS].map((letter, at) => [letter, String.fromCharCode(128 + at)]));

/** The text as a printer takes it, one character a byte; nothing when it has letters that the table lacks. */
export function toLatin(text: string): string | undefined {
  const bytes = [...withPlainSigns(text)].map((letter) => (letter < "\x80" ? letter : BYTES.get(letter)));
  return bytes.includes(undefined) ? undefined : bytes.join("");
}

/** For a line that cannot be printed in any other way: question marks take the place of what is missing. */
export function toNearestLatin(text: string): string {
  return [...withPlainSigns(text)].map((letter) => toLatin(letter) ?? "?".repeat(columnsOf(letter))).join("");
}

/** Letters in one piece, and the blanks and hyphens that look like the usual ones in their place. */
function withPlainSigns(text: string): string {
  return text
    .normalize("NFC")
    .replace(/\p{Zs}/gu, " ")
    .replace(/[\u2010-\u2012\u2212]/g, "-")
    .replace(/\p{Cf}/gu, "");
}
