/*
 * Puts a run of two no-shows into the shared screen state by hand and unlocks it, to check which
 * of them reach the figures.
 */
import { expect, test } from "vitest";
import { saleOf } from "../../services/orders/rules/sales/takings";
import { state, unlock } from "./state";

test("the cash of an order that was called off is in everybody's figures, and the others stay hidden", () => {
  const cancelled = { total: 60, noshow: true };
  const orders = [cancelled, { ...cancelled, amountPaid: 50, cashPaid: 50, paymentType: "cash" }];
  const { days } = state;
  const none = { payouts: [], employees: new Map(), missing: [] };
  state.run = { branch: "MAIN", days, readAt: 0, sales: orders.map(saleOf), ...none };
  const rights = { isOwner: false, edited: false, deleted: false, unsent: false, timestamps: false };
  unlock({ ...rights, noShow: false });
  // Without the noShow right only the order with money paid is kept, and its 50 in cash is 5_000
  // cents.
  expect(state.shown?.report.figures.cashOnHand).toBe(5_000);
  expect(state.shown?.report.sales).toHaveLength(1);
});
