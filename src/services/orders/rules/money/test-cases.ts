import type { OrderDoc } from "../order-document";
import type { OrderRow } from "../order-row";
import { rowOf } from "../today/today-order";
import file from "./cases.json";
import type { OrderMoney } from "./money";
import type { Payment } from "./pay";

/** Telling orders with what every reader says of them, but for what `elsewhere` names. */
export interface MoneyCase {
  shows: string;
  /** As the board has them: an order, or one with its tickets. */
  rows: OrderRow[];
  money: OrderMoney;
  elsewhere: {
    tab?: "paid" | "unpay";
    footer?: { canPay: boolean };
    paymentBox?: Partial<OrderMoney>;
    paper?: Partial<OrderMoney>;
  };
}

interface Stored extends Omit<MoneyCase, "rows" | "money" | "elsewhere"> {
  order?: OrderDoc;
  orders?: OrderDoc[];
  /** Changed on this device and not sent yet. */
  edit?: OrderDoc;
  /** Payments in this device's queue. */
  waiting?: Payment[];
  money: Partial<OrderMoney>;
  elsewhere?: MoneyCase["elsewhere"];
}

export const MONEY_CASES: MoneyCase[] = (file.cases as unknown as Stored[]).map(
  ({ shows, order, orders = [order!], edit, waiting = [], money, elsewhere = {} }) => ({
    shows,
    rows: orders.map((doc) =>
      rowOf({
        key: "20260118:K1",
        source: "cloud",
        names: ["K1"],
        placedAt: 0,
        doc: { ...doc, id: "K1" },
        changes: edit ? { edit: { patch: edit, at: 1 } } : {},
        payments: waiting.map((payment) => ({ id: payment.details.paymentId!, ...payment })),
      }),
    ),
    money: { ...file.nothing, ...money } as OrderMoney,
    elsewhere,
  }),
);
