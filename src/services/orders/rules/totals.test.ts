/*
 * Checks how an order's totals come from its lines, its discount and its tax rate, both for a cart
 * and for a stored order that is changed. The cases keep to the edges: discounts above the order,
 * rounding, a rate of 0 and discounts under older field names.
 */
import { expect, test } from "vitest";
import { unsavedDetails } from "./edits/details";
import { recalcOrderTotalsFromItems } from "./edits/item-total";
import { readLines } from "./items/line";
import { calculateCartTotalsFromCart, type OrderTerms, readTaxRate, storedTotals } from "./totals";

// After the terms come the expected discount, tax and total. With 10 % off, 2.00 leaves 20.00, and
// 8 % of the remaining 18.00 is 1.44.
test.each<[string, Partial<OrderTerms>, number, number, number]>([
  ["tax alone", {}, 0, 1.6, 21.6],
  ["10 % off before tax", { discount: { type: "percent", value: 10 } }, 2, 1.44, 19.44],
  ["more than all off", { discount: { type: "percent", value: 150 } }, 20, 0, 0],
  ["cash off, above the order", { discount: { type: "cash", value: 25 } }, 20, 0, 0],
  ["a discount of nothing", { discount: { type: "cash", value: 0 } }, 0, 1.6, 21.6],
  ["tax exempt", { taxExempt: true }, 0, 0, 20],
  ["no tax in this branch", { taxRate: 0 }, 0, 0, 20],
])("an order of 20.00: %s", (_, terms, discountAmount, tax, total) => {
  // The voided 3.00 must not count, so the subtotal is 12.50 + 7.50.
  const lines = readLines([{ totalPrice: 12.5 }, { totalPrice: 7.5 }, { totalPrice: 3, voided: true }]);
  const totals = calculateCartTotalsFromCart(lines, { taxRate: 8, taxExempt: false, ...terms });
  expect(storedTotals(totals)).toMatchObject({ subtotal: 20, discountAmount, tax, total });
});

test("rounded once: ten coffees at 3.50 and 7 % are 37.45, and a discounted receipt adds up", () => {
  const terms = { taxRate: 7, taxExempt: false };
  // Tax rounded for each coffee would be 0.25 instead of 0.245, and the total 37.50.
  const coffees = readLines(Array(10).fill({ totalPrice: 3.5 }));
  expect(storedTotals(calculateCartTotalsFromCart(coffees, terms)).total).toBe(37.45);
  const discount = { type: "percent" as const, value: 10 };
  const odd = storedTotals(
    calculateCartTotalsFromCart(readLines([{ totalPrice: 10.05 }]), {
      discount,
      taxRate: 8,
      taxExempt: false,
    }),
  );
  // 10.05 less 10 % is 9.045, with tax 9.7686, so 9.77. The rounded parts must still add up to
  // that.
  expect(odd.subtotalCents - odd.discountAmount * 100 + odd.taxCents).toBe(odd.totalCents);
  expect(odd.total).toBe(9.77);
});

test("0 is a tax rate, a missing one is not", () => {
  expect([0, "7.25", undefined, "", 250].map(readTaxRate)).toEqual([0, 7.25, 8, 8, 100]);
  // an order that was taken without tax is changed after the branch has got one
  const [added, branchRate] = [[{ totalPrice: 20 }], 8];
  // The order's own 0 goes before the branch's 8, which would add 1.60.
  expect(recalcOrderTotalsFromItems(added, { taxRate: 0 }, branchRate)).toMatchObject({ tax: 0, total: 20 });
});

test("an older program's discount holds when its order is changed, until somebody takes it off", () => {
  const older = { discount_type: "percent", discount_value: 10, taxRate: 0 };
  const total = (order: object) => recalcOrderTotalsFromItems([{ totalPrice: 20 }], order, 8).total;
  // The older fields stay in the document beside these, so the newer names must win even when they
  // hold null or 0.
  const taken = { discountType: null, discountValue: 0 };
  // a till shows it before the cloud has heard
  expect([older, { ...older, ...taken }, { ...older, discountValue: 0 }].map(total)).toEqual([18, 20, 20]);
  // While the stored order still has the discount, taking it off counts as not saved yet.
  expect(unsavedDetails(taken, older)).toEqual(["discount"]);
});
