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

/** By which fields tickets name the order that they were added to after the kitchen had it. */
export function linksOfAddedTickets(orderId: string, { orderNumber }: OrderDoc): [string, string | number][] {
  const links: [string, string | number][] = [
    ["parentOrderId", orderId],
    ["orderId", orderId],
  ];
  return orderNumber ? [...links, ["parentOrderNumber", orderNumber]] : links;
}
