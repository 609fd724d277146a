/*
 * Puts a sale into the few words that its row shows: how it was paid, where it stands in the
 * kitchen, its type, its flags and its number. In most of these functions the first rule that fits
 * wins, so the order of the checks is part of the result. Sorting compares many of the same words,
 * so a new wording can also move rows.
 */
import type { Cents } from "../../../base/money";
import { firstText, textOf, wordOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import { hasPaidStatus, isEmptied, isGivenAway } from "../../../services/orders/rules/money/money";
import { paymentEntriesOf } from "../../../services/orders/rules/money/taken";
import { TENDER_NAMES, TENDERS } from "../../../services/orders/rules/money/tenders";
import type { PaymentEntry, Tender } from "../../../services/orders/rules/order-document";
import { isEditedPanelOrder } from "../../../services/orders/rules/order-kinds";
import { originOf } from "../../../services/orders/rules/origin";
import { stateWord } from "../../../services/orders/rules/state";
import { formatCurrency } from "../texts";
import type { ReportOrder, Sale } from "./dates";

/** What a row of the report says of its order in a word. */

export interface PaymentStatus {
  label: string;
  look: "paid" | "partlyPaid" | "unpaid" | "gone";
  hint?: string;
}

/**
 * Being gone outranks money: a cancelled order reads "Deleted" even if it was paid. Refunds and
 * split sources come next, because their label does not depend on what is still due.
 */
export function getPaymentStatusDisplay(sale: Sale): PaymentStatus {
  const { order, money, kind, takings } = sale;
  if (order.isDeletedSource || kind === "cancelled" || statusOf(order) === "cancelled") {
    // A no-show gets here only if it is also cancelled or a deleted source; otherwise its payment
    // decides the label.
    return { label: kind === "no-show" ? "No-Show" : "Deleted", look: "gone" };
  }
  if (kind === "refund") return { label: wayText(sale, takings), look: "paid" };
  if (kind === "split" && hasPaidStatus(order)) return { label: "Paid", look: "paid" };
  // Has to come before the next check, or an order that was given away would read "Unpaid".
  if (isFree(sale)) return { label: "Nothing due", look: "paid" };
  if (money.paid === 0) return { label: "Unpaid", look: "unpaid" };
  // One cent left over still passes as paid. With 1,000 paid, 1 due shows the way of paying, and 2
  // due shows "Partial Paid".
  if (money.due > 1) {
    const hint = `Paid ${formatCurrency(money.paid)} • Due ${formatCurrency(money.due)}`;
    return { label: "Partial Paid", look: "partlyPaid", hint };
  }
  return { label: wayText(sale, money), look: "paid" };
}

/** All of it was given away or cancelled. */
export function isFree({ order, money }: Sale): boolean {
  return money.paid === 0 && (isGivenAway(money) || isEmptied(order));
}

function wayText({ order }: Sale, money: Record<Tender, Cents>): string {
  // Compared with 0 and not by size, so that an amount below 0 names its way too.
  const ways = TENDER_NAMES.filter((tender) => money[tender] !== 0);
  // Only when card is the sole way; an order paid in cash and by card keeps both plain words.
  if (ways.join() === "card" && isM2CardOrder(order)) return "Card M2";
  return ways.map((tender) => TENDERS[tender].word).join(" & ") || "Paid";
}

/** Paid on the M2 reader. */
function isM2CardOrder(order: ReportOrder): boolean {
  const entries: (PaymentEntry & { source?: unknown })[] = paymentEntriesOf(order);
  const notes = [order.paymentNote, ...entries.map(({ note }) => note)];
  const atKiosk = /kiosk[_-]local/i.test(firstText(order.source, order.orderSource));
  // a kiosk names its own reader's payment on the order; later ones stand in the lists
  const ofKiosk = firstText(order.terminalRef, order.paymentIntentId, order.stripePaymentIntentId);
  // One sign is enough: a note, the source of a payment, or an order from the kiosk that names a
  // payment of its reader.
  return (
    notes.some((note) => wordOf(note).includes("stripe_m2")) ||
    entries.some(({ source }) => /kiosk[_-]local[_-]m2/i.test(textOf(source))) ||
    (atKiosk && ofKiosk !== "")
  );
}

const statusOf = ({ status, orderStatus }: ReportOrder) => stateWord(firstText(status, orderStatus));

const KITCHEN: Record<string, string> = {
  cancelled: "Cancelled",
  served: "Served/Closed",
  closed: "Served/Closed",
  done: "Served/Closed",
  ready: "Ready",
  in_progress: "In Progress",
  preparing: "In Progress",
};

export function getOrderStatusDisplay({ order, kind }: Sale): string {
  if (kind === "split") return "Split Source";
  if (kind === "merged") return "Merged Source";
  // A status that is not in the table, an empty one included, counts as new.
  return KITCHEN[statusOf(order)] ?? "New Kitchen";
}

/**
 * The words for delivery and pickup are looked for before the origin, so a website order for
 * pickup stays "pickup". Without a type the answer is "unknown", wherever the order came from.
 */
export function normalizeReportOrderType(order: ReportOrder): string {
  const type = firstText(order.orderType, order.type).toLowerCase();
  if (type === "") return "unknown";
  if (type.includes("deliv")) return "delivery";
  if (type.includes("pick")) return "pickup";
  if (originOf(order) === "website") return "online";
  return type.includes("walk") ? "walkin" : type;
}

/** `older`: tickets of its own number stand for the order. */
export function flagsOf({ order, money, kind }: Sale, seesEdited: boolean, older: boolean): string[] {
  const isRefund = kind === "refund";
  // The flags appear in the order in which they are written here, and sorting by flags compares
  // them joined in that order.
  const flags: Record<string, boolean> = {
    "Merged Target": (order.mergedFrom ?? []).length > 0,
    Parent: kind === "split" || older,
    "Split Child": order.isSplitChild === true,
    REFUND: isRefund || money.refunded.total > 0,
    EDITED: seesEdited && !isRefund && (kind === "taken-back" || isEditedPanelOrder(order)),
    "NO-SHOW": kind === "no-show",
    UNSENT: kind === "never-sent",
  };
  return Object.keys(flags).filter((flag) => flags[flag]);
}

/** Longer than that, and the kitchen got the order late. */
const LATE_AFTER = 90_000;

export function isLate(created: number | undefined, sent: number | undefined): boolean {
  // Exactly 90,000 ms is still in time, and 90,001 is late. If either time is missing, nothing is
  // called late.
  return created !== undefined && sent !== undefined && sent - created > LATE_AFTER;
}

const SENT_MODES: Record<string, string> = { kitchen: "Kitchen", checkout: "Checkout", back: "Back" };

export function getOrderSentModeLabel({ sentMode }: ReportOrder): string {
  const mode = wordOf(sentMode);
  // A mode that is not in the table is shown as its own word.
  return SENT_MODES[mode] ?? mode;
}

export const paidAtOf = ({ paidAt }: ReportOrder) => readTime(paidAt);

/** What is said of the order when its number is called. */
export function shownNumber({
  displayNumber,
  orderDisplayNumber,
  orderNumber,
  id = "",
}: ReportOrder): string {
  // The last six characters of the id stand in when there is no number: "order123456" gives
  // "123456". The default "" keeps slice working for an order without an id.
  return firstText(displayNumber, orderDisplayNumber, orderNumber, id.slice(-6));
}
