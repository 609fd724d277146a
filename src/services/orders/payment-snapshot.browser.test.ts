/*
 * Checks payment snapshots through the browser's real `localStorage`, which is emptied before each
 * test as the entries would outlast it. One test follows the keys and amounts, the other how long
 * an edit withstands a fresh store.
 */
import { beforeEach, expect, test } from "vitest";
import { MINUTE } from "../../base/time";
import { keepPaymentSnapshots, readPaymentSnapshot, storePaymentSnapshot } from "./payment-snapshot";
import type { OrderRow } from "./rules/order-row";

beforeEach(() => localStorage.clear());

const soup = { lineId: "1", name: "Soup", totalPrice: 20 };
const order = { id: "K7", orderNumber: "#20260118-004", items: [soup], total: 20, cashPaid: 7.5 } as OrderRow;

test("an order's snapshot says what is due, under its number and its id", () => {
  const key = storePaymentSnapshot(order);
  expect(Object.keys(localStorage).sort()).toEqual([key, "ps:paymentLocalSnapshot:v1:K7"]);
  expect(JSON.parse(localStorage[key])).toMatchObject({
    remainingDue: 12.5,
    balanceDueCents: 1250,
    paidCents: 750,
  });
  // a till's short numbers return the next day
  const [former, next] = ["draft_1", "draft_2"].map(
    (id) => ({ ...order, id, orderNumber: "12" }) as OrderRow,
  );
  // Both drafts share the key of number 12, so the second finds this entry and must refuse it by
  // its `orderId`.
  storePaymentSnapshot(former!);
  expect([former, next].map((one) => readPaymentSnapshot(one!)?.orderId)).toEqual(["draft_1", undefined]);
  keepPaymentSnapshots([order]);
  expect(Object.keys(localStorage)).toHaveLength(2);
});

test.each([
  ["stays while the order may not show it yet", 1, {}, 30],
  ["is renewed when the payment opens", 1, { isOpening: true }, 20],
  ["is over after two minutes", 2, {}, 20],
])("an edit %s", (_, minutes, options, total) => {
  const now = Date.now();
  const key = storePaymentSnapshot(order);
  const edit = { optimisticSource: "m2_edit", optimisticAt: now - minutes * MINUTE, total: 30 };
  // Only the entry under the number is edited; reading tries that key before the id's.
  localStorage[key] = JSON.stringify({ ...JSON.parse(localStorage[key]), ...edit });
  // Passing the same `now` makes the age exactly two minutes, which no longer counts as under two.
  storePaymentSnapshot(order, { now, ...options });
  expect(readPaymentSnapshot(order)?.total).toBe(total);
});
