import { parseMoney, readNumber } from "../../../base/money";

const WIDE = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]/;

/** How many normal characters a text takes on paper: Chinese ones and their like take two each. */
export function widthOf(text: string): number {
  let width = text.length;
  if (WIDE.test(text)) for (const character of text) if (WIDE.test(character)) width++;
  return width;
}

/**
 * Cuts text into lines of at most this width, without regard to words: a kitchen label is read as a whole, and
 * every character of a line is worth its place on paper.
 */
export function wrapText(text: string, width: number): string[] {
  const whole = text.replaceAll("\r", "");
  if (whole === "") return [];
  return whole.split("\n").flatMap((line) => {
    const pieces = [""];
    let used = 0;
    for (const character of line) {
      const taken = widthOf(character);
      if (used + taken > width) {
        pieces.push("");
        used = 0;
      }
      pieces[pieces.length - 1] += character;
      used += taken;
    }
    return pieces;
  });
}

/** The same with all lines but the first cut shorter, to leave room for their indent. */
export function wrapHanging(text: string, width: number, restWidth: number): string[] {
  const [first = ""] = wrapText(text, width);
  const rest = text.slice(first.length).replace(/^\n/, "");
  return [first, ...wrapText(rest, restWidth)];
}

/** The text in exactly this width, cut or filled with blanks. */
export function column(text: string, width: number): string {
  const [kept = ""] = wrapText(text, width);
  return kept + blanks(width - widthOf(kept));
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
export function moneyNum(value: unknown): number {
  return parseMoney(value) ?? 0;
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
