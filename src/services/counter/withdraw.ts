import { currentTime } from "../../base/clock";
import { isLate } from "../orders/rules/late";
import { linksOfAddedTickets } from "../orders/rules/no-show";
import { isPaidAndBegun } from "../orders/rules/payment-state";
import { isRefusedCard } from "../orders/rules/today/queued-work";
import { namesOf } from "../orders/rules/today/today-order";
import type { TodayOrderRow } from "../orders/today";
import { QUEUES, removeTask, tasksOfOrder } from "../outbox/tasks";
import { listAttempts } from "../payments/card/attempts";
import { getOrdersStore, listOrders } from "./orders";

/**
 * Whether money was taken, here or elsewhere, sent or not, for the order or for what was added after the kitchen had it: that
 * is cancelled together with the order. What the cloud knows of the money counts by `now` only where the kitchen has begun.
 */
export function hasPayment(order: TodayOrderRow, now?: number): boolean {
  const links = linksOfAddedTickets(order.id, order);
  const isAdded = (other: TodayOrderRow) =>
    other.type === "add_after_kitchen" && links.some(([field, value]) => other[field] === value);
  return [order, ...listOrders().filter(isAdded)].some((ticket) => isPaid(ticket, now));
}

function isPaid(ticket: TodayOrderRow, now?: number): boolean {
  const isTaken = tasksOfOrder(QUEUES.payments, namesOf(ticket)).some((task) => !isRefusedCard(task));
  return isTaken || isPaidAndBegun(ticket, now);
}

const CREATING = [QUEUES.orders, QUEUES.checkout, QUEUES.menuEditorCheckout];

/**
 * Takes back an order that has not left the device, together with what waits to be sent for it. Answers false when
 * the cloud has the order, or may have it: an attempt without an answer can have arrived, unless a later one was refused.
 * Likewise while a card may pay for it, and once its receipt is in the kitchen: the cooks would hear of nothing, and the next
 * guest would get its number.
 * `letGo` is called right before it goes, for whoever still shows it.
 */
export function withdrawOrder(order: TodayOrderRow, letGo = (_: TodayOrderRow) => {}): boolean {
  if (order.__v2LocalMeta.source === "cloud") return false;
  const names = namesOf(order);
  const creating = CREATING.flatMap((queue) => tasksOfOrder(queue, names));
  const mayBeKnown = creating.some((task) => {
    const { attempts, refusals, isRefused } = task;
    return !isRefused && (attempts > refusals || (attempts === 0 && isLate(task, currentTime())));
  });
  // the money of a card that pays for the order now would belong to nobody
  const isCardAsked = listAttempts().some((card) => card.names.some((name) => names.includes(name)));
  if (isCardAsked || mayBeKnown || creating.length === 0) return false;
  for (const queue of [...CREATING, QUEUES.orderEdits]) {
    for (const { id } of tasksOfOrder(queue, names)) removeTask(queue, id);
  }
  letGo(order);
  getOrdersStore()?.removeOrder(order.id);
  return true;
}
