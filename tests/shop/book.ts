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
  /** Somebody split it at a terminal that is not here. */
  isSplit?: boolean;
  /** It is these, merged there. */
  sources?: BookedOrder[];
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

export function totalOf({ sources, lines }: BookedOrder): number {
  return sources ? sources.reduce((sum, source) => sum + totalOf(source), 0) : totalCentsOf(lines);
}

/** As somebody would work it out on paper, with 8 % tax. */
export function totalCentsOf(lines: readonly BookedLine[]): number {
  const sum = lines.reduce((all, { quantity, priceCents }) => all + quantity * priceCents, 0);
  return Math.round((sum * 108) / 100);
}

export function sumOf(payments: readonly TakenPayment[]): number {
  return payments.reduce((all, { cents }) => all + cents, 0);
}

/** The cloud refuses a void only when money was taken, or when the order has become others. */
export function mustBeVoid({ voided, payments, isSplit, sources }: BookedOrder): boolean {
  return voided !== undefined && payments.length === 0 && !isSplit && !sources;
}
