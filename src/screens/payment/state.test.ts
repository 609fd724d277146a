import { expect, test } from "vitest";
import type { Tender } from "../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../services/orders/today";
import { singleFeeFallback } from "../../services/payments/rules/service-fees";
import type { Tendered } from "../../services/payments/rules/tender";
import { figuresOf } from "./state";

test("a note is cash, and gives change in a split, too; a card pays what is typed, or all that it has to", () => {
  const order = { subtotal: 17.2, tax: 1.38, total: 18.58 } as TodayOrderRow;
  const fees = [{ ...singleFeeFallback(0), enabled: true, value: 3 }];
  const figures = (method: Tender, tender: Tendered) =>
    figuresOf(order, { reference: { orderId: "a" }, fees, isSplitting: false, change: 0, tender, method });
  const note = { digits: "1900", isNote: true };
  expect(figures("cash", note)).toMatchObject({ part: 1858, change: 42 });
  expect(figures("card", note)).toMatchObject({ part: 1914, tendered: 1914 });
  expect(figures("cash", { ...note, parts: 2 })).toMatchObject({ part: 929, change: 971 });
  expect(figures("card", { digits: "1200", parts: 2 })).toMatchObject({ part: 1914, tendered: 1200 });
});
