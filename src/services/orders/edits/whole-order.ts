import { serverTimestamp } from "firebase/firestore";
import { currentTime } from "../../../base/clock";
import { changeTogether } from "../../cloud/branch";
import { moneyOf } from "../rules/money/money";
import type { OrderDoc } from "../rules/order-document";
import { PaidOrderError } from "./paid-order";
import { getOrderRef, refuseClosed } from "./writer";

/** What the register says of an order as a whole. The order as it stands in the cloud by then decides. */

/**
 * Notes that the guest pays when the food is ready. Answers false when money was taken for the order, which stays as it is.
 */
export function payLater(orderId: string): Promise<boolean> {
  return change(orderId, (order) => {
    refuseClosed(order);
    if (moneyOf(order).isLocked) return undefined;
    return { paymentStatus: "pending", paymentType: "pay_later" };
  });
}

/**
 * Sends an order to the kitchen that guests have made by themselves, and that waits for its money. Answers false when the
 * kitchen has it already.
 */
export function sendOrderToKitchen(orderId: string): Promise<boolean> {
  return change(orderId, (order) => {
    if (moneyOf(order).state === "paid") throw new PaidOrderError("kitchen");
    refuseClosed(order);
    if (order.sentToKitchen) return undefined;
    return {
      sentToKitchen: true,
      sentToKitchenAt: new Date(currentTime()).toISOString(),
      isVisibleToKitchen: true,
      orderStatus: "NEW",
      status: "new",
    };
  });
}

function change(
  orderId: string,
  fieldsOf: (order: OrderDoc) => Partial<OrderDoc> | undefined,
): Promise<boolean> {
  return changeTogether(async (transaction) => {
    const reference = getOrderRef(orderId);
    const order = (await transaction.get(reference)).data() as OrderDoc | undefined;
    if (!order) throw new Error("The cloud has no such order.");
    const fields = fieldsOf(order);
    if (fields) transaction.update(reference, { ...fields, updatedAt: serverTimestamp() });
    return fields !== undefined;
  });
}
