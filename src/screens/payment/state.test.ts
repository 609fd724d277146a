import { expect, test } from "vitest";
import type { TodayOrderRow } from "../../services/orders/today";
import { singleFeeFallback } from "../../services/payments/rules/service-fees";
import { figuresOf } from "./state";

test("a guest whose note was tapped, and who pays by card after all, pays the card's fee in full", () => {
  const order = { subtotal: 17.2, tax: 1.38, total: 18.58 } as TodayOrderRow;
  const fees = [{ ...singleFeeFallback(0), enabled: true, value: 3 }];
  const tender = { digits: "1900", isNote: true };
  const payment = { reference: { orderId: "a" }, tender, fees, isSplitting: false, change: 0 };
  expect(figuresOf(order, { ...payment, method: "cash" })).toMatchObject({ tendered: 1900, change: 42 });
  expect(figuresOf(order, { ...payment, method: "card" })).toMatchObject({ due: 1914, tendered: 1914 });
});
