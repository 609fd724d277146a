/*
 * Discounts, splits, merges and payouts as staff do them at a till. Each step picks a till and,
 * for bills, an unpaid order, and quietly does nothing when there is none. The work then runs in
 * `attempt`, which tells of a failure. Bills first need their cloud ids from `settled`; discounts
 * and payouts are also put in the book, with `isDone` telling whether they went through.
 */
import { moneyText } from "../../../src/base/money";
import type { CloudOrderId } from "../../../src/services/orders/rules/order-document";
import type { OrderRow } from "../../../src/services/orders/rules/order-row";
import { isOrderPaymentLockedForEdit } from "../../../src/services/orders/rules/payment-state";
import type { TodayOrderRow } from "../../../src/services/orders/today";
import type { BookedOrder } from "../book";
import type { Device, Till } from "../browser/device";
import { BRANCH } from "../cloud/cloud";
import { dividedInTwo } from "../cloud/elsewhere";
import type { Run } from "../day";
import { attempt, pickOrder, pickTill } from "./staff";

/** What staff do with whole bills, and with the drawer. The cloud says itself what it has made of the bills. */

const DISCOUNTS = [
  { type: "percent", value: 10 },
  { type: "percent", value: 12.5 },
  { type: "cash", value: 1.5 },
  { type: null, value: 0 },
] as const;

const BILLING = { branchCode: BRANCH, mode: "billing_only" } as const;

export function discountOrder(run: Run, device: Device): void {
  const till = pickTill(run, device);
  const [row, order] = pickOpen(run, till);
  if (!till || !row || !order) return;
  const { type, value } = run.random.pick(DISCOUNTS);
  const discount = { discountType: type, discountValue: value, isDone: false, till };
  attempt(run, till, `gives ${value} ${type ?? "discount"} off ${order.id}`, async () => {
    const [orderId] = await settled(till, [row]);
    // Booked before the call and marked done only after it, so a discount whose answer never comes
    // stays in the book as not done.
    order.discounts.push(discount);
    await till.shell.setDiscount({ orderId: orderId!, type, value });
    discount.isDone = true;
  });
}

export function splitOrder(run: Run, device: Device): void {
  const till = pickTill(run, device);
  const [row] = pickOpen(run, till);
  // Also undefined when the row cannot be divided, and then nothing is tried.
  const children = row && dividedInTwo(row);
  if (!till || !children) return;
  attempt(run, till, `splits ${row.clientOrderId}`, async () => {
    const [orderId] = await settled(till, [row]);
    await till.shell.changeBills("splitOrder", { orderId: orderId!, children, ...BILLING });
  });
}

export function mergeOrders(run: Run, device: Device): void {
  const till = pickTill(run, device);
  // Both picks draw from the same board and may give the same row, which the next line turns away.
  const [[one], [other]] = [pickOpen(run, till), pickOpen(run, till)];
  if (!till || !one || !other || one === other) return;
  attempt(run, till, `merges ${one.clientOrderId} and ${other.clientOrderId}`, async () => {
    const sourceOrderIds = await settled(till, [one, other]);
    await till.shell.changeBills("mergeOrders", { sourceOrderIds, targetItems: [], ...BILLING });
  });
}

export function payOut(run: Run, device: Device): void {
  const till = pickTill(run, device);
  if (!till) return;
  // The counter makes each note unique within the run, so a payout can be found again by it. The
  // amount is in cents, at most 50.00.
  const payout = { note: `payout_${++run.lastNumber}`, cents: run.random.whole(1, 5_000), isDone: false };
  const employee = { id: "ann", name: "Ann" };
  attempt(run, till, `takes ${moneyText(payout.cents)} out of the drawer (${payout.note})`, async () => {
    run.payouts.push(payout);
    const recording = till.shell.recordPayout({ ...payout, employee, pin: "", pinMark: "" });
    // the cash is out of the drawer, unless staff hear that it was refused
    payout.isDone = true;
    // Thrown again after the mark is taken back, so that `attempt` still tells that it was not
    // done.
    await recording.catch((error) => {
      payout.isDone = false;
      throw error;
    });
  });
}

/** One for which nobody has paid, as the till shows it. The book knows no tickets of others. */
function pickOpen(run: Run, till: Till | undefined): [TodayOrderRow, BookedOrder] | [] {
  const [row, order] = pickOrder(run, till);
  // An empty pair lets callers destructure without a check and find undefined in both places.
  if (!row || !order || isOrderPaymentLockedForEdit(row)) return [];
  // A ticket split off another order has a different id from the booked order and is left out, as
  // is an order that somebody has asked to void.
  return row.clientOrderId === order.id && !order.isVoidAsked ? [row, order] : [];
}

/**
 * Gives the cloud ids in the order of the rows. If one is missing, it throws, so no bill is
 * changed with only some of its orders.
 */
async function settled({ shell }: Till, rows: OrderRow[]): Promise<CloudOrderId[]> {
  const ids = await Promise.all(rows.map((row) => shell.settledOrderId(row as TodayOrderRow)));
  return ids.map((id) => {
    if (!id) throw new Error("It is still on its way to the cloud.");
    return id;
  });
}
