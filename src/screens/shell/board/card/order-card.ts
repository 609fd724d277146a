/*
 * Turns one placed order into a card. `factsOf` decides what the order owes and what is special
 * about it, and the helpers here put that into colour, mark and words. What needs attention pushes
 * out what is usual: a refusal goes before the unsent mark, and a warning takes the place of the
 * date. The card keeps no state, so the caller has to draw it again when something changes.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { currentTime } from "../../../../base/clock";
import { moneyText } from "../../../../base/money";
import { firstText, textOf } from "../../../../base/text";
import { dayKey, SECOND, twoDigits } from "../../../../base/time";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import { isOrderOutDeliveryOrder } from "../../../../services/orders/rules/order-kinds";
import {
  getOrderDateMs,
  getOrderScheduledMs,
  hasUnsentWork,
} from "../../../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { type SignName, sign } from "../../../../ui/signs";
import type { PlacedOrder } from "../order-times";
import type { BoardTab } from "../view";
import { factsOf, type OrderFacts } from "./order-facts";
import "./order-card.css";

/** An order at a glance: which one it is, what it costs and owes, when it was made or is due, and whose it is. */
export function orderCard(
  { order, time }: PlacedOrder<TodayOrderRow>,
  tab: BoardTab,
  isChosen: boolean,
): TemplateResult {
  const facts = factsOf(order, tab);
  // The default applies where nothing is special, so `special` names the card's colour in either
  // case: `order-card-unpaid` for a plain unpaid order, `order-card-doordash` for one from there.
  const { type, total, due, over, paid, special = paid, isCash } = facts;
  const { refusal, localUpdatedAt } = order.__v2LocalMeta;
  const name = textOf(order.customerName);
  const phone = firstText(order.customerPhone, order.phone);
  // each day begins its numbers anew
  const date = new Date(getOrderDateMs(order));
  // An order made on 12/22 and due on 12/23 stands among the numbers of the 23rd, so it says "of
  // 12/22". Orders without a scheduled time get no such tag.
  const isOfOtherDay = getOrderScheduledMs(order) > 0 && dayKey(date.getTime()) !== dayKey(time);
  // two amounts and a word have to stand in one line
  const letters =
    paid === "partly-paid" ? `--letters: ${moneyText(total).length + moneyText(due).length + 4}` : nothing;
  // The id has to stay the order's `screenKey`, since the grid points to its chosen card by it. An
  // order without a time gets no date and time lines, and then its refusal or warning text is not
  // written either.
  return html`<div
    class="order-card order-card-${special} ${isChosen ? "selected" : ""}"
    id=${order.screenKey}
    role="option"
    aria-selected=${isChosen ? "true" : "false"}
  >
    <div class="order-card-head">
      <b class="order-card-number-line ${isOrderOutDeliveryOrder(order) ? "order-card-code" : ""}">#${getDisplayNumber(order)}</b>
      <span class="order-card-marks">
        ${isOfOtherDay ? html`<span class="order-card-tag">of ${date.getMonth() + 1}/${date.getDate()}</span>` : nothing}
        ${special === "cancelled-delivery" ? html`<span class="order-card-tag">CANCELLED</span>` : nothing}
        ${refusal ? html`<span class="order-card-refused">${sign("alert")}</span>` : hasUnsentWork(order) ? unsentMark(localUpdatedAt) : nothing}
        ${isCash ? html`<span class="order-card-cash"></span>` : nothing}
      </span>
    </div>
    <div class="order-card-type-line">${type}</div>
    <div class="order-card-total-line" style=${letters}><b>${moneyText(total)}</b>${stateMark(facts)}</div>
    ${time > 0 ? timeLines(time, getOrderScheduledMs(order) > 0, refusal ? `Not sent: ${refusal}` : over) : nothing}
    ${name ? html`<div class="order-card-name-line">${name}</div>` : nothing}
    ${phone ? html`<div class="order-card-phone-line">${phone}</div>` : nothing}
  </div>`;
}

/** Most orders and payments reach the cloud within a second: it shows only on those that take long. */
function unsentMark(since: number): TemplateResult {
  // Ten seconds from the order's last local change: one of 12:00:00 still counts as new at
  // 12:00:09, and no longer at 12:00:10. The class says how it stood at the moment of drawing.
  const isNew = currentTime() < since + 10 * SECOND;
  return html`<span class="order-card-unsent ${isNew ? "order-card-unsent-new" : ""}" title="Waits for the cloud"
    >${sign("offline")}</span
  >`;
}

/**
 * Has gaps on purpose of the lookup in `stateMark`: "partly-paid", "overpaid", "doordash" and
 * "cancelled-delivery" have no entry and fall through to what comes next there.
 */
const MARKS: { [State in NonNullable<OrderFacts["special"]> | OrderFacts["paid"]]?: [SignName, string] } = {
  paid: ["circleCheck", "Paid"],
  free: ["circleCheck", "Nothing due"],
  unpaid: ["circle", "Unpaid"],
  "kitchen-done": ["plate", "Ready"],
  replaced: ["puzzle", "Replaced"],
  cancelled: ["circleCross", "Cancelled"],
};

/** The card's colour in words. */
function stateMark({ paid, due, special, over }: OrderFacts): TemplateResult | typeof nothing {
  // A cancelled delivery already carries its tag in the head, and the text in `over` is handed to
  // the date line. A second mark would only repeat or contradict them.
  if (special === "cancelled-delivery" || over !== "") return nothing;
  // Asks for the special state first, then for the payment, then names the amount. A paid
  // "doordash" order finds no mark of its own and shows "Paid"; one of 12 dollars with 5 paid
  // finds none at all and shows that 7 are due.
  const [drawing, text] = MARKS[special ?? paid] ??
    MARKS[paid] ?? ["circleHalf" as const, `${moneyText(due)} due`];
  return html`<span class="order-card-state"><span>${text}</span>${sign(drawing)}</span>`;
}

/** "12/23/2026", "6:05 pm". Mostly the date is today's, and gives its place to what somebody has to see to. */
function timeLines(time: number, isScheduled: boolean, over: string): TemplateResult {
  const date = new Date(time);
  // Hours 0 and 12 both leave 0, which becomes 12: 18 gives 6 pm, 0 gives 12 am.
  const hour = date.getHours() % 12 || 12;
  const minute = twoDigits(date.getMinutes());
  const day = `${date.getMonth() + 1}/${date.getDate()}/${date.getFullYear()}`;
  // Any text in `over` replaces the day and changes the line's look, while the time below it
  // stays.
  return html`<div class="order-card-date-line ${over ? "order-card-over" : ""}">${over || day}</div>
    <div class="order-card-time-line">${isScheduled ? sign("clock") : nothing}${hour}:${minute} ${date.getHours() < 12 ? "am" : "pm"}</div>`;
}
