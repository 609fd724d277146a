/*
 * Shows one order in a wide window: its items, its main facts and amounts, and its payments.
 * `openOrderDetails` passes the same row to three blocks, which work out lines, money and payment
 * rows through the shared order rules and only lay them out here. Rows may come from different
 * sources and name the same thing differently, so several fields are tried in turn and gaps are
 * put into words. Nothing here changes the order.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { type Cents, moneyText, toCents } from "../../../../base/money";
import { firstText, isRecord, textOf } from "../../../../base/text";
import { readTime } from "../../../../base/time";
import type { OrderLine } from "../../../../services/orders/rules/items/line";
import { lineTexts } from "../../../../services/orders/rules/items/line-texts";
import { moneyOf } from "../../../../services/orders/rules/money/money";
import { TENDER_NAMES, TENDERS } from "../../../../services/orders/rules/money/tenders";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import type { OrderRow } from "../../../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { type PaymentRow, paymentRowsOf } from "../../../../services/payments/rules/payment-list";
import { openModal } from "../../../../ui/overlays/modal";
import { sign } from "../../../../ui/signs";
import { allLinesOf } from "../../panel/shown-items";
import "./details.css";

/** Everything that is known of an order, as it stands at this moment. */
export function openOrderDetails(order: TodayOrderRow): void {
  // The content keeps the row that it was given and listens to no store, so news that arrive as
  // another row do not show in an open window.
  const modal = openModal({
    name: "orderDetails",
    title: `Order Details #${getDisplayNumber(order)}`.trimEnd(),
    size: "wide",
    closeLabel: "Close",
    // `modal` is read when somebody dismisses the window, by which time it has been assigned.
    onDismiss: () => modal.close(),
    content: () => html`<div class="order-details" id="orderDetailsBody">
      ${itemsBlock(order)} ${summaryBlock(order)} ${paymentsBlock(order)}
    </div>`,
  });
}

/**
 * Counts and lists what `allLinesOf` gives, voided lines included if they are among them:
 * `itemRow` has a look for these. Every row repeats the order's number as its ticket.
 */
function itemsBlock(order: OrderRow): TemplateResult {
  const lines = allLinesOf(order);
  const number = getDisplayNumber(order);
  return html`<section class="details-items">
    <h3>Order Items (${lines.length})</h3>
    <table>
      <thead><tr><th>Ticket</th><th class="end">Qty</th><th>Item Details</th><th class="end">Total</th></tr></thead>
      <tbody>
        ${
          lines.length > 0
            ? lines.map((line) => itemRow(line, number))
            : html`<tr><td colspan="4" class="none">No items recorded.</td></tr>`
        }
      </tbody>
    </table>
  </section>`;
}

function itemRow(line: OrderLine, number: string): TemplateResult {
  const { quantity, voided, unitPrice } = line;
  // The first text is the name, the others become the small print. If there is no text at all, the
  // line's own name stands in.
  const [name, ...others] = lineTexts(line);
  const details = detailsOf(line, others);
  // The price is multiplied by the quantity first, and the product turned into cents. A voided
  // line still shows its amount and differs by its class alone.
  return html`<tr class=${voided ? "voided" : ""}>
    <td class="quiet">${number}</td>
    <td class="end">${quantity}</td>
    <td><b>${name?.text ?? line.name}</b>${details ? html`<small>${details}</small>` : nothing}</td>
    <td class="end ui-number">${moneyText(toCents(unitPrice * quantity))}</td>
  </tr>`;
}

/** Lists that outside programs keep beside the path. */
const OTHER_CHOICES = [
  ["Modifiers", ["modifiers", "selectedModifiers"]],
  ["Options", ["options", "selectedOptions"]],
  ["Add-ons", ["addons", "addOns", "extras"]],
] as const;

/**
 * Builds the small print in a fixed sequence: option path, other choices, preparation, remaining
 * texts, note. Options "Large" and "Spicy" with a stored modifier "No onion" give "Large > Spicy |
 * Modifiers: No onion".
 */
function detailsOf(line: OrderLine, texts: ReturnType<typeof lineTexts>): string {
  const path = texts.filter(({ kind }) => kind === "option").map(({ text }) => text);
  // The stored row is of unknown shape, and may be absent. An empty record lets the lookups below
  // run without further checks.
  const stored = (line.stored ?? {}) as Record<string, unknown>;
  const others = OTHER_CHOICES.flatMap(([heading, names]) =>
    names.map((name) => {
      // Anything but an array counts as an empty list, and entries without a label are dropped, so
      // that no heading stands alone.
      const labels = (Array.isArray(stored[name]) ? stored[name] : []).map(labelOf).filter(Boolean);
      return labels.length > 0 ? `${heading}: ${labels.join(", ")}` : "";
    }),
  );
  const rest = texts.filter(({ kind }) => kind !== "option").map(({ text }) => text);
  // The stored notes are a fallback for a line whose own note is empty; the kitchen's goes before
  // the customer's.
  const written = line.note === "" ? firstText(stored.kitchenNote, stored.customerNote) : "";
  const parts = [path.join(" > "), ...others, textOf(line.prep), ...rest, written];
  // Two fields of one heading often hold the same list. Since both write the same heading, they
  // give equal parts, and the set keeps the first. It compares whole parts: lists that differ in
  // one label both stay.
  return [...new Set(parts.filter((part) => part !== ""))].join(" | ");
}

