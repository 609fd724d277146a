/*
 * Checks that orders and payment messages become the right ledger operations, by folding those
 * operations and looking at the order that results. Each test opens a ledger from a row, lets
 * steps add operations, and compares amounts in cents. Several run the same step twice, because a
 * message or edit that is repeated must add nothing.
 */
import { expect, test } from "vitest";
import { foldOrder } from "../../../ledger/rules/fold";
import type { NewOp, OrderOp } from "../../../ledger/rules/operations";
import type { OrderSnapshot } from "../../../ledger/rules/snapshot";
import type { OrderItem } from "../order-document";
import type { OrderRow } from "../order-row";
import { opsOfEdit } from "./lines";
import { type NewDiscount, openingOf, opsOfCash, opsOfPayLater, type PaidInAll, readDiscount } from "./ops";

/** The order as the ledger has it, after one step follows on the other. */
function ledgerOrder(row: OrderRow, ...steps: ((order: OrderSnapshot) => NewOp[])[]): OrderSnapshot {
  const ops: OrderOp[] = [];
  const record = (op: NewOp) => {
    const place = ops.length + 1;
    const envelope = { opId: `op_${place}`, orderId: "K1", branchCode: "MAIN", deviceId: "till" };
    ops.push({ ...op, ...envelope, localSeq: place, emittedAt: place } as OrderOp);
  };
  // The 8 is the branch's tax rate, which counts only for a row without a readable rate of its
  // own.
  record({ type: "CREATE_ORDER", payload: openingOf(row, 8) });
  // Folded anew for each step, so that a step sees what the earlier ones recorded. Operations of
  // one step do not see each other.
  for (const step of steps) step(foldOrder(ops)!).forEach(record);
  return foldOrder(ops)!;
}

const soup: OrderItem = { lineId: "1", name: "Soup", quantity: 2, basePrice: 5, totalPrice: 10 };
/**
 * Two soups at 5.00 make 10.00, and 8 % tax brings the total to 10.80, the 1080 cents expected
 * below.
 */
const row: OrderRow = { id: "K1", items: [soup], subtotal: 10, tax: 0.8, total: 10.8, taxRate: 8 };

// The card case has no entry to copy, so the opening makes one for the missing 1080. In the last
// case 400 in cash and the entry's 680 add up to 1080.
test.each<[string, OrderRow]>([
  ["by its state alone", { paymentStatus: "Paid" }],
  ["in cash", { amountPaid: 10.8, cashPaid: 10.8 }],
  ["by card, without the card's entry", { amountPaid: 10.8, cardPaid: 10.8 }],
  [
    "both ways",
    { cashPaid: 4, cardPaid: 6.8, payments: [{ paymentIntentId: "pi_1", method: "card", amount: 6.8 }] },
  ],
])("an order that was paid %s is paid in the ledger", (_, paid) => {
  expect(ledgerOrder({ ...row, ...paid })).toMatchObject({ paid: true, paidCents: 1080, overpaidCents: 0 });
});

// Beside a card payment the cash is what remains: 800 paid in all, less 500 by card, gives 300. In
// the fee case the total rises from 1080 to 1130, so 50 becomes the service fee.
test.each<[string, PaidInAll, object]>([
  ["cash, told twice", { amountPaid: 10.8, cashPaid: 10.8 }, { cashCents: 1080, paid: true }],
  ["the cash beside a card payment", { amountPaid: 8, cashPaid: 0, cardPaid: 5 }, { paidCents: 300 }],
  ["a card payment, which the cloud records", { amountPaid: 10.8, cardPaid: 10.8 }, { paidCents: 0 }],
  ["a fee with it", { cashPaid: 11.3, total: 11.3 }, { totalCents: 1130, serviceFeeCents: 50, paid: true }],
])("the payment screen tells of %s", (_, message, order) => {
  const pay = (known: OrderSnapshot) => opsOfCash(known, message, { before: row, note: "test" });
  // The second telling starts from a row that already shows the message, and the ledger already
  // has its cash, so neither cash nor fee is added again.
  const again = (known: OrderSnapshot) =>
    opsOfCash(known, message, { before: { ...row, ...message }, note: "" });
  expect(ledgerOrder(row, pay, again)).toMatchObject(order);
});

test("an order to be paid later is marked once, and a discount comes and goes", () => {
  const later = (known: OrderSnapshot) => opsOfPayLater(known, "test");
  expect(later(ledgerOrder(row, later))).toEqual([]);
  const discount = (given: NewDiscount) => (): NewOp[] => [
    { type: "APPLY_DISCOUNT", payload: readDiscount(given) },
  ];
  // Half of 10.00 is 5.00, and with 8 % tax 5.40.
  const half = discount({ discountType: "PERCENT", discountValue: 50 });
  expect(ledgerOrder(row, half)).toMatchObject({ totalCents: 540 });
  // Without a type the value of 50 is ignored and the discount ends.
  const none = discount({ discountType: null, discountValue: 50 });
  expect(ledgerOrder(row, half, none)).toMatchObject({ totalCents: 1080 });
});

test("an edit changes what differs, and the order's own discount stays", () => {
  const discounted: OrderRow = { ...row, discountType: "cash", discountValue: 1, tax: 0.72, total: 9.72 };
  const items: OrderItem[] = [
    { ...soup, itemStatus: "cancelled" },
    { lineId: "2", name: "Tea", quantity: 1, totalPrice: 3 },
  ];
  const edit = (known: OrderSnapshot) => opsOfEdit(known.itemLines, items);
  const before = ledgerOrder(discounted);
  // A copy with equal content is no change, although it is another object.
  expect(opsOfEdit(before.itemLines, [{ ...soup }])).toEqual([]);
  expect(edit(before).map(({ type, payload }) => [type, payload])).toMatchObject([
    ["REMOVE_ITEM", { lineId: "1", voided: true }],
    ["ADD_ITEM", { lineId: "2", totalPriceCents: 300 }],
  ]);
  // (3.00 - 1.00) with 8 % tax
  expect(ledgerOrder(discounted, edit)).toMatchObject({ totalCents: 216 });
  // The same 2.00 without tax.
  expect(ledgerOrder({ ...discounted, taxExempt: true }, edit)).toMatchObject({ totalCents: 200 });
  // Repeated, the edit finds the tea unchanged and the voided soup no longer known, so there is
  // nothing to do.
  expect(edit(ledgerOrder(discounted, edit))).toEqual([]);
});
