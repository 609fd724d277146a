import { readNumber } from "../../../base/money";

const WIDE =
  /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]|\p{Emoji_Presentation}/u;

/** 2 for the full-width characters of East Asian scripts and for pictures, 0 for marks without a width. */
export function columnsOf(character: string): number {
  if (/^[\p{Mn}\p{Cf}]/u.test(character)) return 0;
  return WIDE.test(character) ? 2 : 1;
}

/** How many normal characters a text takes on paper. */
export function widthOf(text: string): number {
  // nearly every text
  if (/^[ -~]*$/.test(text)) return text.length;
  return [...text].reduce((sum, character) => sum + columnsOf(character), 0);
}

/**
 * Cuts text into lines of at most this width: between words, and within one only when it has no room on a line of its
 * own. All lines but the first can have another width, to leave room for their indent.
 */
export function wrapText(text: string, width: number, restWidth = width): string[] {
  const whole = text.replaceAll("\r", "");
  if (whole === "") return [];
  const lines: string[] = [];
  for (const line of whole.split("\n")) {
    let rest = line;
    do {
      const end = endOfLine(rest, lines.length === 0 ? width : restWidth);
      lines.push(end === rest.length ? rest : rest.slice(0, end).replace(/ +$/, ""));
      rest = rest.slice(end).replace(/^ +/, "");
    } while (rest !== "");
  }
  return lines;
}

function endOfLine(text: string, width: number): number {
  let used = 0;
  let end = 0;
  let afterWord = 0;
  for (const character of text) {
    used += columnsOf(character);
    if (used > width && end > 0) return character === " " ? end : afterWord || end;
    if (character === " " && text.slice(0, end).trim() !== "") afterWord = end;
    end += character.length;
  }
  return end;
}

/** The text, filled with blanks to this width. */
export function column(text: string, width: number): string {
  return text + blanks(width - widthOf(text));
}

export function blanks(count: number): string {
  return " ".repeat(Math.max(0, count));
}

/** "12.50", "-3.00": amounts stay exact until here, the only place that rounds them for paper. */
export function amountText(amount: number): string {
  return amount.toFixed(2);
}

/** "$12.50", "$-3.00" */
export function priceText(amount: number): string {
  return `$${amountText(amount)}`;
}

/** The first value that is there, be it 0 or empty text. */
export function firstPresent(...values: unknown[]): unknown {
  return values.find((value) => value !== undefined && value !== null);
}

/** A number's whole part between two bounds; `missing` when there is no readable number. */
export function wholeBetween(value: unknown, from: number, to: number, missing: number): number {
  const number = Math.floor(readNumber(value) ?? missing);
  return Math.min(to, Math.max(from, number));
}
