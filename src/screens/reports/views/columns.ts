/*
 * Turns an order into the contents of table cells, one entry in CELLS for each column key. A cell
 * function gets a RowOrder and takes amounts from the row, since an order's worth depends on the
 * list it stands in, while times, labels and statuses are worked out from the sale itself. The
 * look and isTime of a column are only data here: whoever builds the table has to apply them.
 * Nothing is changed by drawing a cell; an order is opened through the callback that its row
 * brings along.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { Cents } from "../../../base/money";
import { firstText } from "../../../base/text";
import { getOrderCreatedAtForDisplay, getReportOrderDate } from "../../../services/orders/rules/sales/date";
import { sign } from "../../../ui/signs";
import "../../../ui/content/badge.css";
import {
  editedAtOf,
  getOrderSentAtForDisplay,
  getOrderVoidedAtForDisplay,
  type ReportOrder,
  type Sale,
} from "../figures/dates";
import { type ColumnKey, dayOf } from "../figures/sorting";
import {
  getOrderSentModeLabel,
  getOrderStatusDisplay,
  getPaymentStatusDisplay,
  isLate,
  normalizeReportOrderType,
  type PaymentStatus,
  paidAtOf,
  shownNumber,
} from "../figures/statuses";
import { state } from "../state";
import { formatCurrency, formatReportDateOnly, formatReportTimeOnly, momentText } from "../texts";

/** What tables of orders say of each. */

/** An order as a list shows it. */
export interface RowOrder {
  sale: Sale;
  /** What it is worth there. */
  amounts: Record<"subtotal" | "tax" | "total", Cents>;
  flags: readonly string[];
  open: () => void;
}

interface Column {
  /**
   * Gives whatever lit-html can render: a text, a template or an array of them.
   */
  cell: (order: RowOrder) => unknown;
  /** Classes of its heading and its cells. */
  look?: string;
  /** For those alone who may see when things were done. */
  isTime?: true;
}

export const DASH = "—";
/**
 * No time gives an empty text, which || turns into the dash.
 */
export const timeText = (time: number | undefined) => formatReportTimeOnly(time) || DASH;

export function sentText({ order }: Sale): TemplateResult | string {
  const sent = getOrderSentAtForDisplay(order);
  const late = isLate(getOrderCreatedAtForDisplay(order), sent);
  return late ? html`<span class="late">${timeText(sent)}</span>` : timeText(sent);
}

/**
 * Puts the minus of a refund before the currency sign: -500 cents is "-$5.00", where
 * formatCurrency alone would write "$-5.00". Other sales with a negative amount keep that second
 * form.
 */
const amount = (name: keyof RowOrder["amounts"]): Column => ({
  look: "amount",
  cell({ sale, amounts }) {
    const cents = amounts[name];
    return sale.kind === "refund" && cents < 0 ? `-${formatCurrency(-cents)}` : formatCurrency(cents);
  },
});

const time = (timeOf: (order: ReportOrder) => number | undefined): Column => ({
  look: "ui-number",
  cell: ({ sale }) => timeText(timeOf(sale.order)),
  isTime: true,
});

/**
 * The Record type demands an entry for each ColumnKey, so a new key does not compile without its
 * column. amount() and time() run while this object is built and must stand above it; badge and
 * the functions below are first called when a cell is drawn.
 */
export const CELLS: Record<ColumnKey, Column> = {
  order: { cell: ({ sale, open }) => orderLink(sale.order, open) },
  orderid: { cell: ({ sale }) => sale.order.id },
  datetime: { look: "ui-number", cell: ({ sale }) => momentText(getReportOrderDate(sale)) },
  branch: { cell: ({ sale: { order } }) => firstText(order.branch, order.branchCode) },
  type: { cell: ({ sale }) => normalizeReportOrderType(sale.order) },
  payment: { cell: ({ sale }) => paymentPill(getPaymentStatusDisplay(sale)) },
  status: { cell: ({ sale }) => badge(getOrderStatusDisplay(sale)) },
  subtotal: amount("subtotal"),
  tax: amount("tax"),
  total: amount("total"),
  tip: { look: "amount", cell: ({ sale }) => formatCurrency(sale.money.tips) },
  flags: { cell: ({ flags }) => flags.map((flag) => badge(flag, flag === "REFUND" ? "unpaid" : "off")) },
  date: {
    look: "ui-number",
    cell: ({ sale: { order } }) => formatReportDateOnly(dayOf(order)) || DASH,
    isTime: true,
  },
  created: time(getOrderCreatedAtForDisplay),
  sent: {
    look: "ui-number",
    cell: ({ sale }) => html`${sentText(sale)} <small>${getOrderSentModeLabel(sale.order)}</small>`,
    isTime: true,
  },
  paid: time(paidAtOf),
  edited: time(editedAtOf),
  voided: time(getOrderVoidedAtForDisplay),
};

/**
 * The space after the span keeps badges apart when several flags stand in one cell.
 */
const badge = (text: string, look = "off") => html`<span class="ui-badge ui-badge-${look}">${text}</span> `;

/** Opens the order in full. */
export function orderLink(order: ReportOrder, open: () => void): TemplateResult {
  // The same number goes into the data attribute and the visible text, so the two agree.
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

/**
 * Looked up by the label of a paid order. A label that is not here gets the circleCheck.
 */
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
  // "gone" borrows the colour of "unpaid" and differs from it by its cross. Without a hint,
  // nothing leaves the title attribute out altogether.
  const colour = look === "gone" ? "unpaid" : look;
  return html`<span class="ui-badge ui-badge-${colour}" title=${hint ?? nothing}>
    ${sign(drawing[look] as "circle")}${label}
  </span>`;
}
