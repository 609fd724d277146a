import { recalcOrderTotalsFromItems } from "../../../src/services/orders/rules/edits/item-total";
import { paidFigures } from "../../../src/services/orders/rules/money/pay";
import type {
  CloudOrderId,
  OrderDoc,
  OrderItem,
  StoredTime,
} from "../../../src/services/orders/rules/order-document";

/** An order with its id, and the fields that only some readers know. */
export interface Ticket extends OrderDoc {
  id: CloudOrderId;
  refundAmount?: number;
  noshowBy?: string;
  provider?: string;
  orderoutDeliveryProvider?: string;
  kitchenStatus?: string;
  meta?: Record<string, unknown>;
}

/** The ticket with other lines, and the totals that come of them. */
export function withItems(ticket: Ticket, items: OrderItem[]): Ticket {
  const changed = { ...ticket, items, ...recalcOrderTotalsFromItems(items, ticket, 0) };
  return { ...changed, ...paidFigures(changed) };
}

/** A ticket that begins anew, with the guest, day and place of another. */
function newTicket(
  from: Ticket,
  at: StoredTime,
  own: Partial<Ticket> & Pick<Ticket, "id" | "items">,
): Ticket {
  const nothing = { amountPaid: 0, cashPaid: 0, cardPaid: 0, paidCents: 0, tipCents: 0, tipAmount: 0 };
  const noFees = { serviceFees: [], serviceFeesTotal: 0, serviceFeeAmount: 0, serviceFeeApplied: false };
  const unpaid = { ...nothing, ...noFees, payments: [], paymentsV2: [], paidAt: undefined };
  const fresh = {
    ...from,
    ...unpaid,
    clientOrderId: undefined,
    orderStatus: "NEW",
    createdAt: at,
    updatedAt: at,
    ...own,
  };
  return withItems({ ...fresh, orderDisplayNumber: fresh.displayNumber }, own.items ?? []);
}

/** A ticket that goes with another one, under its number and a suffix. */
export function subTicket(from: Ticket, at: StoredTime, subId: string, own: Partial<Ticket>): Ticket {
  return newTicket(from, at, {
    id: `ord_${from.id}_${subId}` as CloudOrderId,
    orderNumber: `${from.orderNumber}-${subId}`,
    displayNumber: `${from.displayNumber}-${subId}`,
    subId,
    parentOrderNumber: from.orderNumber,
    items: from.items,
    ...own,
  });
}
