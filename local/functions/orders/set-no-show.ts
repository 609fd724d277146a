import { firstText, textOf } from "../../../src/base/text";
import { noShowFields } from "../../../src/services/orders/rules/no-show";
import { isOrderPaymentLockedForEdit } from "../../../src/services/orders/rules/payment-state";
import { SERVER_TIME } from "../../database/types";
import { branchOf } from "../caller";
import { type CallableFunction, Refusal } from "../types";
import { findOrder, toChanges } from "./store";

/** Cancels an order for which no money was taken. Sent twice, it has the effect of once. */
export const setNoShow: CallableFunction<"setNoShow"> = (data, context) => {
  const branch = branchOf(data, context);
  return context.database.transaction((transaction) => {
    const { id, path, order } = findOrder(transaction, branch, data.orderId);
    if (isOrderPaymentLockedForEdit(order)) {
      throw new Refusal("failed-precondition", "Money was taken for this order. Refund the payment instead.");
    }
    if (!order.noshow) {
      const by = {
        cancelledBy: firstText(data.employeeName, data.employeeId) || undefined,
        noshowBy: textOf(data.employeeId) || undefined,
      };
      transaction.update(path, toChanges({ ...noShowFields(SERVER_TIME), ...by }));
    }
    return { success: true, orderId: id };
  });
};
