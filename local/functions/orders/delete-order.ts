/*
 * Deletes one order once an employee's PIN is accepted. The order is read twice: before the PIN
 * check, to name it in the request, and again inside the transaction, for the figures that are
 * logged. Log entry and deletion share that transaction, so neither is stored without the other.
 */
import { moneyText } from "../../../src/base/money";
import { firstText, textOf } from "../../../src/base/text";
import { deletionEntryOf } from "../../../src/services/orders/rules/ids";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import { isKiosk } from "../../access/rules";
import { addLogEntry } from "../../access/security-log";
import { branchOf } from "../caller";
import { verifyEmployeePin } from "../staff";
import { type CallableFunction, Refusal } from "../types";
import { orderPath, readId, toChanges } from "./store";

/** Takes an order out of the database for good. The security log keeps what it was, what was paid, and who did it. */
export const deleteOrderByPin: CallableFunction<"deleteOrderByPin"> = async (data, context) => {
  const branch = branchOf(data, context);
  // Comes before the PIN is looked at, so even a permitted employee is refused at a kiosk.
  if (isKiosk(context.caller)) {
    throw new Refusal("permission-denied", "Orders are deleted at another device, not at a kiosk.");
  }
  const orderId = readId(data.orderId);
  const path = orderPath(branch, orderId);
  const stored = context.database.get(path)?.fields;
  if (!stored) throw new Refusal("not-found", "Order not found.");
  // The first of these that has text: an order without a display number goes by its order number,
  // and then by the id as sent.
  const number = firstText(stored.displayNumber, stored.orderNumber, data.orderId);
  const request = {
    pin: textOf(data.pin),
    branchCode: branch,
    requiredPermissionKey: "deleteOrder" as const,
  };
  const asked = { reason: `Delete order #${number}`, action: "order_delete" };
  const answer = await verifyEmployeePin({ ...request, ...asked }, context);
  // A valid PIN is not enough, its owner must also hold the permission.
  if (!answer.valid || !answer.hasPermission) {
    throw new Refusal("failed-precondition", answer.error || "Not allowed.");
  }
  await context.database.transaction((transaction) => {
    const order = transaction.get(path)?.fields;
    // Gone while the PIN was checked: nothing is logged here, and the answer is still success.
    if (!order) return;
    const { total, paid } = moneyOf(order);
    const entry = {
      type: "order_delete" as const,
      approved: true,
      action: asked.action,
      requestedPermissionKey: request.requiredPermissionKey,
      reason: `Order #${number} deleted: ${moneyText(total)}, ${moneyText(paid)} paid`,
      employeeId: textOf(answer.employeeId),
      employeeName: textOf(answer.employeeName),
    };
    const { orderNumber, payments } = order;
    // Number and payments go along, as the order can no longer be asked for them.
    const told = { ...entry, ...toChanges({ orderNumber, payments }) };
    addLogEntry(transaction, branch, told, deletionEntryOf(orderId));
    transaction.delete(path);
  });
  return { success: true };
};
