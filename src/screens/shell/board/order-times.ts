import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import { getBoardDateMs } from "../../../services/orders/rules/order-list";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import { compareLetters } from "../../../services/orders/rules/successors";

/** The time under which an order stands: for the tickets of a split or merged order that of what they came from. */
export function boardTimeOf(
  order: OrderRow,
  find: (origin: { orderId?: string; orderNumber?: string }) => OrderRow | undefined,
): number {
  const { parentOrderId, mergedFrom = [], mergedFromOrderNumbers = [] } = order;
  const named = [parentOrderId, ...mergedFrom].map((orderId) => orderId && find({ orderId }));
  // a number is looked for among all orders
  const isNamed = mergedFrom.length >= mergedFromOrderNumbers.length && named.slice(1).every(Boolean);
  const numbers = isNamed ? [] : mergedFromOrderNumbers;
  const origins = [...named, ...numbers.map((orderNumber) => find({ orderNumber }))];
  return (
    Math.max(0, ...origins.map((origin) => (origin ? getBoardDateMs(origin) : 0))) || getBoardDateMs(order)
  );
}

export interface PlacedOrder<Row extends OrderRow = OrderRow> {
  order: Row;
  time: number;
}

/** The newest first. Tickets of one order stand together, in the order of their letters. */
export function comparePlaces(one: PlacedOrder, other: PlacedOrder): number {
  const later = other.time - one.time;
  // clocks with a finer grain give the same moment twice
  if (Math.abs(later) > 1) return later;
  return compareLetters(one.order, other.order) || numberOf(other.order) - numberOf(one.order);
}

/** A merged order counts by the first of its numbers. */
function numberOf(order: OrderRow): number {
  const [first = ""] = getDisplayNumber(order).split("+");
  return Number(first.replace(/\D/g, ""));
}
