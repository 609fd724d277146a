/*
 * Collects orders that the till shows as not fully paid, has the cloud function look at their
 * Stripe payments, and tells the outcome in a toast. A branch code must be known first. The
 * selected order is turned into a request by requestFor, today's rows are narrowed to ids, and
 * runCardCheck gets both, together with the ways to ask, to recognise an unanswered call and to
 * report progress.
 */
import { currentTime } from "../../../../base/clock";
import { textOf } from "../../../../base/text";
import { dayKey, SECOND } from "../../../../base/time";
import { withLimit } from "../../../../base/wait";
import { callFunction } from "../../../../services/cloud/client";
import { listOrders } from "../../../../services/counter/orders";
import { findRestaurantContext } from "../../../../services/identity/context";
import { resolveCloudOrderId } from "../../../../services/orders/cloud-order-id";
import type { CloudOrderId } from "../../../../services/orders/rules/order-document";
import { isLikelyLocalRow, orderDayOf } from "../../../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { failureOf } from "../../../../services/outbox/failure";
import { showToast } from "../../../../ui/overlays/toast";
import { getSelectedOrder } from "../../selection";
import {
  type CheckRequest,
  isPanelOrderFullyPaid,
  isStripeRelatedPanelOrder,
  runCardCheck,
} from "./card-check";

/** Has the cloud look whether cards have paid orders that still show unpaid: the selected one first, then today's. */
export async function checkCardPayments(): Promise<void> {
  const branchCode = findRestaurantContext()?.branch;
  if (!branchCode) {
    showToast("Missing branch code. Re-login and try again.", "error", { ttlMs: 5_000 });
    return;
  }
  const selected = getSelectedOrder();
  const today = dayKey(currentTime());
  // The selected order may be of another day and need not look related to Stripe, while a row of
  // today has to pass all four tests below. A fully paid selection is passed on as undefined.
  const result = await runCardCheck({
    selected: selected && !isPanelOrderFullyPaid(selected) ? await requestFor(selected) : undefined,
    today: listOrders()
      .filter((order) => orderDayOf(order) === today && !isLikelyLocalRow(order))
      .filter((order) => isStripeRelatedPanelOrder(order) && !isPanelOrderFullyPaid(order))
      .map(({ id }) => id),
    // Only an id or number that is there is spread into the request, so a missing one leaves no
    // empty key.
    ask: ({ orderId, orderNumber }) =>
      withLimit(
        callFunction("reconcileStripeOrder", {
          branchCode,
          ...(orderId && { orderId: orderId as CloudOrderId }),
          ...(orderNumber && { orderNumber }),
        }),
        10 * SECOND,
      ),
    isUnreachable: (error) => failureOf(error).unanswered,
    onProgress: (text) => showToast(text, "info", { ttlMs: 2_300 }),
  });
  if (!result) showToast("No unpaid Stripe orders found for today.", "info", { ttlMs: 3_200 });
  else showToast(result.text, result.isWhole ? "success" : "info", { ttlMs: 7_200 });
}

/** A short number alone could be that of another till's order. */
async function requestFor(order: TodayOrderRow): Promise<CheckRequest | undefined> {
  // With no wait, an id that cannot be had at once, or a failure, falls through to the number.
  const orderId = await resolveCloudOrderId(order, { waitMs: 0 }).catch(() => undefined);
  if (orderId) return { orderId };
  const orderNumber = textOf(order.orderNumber);
  // "12345678-004" passes and "004" does not; the pattern has no end, so a longer suffix passes
  // too.
  return /^\d{8}-\d{3}/.test(orderNumber) ? { orderNumber } : undefined;
}
