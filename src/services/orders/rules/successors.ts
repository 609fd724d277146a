import { firstText, naturalOrder } from "../../../base/text";
import { isSubTicket } from "./order-list";
import { type OrderRow, orderIdOf } from "./order-row";
import { isMergedSource, isSplitSource } from "./state";

/** The orders that took part in this one, when some were split or merged. */
export const sourcesOf = ({ parentOrderId, mergedFrom = [] }: OrderRow): string[] =>
  [parentOrderId, ...mergedFrom].filter((id) => id !== undefined);

/** The orders that took the place of a split or merged one, as far as its writer names them. */
export const successorIdsOf = ({ splitInto = [], mergedIntoOrderId }: OrderRow): string[] =>
  [...splitInto, mergedIntoOrderId].filter((id) => id !== undefined);

/**
 * What stands for an order that was split or merged: its first ticket, or the order that it went into. Nothing for any
 * other order, and while the new ones are not known yet.
 */
export function successorOf<Row extends OrderRow>(order: OrderRow, orders: readonly Row[]): Row | undefined {
  const id = orderIdOf(order);
  const isNext = (other: OrderRow) => {
    if (isMergedSource(order)) return other.mergedFrom?.some((source) => source === id);
    return isSplitSource(order) && other.parentOrderId === id && !isSubTicket(other);
  };
  const [next] = orders.filter(isNext).sort(compareLetters);
  // it may have been split or merged again; without it, an order that names itself ends the search
  const others = orders.filter((other) => other !== next);
  return next && (successorOf(next, others) ?? next);
}

const letterOf = ({ subId, suffix }: OrderRow) => firstText(subId, suffix);

/** Puts the tickets of one order into the order of their letters. */
export function compareLetters(one: OrderRow, other: OrderRow): number {
  const [letter, otherLetter] = [letterOf(one), letterOf(other)];
  return letter === otherLetter ? 0 : naturalOrder(letter, otherLetter);
}