/**
 * An entry may be a plain value or a record. Of a record the readable names are tried first, and
 * its id is the last resort.
 */
function labelOf(entry: unknown): string {
  if (!isRecord(entry)) return textOf(entry);
  return firstText(entry.label, entry.name, entry.title, entry.text, entry.id);
}

/**
 * Further names under which a row may carry its times. They are `unknown` because `timeText` sorts
 * out what can be read as a time.
 */
interface KitchenTimes {
  orderCreatedAt?: unknown;
  timestamp?: unknown;
  sentAt?: unknown;
  kitchenSentAt?: unknown;
}

function summaryBlock(order: OrderRow & KitchenTimes): TemplateResult {
  const money = moneyOf(order);
  const { sentToKitchenAt, sentToKitchen } = order;
  // The first readable time wins, so the sequence of the arguments is their rank: the client's own
  // time goes before the others.
  const created = timeText(order.createdAtClient, order.createdAt, order.orderCreatedAt, order.timestamp);
  const sent = timeText(sentToKitchenAt, order.sentAt, order.kitchenSentAt, order.printedAt);
  // Used when no time could be read. The flag, or a `sentToKitchenAt` that is there but
  // unreadable, still proves the sending; without either, nothing is claimed.
  const notSent = sentToKitchen || sentToKitchenAt ? "Sent, time not recorded" : "Not sent / not recorded";
  // Empty facts show a dash, whereas `amount` below writes a zero out as money.
  const fact = (label: string, value: string) => html`<div><dt>${label}</dt><dd>${value || "-"}</dd></div>`;
  const amount = (label: string, cents: Cents, look = "") =>
    html`<div class="amount ${look}"><dt>${label}</dt><dd class="ui-number">${moneyText(cents)}</dd></div>`;
  // The tenders come from the shared list, so a new one there gets its line here too.
  return html`<dl class="details-facts">
    ${fact("Order ID", firstText(order.id, order.orderId))} ${fact("Order #", getDisplayNumber(order))}
    ${fact("Status", firstText(order.paymentStatus, order.status, order.orderStatus))}
    ${fact("Type", firstText(order.orderType, order.type, order.source))}
    ${fact("Created", created || "Not recorded")} ${fact("Sent to Kitchen", sent || notSent)}
    ${amount("Total", money.total)} ${amount("Paid", money.paid)} ${amount("Due", money.due, "due")}
    ${TENDER_NAMES.map((tender) => amount(`${TENDERS[tender].word} Paid`, money[tender]))}
  </dl>`;
}

/**
 * The empty note spans nine columns and has to follow the number of headings.
 */
function paymentsBlock(order: OrderRow): TemplateResult {
  const rows = paymentRowsOf(order);
  return html`<section class="details-payments">
    <h3>Payments</h3>
    <table>
      <thead>
        <tr>
          <th>Type</th><th class="end">Applied</th><th class="end">Received</th><th class="end">Change</th>
          <th class="end">Tip</th><th class="gap">Time</th><th>Paid From</th><th>Card Last 4</th><th>Note</th>
        </tr>
      </thead>
      <tbody>
        ${
          rows.length > 0
            ? rows.map(paymentRow)
            : html`<tr><td colspan="9" class="none">No payment entries recorded yet.</td></tr>`
        }
      </tbody>
    </table>
  </section>`;
}

/**
 * Received, change and tip stay blank at zero, to keep the table quiet; the applied amount is
 * written even then. The last four digits belong to cards: a card without them shows "----",
 * another type nothing.
 */
function paymentRow({ type, applied, received, change, tip, at, paidFrom, last4, note }: PaymentRow) {
  const amount = (cents: Cents) =>
    html`<td class="end ui-number">${cents === 0 ? "" : moneyText(cents)}</td>`;
  return html`<tr>
    <td class="kind">${type === "cash" ? sign("banknote") : type === "card" ? sign("card") : nothing}<b>${type}</b></td>
    <td class="end ui-number"><b>${moneyText(applied)}</b></td>
    ${amount(received)} ${amount(change)} ${amount(tip)}
    <td class="gap ui-number">${timeText(at) || "Not recorded"}</td>
    <td>${paidFrom}</td>
    <td class="ui-number">${type === "card" ? last4 || "----" : ""}</td>
    <td class="quiet">${note}</td>
  </tr>`;
}

/** "01/05/2026, 3:04:05 PM" of the first that is a time. */
function timeText(...times: unknown[]): string {
  // `find(Boolean)` passes over what is no time, and over 0 too, so an unset zero does not appear
  // as a day in 1970.
  const time = times.map(readTime).find(Boolean);
  if (!time) return "";
  // The format is fixed to en-US, but the hour is that of the device's time zone.
  return new Date(time).toLocaleString("en-US", {
    month: "2-digit",
    day: "2-digit",
    year: "numeric",
    hour: "numeric",
    minute: "2-digit",
    second: "2-digit",
  });
}
