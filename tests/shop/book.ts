import type { Till } from "./browser/device";
import type { TakenPayment } from "./screens/counter";

/** What staff did and were told that it is done. In the end it has to be so everywhere. */
export interface BookedOrder {
  id: string;
  taken: Deed;
  lines: BookedLine[];
  /** Since when its lines are so. */
  changed: Deed;
  payments: BookedPayment[];
  /** Somebody wanted it voided. The cloud refuses that when money was taken, and says itself whether it did. */
  isVoidAsked?: boolean;
  /** Since when a till shows it so. */
  voided?: Deed;
  isGone?: boolean;
}

export type BookedPayment = TakenPayment & { taken: Deed };

export interface Deed {
  at: number;
  till: Till;
}

export interface BookedLine {
  itemId: string;
  quantity: number;
  priceCents: number;
}

/** As somebody would work it out on paper, with 8 % tax. */
export function totalCentsOf(lines: readonly BookedLine[]): number {
  const sum = lines.reduce((all, { quantity, priceCents }) => all + quantity * priceCents, 0);
  return Math.round((sum * 108) / 100);
}

export function sumOf(payments: readonly TakenPayment[]): number {
  return payments.reduce((all, { cents }) => all + cents, 0);
}
