import {
  type DocumentSnapshot,
  getDocFromServer,
  getDocsFromServer,
  query,
  serverTimestamp,
  setDoc,
  where,
  writeBatch,
} from "firebase/firestore";
import { awaitAnswer, awaitWrite, branchCollection } from "../../cloud/branch";
import { getCloud } from "../../cloud/client";
import { getRestaurantContext } from "../../identity/context";
import { plainCopy } from "../rules/copies";
import { type CancelledLine, cancelledTicketLine, nextCancelSubId, unitsLeft } from "../rules/edits/cancel";
import { noShowFields } from "../rules/no-show";
import { getDisplayNumber } from "../rules/numbers";
import type { CloudOrderId, OrderDoc, OrderItem } from "../rules/order-document";
import { type OrderRow, orderIdOf } from "../rules/order-row";
import { isOrderPaymentLockedForEdit } from "../rules/payment-state";
import { PaidOrderError } from "./paid-order";
import { accountName, deviceName, getOrderRef } from "./writer";

/**
 * What is taken back of an order that the kitchen has: each change is a ticket of its own, with amounts below 0.
 * The order itself is never deleted.
 */

export const CANCEL_REASONS = ["customer_changed_mind", "item_unavailable", "other"] as const;

/** Takes units of one line back. Those that were taken back before are gone already. */
export async function createCancelAfterKitchenTicket(
  order: OrderRow,
  item: OrderItem,
  cancelQty: number,
  reason: string,
): Promise<void> {
  const orderId = (order.orderId || orderIdOf(order)) as CloudOrderId;
  const tickets = await cancelTicketsOf(orderId);
  const quantity = Math.min(cancelQty, unitsLeft(item, tickets));
  if (!(quantity > 0)) throw new Error("Everything of this item has been cancelled already.");
  const line = { ...cancelledTicketLine(item, quantity), sourceSubId: order.subId || "main" };
  const now = serverTimestamp();
  const ticket = {
    ...ticketOf(orderId, line, order),
    subId: nextCancelSubId(tickets.map(({ subId }) => subId ?? "")),
    sentToKitchenAt: now,
    isVisibleToKitchen: true,
    status: "NEW",
    orderStatus: "NEW",
    meta: { cancelledBy: accountName(), cancelledAt: now, deviceId: deviceName(), reason },
  };
  await awaitWrite(setDoc(getOrderRef(), ticket));
}

/**
 * Takes back what is left of a line, and notes on the order that it was edited. Answers false when the kitchen has
 * nothing of it.
 */
export async function cancelItemAfterKitchen(
  orderId: string,
  ticketId: string,
  item: OrderItem,
): Promise<boolean> {
  if (orderId === "" || !item.sentToKitchen) return false;
  const [order, tickets] = await Promise.all([
    awaitAnswer(getDocFromServer(getOrderRef(orderId))),
    cancelTicketsOf(orderId),
  ]);
  const quantity = unitsLeft(item, tickets);
  if (quantity === 0) return false;
  const { lineTotal } = cancelledTicketLine(item, quantity);
  const line = { ...plainCopy(item), quantity, lineTotal, cancelledAfterKitchen: true };
  const now = serverTimestamp();
  const by = accountName();
  const batch = writeBatch(getCloud().database);
  batch.set(getOrderRef(), {
    ...ticketOf(orderId, line, { ...order.data(), id: orderId }),
    parentOrderId: orderId,
    subId: `C${100 + Math.floor(Math.random() * 900)}`,
    orderStatus: "cancelled",
    cancellationReason: "after_kitchen",
    hiddenInRegister: false,
    hiddenInKitchen: false,
    meta: {
      cancelledBy: by,
      cancelledAt: now,
      deviceId: deviceName(),
      sourceSubId: ticketId || item.id || null,
    },
  });
  batch.update(getOrderRef(orderId), {
    wasEdited: true,
    editedAt: now,
    editedBy: by,
    editedReason: "cancel_after_kitchen",
    editedSource: "register_cancelItemAfterKitchen",
    updatedAt: now,
  });
  await awaitWrite(batch.commit());
  return true;
}

function ticketOf(orderId: string, line: { lineTotal: number }, order: OrderDoc) {
  const now = serverTimestamp();
  // the order's own: a day number by itself is what the counter may have called out for another order
  const displayNumber = getDisplayNumber(order);
  return {
    type: "cancel_after_kitchen",
    branch: getRestaurantContext().branch,
    orderId,
    orderNumber: order.orderNumber ?? "",
    displayNumber,
    orderDisplayNumber: displayNumber,
    items: [line],
    subtotal: line.lineTotal,
    tax: 0,
    total: line.lineTotal,
    paymentStatus: "pending",
    paymentType: "cancel",
    sentToKitchen: true,
    createdAt: now,
    updatedAt: now,
  };
}

type CancelTicket = Omit<OrderDoc, "items"> & { items?: CancelledLine[] };

async function cancelTicketsOf(orderId: string): Promise<CancelTicket[]> {
  const find = query(
    branchCollection("orders"),
    where("orderId", "==", orderId),
    where("type", "==", "cancel_after_kitchen"),
  );
  const { docs } = await awaitAnswer(getDocsFromServer(find));
  return docs.map((document) => document.data() as CancelTicket);
}

/** The guest never came: the order is cancelled with what was added to it after the kitchen had it, all or nothing. */
export async function deleteOrderGroup(orderId: string): Promise<void> {
  const found = await awaitAnswer(getDocFromServer(getOrderRef(orderId)));
  const order = found.data() as OrderDoc | undefined;
  if (!order) throw new Error("The cloud has no such order.");
  if (isOrderPaymentLockedForEdit(order)) throw new PaidOrderError("cancel");
  const fields = { ...noShowFields(serverTimestamp()), cancelledBy: accountName() };
  const batch = writeBatch(getCloud().database);
  for (const { ref } of [found, ...(await addedTicketsOf(orderId, order))]) batch.update(ref, fields);
  await awaitWrite(batch.commit());
}

async function addedTicketsOf(orderId: string, { orderNumber }: OrderDoc): Promise<DocumentSnapshot[]> {
  const links: [field: string, value: unknown][] = [
    ["parentOrderId", orderId],
    ["orderId", orderId],
  ];
  if (orderNumber) links.push(["parentOrderNumber", orderNumber]);
  const found = await Promise.all(
    links.map(([field, value]) =>
      awaitAnswer(
        getDocsFromServer(
          query(
            branchCollection("orders"),
            where("type", "==", "add_after_kitchen"),
            where(field, "==", value),
          ),
        ),
      ),
    ),
  );
  return [...new Map(found.flatMap(({ docs }) => docs).map((ticket) => [ticket.id, ticket])).values()];
}
