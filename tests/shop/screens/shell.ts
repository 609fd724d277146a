import { SECOND } from "../../../src/base/time";
import { startOrders } from "../../../src/screens/shell/boot/orders";
import { callCloud } from "../../../src/services/cloud/functions";
import { getRestaurantContext } from "../../../src/services/identity/context";
import { readResolvedOrder, writeResolvedOrder } from "../../../src/services/orders/resolves";
import type {
  CloudOrderId,
  UpdatePaymentRequest,
  UpdatePaymentResponse,
} from "../../../src/services/orders/rules/order-document";
import { NotYetError } from "../../../src/services/outbox/failure";
import { LocalOutbox } from "../../../src/services/outbox/outbox";
import { type OutboxTask, QUEUES } from "../../../src/services/outbox/tasks";

/** The shell of a till, without its look. */

export { voidOrder } from "../../../src/screens/shell/panel/footer/void";

startOrders(getRestaurantContext());

/** Today's orders and the ledger; nothing until they are there. */
export const findOrders = () => window.__psV2TodayOrdersStore;
export const findLedger = () => window.__psV2EventOrderStore;

// stands in until the shell sends the payments itself
new LocalOutbox({ storageKey: QUEUES.payments, handler: sendPayment, flushIntervalMs: 4 * SECOND }).start();

async function sendPayment({ payload }: OutboxTask): Promise<UpdatePaymentResponse> {
  const request = payload as unknown as UpdatePaymentRequest & { clientOrderId: string };
  const known = readResolvedOrder(request.clientOrderId)?.orderId;
  const orderId = known ?? (request.clientOrderId as string as CloudOrderId);
  const answer = await callCloud("updateOrderPayment", { ...request, orderId }).catch((error) => {
    throw /not found/i.test(String(error)) ? new NotYetError("The order comes first") : error;
  });
  if (!known) writeResolvedOrder(request.clientOrderId, answer);
  return answer;
}
