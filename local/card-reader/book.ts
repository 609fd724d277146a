/*
 * Turns a succeeded card charge into a payment on its order and then marks the charge as booked.
 * The card endpoints call bookCharge after a charge is approved or linked. reconcileStripeOrder
 * runs the same step over the charges found for one order, then reads that order again to see
 * whether anything is still due. The charge's isBooked flag makes a later call skip what is
 * already paid in.
 */
import { fromCents } from "../../src/base/money";
import { textOf } from "../../src/base/text";
import { moneyOf } from "../../src/services/orders/rules/money/money";
import { dueOf } from "../../src/services/payments/rules/due";
import { resolveServiceFeesListForOrder } from "../../src/services/payments/rules/service-fees";
import type { Fields } from "../database/types";
import { branchOf } from "../functions/caller";
import { findOrder, readBranchSettings } from "../functions/orders/store";
import { updateOrderPayment } from "../functions/orders/update-order-payment";
import type { CallableFunction, FunctionContext } from "../functions/types";
import { type CardCharge, changeCharge, chargesOfOrder } from "./charges";

type Cloud = Omit<FunctionContext, "caller">;

/** Books a charge on its order, as the card processor's own report does: the till may never learn of it. */
export async function bookCharge(cloud: Cloud, charge: CardCharge): Promise<void> {
  // Approval and linking may come in either order and each calls this, so a charge that is unpaid
  // or has no order yet is left for the later call.
  if (charge.status !== "succeeded" || charge.orderId === "" || charge.isBooked) return;
  const { id, branch, orderId, amountCents, tipCents } = charge;
  const { order } = findOrder(cloud.database, branch, orderId);
  const fees = charge.serviceFees ?? readBranchSettings(cloud.database, branch).serviceFees;
  const { due, addonsDue } = dueOf(order, "card", fees);
  // payAddons holds once the amount reaches into the add-ons: with 1200 due, 200 of it for
  // add-ons, a charge of 1000 gives false and one of 1001 gives true.
  const payment = {
    orderId,
    branchCode: branch,
    paymentType: "card",
    paymentStatus: "pending",
    paymentDetails: {
      paymentId: id,
      paymentIntentId: id,
      terminalRef: id,
      tipCents,
      takenAt: charge.at,
      amountReceived: fromCents(amountCents),
      serviceFees: resolveServiceFeesListForOrder(order, "card", fees).map((fee) => ({ ...fee })),
      payAddons: addonsDue > 0 && amountCents > due - addonsDue,
    },
  };
  const processor = { uid: "card-processor", email: "", claims: {}, branches: [branch] };
  await updateOrderPayment(payment, { ...cloud, caller: processor });
  // Set only after the payment went through: if that throws, the charge stays unbooked and a later
  // call tries again.
  await cloud.database.transaction((transaction) => changeCharge(transaction, id, { isBooked: true }));
}

function idOfNumber({ orderNumber }: Fields, branch: string, { database }: FunctionContext): string {
  const [found] = database.query({
    collection: `branches/${branch}/orders`,
    where: [["orderNumber", "==", textOf(orderNumber)]],
    limit: 1,
  });
  return found?.path.split("/").at(-1) ?? "";
}

/** Looks for charges of the order that it does not show yet. */
export const reconcileStripeOrder: CallableFunction<"reconcileStripeOrder"> = async (data, context) => {
  const branch = branchOf(data, context);
  const found = findOrder(context.database, branch, data.orderId || idOfNumber(data, branch, context));
  const { id: orderId, order } = found;
  if (moneyOf(order).due === 0) return { reconciled: false, reason: "already_paid" };
  const charges = chargesOfOrder(context.database, branch, found);
  // A charge found by its reference alone has an empty orderId, which bookCharge would skip, so
  // the copy handed over carries the order's id.
  for (const charge of charges) await bookCharge(context, { ...charge, orderId });
  const isPaid = moneyOf(findOrder(context.database, branch, orderId).order).due === 0;
  if (isPaid) return { reconciled: true, paymentStatus: "paid" };
  const isPart = charges.some(({ status }) => status === "succeeded");
  const reason = charges.length === 0 ? "no_stripe_reference" : isPart ? "partly_paid" : "card_not_charged";
  return { reconciled: false, paymentStatus: "pending", reason };
};
