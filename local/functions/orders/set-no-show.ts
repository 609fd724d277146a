/*
 * Voids an order and the tickets linked to it as added, all in one transaction, so that either
 * every one is marked or none. Who voids is settled before the transaction, because that answer
 * has to be awaited. Inside, the tickets are gathered and checked first and written last, and a
 * refusal by one stops the void for the others too.
 */
import { moneyText, readNumber } from "../../../src/base/money";
import { firstText, isRecord, textOf } from "../../../src/base/text";
import { readTime } from "../../../src/base/time";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import { addedSince, linksOfAddedTickets, noShowFields } from "../../../src/services/orders/rules/no-show";
import { getDisplayNumber } from "../../../src/services/orders/rules/numbers";
import type { OrderDoc } from "../../../src/services/orders/rules/order-document";
import { begunAt } from "../../../src/services/orders/rules/order-row";
import { isPaidAndBegun } from "../../../src/services/orders/rules/payment-state";
import { isReplaced } from "../../../src/services/orders/rules/state";
import { addLogEntry } from "../../access/security-log";
import {
  type Reader,
  SERVER_TIME,
  type StoredDocument,
  Timestamp,
  type Transaction,
} from "../../database/types";
import { branchOf } from "../caller";
import { nameByMark } from "../staff";
import { type CallableFunction, Refusal, type Sent } from "../types";
import { findOrder, type StoredOrder, toChanges } from "./store";

/**
 * Cancels an order, with what was added to it after the kitchen had it. Sent twice, it has the effect of once. Money that
 * was taken stays on it; then it takes a PIN, and by that time the kitchen had not begun. The register asks for none when a
 * guest never came, so what nobody has answered for is logged.
 */
export const setNoShow: CallableFunction<"setNoShow"> = async (data, context) => {
  const branch = branchOf(data, context);
  const account = firstText(context.caller.email, context.caller.uid);
  const said = firstText(data.employeeName, account);
  const shown = { id: textOf(data.approverId), pinMark: textOf(data.pinMark), permission: "void", said };
  // A name that is missing, or equal to the account, counts as unproven without its PIN mark being
  // looked at. Being proven decides two things below: whether the payment check gets the time of
  // the void, and whether the void is logged.
  const { name: cancelledBy, isProven } =
    said === account ? { name: account, isProven: false } : await nameByMark(branch, shown, context);
  return context.database.transaction((transaction) => {
    const found = findOrder(transaction, branch, data.orderId);
    if (isReplaced(found.order)) {
      throw new Refusal(
        "failed-precondition",
        "It was split or merged. Void the tickets that took its place.",
      );
    }
    const voidedAt = begunAt(readTime(data.noshowAt), context.now());
    // What is voided already drops out. If the order was voided before but one ticket was added
    // since, only that ticket is written; with none left, the answer is still success.
    const tickets = [
      { path: found.path, fields: found.order },
      ...addedTickets(transaction, branch, found),
    ].filter(({ fields }) => !fields.noshow);
    if (tickets.some(({ fields }) => isPaidAndBegun(fields, isProven ? voidedAt : undefined))) {
      throw new Refusal(
        "failed-precondition",
        "Money was taken for this order, so it cannot be voided. Note cash that you give back as a Payout (Settings).",
      );
    }
    // Only the first void compares and logs. A repeat would otherwise be logged twice.
    if (!found.order.noshow) {
      const news = newsSince(data, found.order);
      if (news) throw new Refusal("failed-precondition", news);
      if (!isProven) logWithoutPin(transaction, branch, found, cancelledBy);
    }
    const by = { cancelledBy, noshowBy: account, noshowAt: Timestamp.fromMillis(voidedAt) };
    for (const { path } of tickets) {
      // The fields in by are spread last, so they win over equal names from noShowFields.
      transaction.update(path, toChanges({ ...noShowFields(SERVER_TIME), ...by }));
    }
    return { success: true, orderId: found.id };
  });
};

/** What whoever voids the order has not seen of it. */
function newsSince({ seen, seenPaidCents }: Sent<"setNoShow">, order: OrderDoc): string {
  // With 2500 paid and 1000 seen, 1500 is news and refuses the void. Without a readable figure 0
  // counts as seen, so whatever was paid is news.
  const paid = moneyOf(order).paid - (readNumber(seenPaidCents) ?? 0);
  if (paid > 0) return `${moneyText(paid)} was paid meanwhile.`;
  return isRecord(seen) ? addedSince(seen, order) : "";
}

function logWithoutPin(transaction: Transaction, branch: string, { order }: StoredOrder, by: string): void {
  addLogEntry(transaction, branch, {
    type: "order_void",
    approved: false,
    action: "void",
    requestedPermissionKey: "void",
    reason: `Order #${getDisplayNumber(order)} voided without a PIN: ${moneyText(moneyOf(order).total)}`,
    employeeId: "",
    employeeName: by,
  });
}

function addedTickets(reader: Reader, branch: string, { id, order }: StoredOrder): StoredDocument[] {
  const found = linksOfAddedTickets(id, order).flatMap(([field, value]) =>
    reader.query({
      collection: `branches/${branch}/orders`,
      where: [
        ["type", "==", "add_after_kitchen"],
        [field, "==", value],
      ],
    }),
  );
  // Each link has its own query, so a ticket that matches two comes back twice. Keyed by path it
  // stays once.
  return [...new Map(found.map((ticket) => [ticket.path, ticket])).values()];
}
