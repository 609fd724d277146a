/*
 * Calls the access rules directly with plain objects, without a database. Three callers share
 * branch A and differ only in a staff approval or a kiosk claim. The order tests lay a small
 * change over a stored order and pass the result as the next document, the untouched one as the
 * stored. Filtering by the write leaves the changes that were let through, so an empty list means
 * that all were refused, and a failure names the one that was not.
 */
import { expect, test } from "vitest";
import type { Fields } from "../database/types";
import { mayRead, mayUpload, mayWrite } from "./rules";

/**
 * The uid opens restaurants/u and the older orders whose restaurantId is u; the branch list opens
 * what stands below branches/A.
 */
const till = { uid: "u", email: "u@example.com", claims: {}, branches: ["A"] };
const boss = { ...till, staffApprovers: { A: { employeeId: "b", employeeName: "Boss" } } };
const kiosk = { ...till, claims: { kiosk: true } };

// The last four rows name top-level collections that the rules do not know, and that alone closes
// them.
test.each<[path: string, read: boolean, write: boolean, kioskWrites: boolean]>([
  ["branches/A/orders/o", true, true, true],
  ["branches/A/views/main/menu/menustate", true, true, false],
  ["branches/A/settings/config", true, true, false],
  ["branches/A/roles/cashier", true, false, false],
  ["branches/A/employees/e", true, false, false],
  ["branches/A/securityLogs/l", true, false, false],
  ["branches/B/orders/o", false, false, false],
  ["restaurants/u", true, false, false],
  ["restaurants/other", false, false, false],
  ["accounts/u", false, false, false],
  ["pins/A", false, false, false],
  ["deviceSecrets/A:d", false, false, false],
  ["keys/tokens", false, false, false],
])("%s", (path, read, write, kioskWrites) => {
  // The empty object stands for a write, as a missing one would mean a deletion. No stored
  // document is given, so the order row passes the checks for a new order.
  const may = [mayRead(till, path), mayWrite(till, path, {}), mayWrite(kiosk, path, {})];
  expect(may).toEqual([read, write, kioskWrites]);
  expect(mayRead(undefined, path)).toBe(false);
  // The approval opens roles and nothing else: employees and securityLogs are not among the
  // collections that screens write.
  expect(mayWrite(boss, path, {})).toBe(write || path.includes("/roles/"));
});

test("a picture of the menu is replaced by the restaurant's own tills alone", () => {
  const others = { ...till, branches: ["B"] };
  // The second part of the name is the branch. The kiosk has branch A as well and is refused for
  // its claim.
  const may = [till, kiosk, others, undefined].map((who) => mayUpload(who, "new-panel-card-images/A/soup"));
  expect(may).toEqual([true, false, false, false]);
});

test("a device's older copy belongs to the branch that it names", () => {
  const [own, foreign] = [{ branchCode: "A" }, { branchCode: "B" }];
  expect([mayRead(till, "devices/d", own), mayRead(till, "devices/d", foreign)]).toEqual([true, false]);
  // The first write would take a device from B and fails on the stored copy; the second would give
  // one of A away and fails on the next copy.
  expect([mayWrite(till, "devices/d", own, foreign), mayWrite(till, "devices/d", foreign, own)]).toEqual([
    false,
    false,
  ]);
});

test("of an older order only its restaurant marks the payment", () => {
  const order = { restaurantId: "u", total: 5, paymentStatus: "pending" };
  const path = "orders/o";
  // An order that names no restaurant stays closed, and the bare collection has no id, so older
  // orders cannot be listed.
  const reads = [undefined, order, { total: 5 }].map((stored) => mayRead(till, path, stored));
  expect([...reads, mayRead(till, "orders")]).toEqual([true, true, false, false]);
  const paid = { ...order, paymentStatus: "paid" };
  const writes = [paid, { ...paid, total: 1 }, undefined].map((next) => mayWrite(till, path, next, order));
  // The last two are a creation, as no stored order is given, and the kiosk's attempt at the very
  // change that the till may make.
  expect([...writes, mayWrite(till, path, paid), mayWrite(kiosk, path, paid, order)]).toEqual([
    ...[true, false, false],
    ...[false, false],
  ]);
});

