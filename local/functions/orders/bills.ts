/*
 * Guards and writes for orders that turn into other bills. The two guards throw a Refusal and
 * change nothing. The two writers work in the transaction they are handed, so a caller can store
 * new bills and retire the old order in one step.
 */
import { randomText } from "../../../src/base/ids";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import type { CloudOrderId, OrderDoc } from "../../../src/services/orders/rules/order-document";
import { isCancelled, isReplaced } from "../../../src/services/orders/rules/state";
import { type Change, SERVER_TIME, type Transaction } from "../../database/types";
import { Refusal } from "../types";
import { orderPath, toChanges } from "./store";

export function refuseGone(order: OrderDoc): void {
  // Asked first: an order that is both replaced and cancelled gets the message that leads on to
  // its successors.
  if (isReplaced(order)) {
    throw new Refusal("failed-precondition", "It was split or merged. Open the tickets that took its place.");
  }
  if (isCancelled(order)) throw new Refusal("failed-precondition", "It was cancelled meanwhile.");
}

/** Only what nobody has paid for yet can become other bills. */
export function refuseUnlessOpen(order: OrderDoc, change: "split" | "merged"): void {
  refuseGone(order);
  const { isLocked, state } = moneyOf(order);
  if (isLocked) {
    throw new Refusal("failed-precondition", `Money was taken for this order, so it cannot be ${change}.`);
  }
  if (state === "no-bill") {
    throw new Refusal("failed-precondition", `This ticket is no bill of its own and cannot be ${change}.`);
  }
}

export function addBill(transaction: Transaction, branch: string, bill: object): CloudOrderId {
  const id = `ord_${randomText(20)}` as CloudOrderId;
  // The time comes last, so an `updatedAt` within the bill cannot take the place of the server's.
  transaction.set(orderPath(branch, id), { ...toChanges(bill), updatedAt: SERVER_TIME });
  return id;
}

/** It stays, as the kitchen goes by it, and money that comes late is found through it. */
export function replace(
  transaction: Transaction,
  path: string,
  marks: { [name: string]: Change },
  status: "split_source" | "merged_source",
): void {
  // With "split_source", `orderStatus` becomes "SPLIT_SOURCE"; both fields have to tell the same.
  const gone = { status, orderStatus: status.toUpperCase(), hiddenInRegister: true };
  // Marks are spread first, so none of them can undo the status or the hiding.
  transaction.update(path, { ...marks, ...gone, updatedAt: SERVER_TIME });
}
