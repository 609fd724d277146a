/*
 * Draws the payment screen from the order in the store and the state of the payment, and turns
 * taps back into changes of that state. drawPayment takes both afresh with every call and shows
 * the body, or a waiting text while either is missing. The body has figuresOf work out the
 * amounts, and the parts below it share these figures. Keys, notes and shares call change, which
 * replaces the payment and asks for the next drawing. Outside that state only `last` is carried
 * from one drawing to the next.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { currentTime } from "../../base/clock";
import { type Cents, moneyText, toCents } from "../../base/money";
import { readFlag } from "../../base/text";
import { isForGuests } from "../../services/devices/binding";
import { findVisitedBranch } from "../../services/identity/context";
import { soldOutSinceText } from "../../services/menu/sold-out-since";
import { HOW_TO_REFUND } from "../../services/orders/edits/paid-order";
import { readCustomerInfo } from "../../services/orders/rules/customer-info";
import { getCartItemLineTotal, linesOf, type OrderLine } from "../../services/orders/rules/items/line";
import { lineTexts } from "../../services/orders/rules/items/line-texts";
import { extractOrderServiceFeesArray } from "../../services/orders/rules/money/fees";
import { moneyOf, overText } from "../../services/orders/rules/money/money";
import { getDisplayNumber, NUMBER_WAITS } from "../../services/orders/rules/numbers";
import { getOrderDateMs, isLikelyLocalRow } from "../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../services/orders/today";
import { isPaymentTestModeEnabled } from "../../services/payments/card/test-mode";
import { payAtCounterText } from "../../services/payments/pay-at-counter";
import { dueOf, newDueText } from "../../services/payments/rules/due";
import type { ServiceFee } from "../../services/payments/rules/service-fees";
import { cashSuggestions, partOf } from "../../services/payments/rules/tender";
import { button } from "../../ui/controls/button";
import { type Key, pressKeys, typeKey } from "../../ui/controls/keypad";
import { ignoreSecondTap } from "../../ui/overlays/second-tap";
import { type SignName, sign } from "../../ui/signs";
import { payCard } from "./card/dispatch";
import { payCash } from "./cash";
import { leavePayment } from "./leave";
import { change, type Figures, figuresOf, getOrder, getPayment, type Payment, redraw } from "./state";
import "./payment.css";

/** Draws the whole screen: what is owed is the largest figure, the change after it. */
export function drawPayment(root: HTMLElement): void {
  const payment = getPayment();
  const order = getOrder();
  if (payment && order) {
    last = { reference: payment.reference, number: getDisplayNumber(order) };
    // The first drawing that has the order fixes what the guest was told. It is written straight
    // into the payment, as change() would ask for another drawing from within this one. Later
    // patches copy it along, until takeNewFees empties it and the next drawing sets it again.
    payment.told ??= order;
  }
  root.classList.toggle("pay-test", isPaymentTestModeEnabled());
  render(
    html`${head(payment, order)}
    ${order && payment ? body(order, payment) : waiting(payment)}`,
    root,
  );
}

const isAlone = parent === window;
/** Somebody wants to see what an order costs, and takes no money here. */
const isViewOnly = readFlag(new URLSearchParams(location.search).get("viewOnly"));

/** What was drawn last: another till can delete an order while somebody counts money for it. */
let last: (Pick<Payment, "reference"> & { number: string }) | undefined;

function waiting(payment: Payment | undefined): TemplateResult {
  // `reference` is compared as an object: change() carries the same one along, while showOrder
  // makes a new one. So the order counts as deleted only if this very payment has been drawn with
  // it before, and not while a newly opened one is still loading.
  if (payment && payment.reference === last?.reference) {
    const text = `Order #${last.number.replace(/^#/, "")} was deleted.`;
    return html`<div class="pay-waiting"><p role="status">${text}</p></div>`;
  }
  const missing = isAlone
    ? "Missing order reference. Reopen payment from the same branch/order card."
    : "Choose an order on the board, then tap Pay.";
  // A payment without its order is taken to be loading unless a message says otherwise. The text
  // about a missing order stands only where no payment is open.
  const { text = "Loading the order…", isError = false } = payment
    ? (payment.message ?? {})
    : { text: missing };
  const again = button({ label: "Try again", sign: "refresh", large: true, onTap: () => location.reload() });
  return html`<div class="pay-waiting"><p role="status">${text}</p>${isAlone && isError ? again : nothing}</div>`;
}

