/*
 * Checks that cash taken for an order reaches the bills that replaced it. Each case puts the paid
 * order P beside its successors, asks for the moved payments of every bill still open, and reads
 * what that bill then shows as paid. The two payments of 15 cover P's 30, so the bills' amounts
 * must add up to 30 too.
 */
import { expect, test } from "vitest";
import { moneyOf } from "../money/money";
import type { OrderRow } from "../order-row";
import { movedPayments } from "./moved-payments";
import { rowOf, type TodayOrder } from "./today-order";

type Fields = Omit<OrderRow, "parentOrderId" | "mergedFrom"> & {
  parentOrderId?: string;
  mergedFrom?: string[];
};

/**
 * The id serves as subId as well, because tickets are sorted by that letter before money is
 * shared.
 */
const order = (id: string, total: number, fields: Fields = {}): TodayOrder => ({
  key: id,
  cloudId: id,
  names: [id],
  source: "cloud",
  placedAt: 1,
  changes: {},
  doc: { id, total, subId: id, ...fields } as OrderRow,
});
const cash = (id: string) => ({
  id,
  tender: "cash" as const,
  at: 1,
  details: { paymentId: id, applyAmount: 15 },
});
/** Two guests have paid for it here, a half each. */
const paid = { ...order("P", 30, { isSplitParent: true }), payments: [cash("one"), cash("two")] };
const [a, b] = [order("A", 10, { parentOrderId: "P" }), order("B", 20, { parentOrderId: "P" })];
/**
 * Copies the ticket, so that a and b stay open bills for the other cases.
 */
const gone = ({ doc, ...more }: TodayOrder, mark: Fields) => ({
  ...more,
  doc: { ...doc, ...mark } as OrderRow,
});

// In the second case A is replaced itself, so its 10 must pass through to C and D, 5 each.
test.each<[string, TodayOrder[], object]>([
  ["was split", [a, b], { A: 10, B: 20 }],
  [
    "was split, and its first ticket once more",
    [gone(a, { isSplitParent: true }), b, ...["C", "D"].map((id) => order(id, 5, { parentOrderId: "A" }))],
    { B: 20, C: 5, D: 5 },
  ],
  [
    "was split and put together again",
    [
      ...[a, b].map((each) => gone(each, { isMergedSource: true })),
      order("M", 30, { mergedFrom: ["A", "B"] }),
    ],
    { M: 30 },
  ],
])("all that was paid for an order stands on its bills when it %s", (_, others, shown) => {
  const all = [paid, ...others];
  const orders = { named: (id: string) => all.find(({ key }) => key === id), values: () => all };
  const bills = others.filter(({ doc }) => !doc.isSplitParent && !doc.isMergedSource);
  const money = bills.map((bill) => {
    const row = rowOf({ ...bill, payments: [...movedPayments(bill, orders)] });
    return [bill.key, moneyOf(row).paid / 100];
  });
  expect(Object.fromEntries(money)).toEqual(shown);
});
