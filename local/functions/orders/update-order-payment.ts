import { readFlag, recordOf, textOf } from "../../../src/base/text";
import { extractOrderServiceFeesArray } from "../../../src/services/orders/rules/money/fees";
import { isRecorded, paidFigures, payOrder } from "../../../src/services/orders/rules/money/pay";
import type {
  OrderDoc,
  PaymentDetails,
  UpdatePaymentResponse,
} from "../../../src/services/orders/rules/order-document";
import { resolveServiceFeesListForOrder } from "../../../src/services/payments/rules/service-fees";
import { DELETE_FIELD, SERVER_TIME } from "../../database/types";
import { branchOf } from "../caller";
import { type CallableFunction, Refusal } from "../types";
import { readAmount } from "./amounts";
import { findOrder, readBranchSettings, toChanges } from "./store";

/** Records a payment on its order, once, and answers what is paid and due now. */
export const updateOrderPayment: CallableFunction<"updateOrderPayment"> = (data, context) => {
  const branch = branchOf(data, context);
  const tender = data.paymentType;
  if (tender !== "cash" && tender !== "card") {
    throw new Refusal("invalid-argument", "A payment is either cash or card.");
  }
  const details = readDetails(data.paymentDetails);

  return context.database.transaction((transaction): UpdatePaymentResponse => {
    const { id, path, order } = findOrder(transaction, branch, data.orderId);
    const answer = (paid: OrderDoc) => ({ success: true as const, orderId: id, ...paidFigures(paid) });
    if (isRecorded(order, details)) return answer(order);

    const { serviceFees } = readBranchSettings(transaction, branch);
    // what a payment names was charged, whatever the branch charges by now
    details.serviceFees ??= resolveServiceFeesListForOrder(order, tender, serviceFees);
    const paid = payOrder(order, { tender, details, at: context.now() });
    const isPaid = paid.paymentStatus === "paid";
    const times = {
      // a screen may have marked the order paid before its amounts arrived, or wrongly
      paidAt: isPaid ? (order.paidAt === undefined ? SERVER_TIME : undefined) : DELETE_FIELD,
      updatedAt: SERVER_TIME,
    };
    const orderStatus = isPaid && order.orderStatus?.startsWith("AWAITING_") ? "NEW" : undefined;
    transaction.update(path, toChanges({ ...paid, ...times, orderStatus }));
    return answer({ ...order, ...paid });
  });
};

function readDetails(sent: unknown): PaymentDetails {
  const given = recordOf(sent);
  const text = (name: keyof PaymentDetails) => textOf(given[name]) || undefined;
  const amount = (name: keyof PaymentDetails) => {
    const value = readAmount(given[name], "amount");
    if (value !== undefined && value < 0)
      throw new Refusal("invalid-argument", "A payment cannot be below $0.00.");
    return value;
  };
  return {
    paymentId: text("paymentId"),
    paymentIntentId: text("paymentIntentId"),
    terminalRef: text("terminalRef"),
    note: text("note"),
    serviceFees: Array.isArray(given.serviceFees)
      ? extractOrderServiceFeesArray({ serviceFees: given.serviceFees })
      : undefined,
    payAddons: readFlag(given.payAddons),
    amountReceived: amount("amountReceived"),
    applyAmount: amount("applyAmount"),
    tipCents: amount("tipCents"),
    tipAmount: amount("tipAmount"),
  };
}
