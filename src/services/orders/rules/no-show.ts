import { readNumber } from "../../../base/money";
import { type OrderLine, readLines } from "./items/line";
import type { OrderDoc } from "./order-document";

/**
 * What an order becomes whose guest never came, or that was taken by mistake. Its lines stay. The kitchen still
 * sees it, as cancelled, so that nobody goes on cooking. The device shows it so before the cloud has answered.
 */
export function noShowFields<Time>(now: Time) {
  return {
    noshow: true,
    noshowAt: now,
    status: "cancelled",
    orderStatus: "cancelled",
    cancellationReason: "no-show",
    cancelledAt: now,
    hiddenInRegister: true,
    hiddenInKitchen: false,
    isVisibleToKitchen: true,
    updatedAt: now,
  } satisfies Partial<OrderDoc>;
}

type Link = ["parentOrderId" | "orderId" | "parentOrderNumber", string | number];

/** By which fields tickets name the order that they were added to after the kitchen had it. */
export function linksOfAddedTickets(orderId: string, { orderNumber }: OrderDoc): Link[] {
  const links: Link[] = [
    ["parentOrderId", orderId],
    ["orderId", orderId],
  ];
  return orderNumber ? [...links, ["parentOrderNumber", orderNumber]] : links;
}

/** How many of each line somebody sees on an order. */
export function unitsSeen(order: OrderDoc): Record<string, number> {
  return Object.fromEntries(dishesOf(order).map(({ lineId, quantity }) => [lineId, quantity]));
}

/** What was put on the order since somebody saw it so, in a sentence; nothing when it has no more than then. */
export function addedSince(seen: Record<string, unknown>, order: OrderDoc): string {
  const added = dishesOf(order)
    .map(({ lineId, name, quantity }) => ({ name, units: quantity - (readNumber(seen[lineId]) ?? 0) }))
    .filter(({ units }) => units > 0);
  if (added.length === 0) return "";
  const isOne = added.length === 1 && added[0]!.units === 1;
  return `${added.map(({ name, units }) => `${units} ${name}`).join(", ")} ${isOne ? "was" : "were"} added.`;
}

const dishesOf = ({ items }: OrderDoc): OrderLine[] =>
  readLines(items).filter(({ voided, isNote }) => !voided && !isNote);
