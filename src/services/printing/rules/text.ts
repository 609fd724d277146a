import { parseMoney, readNumber } from "../../../base/money";
import { textOf } from "../../../base/text";

/**
 * Cuts text into lines of exactly this many characters, without regard to words: a kitchen label is read as a
 * whole, and every character of a line is worth its place on paper.
 */
export function wrapText(text: string, width: number): string[] {
  const whole = text.replaceAll("\r", "");
  if (whole === "") return [];
  return whole.split("\n").flatMap((line) => {
    if (line === "") return [""];
    const pieces: string[] = [];
    for (let start = 0; start < line.length; start += width) pieces.push(line.slice(start, start + width));
    return pieces;
  });
}

/** The same with all lines but the first cut shorter, to leave room for their indent. */
export function wrapHanging(text: string, width: number, restWidth: number): string[] {
  const [first = ""] = wrapText(text, width);
  const rest = text.slice(first.length).replace(/^\n/, "");
  return [first, ...wrapText(rest, restWidth)];
}

/** The text in exactly this many characters, cut or filled with blanks. */
export function column(text: string, width: number): string {
  return text.slice(0, width).padEnd(width);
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

/** An amount on a receipt: what cannot be read is 0 and stops no print. */
export function moneyOf(value: unknown): number {
  return parseMoney(value) ?? 0;
}

/** The first value that is there, be it 0 or empty text. */
export function firstPresent(...values: unknown[]): unknown {
  return values.find((value) => value !== undefined && value !== null);
}

/** A word that is compared: trimmed, in small letters. */
export function wordOf(value: unknown): string {
  return textOf(value).toLowerCase();
}

/** A number's whole part between two bounds; `missing` when there is no readable number. */
export function wholeBetween(value: unknown, from: number, to: number, missing: number): number {
  const number = Math.floor(readNumber(value) ?? missing);
  return Math.min(to, Math.max(from, number));
}