function head(payment: Payment | undefined, order: TodayOrderRow | undefined): TemplateResult {
  const number = (order && getDisplayNumber(order)) || "—";
  // Either name can be empty; the filter keeps its dot from being drawn without it.
  const names = [readCustomerInfo(order).name, findVisitedBranch()].filter(Boolean);
  const parts = payment?.tender.parts;
  // For example "CARD • SPLIT 3". READY stands as long as no method is set, also when a typed
  // amount is already counted as cash.
  const mode = `${payment?.method?.toUpperCase() ?? "READY"}${parts ? ` • SPLIT ${parts}` : ""}`;
  return html`<header class="pay-head">
    <button id="backBtn" type="button" class="pay-back" @click=${leavePayment}>${sign("back")}Back</button>
    <p id="orderChip" class="pay-chip">
      <span class="orderNum">#${number.replace(/^#/, "")}</span>${names.map((name) => html`  •  ${name}`)}
    </p>
    <p id="modeBar" class="pay-mode">${isPaymentTestModeEnabled() ? "TEST • " : ""}${mode}</p>
    <button id="cancelPayBtn" type="button" class="pay-cancel" aria-label="Close" @click=${leavePayment}>
      ${sign("cross")}
    </button>
  </header>`;
}

function body(order: TodayOrderRow, payment: Payment): TemplateResult {
  const figures = figuresOf(order, payment);
  const isPaid = figures.due <= 0;
  // The same tender is worked out for both ways, whatever is chosen, so that each button can show
  // its own price. With 18.58 due, 3 percent on cards only and a tapped note of 19.00, Cash shows
  // 18.58 and Card 19.14.
  const cash = figuresOf(order, { ...payment, method: "cash" });
  const card = figuresOf(order, { ...payment, method: "card" });
  // named only where the guest has a choice
  const cost = ({ tendered, part }: Figures) =>
    cash.due === card.due ? undefined : Math.min(tendered, part);
  const ordered = html`<div class="pay-order">
    <ul id="itemsList" class="pay-items">${items(order)}</ul>
    <ul id="breakdown" class="pay-breakdown">${breakdown(order, figures)}</ul>
  </div>`;
  // Whoever only looks gets the dishes and the sums, and none of the controls that type an amount
  // or take money.
  if (isViewOnly) return ordered;
  return html`${ordered}
    <div class="pay-money">
      ${figuresView(payment, figures)}
      <div id="cashSuggestions" class="pay-cash">${isPaid ? nothing : suggestions(payment, figures)}</div>
      ${payment.isSplitting ? splits(payment, figures) : keys(figures)}
      <div id="methods" class="pay-methods">
        ${method({ id: "cash", label: "Cash", drawing: "banknote", cost: cost(cash), isLocked: isPaid, tap: payCash }, payment)}
        ${method({ id: "card", label: "Card", drawing: "card", cost: cost(card), isLocked: isPaid, tap: payCard }, payment)}
        ${method({ id: "split", label: "Split", drawing: "scissors", isLocked: isPaid, tap: () => switchKeys(!payment.isSplitting) }, payment)}
      </div>
      ${message(order, payment, figures)}
    </div>`;
}

function items(order: TodayOrderRow): unknown {
  const addons = (order.addons ?? []).map((addon, at) => {
    // An add-on without a status counts as due.
    const isPaid = /^paid$/i.test(addon.paymentStatus ?? "");
    const look = isPaid ? "pay-group" : "pay-group open";
    return html`<li class=${look}><span>+</span>ADD-ON ${at + 1} (${isPaid ? "PAID" : "DUE"})</li>
      ${linesOf(addon).map(item)}`;
  });
  // With its add-ons emptied the order yields just its own dishes here; those of an add-on stand
  // under their own heading.
  return [...linesOf({ ...order, addons: [] }).map(item), ...addons];
}

