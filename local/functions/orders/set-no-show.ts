import { moneyText } from "../../../src/base/money";
import { firstText, isRecord, textOf } from "../../../src/base/text";
import { readTime } from "../../../src/base/time";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import { addedSince, linksOfAddedTickets, noShowFields } from "../../../src/services/orders/rules/no-show";
import { getDisplayNumber } from "../../../src/services/orders/rules/numbers";
import { begunAt } from "../../../src/services/orders/rules/order-row";
import { isOrderPaymentLockedForEdit } from "../../../src/services/orders/rules/payment-state";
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
import { type CallableFunction, Refusal } from "../types";
import { findOrder, type StoredOrder, toChanges } from "./store";

/**
 * Cancels an order for which no money was taken, with what was added to it after the kitchen had it. Sent twice, it has
 * the effect of once. The register asks for no PIN when a guest never came, so what nobody has answered for is logged.
 */
export const setNoShow: CallableFunction<"setNoShow"> = async (data, context) => {
  const branch = branchOf(data, context);
  const account = firstText(context.caller.email, context.caller.uid);
  const said = firstText(data.employeeName, account);
  const shown = { id: textOf(data.approverId), pinMark: textOf(data.pinMark), permission: "void", said };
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
    const tickets = [{ path: found.path, fields: found.order }, ...addedTickets(transaction, branch, found)];
    if (tickets.some(({ fields }) => isOrderPaymentLockedForEdit(fields))) {
      throw new Refusal(
        "failed-precondition",
        "Money was taken for this order, so it cannot be voided. Note cash that you give back as a Payout (Settings).",
      );
    }
    const added = isRecord(data.seen) && !found.order.noshow ? addedSince(data.seen, found.order) : "";
    if (added) throw new Refusal("failed-precondition", added);
    const noshowAt = Timestamp.fromMillis(begunAt(readTime(data.noshowAt), context.now()));
    const by = { cancelledBy, noshowBy: account, noshowAt };
    if (!isProven && !found.order.noshow) logWithoutPin(transaction, branch, found, cancelledBy);
    for (const { path, fields } of tickets) {
      if (!fields.noshow) transaction.update(path, toChanges({ ...noShowFields(SERVER_TIME), ...by }));
    }
    return { success: true, orderId: found.id };
  });
};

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
  return [...new Map(found.map((ticket) => [ticket.path, ticket])).values()];
}
