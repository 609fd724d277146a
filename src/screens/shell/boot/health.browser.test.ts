/*
 * Runs the health summary in a real browser against two orders that share one cash payment of 10,
 * of which only the first says that 10 was paid. The summary has to count one agreement and one
 * disagreement. A listener collects the events told meanwhile, which shows the order in which they
 * went out.
 */
import { expect, test } from "vitest";
import { emitEventStoreDebug } from "../../../services/ledger/health";
import { OrderStore } from "../../../services/ledger/order-store";
import { TodayOrdersStore } from "../../../services/orders/today";
import { followHealth } from "./health";

test("a summary counts what happened since the last one, and names the order that disagrees", async () => {
  const context = { uid: `owner ${Date.now()}`, branch: "MAIN" };
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const today = await TodayOrdersStore.open(context);
  const ledger = await OrderStore.open({ uid: context.uid, branchCode: "MAIN", deviceId: "till" });
  const paid = { paymentStatus: "paid", cashPaid: 10, cardPaid: 0, paidCents: 1000, balanceDueCents: 0 };
  const order = { subtotal: 10, tax: 0, total: 10, taxExempt: true, createdAt: Date.now(), ...paid };
  const items = [{ lineId: "1", name: "Soup", quantity: 1, totalPrice: 10 }];
  const payments = [{ paymentId: "cash_1", method: "cash" as const, amount: 10 }];
  // The second order says 4 was paid while its only payment is 10, which gives the 400 against
  // 1000 cents expected below.
  today.upsertFromCloudList([
    { ...order, id: "right", orderNumber: "20260118-1", items, payments, amountPaid: 10 },
    { ...order, id: "wrong", orderNumber: "20260118-2", items, payments, amountPaid: 4 },
  ]);
  const reports: unknown[] = [];
  addEventListener("ps:v2:event-store", ({ detail }) => reports.push(detail.reason));

  const summarize = followHealth(today, ledger);
  // Told after followHealth, which empties the counts when it starts; told earlier, it would be
  // missing from the summary.
  emitEventStoreDebug("cash_payment", { reason: "test", orderId: "right", deltaCashCents: 1000 });
  const summary = await summarize("at the console");
  expect(summary).toMatchObject({
    summaryReason: "at the console",
    stats: {
      parityChecks: 2,
      parityMatches: 1,
      parityMismatchFields: { paidCents: 1 },
      lastReadMode: "canary",
    },
    mismatches: [{ orderId: "wrong", orderNumber: "2", old: { paidCents: 400 }, next: { paidCents: 1000 } }],
  });
  expect(summary.topReasons).toContainEqual({ reason: "cash_payment", count: 1 });
  // what was told with a reason of its own is counted by what it is
  expect(reports).toEqual(["test", "event_rows_applied", "parity_mismatch", "health_summary"]);
  // The summary before this one closed its window, so the cash payment must not be counted twice.
  expect((await summarize()).topReasons).not.toContainEqual({ reason: "cash_payment", count: 1 });
});
