import { LATIN_LETTERS, LATIN_TABLE } from "../letters";

/** Which characters a receipt printer prints for the bytes it gets. */

const PC437 =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0";
const PC850 =
  "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0";

/** Code tables by the number that selects them. */
const TABLES: Record<number, string | InstanceType<typeof TextDecoder>> = {
  0: PC437,
  2: PC850,
  [LATIN_TABLE]: LATIN_LETTERS,
  17: new TextDecoder("ibm866"),
  19: PC850.replace("ı", "€"),
  39: new TextDecoder("iso-8859-2"),
  45: new TextDecoder("windows-1250"),
  46: new TextDecoder("windows-1251"),
  47: new TextDecoder("windows-1253"),
  48: new TextDecoder("windows-1254"),
};

export const isKnownTable = (table: number) => table in TABLES;

/** What a printer prints for a byte. It knows nothing of letters that take several. */
export function readCharacter(byte: number, table: number): string {
  if (byte < 0x80) return String.fromCharCode(byte);
  const letters = TABLES[table]!;
  return typeof letters === "string" ? letters[byte - 0x80]! : letters.decode(Uint8Array.of(byte));
}
