import { isVoidedPanelOrder } from "../../../../services/orders/rules/order-kinds";
import type { OrderRow } from "../../../../services/orders/rules/order-row";
import { isOrderPaymentLockedForEdit } from "../../../../services/orders/rules/payment-state";
import { computeTicketPaidAmount, ticketBaseTotals } from "../../../../services/payments/rules/ticket-money";

export type FooterAction =
  "print" | "check" | "tax-exempt" | "discount" | "void" | "split" | "merge" | "edit" | "pay";

export const PAID_ORDER_ACTION_MESSAGES = {
  edit: "This paid order can only be edited by adding new items. Original items are locked.",
  void: "This order is already paid, so it cannot be voided. Please use Refund if the payment needs to be reversed.",
  pay: "This order is already fully paid. No additional payment is needed.",
  "tax-exempt":
    "This order is already paid, so tax changes are locked. Use Refund or create a new order if needed.",
  discount:
    "This order is already paid, so discounts are locked. Use Refund or create an add-on/new order for changes.",
} satisfies { [Action in FooterAction]?: string };

/** Why an action cannot be used on the selected order. The cloud keeps to the same locks. */
export type FooterLocks = { [Action in FooterAction]?: string | undefined };

const NOTHING_SELECTED: FooterLocks = {
  void: "Void disabled (no order selected)",
  pay: "Pay disabled (no order selected)",
  "tax-exempt": "Tax Exempt disabled (no order selected)",
  discount: "Discount disabled (no order selected)",
  split: "Split disabled (no order selected)",
  edit: "Select an order first to edit.",
};

/** Merge needs no order: it lists those that there are. */
export function footerLocks(tickets: readonly OrderRow[]): FooterLocks {
  const [order] = tickets;
  if (!order) return NOTHING_SELECTED;
  const paid = whatIsPaid(tickets);
  const whenPaid = (reason: string) => (paid.isFull ? reason : undefined);
  const whenStarted = (reason: string) => (paid.isStarted ? reason : undefined);
  const messages = PAID_ORDER_ACTION_MESSAGES;
  const voided = tickets.every(isVoidedPanelOrder) ? "This order is already voided." : undefined;
  const locks = { void: whenStarted(messages.void) ?? voided, pay: whenPaid(messages.pay) };
  if (order.__isLocalDraft) {
    const syncing = "Temporarily unavailable while order syncs";
    return { ...locks, "tax-exempt": syncing, discount: syncing, split: syncing, merge: syncing };
  }
  return {
    ...locks,
    "tax-exempt": whenPaid(messages["tax-exempt"]),
    discount: whenPaid(messages.discount),
    split: whenStarted("Split disabled (payment already started)"),
    merge: whenStarted("Merge disabled (payment already started)"),
  };
}

/** An order without a total is never paid in full, whatever it says. */
export function whatIsPaid(tickets: readonly OrderRow[]): { isFull: boolean; isStarted: boolean } {
  const total = tickets.reduce((sum, ticket) => sum + ticketBaseTotals(ticket).total, 0);
  const paid = tickets.reduce((sum, ticket) => sum + computeTicketPaidAmount(ticket), 0);
  return {
    isFull: total > 0 && paid >= total,
    isStarted: paid > 0 || tickets.some(isOrderPaymentLockedForEdit),
  };
}
