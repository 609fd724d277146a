/*
 * Draws the orders as a grid of cards and redraws them on news, on another view, on a selection
 * and on another grid size. `startBoard` holds the state in its closures: `placed` is the list as
 * last arranged, `limit` how much of it is drawn so far. News and a changed view arrange the list
 * anew, while a selection or grid size only draws it again. The templates below take that list and
 * read the view, the loading state and the selection at each drawing.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { keyed } from "lit-html/directives/keyed.js";
import { repeat } from "lit-html/directives/repeat.js";
import { currentTime } from "../../../base/clock";
import { onStoreChange } from "../../../base/store";
import {
  getOrdersFailure,
  getOrdersState,
  isBoardCovered,
  isDrawnLater,
  listOrders,
  loadOrdersAgain,
  ordersChanged,
} from "../../../services/counter/orders";
import { GRID_SETTINGS, readGridSize } from "../../../services/devices/preferences";
import type { TodayOrderRow } from "../../../services/orders/today";
import { button } from "../../../ui/controls/button";
import { showToast } from "../../../ui/overlays/toast";
import { getSelectedOrder, selectionChanged } from "../selection";
import { orderCard } from "./card/order-card";
import { daysText } from "./days";
import { createHands, type Hands } from "./hands";
import { createNewsGate } from "./news";
import type { PlacedOrder } from "./order-times";
import { placeOrders } from "./placed-orders";
import { followScrolling, scrollButtons } from "./scroll-buttons";
import { chooseTab, getView, TABS, viewChanged } from "./view";
import "./board.css";

/** The cards that are seen are drawn at once. The others follow, so many in each frame. */
const PORTION = 30;

/**
 * One column and one row more than the grid shows, for cards cut off at the edge: 5 columns and 3
 * rows give 6 × 4 = 24.
 */
function countSeen(): number {
  const { columns, rows } = readGridSize();
  return (columns + 1) * (rows + 1);
}

/** Shows the orders as cards, and follows them, the selection and the header's choice from then on. */
export function startBoard(place: HTMLElement): void {
  let placed: PlacedOrder<TodayOrderRow>[] = [];
  let limit = countSeen();
  // The hands get a function and not the list, because `arrange` puts a new array into `placed`
  // each time.
  const hands = createHands(place, () => placed.map(({ order }) => order));
  // Draws, then goes on in the next frame until the limit covers the list. With 100 orders and a
  // first limit of 24 the drawings hold 24, 54, 84 and then all 100, as the limit has reached 114.
  // News do not lower the limit, so cards that are already there stay.
  const draw = () => {
    render(board(placed, limit, hands), place);
    if (limit >= placed.length) return;
    limit += PORTION;
    requestAnimationFrame(draw);
  };
  // When `leaveEmptyTab` answers true the tab has just been changed, and the empty list is not
  // drawn.
  const arrange = () => {
    placed = placeOrders();
    if (placed.length > 0 || !leaveEmptyTab()) draw();
  };
  const goToTop = () => {
    place.querySelector(".orders-list")!.scrollTop = 0;
  };
  let isOrderTaken = false;
  // The old order of cards has to be copied before `arrange` replaces it. Places are compared one
  // by one: if #40 comes in before #39, the first place already differs, and the hands learn what
  // stood there before. Cards that merely fall away at the end move nothing and are not noted.
  const showNews = () => {
    const before = placed.map(({ order }) => order);
    arrange();
    if (isOrderTaken) goToTop();
    isOrderTaken = false;
    if (placed.some(({ order }, index) => order.screenKey !== before[index]?.screenKey))
      hands.noteMove(before);
  };
  // Another choice starts again with the cards that are seen, so that a long list does not hold up
  // its first frame.
  const showOtherOrders = () => {
    limit = countSeen();
    arrange();
    goToTop();
  };

  arrange();
  // The gate stands between the store's news and `showNews`: while a pointer is down on a card,
  // the cards must not move.
  ordersChanged.listen(createNewsGate(place, showNews));
  viewChanged.listen(showOtherOrders);
  selectionChanged.listen(() => {
    // no card was tapped behind an overlay: whoever comes back looks for the order that he has taken there
    isOrderTaken = isBoardCovered();
    if (!isDrawnLater()) draw();
  });
  // The size changes neither which orders are shown nor their sequence, so drawing is enough.
  onStoreChange(GRID_SETTINGS, draw);
  followScrolling(place);
}

/**
 * Lies before any time that `performance.now()` can give, so the first departure is not held back.
 * A plain 0 would block it for the first second and a half of the page.
 */
