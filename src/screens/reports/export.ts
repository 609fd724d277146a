/*
 * Writes the list on screen as a CSV file and has the browser download it. saveOrders turns each
 * sale into texts by column and puts them in the order of KEYS, under headings from the same keys.
 * tableText then marks what would be a formula before it quotes, so that the added apostrophe ends
 * up inside the quotes.
 */
import { twoDigits } from "../../base/time";
import { getReportOrderDate, type Sale } from "./figures/dates";
import { amountsIn } from "./figures/lists";
import { COLUMNS, type ColumnKey } from "./figures/sorting";
import {
  getOrderStatusDisplay,
  getPaymentStatusDisplay,
  normalizeReportOrderType,
  shownNumber,
} from "./figures/statuses";
import { type Shown, state } from "./state";

/** The list on screen, with its filter and in its order, as a file that spreadsheets and tax advisers' programs read. */

const KEYS = [
  ...(["order", "orderid", "datetime", "type", "payment", "status"] as const),
  ...(["subtotal", "tax", "total", "tip"] as const),
] satisfies ColumnKey[];

export function saveOrders({ run, report, orders }: Shown): void {
  const { list, sort } = state;
  // Cents can have fractions here, so they are rounded first: 1250.4 becomes 1250 and then
  // "12.50".
  const amount = (cents: number) => (Math.round(cents) / 100).toFixed(2);
  const cellsOf = (sale: Sale): Record<(typeof KEYS)[number], string> => {
    // The amounts depend on the list: in that of a way to pay, total is only what came that way,
    // less refunds.
    const { subtotal, tax, total } = amountsIn(list, sale, report.older);
    return {
      order: `#${shownNumber(sale.order)}`,
      orderid: String(sale.order.id ?? ""),
      datetime: timeText(getReportOrderDate(sale)),
      type: normalizeReportOrderType(sale.order),
      payment: getPaymentStatusDisplay(sale).label,
      status: getOrderStatusDisplay(sale),
      subtotal: amount(subtotal),
      tax: amount(tax),
      total: amount(total),
      tip: amount(sale.money.tips),
    };
  };
  // The end is the length of the whole list, so the file is not cut off at the rows drawn so far.
  const rows = orders.rows(list, sort, 0, report.lists[list].length).map((sale) => {
    const cells = cellsOf(sale);
    return KEYS.map((key) => cells[key]);
  });
  const { start, end } = run.days;
  const link = document.createElement("a");
  // with its mark of letters that are not plain English
  const file = new Blob(["\uFEFF", tableText([KEYS.map((key) => COLUMNS[key]), ...rows])], {
    type: "text/csv",
  });
  // The address has to outlive the click, as the browser may read the file later. It is given up
  // after a minute to free the memory.
  link.href = URL.createObjectURL(file);
  link.download = `orders ${run.branch} ${start === end ? start : `${start} to ${end}`}.csv`;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** Everywhere read as a time, whatever the country. */
function timeText(time: number | undefined): string {
  // Only undefined gives an empty cell, since 0 is a valid time.
  if (time === undefined) return "";
  const date = new Date(time);
  // Months count from 0 in JavaScript, hence the 1 added. Date and hours are in the device's own
  // time zone.
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join("-");
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(":")}`;
}

/** What somebody has named "=1+1" is no formula. */
export const tableText = (rows: readonly (readonly string[])[]): string =>
  rows
    .map((cells) =>
      cells
        .map((cell) => (/^[=+@\t\r]|^-(?![\d.]+$)/.test(cell) ? `'${cell}` : cell))
        .map((cell) => (/[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell))
        .join(","),
    )
    .join("\r\n");
