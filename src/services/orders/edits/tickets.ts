import { deleteField, serverTimestamp } from "firebase/firestore";
import { currentTime } from "../../../base/clock";
import { textOf } from "../../../base/text";
import { branchCollection, changeTogether } from "../../cloud/branch";
import { readMatches } from "../../cloud/records";
import { getRestaurantContext } from "../../identity/context";
import { plainCopy } from "../rules/copies";
import { cancelUnits, nextCancelSubId } from "../rules/edits/cancel";
import { recalcOrderTotalsFromItems } from "../rules/edits/item-total";
import { otherListsAs, withOwnItems } from "../rules/items/order-items";
import { paidFiguresAfter } from "../rules/money/pay";
import { getDisplayNumber } from "../rules/numbers";
import type { CloudOrderId, OrderDoc, OrderItem } from "../rules/order-document";
import { type OrderRow, orderIdOf } from "../rules/order-row";
import { getTaxRate } from "../tax-rate";
import { accountName, deviceName, getOrderRef, readUnpaidOrder } from "./writer";

/**
 * What is taken back of an order that the kitchen has: each change is a ticket of its own, with amounts below 0.
 * The order itself is never deleted.
 */

export const CANCEL_REASONS = ["customer_changed_mind", "item_unavailable", "other"] as const;

interface TakeBack {
  reason: string;
  /** The employee who allowed taking it back; else the account answers for that. */
  voidedBy?: string | undefined;
  /** The ticket of an earlier attempt that got no answer: it may have arrived, and is carried out once. */
  ticketId?: string;
}

export const newTicketId = (): string => getOrderRef().id;

/**
 * Takes units of one line back, at most those that the order still has. The ticket and the order's own line change together:
 * else Pay would charge what the guest does not get. Answers whether an earlier attempt had done it.
 */
export async function createCancelAfterKitchenTicket(
  order: OrderRow,
  item: OrderItem,
  cancelQty: number,
  { reason, voidedBy, ticketId = newTicketId() }: TakeBack,
): Promise<{ wasDone: boolean }> {
  const id = orderIdOf(order);
  const orderId = (order.orderId || id) as CloudOrderId;
  const by = accountName();
  const [own, ticket] = [getOrderRef(id), getOrderRef(ticketId)];
  const end = await changeTogether(async (transaction) => {
    // the kit runs a transaction again when it gets no answer
    if ((await transaction.get(ticket)).exists()) return { wasDone: true };
    const stored = await readUnpaidOrder(transaction, id, "itemDelete");
    const found = withOwnItems(stored);
    const cancelledBy = voidedBy || by;
    const change = cancelUnits(found.items ?? [], item, cancelQty, {
      reason,
      by: cancelledBy,
      at: currentTime(),
    });
    if (!change) return undefined;
    // after the order was read: who takes something back at the same time gets another number
    const subId = nextCancelSubId(await cancelSubIdsOf(orderId));
    const now = serverTimestamp();
    const { cancelled, items } = change;
    // the order's own: a day number by itself is what the counter may have called out for another order. The
    // ticket's mark tells the two apart on the board
    const displayNumber = `${getDisplayNumber({ ...found, id })}-${subId}`;
    transaction.set(ticket, {
      type: "cancel_after_kitchen",
      branch: getRestaurantContext().branch,
      orderId,
      subId,
      orderNumber: found.orderNumber ?? "",
      displayNumber,
      orderDisplayNumber: displayNumber,
      ...(found.orderType && { orderType: found.orderType }),
      items: [cancelled],
      subtotal: cancelled.lineTotal,
      tax: 0,
      total: cancelled.lineTotal,
      status: "NEW",
      orderStatus: "NEW",
      paymentStatus: "pending",
      paymentType: "cancel",
      sentToKitchen: true,
      sentToKitchenAt: now,
      isVisibleToKitchen: true,
      createdAt: now,
      updatedAt: now,
      meta: {
        cancelledBy,
        cancelledAt: now,
        deviceId: deviceName(),
        sourceSubId: order.subId || "main",
        reason,
      },
    });
    transaction.update(own, {
      ...(found !== stored && otherListsAs(deleteField())),
      ...fieldsOfItems(found, items),
      wasEdited: true,
      editedAt: now,
      editedAtClient: currentTime(),
      editedBy: by,
      editedReason: "cancel_after_kitchen",
      editedSource: "register",
      updatedAt: now,
    });
    return { wasDone: false };
  });
  if (!end) throw new Error("Everything of this item has been cancelled already.");
  return end;
}

/** The fields of an order that follow from its lines, once these are its lines. */
function fieldsOfItems(order: OrderDoc, items: readonly OrderItem[]) {
  const hasVoids = items.some(({ voided }) => voided === true);
  const totals = recalcOrderTotalsFromItems(items, order, getTaxRate());
  return {
    items: plainCopy(items),
    ...totals,
    // of an order whose price is nothing, its lines say what it costs
    ...plainCopy(paidFiguresAfter(order, { items: [...items], ...totals })),
    hasVoids,
    voidStatus: hasVoids ? "deleted_after_sent_to_kitchen" : deleteField(),
  };
}

/** By plain requests: after an outage the live channel comes back later, and the change that waits for it would fail. */
async function cancelSubIdsOf(orderId: string): Promise<string[]> {
  const type = "cancel_after_kitchen";
  const tickets = await readMatches(branchCollection("orders").path, { type, orderId });
  return tickets.map((ticket) => textOf(ticket.fields.subId));
}
