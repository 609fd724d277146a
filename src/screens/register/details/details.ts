import { html, noChange, nothing, type TemplateResult } from "lit-html";
import type { Cents } from "../../../base/money";
import { firstText, wordOf } from "../../../base/text";
import { whyNoEdit } from "../../../services/orders/rules/edits/why-no-edit";
import type { GuestDetails } from "../../../services/orders/rules/guest";
import { readLines } from "../../../services/orders/rules/items/line";
import { lessRefunds, moneyOf, moneyOfAll } from "../../../services/orders/rules/money/money";
import { getDisplayNumber, getFullNumber } from "../../../services/orders/rules/numbers";
import { getOrderDateMs, getOrderScheduledMs } from "../../../services/orders/rules/order-row";
import { waitsForKitchen } from "../../../services/orders/rules/payment-state";
import { isFromPlatform, PLATFORM_MONEY } from "../../../services/orders/rules/platforms";
import type { TodayOrderRow } from "../../../services/orders/today";
import { renderCartItemsList } from "../../../services/orders/views/item-lines";
import { button } from "../../../ui/controls/button";
import { openEditOrderModal } from "../edit/state";
import { openPaymentModal } from "../payment/form";
import { drawNow, type Group, getShown, redraw } from "../state";
import { formatCurrency, formatDateTime, getOrderTypeDisplay, getPaymentStatusDisplay } from "../texts";
import { reprintReceipt } from "./reprint";
import { sendToKitchen } from "./send";
import { ticketsView } from "./tickets";
import "./details.css";

/** Whose details stand there, and whether another order was selected since. */
let drawn: string | undefined;
let isLate = false;

const keyOf = (shown: ReturnType<typeof getShown>) => shown?.group.representative.screenKey;

/**
 * The order that is selected in the list: what it has, what it owes, and what can be done with it. After a tap on another one
 * its row is marked first, and this follows in the next frame.
 */
export function detailsView(): unknown {
  const shown = getShown();
  isLate = keyOf(shown) !== drawn;
  drawn = keyOf(shown);
  if (isLate) {
    redraw();
    return noChange;
  }
  if (!shown) {
    return html`<div id="orderDetails" class="register-none empty">Select an order to view its details</div>`;
  }
  const { group, ticket } = shown;
  const { total, paid, due } = lessRefunds(moneyOfAll(group.tickets));
  const sum = (id: string, label: string, cents: Cents) =>
    html`<dt>${label}</dt><dd id=${id} class="ui-number">${formatCurrency(cents)}</dd>`;
  return html`<div id="orderDetails" @click=${TAP}>
      ${head(group, ticket)}
      <div class="register-tickets"><div>${ticketsView(group, ticket)} ${unpaidAdditions(ticket)}</div></div>
    </div>
    <footer @click=${TAP}>
      <dl>${sum("totalOrder", "Total Order", total)} ${sum("totalPaid", "Total Paid", paid)}</dl>
      <dl class="due">${sum("totalDue", "Due", due)} ${sum("dueTax", "Due Tax", dueTaxOf(group))}</dl>
      <div class="register-actions">
        ${button({ id: "editOrderBtn", label: "Edit Order", sign: "pencil", shape: "stacked", disabled: whyNoEdit(ticket), onTap: () => openEditOrderModal(ticket) })}
        ${button({ id: "reprintReceiptBtn", label: "Reprint Receipt", sign: "receipt", shape: "stacked", onTap: () => void reprintReceipt(ticket) })}
        ${waitsForKitchen(ticket) ? button({ id: "sendToKitchenOrderBtn", label: "Send to Kitchen", sign: "plate", shape: "stacked", onTap: () => void sendToKitchen(ticket) }) : nothing}
        ${due > 0 ? button({ id: "payOrderBtn", label: "Pay", look: "pay", disabled: isFromPlatform(ticket) ? PLATFORM_MONEY : undefined, onTap: () => openPaymentModal(ticket) }) : nothing}
      </div>
    </footer>`;
}

