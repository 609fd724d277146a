/*
 * Checks the amounts a cashier is offered or asks for: notes to tap, equal parts of a bill, and
 * what is due once fees are added. All but the notes are in cents.
 */
import { expect, test } from "vitest";
import type { OrderDoc } from "../../orders/rules/order-document";
import { dueOf } from "./due";
import { singleFeeFallback } from "./service-fees";
import { cashSuggestions, nextTender, type Tendered, tenderedCents } from "./tender";

// Each step rounds the amount up to its multiple, and plain notes that cover it join in: 2003
// gives 21, 25, 30, 40 and 50, then the 100.
test.each([
  [2003, [21, 25, 30, 40, 50, 100]],
  [15000, [150, 160, 200]],
  [50, [1, 5, 10, 20, 50, 100]],
  [2000, [20, 50, 100]],
])("the notes that guests hold out for %i cents", (due, amounts) => {
  expect(cashSuggestions(due)).toEqual(amounts);
});

// The last part has no count any more, so it takes the whole rest: 334.
test("parts of a bill add up to it", () => {
  let tender: Tendered = { digits: "", parts: 3 };
  let due = 1000;
  const paid: number[] = [];
  while (due > 0) {
    const part = tenderedCents(tender, due);
    paid.push(part);
    due -= part;
    tender = nextTender(tender);
  }
  expect(paid).toEqual([333, 333, 334]);
});

test("a payment brings the fees of its kind along, once", () => {
  const order: OrderDoc = { subtotal: 20, tax: 1.6, total: 21.6 };
  const fees = [{ ...singleFeeFallback(0), enabled: true, value: 3, applyCash: false }];
  expect(dueOf(order, "card", fees)).toMatchObject({ due: 2225, total: 2225 });
  expect(dueOf(order, "cash", fees).due).toBe(2160);
  // The fee is already in this total, so 22.25 less 10 leaves 12.25.
  const paid: OrderDoc = {
    ...order,
    total: 22.25,
    serviceFees: dueOf(order, "card", fees).fees,
    cardPaid: 10,
  };
  expect(dueOf(paid, "card", fees)).toMatchObject({ due: 1225, fees: [] });
  expect(dueOf({ ...paid, cardPaid: 22.25 }, "card", fees).due).toBe(0);
  const onlyAddition = { ...order, cashPaid: 21.6, addons: [{ total: 2 }] };
  expect(dueOf(onlyAddition, "card", fees)).toMatchObject({ due: 200, fees: [] });
});
