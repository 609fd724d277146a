/*
 * Decides which footer actions are refused for a set of tickets, and with which sentence.
 * footerLocks sums up their money once and turns the result into a table by action, where
 * undefined means the action may go ahead. The footer reads it for drawing and again on a tap,
 * voidOrder reads it after the PIN, and the payment box reads its discount entry. Nothing is kept
 * between calls, so an answer holds only for the tickets and the moment it was asked with.
 */
import { currentTime } from "../../../../base/clock";
import { HOW_TO_REFUND } from "../../../../services/orders/edits/paid-order";
import { CLOSED } from "../../../../services/orders/rules/edits/why-no-edit";
import { isEmptied, isGivenAway, moneyOfAll } from "../../../../services/orders/rules/money/money";
import type { OrderRow } from "../../../../services/orders/rules/order-row";
import { isPaidAndBegun, takesAdditionsOnly } from "../../../../services/orders/rules/payment-state";
import { isFromPlatform, PLATFORM_MONEY, PLATFORM_ORDER } from "../../../../services/orders/rules/platforms";

export type FooterAction =
  "print" | "check" | "tax-exempt" | "discount" | "void" | "split" | "merge" | "edit" | "pay";

/**
 * With satisfies, each key is checked against FooterAction yet stays a plain string, as whenPaid
 * needs; an annotation with optional keys would make each one possibly undefined.
 */
export const PAID_ORDER_ACTION_MESSAGES = {
  edit: "This paid order can only be edited by adding new items. Original items are locked.",
  void: `This order is already paid, so it cannot be voided. Please use Refund if the payment needs to be reversed. ${HOW_TO_REFUND}`,
  pay: "This order is already fully paid. No additional payment is needed.",
  "tax-exempt":
    "This order is already paid, so tax changes are locked. Use Refund or create a new order if needed.",
  discount:
    "This order is already paid, so discounts are locked. Use Refund or create an add-on/new order for changes.",
} satisfies { [Action in FooterAction]?: string };

/** Why an action cannot be used on the selected order. The cloud keeps to the same locks. */
type FooterLocks = { [Action in FooterAction]?: string | undefined };

/**
 * Print, check and merge have no entry, so they can be tapped without an order.
 */
const NOTHING_SELECTED: FooterLocks = {
  void: "Void disabled (no order selected)",
  pay: "Pay disabled (no order selected)",
  "tax-exempt": "Tax Exempt disabled (no order selected)",
  discount: "Discount disabled (no order selected)",
  split: "Split disabled (no order selected)",
  edit: "Select an order first to edit.",
};

const FREE = "The discount takes off all that this order costs, so there is nothing to pay.";
const EMPTIED = "Everything on this order was cancelled, so there is nothing to pay.";

/** Merge needs no order: it lists those that there are. */
export function footerLocks(tickets: readonly OrderRow[], now = currentTime()): FooterLocks {
  // This has to come first: every() is true for an empty list, so pay could otherwise be told that
  // everything was cancelled.
  if (tickets.length === 0) return NOTHING_SELECTED;
  const money = moneyOfAll(tickets);
  const { state, isLocked } = money;
  const whenPaid = (reason: string) => (isPaidInFull(tickets) ? reason : undefined);
  const whenStarted = (reason: string) => (isLocked ? reason : undefined);
  const messages = PAID_ORDER_ACTION_MESSAGES;
  const closed = CLOSED[state];
  const isOfPlatform = tickets.some(isFromPlatform);
  // A closed order gives its own sentence even when it came from a platform.
  const fixed = closed ?? (isOfPlatform ? PLATFORM_ORDER : undefined);
  const nothingToPay = isOfPlatform ? PLATFORM_MONEY : isGivenAway(money) ? FREE : undefined;
  // In each chain of ?? the first sentence found wins. Void and merge don't look at the platform,
  // and edit stays open on a paid order, where isAddOnly narrows it instead.
  return {
    void: closed ?? (tickets.some((ticket) => isPaidAndBegun(ticket, now)) ? messages.void : undefined),
    pay: closed ?? nothingToPay ?? (tickets.every(isEmptied) ? EMPTIED : whenPaid(messages.pay)),
    edit: fixed,
    "tax-exempt": fixed ?? whenPaid(messages["tax-exempt"]),
    discount: fixed ?? whenPaid(messages.discount),
    split: fixed ?? whenStarted("Split disabled (payment already started)"),
    merge: whenStarted("Merge disabled (payment already started)"),
  };
}

/** Whether dishes can only be added to the order. */
export function isAddOnly(order: OrderRow, now = currentTime()): boolean {
  return isPaidInFull([order]) && takesAdditionsOnly(order, now);
}

/** An order without a total is never paid in full, whatever it says: its price may still come. */
function isPaidInFull(tickets: readonly OrderRow[]): boolean {
  const { state } = moneyOfAll(tickets);
  // Overpaid counts too, otherwise money beyond the total would open discount, tax and pay again.
  return state === "paid" || state === "overpaid";
}