/** Whoever taps a button faster than this is drawn means the order that he has just selected, and none of the lines before it. */
const TAP = {
  capture: true,
  handleEvent(event: Event) {
    const selected = keyOf(getShown());
    if (!isLate && selected === drawn) return;
    drawn = selected;
    drawNow();
    const target = event.target as Element;
    if (!target.isConnected || target.closest(".register-tickets")) event.stopPropagation();
  },
};

/** The tax in what is due: each ticket's own. */
function dueTaxOf({ tickets }: Group): Cents {
  const taxes = tickets.map(moneyOf).map(({ tax, due, total }) => (total > 0 ? (tax * due) / total : 0));
  return Math.round(taxes.reduce((sum, tax) => sum + tax, 0));
}

function head(group: Group, ticket: TodayOrderRow): TemplateResult {
  const { total, paid, due } = lessRefunds(moneyOfAll(group.tickets));
  const guest = Object.values(GUEST)
    .map((textOf) => textOf(ticket))
    .filter(Boolean);
  const isAddon = ticket !== group.representative && (ticket.isAddon || ticket.type === "addon");
  const state = moneyOf(ticket).due > 0 ? "unpaid" : "settled";
  return html`<header>
    <h2>Order #${numberView(ticket)}</h2>
    <p class="register-kind">
      ${isAddon ? html`<span>Add-on: #${getFullNumber(group.representative)}</span>` : nothing}
      <span>${getOrderTypeDisplay(ticket)}</span><b class=${state}>${getPaymentStatusDisplay(ticket)}</b>
    </p>
    <p class="register-when">${formatDateTime(getOrderDateMs(ticket))}</p>
    <p class="register-money ui-number">
      <b>Total:</b> ${formatCurrency(total)} | <b>Paid:</b> ${formatCurrency(paid)} | <b>Due:</b> ${formatCurrency(due)}
    </p>
    ${guest.length > 0 ? html`<p class="register-guest">${guest.map((part, at) => html`${at > 0 ? " • " : ""}${part}`)}</p>` : nothing}
  </header>`;
}

/** What staff read of the guest. */
const GUEST: Record<keyof GuestDetails, (ticket: TodayOrderRow) => unknown> = {
  customerName: ({ customerName }) => customerName && html`<b>${customerName}</b>`,
  customerPhone: ({ customerPhone }) => customerPhone,
  deliveryAddress: ({ deliveryAddress }) => deliveryAddress && `📍 ${deliveryAddress}`,
  scheduledFor(ticket) {
    const { pickupTime } = ticket;
    const wantedAt = getOrderScheduledMs(ticket);
    const wanted = wantedAt ? formatDateTime(wantedAt) : pickupTime && formatPickup(pickupTime);
    return wanted && `⏰ ${wanted}`;
  },
  // it stands above
  orderType: () => "",
  customerPhoneNormalized: () => "",
  kitchenLeadTimeMin: () => "",
};

/** What people say of it is large: the end of the long number, or another that was called out. */
function numberView(ticket: TodayOrderRow): TemplateResult {
  const said = getDisplayNumber(ticket);
  const long = firstText(ticket.orderNumber, said);
  const [, day = "", end = ""] = /^(\d{8}-)?0*(.+)$/.exec(long) ?? [];
  return end === said || long === said
    ? html`${day}<b>${long.slice(day.length)}</b>`
    : html`${long} <b>${said}</b>`;
}

/** Entered as the day and the time on the clock here. */
function formatPickup(text: string): string {
  const time = new Date(text).getTime();
  return Number.isNaN(time) ? text : formatDateTime(time);
}

/** As older orders keep what came later: inside the order, and paid apart. */
function unpaidAdditions(ticket: TodayOrderRow): unknown {
  const { addonsDue } = moneyOf(ticket);
  if (addonsDue === 0) return nothing;
  const open = (ticket.addons ?? []).filter(({ paymentStatus }) => wordOf(paymentStatus) !== "paid");
  return html`<section class="register-ticket">
    <header><h3>Additional Items (Unpaid)</h3></header>
    ${open.map(({ items }) => renderCartItemsList(readLines(items)))}
    <p class="register-addons-due ui-number">Due: ${formatCurrency(addonsDue)}</p>
  </section>`;
}
