import { html, noChange, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { firstText } from "../../../base/text";
import { boxOf } from "../../../ui/box";
import { shareOfFullSize } from "../../../ui/fit";
import { sign } from "../../../ui/signs";
import "../../../ui/content/badge.css";
import "../../../ui/content/rows.css";
import { getOrderCreatedAtForDisplay, getReportOrderDate } from "../../../services/orders/rules/sales/date";
import {
  editedAtOf,
  getOrderSentAtForDisplay,
  getOrderVoidedAtForDisplay,
  type ReportOrder,
  type Sale,
} from "../figures/dates";
import { amountsIn } from "../figures/lists";
import { COLUMN_KEYS, COLUMNS, type ColumnKey } from "../figures/sorting";
import {
  flagsOf,
  getOrderSentModeLabel,
  getOrderStatusDisplay,
  getPaymentStatusDisplay,
  isLate,
  normalizeReportOrderType,
  type PaymentStatus,
  paidAtOf,
  shownNumber,
} from "../figures/statuses";
import type { ReportRights } from "../gate";
import { change, redraw, type Shown, state } from "../state";
import { formatCurrency, formatReportDateOnly, formatReportTimeOnly, momentText } from "../texts";

/** The orders behind the figures. A month has thousands, so only the rows in sight are in the page. */

/** Without the times of its orders. */
const PLAIN_COLUMNS = 12;
/** As high as the styles make them. */
const ROW = 56;
/** Drawn beyond what is seen, for a finger that scrolls fast. */
const SPARE = 3;

let first = 0;
/** Until somebody scrolls: the table takes three quarters of the window, the first row for its heading. */
let inSight = Math.ceil((0.75 * innerHeight) / (shareOfFullSize() * ROW)) - 1;
/** So many of the rows are drawn anew; those below them stay as they are for a moment. */
let drawn = Number.POSITIVE_INFINITY;

export function ordersTable(
  { report, orders }: Shown,
  rights: ReportRights,
  openOrder: (sale: Sale) => void,
): TemplateResult {
  const count = report.lists[state.list].length;
  if (count === 0) return html`<p class="ui-rows-note">No financial orders in range.</p>`;
  // a table that comes anew stands at its top, wherever the last one was scrolled to
  if (!document.querySelector(".orders-frame")) first = 0;
  const columns = rights.timestamps ? COLUMN_KEYS : COLUMN_KEYS.slice(0, PLAIN_COLUMNS);
  const from = Math.max(0, Math.min(first, count - inSight) - SPARE);
  const to = Math.min(count, first + inSight + SPARE);
  const gap = (rows: number) =>
    rows > 0
      ? html`<tr class="orders-gap" aria-hidden="true" style="height: ${rows * ROW}px"><td colspan=${columns.length}></td></tr>`
      : nothing;
  const sort = (key: ColumnKey) => {
    const { sort } = state;
    choose({ sort: { key, isDescending: sort.key === key && !sort.isDescending } });
  };
  return html`<div class="orders-frame" tabindex="0" role="region" aria-label="Financial Orders" @scroll=${follow}>
    <table
      class="orders ${rights.timestamps ? "with-times" : ""}"
      role="table"
      aria-rowcount=${count + 1}
    >
      <thead role="rowgroup">
        <tr role="row">${columns.map((key) => heading(key, () => sort(key)))}</tr>
      </thead>
      <tbody role="rowgroup">
        ${gap(from)}
        ${repeat(
          orders.rows(state.list, state.sort, from, to),
          // by place: a row that is being tapped stays the same one while the list scrolls
          (_, index) => from + index,
          (sale, index) => (index < drawn ? row(sale, report, rights, () => openOrder(sale)) : noChange),
        )}
        ${gap(count - to)}
      </tbody>
    </table>
  </div>`;
}

/** Other orders, or another order of them, are read from the top. */
export function choose(next: Partial<Pick<typeof state, "list" | "sort">>): void {
  first = 0;
  const frame = document.querySelector(".orders-frame");
  if (frame) frame.scrollTop = 0;
  // in one frame they would take longer than a frame has: the lower ones in sight follow in the next, the rest in a moment
  const seen = rowsInWindow();
  const draw = (rows: number) => {
    // a window that is drawn late hears of both at once, in any order
    drawn = Math.max(drawn, rows);
    redraw();
  };
  drawn = Math.floor(seen / 2);
  change(next);
  requestAnimationFrame(() => draw(seen));
  setTimeout(() => draw(Number.POSITIVE_INFINITY), 100);
}

/** The table often reaches below the window. Its heading, which stays in place, is as high as a row. */
function rowsInWindow(): number {
  const heading = document.querySelector(".orders th");
  const { height, bottom } = heading ? boxOf(heading) : new DOMRect();
  return height === 0 ? Number.POSITIVE_INFINITY : Math.max(1, Math.ceil((innerHeight - bottom) / height));
}

function follow({ currentTarget }: Event): void {
  const frame = currentTarget as HTMLElement;
  frame.classList.toggle("at-end", frame.scrollLeft + frame.clientWidth >= frame.scrollWidth - 1);
  const perRow =
    (frame.querySelector("tbody tr:not(.orders-gap)") as HTMLElement | null)?.offsetHeight || ROW;
  const [next, count] = [frame.scrollTop, frame.clientHeight].map((length) =>
    Math.floor(length / perRow),
  ) as [number, number];
  if (next === first && count + 1 === inSight) return;
  first = next;
  inSight = count + 1;
  drawn = Number.POSITIVE_INFINITY;
  redraw();
}

const AMOUNTS: readonly ColumnKey[] = ["subtotal", "tax", "total", "tip"];

function heading(key: ColumnKey, onTap: () => void): TemplateResult {
  const { sort } = state;
  const order = sort.key !== key ? "none" : sort.isDescending ? "descending" : "ascending";
  const mark = { none: "", ascending: " ▲", descending: " ▼" }[order];
  return html`<th
    role="columnheader"
    scope="col"
    data-sort-key=${key}
    aria-sort=${order}
    class="orders-${key} ${AMOUNTS.includes(key) ? "amount" : ""}"
  ><button type="button" @click=${onTap}>${COLUMNS[key]}${mark}</button></th>`;
}

function row(sale: Sale, { older }: Shown["report"], rights: ReportRights, open: () => void): TemplateResult {
  const { order, money, kind } = sale;
  const amounts = amountsIn(state.list, sale, older);
  const money$ = (cents: number) =>
    kind === "refund" && cents < 0 ? `-${formatCurrency(-cents)}` : formatCurrency(cents);
  const payment = getPaymentStatusDisplay(sale);
  return html`<tr role="row">
    <td role="cell" class="orders-order">${orderLink(order, open)}</td>
    <td role="cell" class="orders-orderid">${order.id}</td>
    <td role="cell" class="orders-datetime ui-number">${momentText(getReportOrderDate(sale))}</td>
    <td role="cell" class="orders-branch">${firstText(order.branch, order.branchCode)}</td>
    <td role="cell" class="orders-type">${normalizeReportOrderType(order)}</td>
    <td role="cell" class="orders-payment">${paymentPill(payment)}</td>
    <td role="cell" class="orders-status"><span class="ui-badge ui-badge-off">${getOrderStatusDisplay(sale)}</span></td>
    <td role="cell" class="orders-subtotal amount">${money$(amounts.subtotal)}</td>
    <td role="cell" class="orders-tax amount">${money$(amounts.tax)}</td>
    <td role="cell" class="orders-total amount">${money$(amounts.total)}</td>
    <td role="cell" class="orders-tip amount">${formatCurrency(money.tips)}</td>
    <td role="cell" class="orders-flags">${flagsOf(sale, rights.edited, older.isShownEmpty(sale)).map(
      (flag) => html`<span class="ui-badge ui-badge-${flag === "REFUND" ? "unpaid" : "off"}">${flag}</span> `,
    )}</td>
    ${rights.timestamps ? times(sale) : nothing}
  </tr>`;
}

/** Opens the order in full. */
export function orderLink(order: ReportOrder, open: () => void): TemplateResult {
  const number = shownNumber(order);
  return html`<button
    type="button"
    class="orderLinkBtn"
    data-order-id=${order.id ?? ""}
    data-branch=${firstText(order.branch, order.branchCode, state.run?.branch)}
    data-order-number=${number}
    @click=${open}
  >#${number}</button>`;
}

const SIGNS: Record<string, "banknote" | "card" | "circleCheck"> = {
  Cash: "banknote",
  "Cash & Card": "banknote",
  Card: "card",
  "Card M2": "card",
};

function paymentPill({ label, look, hint }: PaymentStatus): TemplateResult {
  const drawing = {
    paid: SIGNS[label] ?? "circleCheck",
    partlyPaid: "circleHalf",
    unpaid: "circle",
    gone: "cross",
  };
  const colour = look === "gone" ? "unpaid" : look;
  return html`<span class="ui-badge ui-badge-${colour}" title=${hint ?? nothing}>
    ${sign(drawing[look] as "circle")}${label}
  </span>`;
}

function times({ order }: Sale): TemplateResult {
  const created = getOrderCreatedAtForDisplay(order);
  const sent = getOrderSentAtForDisplay(order);
  const mode = getOrderSentModeLabel(order);
  const time = (value: number | undefined) => formatReportTimeOnly(value) || "—";
  const day = created ?? sent ?? editedAtOf(order) ?? paidAtOf(order);
  return html`<td role="cell" class="orders-date ui-number">${formatReportDateOnly(day) || "—"}</td>
    <td role="cell" class="orders-created ui-number">${time(created)}</td>
    <td role="cell" class="orders-sent ui-number ${isLate(created, sent) ? "late" : ""}">${time(sent)} <small>${mode}</small></td>
    <td role="cell" class="orders-paid ui-number">${time(paidAtOf(order))}</td>
    <td role="cell" class="orders-edited ui-number">${time(editedAtOf(order))}</td>
    <td role="cell" class="orders-voided ui-number">${time(getOrderVoidedAtForDisplay(order))}</td>`;
}
