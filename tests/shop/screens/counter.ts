import { currentTime } from "../../../src/base/clock";
import { fromCents, toCents } from "../../../src/base/money";
import { getCloud } from "../../../src/services/cloud/client";
import { sendMessage } from "../../../src/services/frames/frames";
import { readLines } from "../../../src/services/orders/rules/items/line";
import type { OrderItem, Tender } from "../../../src/services/orders/rules/order-document";
import type { OrderRow } from "../../../src/services/orders/rules/order-row";
import { calculateCartTotalsFromCart, storedTotals } from "../../../src/services/orders/rules/totals";
import { enqueue, listDeadLetters, listTasks, patchTask, QUEUES } from "../../../src/services/outbox/tasks";

/** What the order screen and the payment screen of a till store, queue and tell the shell, until they exist. */

getCloud();
const totalsOf = (lines: OrderItem[]) =>
  storedTotals(calculateCartTotalsFromCart(readLines(lines), { taxRate: 8, taxExempt: false }));

function metadataOf(lines: OrderItem[], createdAtClient: number) {
  return {
    source: "new_panel",
    createdAtClient,
    localTotals: totalsOf(lines),
    localTotalsPreferred: true,
  };
}

/** Fails with a message for the cashier; then there is no order. */
export function takeOrder(id: string, lines: OrderItem[]): void {
  const createdAtClient = currentTime();
  const metadata = metadataOf(lines, createdAtClient);
  const payload = { clientOrderId: id, cartItems: lines, paymentType: "pay_later", metadata } as const;
  enqueue(QUEUES.orders, { id, type: "placeOrder", payload });
  const order = { id, clientOrderId: id, items: lines, ...metadata.localTotals, createdAtClient };
  sendMessage(window.parent, "zuriz-ivere-v2:local-order-created", {
    order: { ...order, paymentStatus: "pending" },
  });
}

/** Only an order that has not set out for the cloud can still be changed; answers whether it was. */
export function editOrder(id: string, createdAtClient: number, lines: OrderItem[]): boolean {
  const change = { cartItems: lines, metadata: metadataOf(lines, createdAtClient) };
  if (patchTask(QUEUES.orders, id, change) !== "stored") return false;
  const message = { clientOrderId: id, items: lines, ...totalsOf(lines) };
  sendMessage(window.parent, "zuriz-ivere-v2:order-edit-optimistic", message);
  return true;
}

export interface TakenPayment {
  id: string;
  tender: Tender;
  cents: number;
}

/** `order` as the till shows it. Fails with a message for the cashier; then nothing is paid. */
export function payOrder(order: OrderRow, { id, tender, cents }: TakenPayment): void {
  const [cash, card] = (["cash", "card"] as const).map(
    (each) => toCents(order[`${each}Paid`] ?? 0) + (each === tender ? cents : 0),
  ) as [number, number];
  const told = {
    orderId: order.id!,
    clientOrderId: order.clientOrderId!,
    paymentStatus: cash + card >= toCents(order.total ?? 0) ? "paid" : "pending",
    paymentType: tender,
  } as const;
  const amount = fromCents(cents);
  const paymentDetails = { paymentId: id, amountReceived: amount, applyAmount: amount };
  enqueue(QUEUES.payments, { id, type: "updateOrderPayment", payload: { ...told, paymentDetails } });
  sendMessage(window.parent, "zuriz-ivere-v2:payment-optimistic", {
    ...told,
    paymentId: id,
    total: order.total,
    amountPaid: fromCents(cash + card),
    cashPaid: fromCents(cash),
    cardPaid: fromCents(card),
  });
}

export function listUnsent(): string[] {
  const queues = Object.values(QUEUES);
  return queues.flatMap((queue) => [...listTasks(queue), ...listDeadLetters(queue)]).map(({ id }) => id);
}
