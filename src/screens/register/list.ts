/*
 * Draws the register's order list: a header with the count and loading state, then one row for
 * each group of tickets, with its sums, a payment mark and a small menu. Rows come in portions,
 * and a guard redraws one only when its tickets, its selection or its menu changed. Which menu is
 * open and how far the rows have arrived is kept in the module between draws, so whoever changes
 * the open menu has to ask for a new draw.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import {
  getOrdersFailure,
  getOrdersState,
  listOrders,
  loadOrdersAgain,
  type OrdersState,
} from "../../services/counter/orders";
import { getRestaurantContext } from "../../services/identity/context";
import { type MoneyState, moneyOfAll } from "../../services/orders/rules/money/money";
import { getDisplayNumber } from "../../services/orders/rules/numbers";
import { createArrivals } from "../../ui/arrivals";
import { button } from "../../ui/controls/button";
import { ignoreSecondTap } from "../../ui/overlays/second-tap";
import { type SignName, sign } from "../../ui/signs";
import { startNewOrderFlow } from "./edit/new-order";
import { cancelNoShow, whyNoCancel } from "./no-show";
import { drawNow, type Group, getFilters, isShown, listGroups, redraw, selectOrderGroup } from "./state";
import { formatCurrency, getOrderTypeDisplay, whenOf } from "./texts";

/** The first rows stand in the next frame, and those out of sight cost little. */
const beginArrivals = () => createArrivals(6, 48);
let arrivals = beginArrivals();
/**
 * Compared by identity, not by content: another filter object starts the arrivals afresh, while a
 * draw with the same one goes on where the last stopped.
 */
let arrivingFor = getFilters();

/** The orders of the chosen days. One changed order draws one row. */
export function ordersView(): TemplateResult {
  // The counter shows the length of this full list, so it is right even while only the first rows
  // have arrived.
  const groups = listGroups();
  // from the top: none comes in between rows that are read already
  if (arrivingFor !== getFilters()) arrivals = beginArrivals();
  arrivingFor = getFilters();
  const isHere = arrivals(redraw);
  const rows = groups.filter((group) => isHere(keyOf(group)));
  return html`<header>
      <h2>Orders</h2>
      <span id="ordersCounter" class="register-count ui-number">${groups.length}</span>
      <span class="register-state" role="status">${groups.length > 0 ? STATES[getOrdersState()] : ""}</span>
      ${button({ id: "newOrderBtn", label: "New Order", sign: "plus", look: "main", onTap: startNewOrderFlow })}
    </header>
    <ul id="ordersList" class="register-list">
      ${groups.length === 0 ? html`<li class="register-none">${nothingListed()}</li>` : nothing}
      ${repeat(rows, keyOf, (group) => {
        const look = { isShown: isShown(group), isOpen: openMenu === keyOf(group) };
        // the group is a new record at each change, its tickets are not
        return guard([look.isShown, look.isOpen, ...group.tickets], () => row(group, look));
      })}
    </ul>`;
}

/** Beside those that are there already. */
const STATES: Record<OrdersState, string> = {
  loading: "Loading orders…",
  ready: "",
  failed: "Some orders may be missing.",
};

/**
 * One key serves the arrivals, the repeat and the open menu, so a menu stays with its row when the
 * list is sorted anew or the group is rebuilt.
 */
const keyOf = ({ representative }: Group) => representative.screenKey;

/**
 * The order of the questions matters: loading comes before failure, and failure before emptiness,
 * so that no branch is called empty while its orders are still unknown. With 12 orders loaded and
 * none listed, it is the filters that are named.
 */
function nothingListed(): unknown {
  if (getOrdersState() === "loading") return "Loading orders…";
  const { message, indexUrl } = getOrdersFailure() ?? {};
  if (!message) {
    const branch = getRestaurantContext().branch;
    return listOrders().length > 0
      ? "No orders match the current filters."
      : `No orders found for branch "${branch}".`;
  }
  const link = html`<a href=${indexUrl ?? ""} target="_blank" rel="noopener">Create required Firestore index</a>`;
  return html`<p role="alert">Error loading orders: ${message}</p>
    ${indexUrl ? link : nothing} ${button({ label: "Try again", sign: "refresh", onTap: () => loadOrdersAgain() })}`;
}

/**
 * The look ends up in the row's class as "is-paid" or "is-partly"; the text is the tooltip of the
 * number plate.
 */
interface Mark {
  look: "paid" | "partly" | "unpaid" | "none";
  text: string;
  sign: SignName;
}

