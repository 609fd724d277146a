import { messageOf, wordOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { callFunction } from "../../cloud/client";
import type { CloudFunctions } from "../../cloud/rules/functions";
import { getRestaurantContext } from "../../identity/context";
import type { CloudOrderId } from "../../orders/rules/order-document";

/**
 * Has the cloud put on the order what the card processor knows of it. The order's next copy then says what is paid: "paid"
 * alone would hide what is still due.
 */
function reconcileOrder(orderId: string): Promise<ReturnType<CloudFunctions["reconcileStripeOrder"]>> {
  const { branch: branchCode } = getRestaurantContext();
  return callFunction("reconcileStripeOrder", { branchCode, orderId: orderId as CloudOrderId });
}

const EVERY = 10 * SECOND;
const MOST_CHECKS = 6;

/** The order that is looked after. */
let current = "";

/** While nobody can say what became of a card: the cloud may know long before this device hears of it. */
export async function startCardStripeReconcileLoop(orderId: string): Promise<void> {
  if (orderId === current) return;
  current = orderId;
  for (let checks = 0; checks < MOST_CHECKS; checks++) {
    await delay(EVERY);
    if (current !== orderId) return;
    if (await reconcileOrder(orderId).then(isSettled, isMissing)) break;
  }
  if (current === orderId) current = "";
}

function isSettled({ reconciled, paymentStatus, reason }: Awaited<ReturnType<typeof reconcileOrder>>) {
  const isPaid = reconciled || wordOf(paymentStatus) === "paid" || wordOf(reason) === "already_paid";
  return isPaid || wordOf(reason) === "no_stripe_reference";
}

const isMissing = (error: unknown) =>
  /reconcilestripeorder.*not.*found|not.*found.*reconcilestripeorder/i.test(messageOf(error));