function item(line: OrderLine): unknown {
  const back = line.refunds.reduce((sum, { qty = 0 }) => sum + qty, 0);
  // Rounded to hundredths, as fractions do not subtract exactly: 0.3 - 0.1 would show as
  // 0.19999999999999998.
  const quantity = Math.round((line.quantity - back) * 100) / 100;
  // A line whose quantity is 0 ends here as well, before it would be divided by below.
  if (line.voided || quantity <= 0) return nothing;
  const [name, ...rest] = lineTexts(line).map(({ text }) => text);
  // The total is scaled to what is left: 1000 cents for 3, of which 1 is refunded, gives 667 for
  // the other 2.
  const total = Math.round((getCartItemLineTotal(line) * quantity) / line.quantity);
  return html`<li class="pay-item">
    <span class="pay-qty ui-number">${quantity}</span>
    <div>
      <p class="pay-name">${name}</p>
      ${rest.length > 0 ? html`<p class="pay-detail">${rest.join(" · ")}</p>` : nothing}
    </div>
    <span class="ui-number">${moneyText(total)}</span>
  </li>`;
}

function breakdown(order: TodayOrderRow, { due, total, paid, fees }: Figures): unknown {
  const money = moneyOf({ ...order, addons: [] });
  // The rows above the total are those of the order without add-ons, and what these bring comes as
  // one sum: 30.00 in all and 25.00 without them gives 5.00.
  const addons = moneyOf(order).total - money.total;
  const row = (label: string, cents: Cents, look = "") =>
    html`<li class=${look}><span>${label}</span><span class="ui-number">${moneyText(cents)}</span></li>`;
  // Fees already noted on the order come first, then those that the chosen way adds. Their amounts
  // are in dollars, hence toCents below.
  const charged = [...extractOrderServiceFeesArray(order), ...fees];
  return html`${row("Subtotal:", money.subtotal)}
    ${money.discount > 0 ? row("Discount:", -money.discount) : nothing}${row("Tax:", money.tax)}
    ${charged.map(({ name, amount }) => row(`${name}:`, toCents(amount)))}
    ${addons > 0 ? row("Add-ons:", addons) : nothing}${row("Total:", total, "pay-total")}
    ${paid > 0 ? row("Paid:", paid) : nothing}${row("Balance due:", due, "pay-due")}`;
}

function figuresView({ tender }: Payment, { due, tendered, change: back }: Figures): TemplateResult {
  // The emphasis moves from the due to the change once the digits cover it. With 18.58 due, 10.00
  // shows "Remaining: " 8.58 and leaves it where it was; 20.00 shows "Change: " 1.42 and moves it.
  const isTyped = tender.digits !== "";
  const figure = (look: string, id: string, label: string, cents: Cents) =>
    html`<div id=${id} class="pay-figure ${look}">
      <span class="pay-label">${label}</span><b class="ui-number">${moneyText(cents)}</b>
    </div>`;
  // Only the digits are emptied. The parts of a split stay, so a wrong amount does not cost the
  // guest his share.
  const clear = () => change({ tender: { ...tender, digits: "" }, message: undefined });
  return html`<div class="pay-figures">
    ${figure(isTyped && back >= 0 ? "" : "focus", "dueBox", "Balance due: ", due)}
    <button id="tenderBox" type="button" class="pay-figure tender" @click=${clear}>
      <span class="pay-label">Tender</span><b id="tenderValue" class="ui-number">${moneyText(tendered)}</b>
    </button>
    ${figure(
      isTyped && back >= 0 ? "focus" : "",
      "changeHint",
      back < 0 ? "Remaining: " : "Change: ",
      Math.abs(back),
    )}
  </div>`;
}