let leftAt = Number.NEGATIVE_INFINITY;

/** On most days nothing is voided: the board goes back by itself. Answers whether it did. */
function leaveEmptyTab(): boolean {
  const now = performance.now();
  // An empty tab proves nothing while orders are still loading, after a failure, or when there are
  // no orders at all. After a departure at 10,000 ms the tab stays open until 11,500, so somebody
  // who insists on it gets to see the empty note.
  const isKnown = listOrders().length > 0 && getOrdersState() === "ready";
  if (getView().tab !== "voided" || !isKnown || now < leftAt + 1_500) return false;
  leftAt = now;
  if (!isBoardCovered()) showToast("There are no voided orders.");
  chooseTab("all");
  return true;
}

function board(placed: PlacedOrder<TodayOrderRow>[], limit: number, hands: Hands): TemplateResult {
  // `keyed` compares by identity: the cards are rebuilt when `getView` gives another object, and
  // kept for as long as it gives the same one.
  const view = getView();
  const { tab, days } = view;
  // for another choice the cards are taken away all at once: one by one, hundreds cost several frames
  return html`<section class="orders-card">
    <div class="orders-head">
      <h2>${TABS[tab].title}${days ? ` · ${daysText(days, currentTime())}` : nothing}</h2>
      ${counter(placed.length)}
      ${scrollButtons()}
    </div>
    <div class="orders-list">
      <div class="orders-edge"></div>
      ${placed.length > 0 ? keyed(view, cards(placed.slice(0, limit), hands)) : emptyNote()}
      <div class="orders-edge"></div>
    </div>
  </section>`;
}

/** A few orders are not taken for all: somebody would take one twice, or its money. */
function counter(count: number): TemplateResult | typeof nothing {
  // The number stands alone only when all orders are there. While loading it is left out, and
  // after a failure it comes with a warning whose tooltip gives the reason.
  const state = getOrdersState();
  if (state === "ready") return html`<span class="orders-counter ui-number">${count}</span>`;
  // the note in the place of the cards says it
  if (count === 0) return nothing;
  if (state === "loading") {
    return html`<span class="orders-partial" role="status"><span class="ui-spinner"></span>Loading orders…</span>`;
  }
  return html`<span class="orders-counter ui-number">${count}</span>
    <span class="orders-partial" role="status" title=${getOrdersFailure()?.message ?? ""}>Some orders may be missing.</span>`;
}

/**
 * Clicks and keys are heard on the grid, not on each card. `repeat` moves a card's element along
 * with its order, and `guard` skips the card unless the row, its time, the tab or the choice is
 * another one. Rows are compared by identity, so a row changed in place would not show, and the
 * passing of time alone redraws no card.
 */
function cards(placed: PlacedOrder<TodayOrderRow>[], { tap, press }: Hands): TemplateResult {
  const { tab } = getView();
  // The key is also the card's element id. Focus can stay on the grid while
  // `aria-activedescendant` names the chosen card.
  const chosen = getSelectedOrder()?.screenKey;
  const { columns, rows, scale } = readGridSize();
  return html`<div
    class="orders-grid"
    role="listbox"
    aria-label="Orders"
    aria-activedescendant=${chosen ?? nothing}
    tabindex="0"
    style="--columns: ${columns}; --rows: ${rows}; --scale: ${scale}"
    @click=${tap}
    @keydown=${press}
  >
    ${repeat(
      placed,
      ({ order }) => order.screenKey,
      (one) => {
        const isChosen = one.order.screenKey === chosen;
        return guard([one.order, one.time, tab, isChosen], () => orderCard(one, tab, isChosen));
      },
    )}
  </div>`;
}

/**
 * Tells three kinds of emptiness apart: still loading, loaded without any order, and failed. Only
 * a failure offers another try, and a link where the failure brings one.
 */
function emptyNote(): TemplateResult {
  const state = getOrdersState();
  if (state === "loading") {
    return html`<p class="orders-note" role="status"><span class="ui-spinner"></span>Loading orders…</p>`;
  }
  const failure = getOrdersFailure();
  if (!failure) return html`<p class="orders-note">No orders found.</p>`;
  const loadAgain = () => {
    showToast("Loading orders…", "info", { ttlMs: 1_400 });
    loadOrdersAgain();
  };
  return html`<div class="orders-note" role="alert">
    <p>${failure.message}</p>
    ${failure.indexUrl ? html`<a href=${failure.indexUrl} target="_blank" rel="noreferrer">Create required Firestore index</a>` : nothing}
    ${button({ label: "Try again", sign: "refresh", onTap: loadAgain })}
  </div>`;
}
