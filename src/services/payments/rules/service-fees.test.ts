/*
 * Checks how stored fee settings become three slots, and which of them a payment then adds to an
 * order. The first tests feed loose or older settings to the readers. The later ones share
 * `configured` and `order`, and ask for the fees directly or through `dueOf` and `dueOfAll`. Fees
 * are in dollars there, what is due in cents.
 */
import { expect, test } from "vitest";
import type { OrderDoc, Tender } from "../../orders/rules/order-document";
import { dueOf, dueOfAll } from "./due";
import {
  normalizeServiceFeeConfigShape,
  normalizeServiceFeesListShape,
  readServiceFeesListFromBranchSettings,
  resolveServiceFeesListForOrder,
  singleFeeFallback,
} from "./service-fees";

// A percentage stops at 100, while a fixed amount has no upper limit. A blank name or a flag like
// "maybe" falls back to the slot's default, but 0 is a real no.
test.each([
  [
    "out of bounds",
    { value: 150, name: "x".repeat(80) },
    { type: "percent", value: 100, name: "x".repeat(60) },
  ],
  [
    "an amount",
    { type: " Fixed ", value: "2.344", name: "  " },
    { type: "fixed", value: 2.34, name: "Service Fee" },
  ],
  [
    "loose flags",
    { enabled: "Yes", applyCard: 0, applyCash: "maybe" },
    { enabled: true, applyCard: false, applyCash: false },
  ],
  ["nothing", "fee", singleFeeFallback(0)],
])("a configured fee is read as: %s", (_, stored, fee) => {
  expect(normalizeServiceFeeConfigShape(stored, singleFeeFallback(0))).toMatchObject(fee);
});

// The null keeps its place as an empty slot, so that 3 stays third, and the fourth fee is cut off.
test("settings hold three fees, in the list or, when old, in fields of the first", () => {
  const four = [{ value: 1 }, null, { value: 3 }, { value: 4 }];
  expect(readServiceFeesListFromBranchSettings({ serviceFees: four }).map((fee) => fee.value)).toEqual([
    1, 0, 3,
  ]);
  const older = readServiceFeesListFromBranchSettings({
    serviceFeeEnabled: true,
    serviceFeeLabel: "Card",
    serviceFeeRate: 3,
  });
  expect(older.map((fee) => [fee.name, fee.enabled, fee.value])).toEqual([
    ["Card", true, 3],
    ["Cleaning Fee", false, 0],
    ["Convenience Fee", false, 0],
  ]);
});

/**
 * With the defaults filled in, the first is $1.50 on card and cash, at the counter and online; the
 * second is 3 percent, on card at the counter.
 */
const configured = normalizeServiceFeesListShape([
  { enabled: true, type: "fixed", value: 1.5, applyCash: true, sourceOnline: true },
  { enabled: true, value: 3 },
  { enabled: false, value: 50 },
]);
const order = { subtotal: 20, tax: 1.6, source: "new_panel" };

test("what was added to a paid order costs no further fee, and several tickets one for all", () => {
  const paid = { ...order, total: 21.6, amountPaid: 21.6, paymentStatus: "paid", addons: [{ total: 5 }] };
  expect(dueOf(paid, "card", configured)).toMatchObject({ due: 500, addonsDue: 500, fees: [] });
  const tickets = [1, 2].map((id) => ({ ...order, id: `${id}`, total: 21.6 }));
  const { due, fees } = dueOfAll(tickets, "card", configured);
  expect([due, fees.map(({ amount }) => amount)]).toEqual([4320 + 150 + 130, [1.5, 1.3]]);
});

// A fee on the paid ticket covers the new one too. Without one, the percentage is of the new
// ticket alone: 0.65, not the 1.30 of both.
test.each([
  ["with its fee", 1.5, []],
  ["without one", 0, [1.5, 0.65]],
])("a ticket that was added to an order that was paid %s", (_, amount, amounts) => {
  const total = 21.6 + amount;
  const fee = { id: "a", name: "A", type: "fixed" as const, value: amount, amount };
  const paid = { ...order, total, amountPaid: total, paymentStatus: "paid", serviceFees: [fee] };
  const { fees } = dueOfAll([paid, { ...order, total: 21.6 }], "card", configured);
  expect(fees.map((fee) => fee.amount)).toEqual(amounts);
});

// The percentage is 3 percent of 21.60, rounded from 0.648 to 0.65. An amount charged on the order
// blocks further fees; a mere rate or an applied mark does not.
test.each<[string, OrderDoc, Tender, number[]]>([
  ["card: both, the percentage of the order with tax", order, "card", [1.5, 0.65]],
  ["cash", order, "cash", [1.5]],
  ["an online order", { ...order, source: "website" }, "card", [1.5]],
  ["a platform's", { ...order, source: "doordash" }, "card", [1.5]],
  ["a kiosk order", { ...order, source: "", orderSource: "zel-kiosk" }, "card", []],
  [
    "fees on the order are its only ones",
    { ...order, serviceFees: [{ id: "a", name: "A", type: "fixed", value: 1, amount: 1 }] },
    "cash",
    [],
  ],
  ["so is the one of an older order", { ...order, serviceFeeAmount: 0.8 }, "card", []],
  ["one that it names was never charged", { ...order, serviceFeeValue: 3 }, "cash", [1.5]],
  [
    "stored fees of nothing do not count",
    { ...order, serviceFees: [], serviceFeeApplied: true },
    "cash",
    [1.5],
  ],
])("fees that a payment adds: %s", (_, owing, tender, amounts) => {
  const fees = resolveServiceFeesListForOrder(owing, tender, configured);
  expect(fees.map((fee) => fee.amount)).toEqual(amounts);
});
