import { type Cents, fromCents } from "../../../../base/money";
import type { PaidField, Tender } from "../order-document";

interface TenderFacts {
  /** Where an order adds up what came this way. */
  field: PaidField;
  word: string;
  /** Where paper has another word for it. */
  paper?: string;
}

/** The ways to pay here. Whatever lists them, or the fields that only a payment may change, is made from this. */
export const TENDERS: Record<Tender, TenderFacts> = {
  cash: { field: "cashPaid", word: "Cash" },
  card: { field: "cardPaid", word: "Card", paper: "Credit Card" },
};

export const TENDER_NAMES = Object.keys(TENDERS) as Tender[];
export const isTender = (word: unknown): word is Tender => TENDER_NAMES.includes(word as Tender);
export const PAID_FIELDS = TENDER_NAMES.map((tender) => TENDERS[tender].field);

/** What came by each of them, as an order notes it. */
export function paidBy(ways: Record<Tender, Cents>): Record<PaidField, number> {
  const amounts = {} as Record<PaidField, number>;
  for (const tender of TENDER_NAMES) amounts[TENDERS[tender].field] = fromCents(ways[tender]);
  return amounts;
}

/** In a word what an order was paid by. Nothing while nothing was paid by any of them. */
export function paymentTypeOf(ways: Record<Tender, Cents>): Tender | "mixed" | undefined {
  const tenders = TENDER_NAMES.filter((tender) => ways[tender] > 0);
  return tenders.length > 1 ? "mixed" : tenders[0];
}
