/**
 * Which characters a receipt printer prints for the bytes it gets, and how many columns each takes.
 */

const PC437 =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";
const PC850 =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0";

/** Code tables by the number that selects them. */
const TABLES: Record<number, string | InstanceType<typeof TextDecoder>> = {
  0: PC437,
  2: PC850,
  16: new TextDecoder("windows-1252"),
  17: new TextDecoder("ibm866"),
  19: PC850.replace("ı", "€"),
  39: new TextDecoder("iso-8859-2"),
  45: new TextDecoder("windows-1250"),
  46: new TextDecoder("windows-1251"),
  47: new TextDecoder("windows-1253"),
  48: new TextDecoder("windows-1254"),
};

export const isKnownTable = (table: number) => table in TABLES;

/** The table our printers are set to: screens send Western letters as their single Latin byte. */
export const LATIN_TABLE = 16;

/** The character that starts at this byte, and the number of bytes that it takes. */
export function readCharacter(bytes: ArrayLike<number>, at: number, table: number): [string, number] {
  const first = bytes[at]!;
  if (first < 0x80) return [String.fromCharCode(first), 1];
  // other scripts come as UTF-8; characters below 0x100 never do, so a first byte below 0xC4 is a letter
  const length = first >= 0xf0 ? 4 : first >= 0xe0 ? 3 : first >= 0xc4 ? 2 : 1;
  const sequence = Uint8Array.from({ length }, (_, index) => bytes[at + index] ?? 0);
  if (length > 1 && sequence.subarray(1).every((byte) => byte >> 6 === 0b10)) {
    return [new TextDecoder().decode(sequence), length];
  }
  const letters = TABLES[table]!;
  return [typeof letters === "string" ? letters[first - 0x80]! : letters.decode(sequence.subarray(0, 1)), 1];
}

/** 2 for the full-width characters of East Asian scripts and for pictures, 0 for marks without a width. */
export function columnsOf(character: string): number {
  if (/^[\p{Mn}\p{Cf}]/u.test(character)) return 0;
  const wide =
    /^[\p{Script=Han}\p{Script=Hangul}\p{Script=Hiragana}\p{Script=Katakana}\p{Emoji_Presentation}\u3000-\u303f\uff01-\uff60]/u;
  return wide.test(character) ? 2 : 1;
}
