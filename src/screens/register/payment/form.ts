import { html, type TemplateResult } from "lit-html";
import { textOf } from "../../../base/text";
import { getOrdersStore, keepOrder, ordersChanged } from "../../../services/counter/orders";
import { soldOutSinceText } from "../../../services/menu/sold-out-since";
import { payLater } from "../../../services/orders/edits/whole-order";
import { type MoneyState, moneyOf, moneyOfAll } from "../../../services/orders/rules/money/money";
import { getDisplayNumber, getFullNumber } from "../../../services/orders/rules/numbers";
import type { Tender } from "../../../services/orders/rules/order-document";
import { isLikelyLocalRow } from "../../../services/orders/rules/order-row";
import { waitsForKitchen } from "../../../services/orders/rules/payment-state";
import type { TodayOrderRow } from "../../../services/orders/today";
import { getServiceFees } from "../../../services/payments/fee-settings";
import { openPaymentWindow } from "../../../services/payments/payment-window";
import { dueOfAll, newDueText } from "../../../services/payments/rules/due";
import { readSettings } from "../../../services/platform/settings";
import { button } from "../../../ui/controls/button";
import { openModal } from "../../../ui/overlays/modal";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import { showRegisterNotice, tellOfFailure } from "../notices";
import { ticketsOf } from "../state";
import { formatCurrency } from "../texts";
import { takeSimulatedCard } from "./card";
import { cashForm } from "./cash";
import { feeLines, type PaymentForm } from "./parts";
import "./payment.css";

/** Takes what an order and its tickets owe: now, or when the food is ready. */
export function openPaymentModal(order: TodayOrderRow, { isNew = false } = {}): void {
  const getTickets = () => ticketsOf(order);
  const told = getTickets();
  // the payment of another day's order needs something to stand on
  for (const ticket of getTickets()) keepOrder(ticket);
  // nor does midnight take any of them from a guest who is paying
  const holds = getTickets().map(({ id }) => getOrdersStore()?.keepOpen({ orderId: id }));
  let tender: Tender | undefined;
  // a price that the guest was told holds while he reaches for his wallet
  const fees = getServiceFees();
  /** Somebody has opened the payment screen for it. */
  let isPaidBeside = false;
  let said = "";
  const tellNewDue = () => {
    if (!isOpen) return;
    const text = newDueText(dueOfAll(told, tender, fees).due, form.getDue().due);
    if (text !== said) showRegisterNotice(text, { type: "error", ttlMs: 15_000 });
    said = text;
  };
  const end = ordersChanged.listen(() => {
    // a payment is stored ticket by ticket, and in between only some of them are paid
    queueMicrotask(tellNewDue);
    // whoever took the money in the payment screen has read there that it is paid
    if (isPaidBeside && !tender && moneyOfAll(getTickets()).state === "paid") close();
    else modal.redraw();
  });
  let isOpen = true;
  const close = () => {
    isOpen = false;
    end();
    for (const letGo of holds) letGo?.();
    modal.close();
  };
  const form: PaymentForm = {
    getTickets,
    getDue: () => dueOfAll(getTickets(), tender, fees),
    isNew,
    redraw: () => modal.redraw(),
    isOpen: () => isOpen,
    close,
  };
  const choose = (way: Tender) => () => {
    tender = way;
    modal.redraw();
    // the next form has other buttons there
    ignoreSecondTap();
  };
  const cash = cashForm(form);
  const openFullScreen = () => {
    isPaidBeside = true;
    openPaymentWindow(owingOf(getTickets(), order));
  };
  const isCardSimulated = readSettings().localCloud?.takesSimulatedCards === true;
  const isAddon = order.isAddon || order.type === "addon";

  const ways =
    () => html`<p class="payment-total">Total: <b class="ui-number">${formatCurrency(form.getDue().due)}</b></p>
    <p class="payment-sold-out">${soldOutSinceText(getTickets())}</p>
    <div class="payment-ways">
      ${button({ id: "selectCashBtn", label: "💵 Cash", look: "pay", large: true, onTap: choose("cash") })}
      ${button({
        id: "selectCardBtn",
        label: isCardSimulated ? "💳 Card (TEST)" : "💳 Card",
        large: true,
        onTap: isCardSimulated ? choose("card") : openFullScreen,
      })}
      ${button({ id: "selectPayLaterBtn", label: "⏰ Unpaid", large: true, onTap: () => void confirmPayLater(form) })}
    </div>
    ${button({
      id: "openPaymentPageBtn",
      label: "Open full-screen payment",
      title: "Open the full-screen payment UI",
      onTap: openFullScreen,
    })}`;
  const card =
    () => html`<p class="payment-total">Total: <b class="ui-number">${formatCurrency(form.getDue().due)}</b></p>
    ${feeLines(form.getDue())}
    <p>Test mode: Simulate card payment approval</p>
    <div class="ui-modal-actions">
      ${button({ label: "Cancel", onTap: close })}
      ${button({ id: "simulateCardApprovedBtn", label: "Simulate Card Approved", look: "main", onTap: () => void takeSimulatedCard(form) })}
    </div>`;

  const forms: Record<Tender, () => TemplateResult> = { cash, card };

  const modal = openModal({
    name: "payment",
    titleId: "paymentModalTitle",
    title: `Take Payment for ${isAddon ? "Add-On - " : ""}Order #${getFullNumber(order)}`,
    subtitle: [`#${getDisplayNumber(order)}`, order.customerName].filter(Boolean).join(" • "),
    size: "large",
    onDismiss: close,
    content: () =>
      html`<div id="paymentModalContent">
        ${form.getDue().due > 0 ? (tender ? forms[tender] : ways)() : settled(getTickets(), close)}
      </div>`,
  });
}