function suggestions({ tender }: Payment, { asked }: Figures): unknown {
  // Notes are proposed for `asked`, which holds a fee on cash before anybody has tapped Cash. With
  // 18.04 due and 54 cents on cash they have to cover 18.58.
  return cashSuggestions(asked)
    .slice(0, 6)
    .map((amount) => {
      // In cents, as the keypad types them: 20 becomes "2000".
      const digits = String(amount * 100);
      const look = tender.digits === digits ? "cashBtn chosen" : "cashBtn";
      // isNote lets figuresOf ignore the amount for a card, and lets the next digit start afresh.
      // The parts stay, so in a split the change is reckoned from the share.
      const tap = () => change({ tender: { ...tender, digits, isNote: true }, message: undefined });
      return html`<button type="button" class=${look} data-amt=${amount} @click=${tap}>$${amount}</button>`;
    });
}

/**
 * In the order in which they are drawn. "back" has no label, as it gets a sign instead.
 */
const KEYS: [Key, string][] = [
  ...["1", "2", "3", "4", "5", "6", "7", "8", "9", "0", "00"].map(
    (key) => [key as Key, key] as [Key, string],
  ),
  ["back", ""],
  ["clear", "Clear"],
];

function keys({ due, tendered }: Figures): TemplateResult {
  const press = pressKeys((key) => {
    // Read at the press and not at the drawing: change() replaces the payment at once, and a
    // second key can come before the keys are drawn again. With the tender of the drawing the
    // first digit would be lost.
    const tender = getPayment()?.tender;
    if (!tender || due <= 0) return;
    // the amount that is offered gives way to a digit, and can be shortened
    const isOffered = key === "back" && tender.digits === "" && !tender.isTyped;
    // A digit after a note begins a new amount, while "back" shortens the note: "2000" becomes
    // "200", which is 2.00.
    const before = tender.isNote && key !== "back" ? "" : tender.digits;
    // With nothing typed and 18.58 offered, "back" starts from "1858" and leaves "185".
    const digits = typeKey(isOffered ? String(tendered) : before, key);
    // isTyped stays set when the digits are empty again. Without it, one more "back" after the
    // last digit would start from the offered amount once more.
    change({ tender: { ...tender, digits, isTyped: true, isNote: false }, message: undefined });
  });
  return html`<div id="keypadNumeric" class="pay-keypad" @pointerdown=${press} @click=${press}>
    ${KEYS.map(
      ([key, label]) =>
        html`<button
          type="button"
          class=${label.length > 2 || key === "back" ? "key tool" : "key"}
          data-key=${key}
          aria-label=${key === "back" ? "Delete last digit" : label}
        >${key === "back" ? sign("backspace") : label}</button>`,
    )}
  </div>`;
}

/** A hurried second tap would bring the others back, and the next one type an amount in place of a share. */
function switchKeys(isSplitting: boolean, more: Partial<Payment> = {}): void {
  ignoreSecondTap();
  change({ isSplitting, ...more });
}

/**
 * Each number shows the share of what is asked: 18.58 in 3 is 6.19. Keypad only leaves this view
 * and keeps the parts; Cancel split drops them, too.
 */
function splits({ tender }: Payment, { asked }: Figures): TemplateResult {
  // The whole tender is replaced, so a typed amount or a note is gone and the share takes its
  // place.
  const choose = (parts: number) => () => change({ tender: { digits: "", parts }, message: undefined });
  return html`<div id="keypadSplit" class="pay-keypad splits">
    ${[2, 3, 4, 5, 6, 8].map(
      (parts) =>
        html`<button type="button" class=${parts === tender.parts ? "key chosen" : "key"} @click=${choose(parts)}>
          ${parts}<small class="ui-number">${moneyText(partOf(asked, parts))}</small>
        </button>`,
    )}
    <button type="button" class="key tool" @click=${() => switchKeys(false)}>Keypad</button>
    <button
      type="button"
      class="key tool"
      @click=${() => switchKeys(false, { tender: { digits: "" }, message: undefined })}
    >Cancel split</button>
  </div>`;
}

interface Method {
  id: string;
  label: string;
  drawing: SignName;
  /** What a tap takes: all that is due this way, or a guest's part of it. */
  cost?: Cents | undefined;
  /** Nothing is due. The tap does nothing then, and the sentence below says why. */
  isLocked: boolean;
  tap: () => void;
}

