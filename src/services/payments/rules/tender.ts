import type { Cents } from "../../../base/money";

/** What somebody is about to hand over: typed, tapped as a note, or simply what is due. */
export interface Tendered {
  /** Cents as digits. Empty while nothing was typed: then it is what is due, or one part of it. */
  digits: string;
  /** Somebody has used the keypad: then an empty amount stays empty. */
  isTyped?: boolean;
  /** A note was tapped: a digit after it is another amount, not more of it. */
  isNote?: boolean;
  /** How many equal parts are still to be paid. */
  parts?: number | undefined;
}

export function tenderedCents({ digits, parts }: Tendered, due: Cents): Cents {
  return digits === "" ? partOf(due, parts) : Number(digits);
}

/** Rounded down, so that the last part carries the cents that are left. */
export function partOf(due: Cents, parts = 1): Cents {
  return parts >= 2 ? Math.floor(due / parts) : due;
}

/** After a payment that left something due. */
export function nextTender({ parts = 1 }: Tendered): Tendered {
  return { digits: "", ...(parts > 2 && { parts: parts - 1 }) };
}

const NOTES = [5, 10, 20, 50, 100];

/** In whole dollars: what guests mostly hold out for this amount. */
export function cashSuggestions(due: Cents): number[] {
  const upTo = (step: number) => Math.ceil(due / (100 * step)) * step;
  const steps = [1, 5, 10, 20, 50, ...(due >= 5000 ? [100] : [])].map(upTo);
  const amounts = new Set([...steps, ...NOTES].filter((amount) => amount > 0 && amount * 100 >= due));
  return [...amounts].sort((one, other) => one - other);
}
