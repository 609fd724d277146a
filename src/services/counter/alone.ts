import { currentTime } from "../../base/clock";
import { getRestaurantContext } from "../identity/context";
import { readLocalDraftOrder } from "../orders/drafts";
import { findInCloud } from "../orders/find-in-cloud";
import { readResolvedOrder } from "../orders/resolves";
import type { OrderDoc, OrderItem } from "../orders/rules/order-document";
import { type OrderRow, orderIdOf } from "../orders/rules/order-row";
import { TodayOrdersStore } from "../orders/today";
import { recoverUnsentWork } from "../outbox/journal";
import { sendQueuedWork } from "../sign-in/queues";

/** Without the shell around it, the screen does for its orders what the shell does. */

let orders: TodayOrdersStore | undefined;

export async function startAlone(): Promise<void> {
  await recoverUnsentWork().catch((error) => console.error("[M2]", error));
  sendQueuedWork();
  orders = await TodayOrdersStore.open(getRestaurantContext(), currentTime);
}

/** The order as it stands, with what this device has still to send. Fails when only the cloud could tell. */
export async function findAlone(reference: string): Promise<OrderRow | undefined> {
  const orderId = readResolvedOrder(reference)?.orderId ?? reference;
  const copy = await findInCloud({ orderId }).catch((error) => {
    if (!orders?.find({ orderId })) throw error;
    return undefined;
  });
  if (copy) orders?.upsertFromCloudList([copy]);
  return orders?.find({ orderId }) ?? copy;
}

export function readDraftAlone(draftId: string): OrderRow | undefined {
  const draft = readLocalDraftOrder(draftId);
  if (draft) orders?.upsertLocalDraft(draft);
  return draft;
}

export function noteNewOrder(order: OrderRow): void {
  orders?.upsertLocalOrder(order);
}

/** What was changed on an order is part of it at once, for its payment and for whoever opens it again. */
export function noteEdit(order: OrderRow, patch: Partial<OrderDoc>, startItems: readonly OrderItem[]): void {
  orders?.applyLocalEdit({ orderId: orderIdOf(order), patch, startItems });
}

/** The payment screen finds the order among today's. The shell opens it by itself. */
export function payAlone(order: OrderRow): void {
  if (parent !== window) return;
  openPage(`payment.html?${new URLSearchParams({ orderId: orderIdOf(order), return: location.href })}`);
}

/** Beside this screen. A browser that lets no window open shows it in place of this screen. */
export function openPage(address: string): void {
  const opened = open(address, "_blank");
  if (opened) opened.opener = null;
  else location.assign(address);
}
