import type { Cents } from "../../../base/money";
import { textOf, wordOf } from "../../../base/text";
import { hasPaidStatus } from "../../../services/orders/rules/money/money";
import { paymentEntriesOf } from "../../../services/orders/rules/money/taken";
import { isTender, TENDER_NAMES } from "../../../services/orders/rules/money/tenders";
import type { Tender } from "../../../services/orders/rules/order-document";
import { isEditedPanelOrder } from "../../../services/orders/rules/order-kinds";
import { isCounted } from "../../../services/orders/rules/sales/takings";
import type { Sale } from "./dates";

/** The lists of orders behind the figures, by the names that their buttons have. */
const LIST_NAMES = [
  ...(["all", "paid"] as const),
  ...TENDER_NAMES,
  ...(["v2_local_card", "unpaid", "edited", "deleted"] as const),
];
export type ListName = (typeof LIST_NAMES)[number];
export type Lists = Record<ListName, readonly Sale[]>;

/**
 * Orders whose tickets are known by their numbers alone, as they were split long ago: 1036 by 1036-1, or by 1036A. Their
 * money stands on the tickets, but only for the first the older orders show it so.
 */
export interface OlderSplits {
  isSplit(sale: Sale): boolean;
  isShownEmpty(sale: Sale): boolean;
}

export function findOlderSplits(sales: readonly Sale[]): OlderSplits {
  const [withDash, withLetter] = [new Set<string>(), new Set<string>()];
  for (const { order, kind } of sales) {
    const isAddition =
      /^add/.test(wordOf(order.type)) || order.isAddon === true || order.isPaidAddon === true;
    if (isAddition || kind === "refund" || kind === "taken-back") continue;
    const [, number = "", rest = ""] = /^(\d+)([-_]|[a-z]$)/i.exec(textOf(order.orderNumber)) ?? [];
    if (number !== "") (/[-_]/.test(rest) ? withDash : withLetter).add(number);
  }
  const numberOf = ({ order }: Sale) => (order.type === "add_after_kitchen" ? "" : textOf(order.orderNumber));
  const isShownEmpty = (sale: Sale) =>
    withDash.has(numberOf(sale)) && !sale.order.isSplitChild && sale.order.parentOrderId === undefined;
  return {
    isShownEmpty,
    isSplit: (sale) => withDash.has(numberOf(sale)) || withLetter.has(numberOf(sale)),
  };
}

/** A platform's orders stand on none: they are in the figures of the deliveries. */
export function listsOf(sales: readonly Sale[], older = findOlderSplits(sales)): Lists {
  const lists = Object.fromEntries(LIST_NAMES.map((name) => [name, [] as Sale[]])) as Record<
    ListName,
    Sale[]
  >;
  for (const sale of sales) {
    if (!sale.isPlatform) for (const name of namesOf(sale, older)) lists[name].push(sale);
  }
  return lists;
}

function namesOf(sale: Sale, older: OlderSplits): ListName[] {
  const { order, money, kind } = sale;
  if (kind === "hidden" || kind === "never-sent") return [];
  if (kind === "split") {
    const isPaid = hasPaidStatus(order);
    return LIST_NAMES.filter((name) => isPaid || !(name === "paid" || isTender(name)));
  }
  const isRefund = kind === "refund";
  const isSold = isRefund || kind === "sale" || kind === "no-show";
  const counts = isCounted(sale);
  const wasReplaced = (kind === "cancelled" || kind === "merged") && older.isSplit(sale);
  const cameBy = (tender: Tender) => isRefund || (counts && money[tender] + money.refunded[tender] > 0);
  const on: Record<ListName, boolean> = {
    all: isSold || kind === "deleted" || wasReplaced,
    paid: counts,
    cash: cameBy("cash"),
    card: cameBy("card"),
    v2_local_card: isSold && hasLocalCardMark(sale),
    unpaid: kind === "sale" && !counts,
    edited: kind === "added" || kind === "taken-back" || (!isRefund && isEditedPanelOrder(order)),
    deleted: ["taken-back", "no-show", "deleted", "cancelled"].includes(kind),
  };
  return LIST_NAMES.filter((name) => on[name]);
}

/** Cards that the device's own reader took. */
function hasLocalCardMark({ order }: Sale): boolean {
  const notes = [order.paymentNote, ...paymentEntriesOf(order).map(({ note }) => note)];
  return notes.some((note) => /^v2_local(_partial)?_card$/.test(wordOf(note)));
}

/** What stands in a row of the list: in that of a way to pay what came that way, less what went back. */
export function amountsIn(
  list: ListName,
  sale: Sale,
  older: OlderSplits,
): { subtotal: Cents; tax: Cents; total: Cents } {
  const { money, kind, takings } = sale;
  if (kind === "split" || older.isShownEmpty(sale)) return { subtotal: 0, tax: 0, total: 0 };
  const { refunded } = money;
  const amounts =
    kind === "refund"
      ? { subtotal: takings.subtotal, tax: takings.tax, total: -takings.refunded.total }
      : {
          subtotal: sale.dishes,
          tax: money.tax - refunded.tax,
          total: money.total - refunded.total,
        };
  return isTender(list) ? { ...amounts, total: takings[list] } : amounts;
}
