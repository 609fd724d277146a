/*
 * Pins down what figuresOf shows for notes, typed amounts and shares when a fee of 3 percent falls
 * on one way to pay and not on the other.
 */
import { expect, test } from "vitest";
import type { Tender } from "../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../services/orders/today";
import { type ServiceFee, singleFeeFallback } from "../../services/payments/rules/service-fees";
import type { Tendered } from "../../services/payments/rules/tender";
import { figuresOf } from "./state";

const feeOn = (tenders: Partial<ServiceFee>) => ({
  ...singleFeeFallback(0),
  enabled: true,
  value: 3,
  ...tenders,
});
/**
 * The order gets its subtotal and total in dollars, while the digits of a tender and the results
 * are cents.
 */
const figures = (fee: ServiceFee, total: number, method: Tender | undefined, tender: Tendered) => {
  const payment = { reference: { orderId: "a" }, fees: [fee], isSplitting: false, change: 0, tender, method };
  return figuresOf({ subtotal: total, total } as TodayOrderRow, payment);
};

test("a note is cash, and gives change in a split, too; a card pays what is typed, or all that it has to", () => {
  const pay = (method: Tender, tender: Tendered) => figures(feeOn({}), 18.58, method, tender);
  const note = { digits: "1900", isNote: true };
  expect(pay("cash", note)).toMatchObject({ part: 1858, change: 42 });
  // 3 percent of 18.58 is 0.557, rounded to 56 cents, so 1858 becomes 1914. The note of 1900 would
  // not cover it, and is dropped for a card.
  expect(pay("card", note)).toMatchObject({ part: 1914, tendered: 1914 });
  expect(pay("cash", { ...note, parts: 2 })).toMatchObject({ part: 929, change: 971 });
  expect(pay("card", { digits: "1200", parts: 2 })).toMatchObject({ part: 1914, tendered: 1200 });
});

test("where cash has a fee, what the cashier reads adds up before he taps Cash, too", () => {
  const fee = feeOn({ applyCash: true, applyCard: false });
  const pay = (method: Tender | undefined, tender: Tendered) => figures(fee, 18.04, method, tender);
  const note = { digits: "2000", isNote: true };
  expect(pay(undefined, { digits: "" })).toMatchObject({ due: 1804, tendered: 1804, change: 0 });
  expect(pay(undefined, note)).toMatchObject({ due: 1858, tendered: 2000, change: 142, way: "cash" });
  // 1858 in three is 619.33, and the share is 619. Choosing parts counts as cash, so the fee is in
  // it before Cash is tapped.
  expect(pay(undefined, { digits: "", parts: 3 })).toMatchObject({ due: 1858, asked: 1858, tendered: 619 });
  expect(pay("card", note)).toMatchObject({ due: 1804, tendered: 1804, change: 0 });
});
