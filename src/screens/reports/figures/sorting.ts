import { firstText } from "../../../base/text";
import {
  getOrderCreatedAtForDisplay,
  getOrderSentAtForDisplay,
  getOrderVoidedAtForDisplay,
  getReportOrderDate,
  type Sale,
} from "./dates";
import { amountsIn, type ListName } from "./lists";
import {
  editedAtOf,
  flagsOf,
  getOrderStatusDisplay,
  getPaymentStatusDisplay,
  normalizeReportOrderType,
  paidAtOf,
  shownNumber,
} from "./statuses";
import type { Report } from "./summary";

/** The columns of the orders, by which they can be sorted. The last six are times. */
export const COLUMNS = {
  order: "Order",
  orderid: "Order ID",
  datetime: "Date/Time",
  branch: "Branch",
  type: "Type",
  payment: "Payment Status",
  status: "Order Status",
  subtotal: "Subtotal",
  tax: "Tax",
  total: "Total",
  tip: "Tip",
  flags: "Flags",
  date: "Date",
  created: "Created",
  sent: "Sent",
  paid: "Paid",
  edited: "Edited",
  voided: "Voided",
} as const;
export type ColumnKey = keyof typeof COLUMNS;
export const COLUMN_KEYS = Object.keys(COLUMNS) as ColumnKey[];

export interface Sort {
  key: ColumnKey;
  isDescending: boolean;
}

export interface SortedOrders {
  rows(list: ListName, sort: Sort): readonly Sale[];
  /** Sorts by one more column. Answers false when all are there. */
  prepare(): boolean;
}

/**
 * The orders of a report in any order. All of them are sorted once for each column, so that a tap on a filter or a
 * column only goes through them, also in a month with thousands.
 */
export function sortOrders(report: Report, seesEdited: boolean): SortedOrders {
  const newest = [...report.sales].sort(
    (one, other) => (getReportOrderDate(other) ?? 0) - (getReportOrderDate(one) ?? 0),
  );
  const known = new Map<string, readonly Sale[]>();
  const members = new Map<ListName, ReadonlySet<Sale>>();

  function ascending(key: ColumnKey, list: ListName): readonly Sale[] {
    // only there the amount is another one
    const name = key === "total" && (list === "cash" || list === "card") ? `${key} ${list}` : key;
    const sorted = known.get(name) ?? sortBy(newest, (sale) => worthOf(sale, key, list));
    known.set(name, sorted);
    return sorted;
  }

  function worthOf(sale: Sale, key: ColumnKey, list: ListName): string | number {
    const { order, money } = sale;
    const created = getOrderCreatedAtForDisplay(order);
    const sent = getOrderSentAtForDisplay(order);
    switch (key) {
      case "order":
        return comparable(shownNumber(order));
      case "orderid":
        return comparable(order.id ?? "");
      case "datetime":
        return getReportOrderDate(sale) ?? 0;
      case "branch":
        return comparable(firstText(order.branch, order.branchCode));
      case "type":
        return comparable(normalizeReportOrderType(order));
      case "payment":
        return comparable(getPaymentStatusDisplay(sale).label);
      case "status":
        return comparable(getOrderStatusDisplay(sale));
      case "subtotal":
      case "tax":
      case "total":
        return amountsIn(list, sale, report.older)[key];
      case "tip":
        return money.tips;
      case "flags":
        return comparable(flagsOf(sale, seesEdited, report.older.isShownEmpty(sale)).join(" "));
      case "date":
        return created ?? sent ?? editedAtOf(order) ?? paidAtOf(order) ?? 0;
      case "created":
        return created ?? 0;
      case "sent":
        return sent ?? 0;
      case "paid":
        return paidAtOf(order) ?? 0;
      case "edited":
        return editedAtOf(order) ?? 0;
      case "voided":
        return getOrderVoidedAtForDisplay(order) ?? 0;
    }
  }

  return {
    rows(list, { key, isDescending }) {
      const listed = members.get(list) ?? new Set(report.lists[list]);
      members.set(list, listed);
      const rows = ascending(key, list).filter((sale) => listed.has(sale));
      return isDescending ? rows.reverse() : rows;
    },
    prepare() {
      const next = COLUMN_KEYS.find((key) => !known.has(key));
      if (next) ascending(next, "all");
      return next !== undefined;
    },
  };
}

function sortBy(sales: readonly Sale[], worthOf: (sale: Sale) => string | number): readonly Sale[] {
  const entries = sales.map((sale, place) => ({ sale, place, value: worthOf(sale) }));
  entries.sort((one, other) =>
    one.value < other.value ? -1 : one.value > other.value ? 1 : one.place - other.place,
  );
  return entries.map(({ sale }) => sale);
}

/** As a text that sorts as people expect: 9 before 10, and no matter of capitals or accents. */
function comparable(text: string): string {
  return text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replace(/\d+/g, (digits) => digits.padStart(14, "0"));
}
