import { TENDER_NAMES } from "../../../services/orders/rules/money/tenders";
import type { Tender } from "../../../services/orders/rules/order-document";
import { deductionText, formatCurrency } from "../texts";
import type { Figures } from "./summary";

/** The figures as people read them. Cards and paper take their words and amounts from here. */

interface FigureText {
  card: string;
  /** Where paper has another word for it. */
  paper?: string;
  as?: "count" | "deduction";
}

const TEXTS: Record<keyof Figures, FigureText> = {
  subtotal: { card: "Subtotal (excl. tip)", paper: "Subtotal" },
  tax: { card: "Tax" },
  grossSales: { card: "Gross Sales" },
  netSales: { card: "Net Sales" },
  cashOnHand: { card: "Cash on Hand" },
  payout: { card: "Payout" },
  refundTotal: { card: "Refund Total", as: "deduction" },
  refundCash: { card: "Refund Cash", as: "deduction" },
  refundCard: { card: "Refund Card", as: "deduction" },
  refundCount: { card: "Refund Count", as: "count" },
  cash: { card: "Cash" },
  card: { card: "Card" },
  tip: { card: "Tip" },
  discount: { card: "Discount", as: "deduction" },
  orders: { card: "Orders", as: "count" },
  average: { card: "Avg Orders", paper: "Avg Order" },
  deliverySubtotal: { card: "Delivery Subtotal (OrderOut)" },
  deliveryAfterDeduction: { card: "Delivery After Deduction (65%)" },
  salesBase: { card: "Subtotal + Delivery After Deduction" },
};

/** Where each way to pay has the figure of what went back by it. */
const REFUNDS: Record<Tender, keyof Figures> = { cash: "refundCash", card: "refundCard" };

/** What becomes of the money, as screen and paper list it. */
export const MONEY: readonly (keyof Figures)[] = [
  ...(["payout", "refundTotal"] as const),
  ...TENDER_NAMES.map((tender) => REFUNDS[tender]),
  "refundCount",
  ...TENDER_NAMES,
  ...(["tip", "discount", "orders", "average"] as const),
];

export interface Card {
  name: keyof Figures;
  label: string;
  value: string;
  isDeduction: boolean;
}

export function cardOf(figures: Figures, name: keyof Figures): Card {
  const { card, as } = TEXTS[name];
  const amount = figures[name];
  const value =
    as === "count" ? String(amount) : as === "deduction" ? deductionText(amount) : formatCurrency(amount);
  return { name, label: card, value, isDeduction: as === "deduction" && amount !== 0 };
}

/** "Net Sales: $120.00" */
export function paperLine(figures: Figures, name: keyof Figures): string {
  const { label, value } = cardOf(figures, name);
  return `${TEXTS[name].paper ?? label}: ${value}`;
}
