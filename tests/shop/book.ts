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
  /** Somebody wanted it voided. Whether the cloud agreed, it says itself. */
  isVoidAsked?: boolean;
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
