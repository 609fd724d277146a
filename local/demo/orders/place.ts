import { MINUTE, SECOND } from "../../../src/base/time";
import type {
  CloudOrderId,
  PlaceOrderResponse,
  UpdatePaymentRequest,
} from "../../../src/services/orders/rules/order-document";
import { type Database, Timestamp } from "../../database/types";
import { placeOrder } from "../../functions/orders/place-order";
import { orderPath, toChanges } from "../../functions/orders/store";
import { updateOrderPayment } from "../../functions/orders/update-order-payment";
import { callAt } from "../clock";
import { CASH_FEE_PERCENT, deviceIdIn } from "../restaurant";
import type { Payment, Plan } from "./day";
import type { Ticket } from "./ticket";

/** Places and pays the orders of a day by the cloud's own functions, each at its time; then their turns follow. */
export async function placeOrders(database: Database, branch: string, plans: Plan[]): Promise<void> {
  // all at once: the database takes them in their order, and writes them to the disk together
  const ids = await Promise.all(
    plans.map(async ({ at, request, payments }) => {
      const order = await callAt(
        { database, branch, at: at + 5 * SECOND },
        placeOrder,
        inBranch(request, branch),
      );
      for (const [index, payment] of payments.entries()) {
        const moment = { database, branch, at: at + (index + 1) * MINUTE + (payment.later ?? 0) };
        await callAt(moment, updateOrderPayment, paymentRequest(order, payment));
      }
      return order.orderId;
    }),
  );

  await database.transaction((transaction) => {
    const read = (id: CloudOrderId | undefined) => {
      const fields = id && transaction.get(orderPath(branch, id))?.fields;
      return { ...fields, id } as Ticket;
    };
    plans.forEach(({ at, turn }, index) => {
      const time = Timestamp.fromMillis(at + 5 * MINUTE);
      for (const { id, ...ticket } of turn?.(read(ids[index]), time, read(ids[index + 1])) ?? []) {
        transaction.set(orderPath(branch, id), toChanges(ticket));
      }
    });
  });
}

/** The plan names a device as every branch has one. */
function inBranch({ metadata, ...request }: Plan["request"], branch: string): Plan["request"] {
  const deviceId = metadata?.deviceId && deviceIdIn(branch, metadata.deviceId);
  return { ...request, metadata: { ...metadata, deviceId } };
}

function paymentRequest(order: PlaceOrderResponse, payment: Payment): UpdatePaymentRequest {
  const { tender, part, tipPercent = 0 } = payment;
  const tipCents = Math.round(order.total * tipPercent);
  // guests hand over the next full ten dollars, also for the fee that comes with cash
  const amountReceived = part ?? Math.ceil((order.total * (1 + CASH_FEE_PERCENT / 100)) / 10) * 10;
  return {
    orderId: order.orderId,
    paymentStatus: part === undefined ? "paid" : "pending",
    paymentType: tender,
    paymentDetails:
      tender === "cash"
        ? { paymentId: `cash_${order.orderId}`, note: "cash", amountReceived, applyAmount: part }
        : { paymentId: `card_${order.orderId}`, tipCents, tipAmount: tipCents / 100 },
  };
}