/** Another counter was faster. Whoever has the guest's money in hand has to know why it is not taken. */
const OVER: Partial<Record<MoneyState, string>> = {
  cancelled: "This order was cancelled meanwhile. Take no money for it.",
  "cancelled-paid": "This order was cancelled meanwhile. Take no money for it.",
  replaced: "This order was split or merged meanwhile. Take the money for the one that took its place.",
};

function settled(tickets: readonly TodayOrderRow[], close: () => void): TemplateResult {
  const text = OVER[moneyOfAll(tickets).state] ?? "Nothing is due for this order any more.";
  return html`<p class="payment-total">${text}</p>
    <div class="ui-modal-actions">${button({ label: "Close", look: "main", onTap: close })}</div>`;
}

/** The payment screen takes one ticket at a time. */
function owingOf(tickets: readonly TodayOrderRow[], shown: TodayOrderRow): TodayOrderRow {
  const own = tickets.find(({ screenKey }) => screenKey === shown.screenKey) ?? shown;
  return moneyOf(own).due > 0 ? own : (tickets.find((ticket) => moneyOf(ticket).due > 0) ?? own);
}

const WAITING = "The kitchen waits for the money: to start now, tap Send to Kitchen.";

/** All that owes something. A new order goes to the cloud as one that is paid later. */
async function confirmPayLater({ getTickets, isNew, close }: PaymentForm): Promise<void> {
  const owing = getTickets().filter(
    (ticket) => moneyOf(ticket).due > 0 && ticket.paymentType !== "pay_later",
  );
  close();
  try {
    if (owing.some(isLikelyLocalRow))
      throw new Error("It is on its way to the cloud. Try again in a moment.");
    const marks = await Promise.all(owing.map(({ id }) => payLater(textOf(id))));
    const isWaiting = getTickets().some(waitsForKitchen);
    const next = isWaiting ? WAITING : "Customer will pay when food is ready.";
    if (marks.includes(false))
      showRegisterNotice("This order has a payment already. What is still due can be paid later.", {
        ttlMs: 6_500,
      });
    else if (isNew) showRegisterNotice("Order created and marked as Unpaid.", { ttlMs: 6_500 });
    else showRegisterNotice(`Order marked as "Unpaid". ${next}`, { ttlMs: 6_500 });
  } catch (error) {
    tellOfFailure("Failed to update order", error);
  }
}
