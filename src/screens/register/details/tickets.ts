/*
 * Draws the tickets of one order group as slips, followed by a section for refunds kept on other
 * tickets and one for what was cancelled after the kitchen had it. Each slip works out its own
 * sums and state from its ticket, and hands taps on to selecting the ticket or cancelling an item.
 * The refunds may still be on their way when the view is first drawn, so it has to be drawn again
 * once they arrive.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { type Cents, moneyText } from "../../../base/money";
import { textOf } from "../../../base/text";
import { itemLinesOf } from "../../../services/orders/rules/items/item-lines";
import { readLines } from "../../../services/orders/rules/items/line";
import { lessRefunds, moneyOf } from "../../../services/orders/rules/money/money";
import { isMainTicket } from "../../../services/orders/rules/order-list";
import { getOrderDateMs } from "../../../services/orders/rules/order-row";
import { isFromPlatform } from "../../../services/orders/rules/platforms";
import { isRefundTicket, stateOf } from "../../../services/orders/rules/state";
import type { TodayOrderRow } from "../../../services/orders/today";
import { renderCartItemsList } from "../../../services/orders/views/item-lines";
import { ownNotes } from "../own-notes";
import { type Group, selectTicket } from "../state";
import { formatCurrency, formatDateTime } from "../texts";
import { handleOrderItemCancel } from "./cancel";
import { olderRefundsOf } from "./older-refunds";

/** An order's tickets side by side, like slips of paper: what was ordered first, added later, or taken back. */
export function ticketsView({ tickets }: Group, shown: TodayOrderRow): TemplateResult {
  // A ticket that has no subId and is not the main one gets an empty name, which sorts before the
  // others and is shown as "?".
  const slips = tickets
    .map((ticket) => ({ ticket, name: textOf(ticket.subId) || (isMainTicket(ticket) ? "main" : "") }))
    .sort((one, other) => one.name.localeCompare(other.name));
  // Empty at the first call for an order whose refund tickets have to be fetched; the redraw after
  // the fetch fills it. Only the shown order is asked for, not the whole group.
  const refunds = olderRefundsOf(shown);
  // These tickets also have a slip above, hidden or not; this section adds who cancelled and why.
  const cancelled = tickets.filter(
    ({ type, hiddenInKitchen }) => type === "cancel_after_kitchen" && !hiddenInKitchen,
  );
  // The shown ticket is found by identity, so it must be the very record from the group. A single
  // ticket is not marked.
  return html`${slips.map(({ ticket, name }) => slip(ticket, name, tickets.length > 1 && ticket === shown))}
    ${
      refunds.length > 0
        ? html`<section class="register-ticket">
            <header><h3>Refunded Items</h3></header>
            ${refunds.map(({ items, method }) => renderCartItemsList(readLines(items), { isRefunded: true, refundMethod: method }))}
          </section>`
        : nothing
    }
    ${
      cancelled.length > 0
        ? html`<section class="register-ticket after">
            <header><h3>Cancel after kitchen</h3></header>
            ${cancelled.map(afterKitchen)}
          </section>`
        : nothing
    }`;
}

function slip(ticket: TodayOrderRow, name: string, isShown: boolean): TemplateResult {
  // older orders keep what came later inside them: it stands below, with what is due for it
  const { subtotal, discount, tax, fees, total, isLocked } = lessRefunds(moneyOf({ ...ticket, addons: [] }));
  const isRefund = isRefundTicket(ticket) || ticket.isRefundDisplayOnly === true;
  const status = textOf(ticket.paymentStatus) || "pending";
  // A refund ticket falls back to refundedItems only where items is null or undefined; an empty
  // list of items stays empty.
  const lines = readLines(isRefund ? (ticket.items ?? ticket.refundedItems) : ticket.items);
  // When this is false, the spread below adds no onCancel at all, so the list is given no way to
  // cancel.
  const mayCancel = !isLocked && stateOf(ticket) === "open" && !isFromPlatform(ticket);
  // Amounts of zero are left out. A discount of 0 arrives here as -0, which still equals 0.
  const isBack = ticket.type === "cancel_after_kitchen";
  // without them the sum would be wrong
  const others = (label: string, cents: Cents) => (cents === 0 ? "" : ` • ${label}: ${moneyText(cents)}`);
  // The badge looks at the start of the status in either case: "Paid" and "paid_cash" count as
  // paid, "unpaid" does not.
  return html`<section class="register-ticket ${isBack ? "gone" : ""} ${isShown ? "is-shown" : ""}">
    <header @click=${() => selectTicket(ticket)}>
      <h3>Ticket ${name || "?"}</h3>
      <b class="ui-number">${formatCurrency(total)}</b>
      <p>${ticket.type ?? "order"} · ${formatDateTime(getOrderDateMs(ticket))}</p>
      <span class="order-payment-badge ${/^paid/i.test(status) ? "paid" : "pending"}">${status.toUpperCase()}</span>
    </header>
    ${renderCartItemsList(lines, {
      isRefunded: isRefund,
      refundMethod: textOf(ticket.refundMethod),
      ...(mayCancel && { onCancel: (index: number) => void handleOrderItemCancel(ticket, index) }),
    })}
    ${ownNotes(ticket, lines)}
    <p class="register-sums ui-number">
      Subtotal: ${formatCurrency(subtotal)}${others("Discount", -discount)} • Tax:
      ${formatCurrency(tax)}${others("Fees", fees)} • Total: ${formatCurrency(total)}
    </p>
  </section>`;
}

function afterKitchen(ticket: TodayOrderRow): TemplateResult {
  // Only the first line of the ticket is told of. Where there is none, the text falls back to
  // "Item" with a quantity of 1.
  const [line] = itemLinesOf(readLines(ticket.items));
  const { reason = "", cancelledBy = "", cancelledAt } = ticket.meta ?? {};
  return html`<p class="register-after-head">
      <b>Ticket ${textOf(ticket.subId)}</b><b class="ui-number">${formatCurrency(moneyOf(ticket).total)}</b>
    </p>
    <p>Item: ${line?.texts[0]?.text ?? "Item"} (qty ${line?.quantity ?? 1})</p>
    <p>Reason: ${reason.replaceAll("_", " ")}</p>
    <p>By: ${cancelledBy} • ${cancelledAt ? formatDateTime(cancelledAt) : ""}</p>`;
}
