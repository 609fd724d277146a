import { messageOf } from "../../base/text";
import { findRestaurantContext, getAllowedBranches } from "../../services/identity/context";
import { findInCloud } from "../../services/orders/find-in-cloud";
import type { TodayOrdersStore } from "../../services/orders/today";
import { getOrder, getPayment, say } from "./state";

/**
 * An order of another day, or one that this device has not heard of yet, comes from the cloud to today's: there its
 * payment has something to stand on.
 */
export async function bringOrder(orders: TodayOrdersStore, branch: string): Promise<void> {
  const payment = getPayment();
  if (!payment || getOrder()) return;
  try {
    if (branch !== "" && branch !== findRestaurantContext()?.branch) {
      throw new Error(
        getAllowedBranches().includes(branch)
          ? "This order belongs to another branch. Log in there to pay it."
          : "Branch mismatch for this account.",
      );
    }
    const found = await findInCloud(payment.reference);
    // it may have come by itself, and another one may have been asked for
    if (getOrder() || getPayment()?.reference !== payment.reference) return;
    if (!found) throw new Error("Order not found.");
    orders.upsertFromCloudList([found]);
    orders.keepOpen({ orderId: found.id ?? "" });
  } catch (error) {
    if (getPayment()?.reference === payment.reference && !getOrder()) say(messageOf(error), true);
  }
}
