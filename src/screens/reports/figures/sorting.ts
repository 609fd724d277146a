import { firstText } from "../../../base/text";
import { isTender } from "../../../services/orders/rules/money/tenders";
import { getOrderCreatedAtForDisplay, getReportOrderDate } from "../../../services/orders/rules/sales/date";
import {
  editedAtOf,
  getOrderSentAtForDisplay,
  getOrderVoidedAtForDisplay,
  type ReportOrder,
  type Sale,
} from "./dates";
import { amountsIn, type ListName } from "./lists";
import {
  flagsOf,
  getOrderStatusDisplay,
  getPaymentStatusDisplay,
  normalizeReportOrderType,
  paidAtOf,
  shownNumber,
} from "./statuses";
import type { Report } from "./summary";

/** The columns of the orders, by which they can be sorted. */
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

/** The day in the column "Date": that of the first thing that was done with the order. */
export const dayOf = (order: ReportOrder) =>
  getOrderCreatedAtForDisplay(order) ??
  getOrderSentAtForDisplay(order) ??
  editedAtOf(order) ??
  paidAtOf(order);

export interface Sort {
  key: ColumnKey;
  isDescending: boolean;
}

export interface SortedOrders {
  /** The orders of a list from one place to another. */
  rows(list: ListName, sort: Sort, from: number, to: number): Sale[];
  /** Gets one more list or column ready. Answers false when all are. */
  prepare(): boolean;
}

/**
 * The orders of a report in any order. All of them are sorted once for each column, so that a tap on a filter or a
 * column only picks the rows in sight, also in a month with thousands.
 */
export function sortOrders(report: Report, seesEdited: boolean): SortedOrders {
  const byAge = sortBy(report.sales, (sale) => -(getReportOrderDate(sale) ?? 0));
  const newest = Array.from(byAge, (place) => report.sales[place]!);
  const places = new Map(newest.map((sale, place) => [sale, place]));
  const known = new Map<string, Uint32Array>();
  const members = new Map<ListName, Uint8Array>();
  const names = Object.keys(report.lists) as ListName[];

  /** The places that the orders have among the newest. */
  function ascending(key: ColumnKey, list: ListName): Uint32Array {
    // only there the amount is another one
    const name = key === "total" && isTender(list) ? `${key} ${list}` : key;
    const sorted = known.get(name) ?? sortBy(newest, (sale) => worthOf(sale, key, list));
    known.set(name, sorted);
    return sorted;
  }

  function worthOf(sale: Sale, key: ColumnKey, list: ListName): string | number {
    const { order, money } = sale;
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
        return dayOf(order) ?? 0;
      case "created":
        return getOrderCreatedAtForDisplay(order) ?? 0;
      case "sent":
        return getOrderSentAtForDisplay(order) ?? 0;
      case "paid":
        return paidAtOf(order) ?? 0;
      case "edited":
        return editedAtOf(order) ?? 0;
      case "voided":
        return getOrderVoidedAtForDisplay(order) ?? 0;
    }
  }

  /** 1 at the place of each order that is on the list. */
  function listed(list: ListName): Uint8Array {
    const marks = members.get(list) ?? new Uint8Array(newest.length);
    if (!members.has(list)) for (const sale of report.lists[list]) marks[places.get(sale)!] = 1;
    members.set(list, marks);
    return marks;
  }

  return {
    rows(list, { key, isDescending }, from, to) {
      const [sorted, marks] = [ascending(key, list), listed(list)];
      const rows: Sale[] = [];
      for (let at = 0, found = 0; at < sorted.length && found < to; at++) {
        const place = sorted[isDescending ? sorted.length - 1 - at : at]!;
        if (marks[place] && found++ >= from) rows.push(newest[place]!);
      }
      return rows;
    },
    prepare() {
      const list = names.find((name) => !members.has(name));
      if (list) {
        listed(list);
        return true;
      }
      const next = COLUMN_KEYS.find((key) => !known.has(key));
      if (next) ascending(next, "all");
      return next !== undefined;
    },
  };
}

function sortBy(sales: readonly Sale[], worthOf: (sale: Sale) => string | number): Uint32Array {
  const entries = sales.map((sale, place) => ({ place, value: worthOf(sale) }));
  entries.sort((one, other) =>
    one.value < other.value ? -1 : one.value > other.value ? 1 : one.place - other.place,
  );
  return Uint32Array.from(entries, ({ place }) => place);
}

/** As a text that sorts as people expect: 9 before 10, and no matter of capitals or accents. */
function comparable(text: string): string {
  // most texts of a month are plain, and looking for accents takes longest
  const plain = /[^ -~]/.test(text) ? text.normalize("NFD").replace(/\p{M}/gu, "") : text;
  return plain.toLowerCase().replace(/\d+/g, (digits) => digits.padStart(14, "0"));
}