function method({ id, label, drawing, cost, isLocked, tap }: Method, payment: Payment): TemplateResult {
  // Split is no way to pay. It is lit by which keys are on show, so it can be lit together with
  // Cash or Card.
  const isActive = id === "split" ? payment.isSplitting : id === payment.method;
  return html`<button type="button" class="mBtn ${id} ${isActive ? "active" : ""}" data-method=${id} aria-disabled=${isLocked ? "true" : nothing} @click=${tap}>
    ${sign(drawing)}
    <span>${label}${cost === undefined ? nothing : html`<small class="ui-number">${moneyText(cost)}</small>`}</span>
  </button>`;
}

function message(order: TodayOrderRow, payment: Payment, figures: Figures): TemplateResult {
  const { text, look = "" } = sentenceFor(order, payment, figures);
  // The paragraph is drawn without a text, too: a screen reader announces what changes within a
  // status region that is already there.
  return html`<p id="bottomMsg" class="pay-message ${look}" role="status">
    ${text ? html`${sign(look ? "alert" : "info")}${text}` : nothing}
  </p>`;
}

interface Sentence {
  text: string;
  look?: "error" | "error stop";
}

/**
 * The first that applies is told: what was just said, why nothing is due, a changed amount,
 * sold-out dishes, the fee of the chosen way, and last how to pay at the counter.
 */
function sentenceFor(order: TodayOrderRow, payment: Payment, { fees, due, way }: Figures): Sentence {
  const { message: said, told = order } = payment;
  // Compared without the fee of any way, as say() has noted it: tapping Card does not silence a
  // message, but a change of what the order itself owes does.
  if (said?.due === moneyOf(order).due) return { text: said.text, ...(said.isError && { look: "error" }) };
  if (due <= 0) return whyNothingIsDue(order);
  // Both sides are reckoned with the same way and the same fees, so that a changed order makes the
  // difference, and not the fee that a tap on Card adds.
  const changed = newDueText(dueOf(told, way, payment.fees).due, due);
  if (changed) return { text: changed, look: "error stop" };
  const soldOut = soldOutSinceText([order]);
  if (soldOut) return { text: soldOut, look: "error" };
  const added = fees.map(({ name, amount }) => `${name} ${moneyText(toCents(amount))}`).join(" + ");
  if (added) return { text: `${added} will be added for ${way?.toUpperCase()} payment.` };
  return { text: wayToPayCash(order, payment.fees) };
}

function wayToPayCash(order: TodayOrderRow, fees: ServiceFee[]): string {
  if (!isForGuests()) return "";
  // Milliseconds that are left of NUMBER_WAITS since the order's date, for a row that is likely
  // local. Any other has nothing to wait for.
  const rest = isLikelyLocalRow(order) ? getOrderDateMs(order) + NUMBER_WAITS - currentTime() : 0;
  if (rest <= 0) return payAtCounterText(order, fees);
  // Nothing else may draw at that moment, so the timer does. The wait is over by then, and the
  // text takes the place of the empty one.
  setTimeout(redraw, rest);
  return "";
}

/** Another till may have been at the order while somebody stands here with a guest's money, or the guest himself. */
function whyNothingIsDue(order: TodayOrderRow): Sentence {
  const money = moneyOf(order);
  const { state } = money;
  // Staff and guests read different words for the same state, with the same look of a stop.
  const stop = (forStaff: string, forGuest: string): Sentence => ({
    text: isForGuests() ? forGuest : forStaff,
    look: "error stop",
  });
  // Matched by its beginning, so that a longer state that starts with this word counts, too.
  if (state.startsWith("cancelled"))
    return stop("This order was cancelled. Take no money for it.", "Your order was cancelled.");
  if (state === "replaced") {
    return stop(
      "This order was split or merged. Take the money on its new tickets.",
      "Your order was changed at the counter. Please pay there.",
    );
  }
  // as when a party that has paid becomes smaller
  if (state === "overpaid" && !isForGuests()) return { text: `${overText(money)}. ${HOW_TO_REFUND}` };
  // A guest whose order is overpaid ends here as well and reads that it is paid; how to refund is
  // told to staff alone.
  return { text: state === "free" ? "Nothing due for this order." : "This order is already paid." };
}