const PAID: Mark = { look: "paid", text: "Paid", sign: "circleCheck" };
const NONE: Mark = { look: "none", text: "Nothing to pay", sign: "circleMinus" };

/**
 * As a Record over the money states it does not compile when a new state has no mark. A cancelled
 * order that was paid also reads "Nothing to pay".
 */
const MARKS: Record<MoneyState, Mark> = {
  paid: PAID,
  overpaid: { look: "partly", text: "Overpaid", sign: "alert" },
  "partly-paid": { look: "partly", text: "Partly unpaid", sign: "circleHalf" },
  unpaid: { look: "unpaid", text: "Unpaid", sign: "circle" },
  free: NONE,
  cancelled: NONE,
  "cancelled-paid": NONE,
  replaced: NONE,
  "no-bill": NONE,
};

/**
 * Sums and mark cover all tickets of the group, while number, name and time are those of its
 * representative. Whatever is shown here must follow from the tickets or the look: anything else
 * may change without the guard letting the row be drawn again.
 */
function row(group: Group, look: { isShown: boolean; isOpen: boolean }): TemplateResult {
  const { tickets, representative: order } = group;
  const { total, paid, due, state } = moneyOfAll(tickets);
  const mark = MARKS[state];
  const number = getDisplayNumber(order);
  const { day, time } = whenOf(order);
  const select = () => {
    openMenu = "";
    selectOrderGroup(group);
  };
  // Keys pressed on the buttons inside bubble up to the row. Without the comparison of targets,
  // Enter on "More" would select the order as well.
  const onKey = (event: KeyboardEvent) => {
    if (event.target === event.currentTarget && (event.key === "Enter" || event.key === " ")) select();
  };
  return html`<li
    class="register-row is-${mark.look} ${look.isShown ? "is-selected" : ""}"
    tabindex="0"
    aria-current=${look.isShown ? "true" : nothing}
    @click=${select}
    @keydown=${onKey}
  >
    <span class="register-plate" title=${mark.text}><b class=${number.length > 4 ? "long" : ""}>#${number}</b>${sign(mark.sign)}</span>
    <span class="register-who">
      <b>${getOrderTypeDisplay(order)}${day ? html`<time>${day}</time>` : nothing}</b>
      <span>${order.customerName ? html`<i>${order.customerName}</i>` : nothing}<time>${time}</time></span>
    </span>
    <span class="register-sum">Total <b class="ui-number">${formatCurrency(total)}</b></span>
    <span class="register-sum">Paid <b class="ui-number">${formatCurrency(paid)}</b></span>
    <span class="register-sum due">Due <b class="ui-number">${formatCurrency(due)}</b></span>
    <button type="button" class="register-more" title="More" aria-expanded=${look.isOpen} @click=${toggleMenu(group)}>⋮</button>
    ${look.isOpen ? menu(group) : nothing}
  </li>`;
}

/** Whose menu is open. */
let openMenu = "";

function toggleMenu(group: Group) {
  return (event: Event) => {
    // Otherwise the tap would reach the row, whose select empties openMenu, and the menu would be
    // shut again at once.
    event.stopPropagation();
    // There is room for one key only, so opening a menu closes that of another row, and a second
    // tap on the same button leaves none open.
    openMenu = openMenu === keyOf(group) ? "" : keyOf(group);
    redraw();
    // The menu has to be in the page before it can be looked up and scrolled to; when it was just
    // closed, nothing is found and nothing scrolls.
    drawNow();
    // that of the lowest order in sight opens below the list's edge, and comes under the finger
    document.querySelector(".register-menu")?.scrollIntoView({ block: "nearest" });
    ignoreSecondTap();
  };
}

function menu(group: Group): TemplateResult {
  // A reason only dims the button and becomes its tooltip. It can still be tapped, and
  // cancelNoShow is then called all the same.
  const locked = whyNoCancel(group);
  const elsewhere = "The panel splits and merges orders.";
  const cancel = (event: Event) => {
    event.stopPropagation();
    openMenu = "";
    redraw();
    void cancelNoShow(group);
  };
  // Taps between the buttons stop here too, or they would select the row and close the menu.
  return html`<div class="register-menu" @click=${(event: Event) => event.stopPropagation()}>
    ${button({ label: "Split", disabled: elsewhere, onTap: () => {} })}
    ${button({ label: "Merge", disabled: elsewhere, onTap: () => {} })}
    <button type="button" class="ui-button ui-button-plain ${locked ? "is-dimmed" : ""}" title=${locked ?? nothing} @click=${cancel}>
      Cancel (No-Show)
    </button>
  </div>`;
}