test("an unpaid order is voided, hidden or settled by the functions that note who did it", () => {
  const order = { createdAt: 5, total: 10, paymentStatus: "pending", items: [{ name: "Soup", quantity: 1 }] };
  const write = (change: object) => mayWrite(till, "branches/A/orders/o", { ...order, ...change }, order);
  // Nothing has been taken yet, so lines may go and the total may fall to 0. The paid order in the
  // next test is refused both.
  const own = [{ paymentType: "pay_later" }, { sentToKitchen: true, status: "new" }, { items: [], total: 0 }];
  expect(own.map(write)).toEqual([true, true, true]);
  // A field that is missing counts as null, so a mark such as paidAt differs from the stored order
  // as soon as it appears.
  const marks = [
    ...[{ noshow: true }, { status: "cancelled" }, { deleted: true }, { hiddenInRegister: true }],
    ...[{ isMergedSource: true }, { source: "uber" }, { paymentStatus: "paid" }, { paidAt: 5 }],
    ...[{ scheduledFor: 4e12 }, { createdAtClient: 1 }, { kitchenLeadTimeMin: 1 }],
    ...[{ hadBegun: true }, { newestAt: 4e12 }, { displayNumber: "7" }, { orderNumber: "20260118-007" }],
    ...[{ orderDisplayNumber: "7" }, { orderStatus: "AWAITING_CASH" }],
  ];
  expect(marks.filter(write)).toEqual([]);
});

test("a screen changes an order, but neither its day nor what was taken for it, and hides no money", () => {
  const bill = { subtotal: 9, tax: 1, total: 10 };
  const soup = { lineId: "a", name: "Soup", quantity: 1, unitPrice: 9 };
  const tea = { lineId: "b", name: "Tea", quantity: 1, unitPrice: 0 };
  const order = {
    createdAt: 5,
    note: "",
    ...bill,
    payments: [{ amount: 10 }],
    amountPaid: 10,
    items: [soup],
  };
  const write = (change: object) => mayWrite(till, "branches/A/orders/o", { ...order, ...change }, order);
  expect([{ note: "Hot" }, { status: "ready" }, { items: [soup, tea] }].map(write)).toEqual([
    true,
    true,
    true,
  ]);
  // None of these touches payments or amountPaid, so comparing those would not be enough. The
  // water even keeps the line id of the soup.
  const hidden = [
    { items: [] },
    { items: [tea] },
    { items: [{ ...soup, name: "Water" }] },
    { isMergedSource: true },
    { noshow: true },
    { type: "refund" },
    { status: "unsent" },
    { source: "OrderOut" },
    { total: 0 },
    { total: 9 },
    { items: [{ name: "Soup", quantity: 1, refunds: [{ total: 10, method: "cash" }] }] },
    // cash becomes card in the report
    {
      items: [
        {
          refunds: [
            { total: 5, method: "cash" },
            { total: -5, method: "card" },
          ],
        },
      ],
    },
    // the same total, of which less is owed to the tax office
    { subtotal: 10, tax: 0 },
  ];
  const paid = [
    ...[{ payments: [] }, { amountPaid: 0 }, { cashPaid: 5 }, { paidCents: 2000 }],
    ...[{ paymentsV2: [{ amount: 10 }] }, { paidTotal: 10 }],
  ];
  // An updatedAt of 1 is neither the stored value nor the time of the write, one of which a paid
  // order has to carry.
  const moved = [{ createdAt: 1 }, { paidAt: 1 }, { updatedAt: 1 }];
  expect([...moved, ...paid, { tipCents: 500 }, ...hidden].filter(write)).toEqual([]);
  expect(mayWrite(till, "branches/A/orders/o", undefined, order)).toBe(false);
  // A new order has no stored one to be compared with, so its refunds have to be zero in
  // themselves.
  const given = { items: [{ refunds: [{ total: 50, method: "cash" }] }], total: 1, cardPaid: 1 };
  // cash that is taken for them later would be in no report
  const voided: Fields[] = [
    { status: "cancelled" },
    { noshow: true },
    { source: "orderout" },
    { isMergedSource: true },
  ];
  // The parameter is the new document, not the paid order above.
  const made = [{ type: "refund", total: -10 }, given, ...voided].filter((order) =>
    mayWrite(till, "branches/A/orders/new", order),
  );
  expect(made).toEqual([]);
  const refunds = [{ total: 5, method: "cash" }];
  // what came after the payment can change, but not what was given back for it
  for (const addedAfterPayment of [false, true]) {
    const one = { ...soup, addedAfterPayment };
    const other = { ...tea, addedAfterPayment };
    const refunded = { ...order, items: [{ ...one, refunds }, other] };
    // The refund of 5 in cash moves from line a to line b. Its sum and tender stay the same, so
    // the refunds are compared together with their line ids.
    const elsewhere = { ...refunded, items: [one, { ...other, refunds }] };
    expect(mayWrite(till, "branches/A/orders/o", elsewhere, refunded)).toBe(false);
  }
});
