import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import { onStoreChange } from "../../../base/store";
import type { TodayOrderRow } from "../../../services/orders/today";
import { button } from "../../../ui/controls/button";
import { showToast } from "../../../ui/overlays/toast";
import {
  findOrder,
  getOrdersFailure,
  getOrdersState,
  listOrders,
  loadOrdersAgain,
  ordersChanged,
} from "../orders";
import { getSelectedOrder, selectionChanged, selectOrder } from "../selection";
import { daysText } from "./days";
import { GRID_SETTINGS, readGridSize } from "./grid-size";
import { showOrderDetails } from "./hooks";
import { orderCard } from "./order-card";
import { boardTimeOf, comparePlaces, type PlacedOrder } from "./order-times";
import { followScrolling, scrollButtons } from "./scroll-buttons";
import { isOnTab } from "./tabs";
import { type BoardView, chooseTab, getView, TABS, viewChanged } from "./view";
import "./board.css";

/** News come in bursts. What a person does is shown at once. */
const NEWS_EVERY = 180;

/** Shows the orders as cards, and follows them, the selection and the header's choice from then on. */
export function startBoard(place: HTMLElement): void {
  let placed: PlacedOrder<TodayOrderRow>[] = [];
  const draw = () => render(board(placed, getView(), tap), place);

  let arrangedAt = 0;
  const arrange = () => {
    arrangedAt = Date.now();
    placed = placeOrders(getView(), arrangedAt);
    if (placed.length === 0 && leaveEmptyTab(arrangedAt)) return;
    draw();
  };

  let isNewsWaiting = false;
  let pressedUntil = 0;
  const showNews = () => {
    // a card that moves away under a finger loses the tap
    isNewsWaiting = Date.now() < pressedUntil;
    if (isNewsWaiting) setTimeout(showNews, 50);
    else arrange();
  };
  const hearNews = () => {
    if (!isNewsWaiting) setTimeout(showNews, arrangedAt + NEWS_EVERY - Date.now());
    isNewsWaiting = true;
  };
  const press = (ms: number) => () => {
    pressedUntil = Date.now() + ms;
  };

  let last = { order: "", at: 0 };
  function tap({ target, timeStamp }: Event): void {
    const key = (target as Element).closest<HTMLElement>("[data-order]")?.dataset.order;
    const order = placed.find(({ order: { screenKey } }) => screenKey === key)?.order;
    if (!order) return;
    const isSecond = last.order === key && timeStamp - last.at < 520;
    last = { order: order.screenKey, at: timeStamp };
    if (isSecond) showOrderDetails(order);
    else selectOrder(order);
  }

  arrange();
  ordersChanged.listen(hearNews);
  viewChanged.listen(arrange);
  selectionChanged.listen(draw);
  onStoreChange(GRID_SETTINGS, draw);
  place.addEventListener("pointerdown", press(1_000));
  // the tap follows the finger's leave
  addEventListener("pointerup", press(100));
  addEventListener("pointercancel", press(0));
  followScrolling(place);
}

function placeOrders(view: BoardView, now: number): PlacedOrder<TodayOrderRow>[] {
  return listOrders()
    .filter((order) => isOnTab(order, view, now))
    .map((order) => ({ order, time: boardTimeOf(order, findOrder) }))
    .sort(comparePlaces);
}

let leftAt = 0;

/** On most days nothing is voided: the board goes back by itself. Answers whether it did. */
function leaveEmptyTab(now: number): boolean {
  if (getView().tab !== "voided" || listOrders().length === 0 || now < leftAt + 1_500) return false;
  leftAt = now;
  showToast("There are no voided orders.");
  chooseTab("all");
  return true;
}

function board(
  placed: PlacedOrder<TodayOrderRow>[],
  { tab, days }: BoardView,
  tap: (event: Event) => void,
): TemplateResult {
  const chosen = getSelectedOrder()?.screenKey;
  const { columns, rows, scale } = readGridSize();
  return html`<section class="orders-card">
    <div class="orders-head">
      <h2>${TABS[tab].title}${days ? ` · ${daysText(days, Date.now())}` : nothing}</h2>
      <span class="orders-counter ui-number">${placed.length}</span>
      ${scrollButtons()}
    </div>
    <div class="orders-list">
      <div class="orders-edge"></div>
      ${placed.length === 0 ? emptyNote() : nothing}
      <div
        class="orders-grid"
        role="listbox"
        aria-label="Orders"
        style="--columns: ${columns}; --rows: ${rows}; --scale: ${scale}"
        @click=${tap}
      >
        ${repeat(
          placed,
          ({ order }) => order.screenKey,
          (one) => {
            const isChosen = one.order.screenKey === chosen;
            return guard([one.order, one.time, tab, isChosen], () => orderCard(one, tab, isChosen));
          },
        )}
      </div>
      <div class="orders-edge"></div>
    </div>
  </section>`;
}

function emptyNote(): TemplateResult {
  const state = getOrdersState();
  if (state === "loading") {
    return html`<p class="orders-note" role="status"><span class="ui-spinner"></span>Loading orders…</p>`;
  }
  const failure = getOrdersFailure();
  if (!failure) return html`<p class="orders-note">No orders found.</p>`;
  return html`<div class="orders-note" role="alert">
    <p>${failure.message}</p>
    ${failure.indexUrl ? html`<a href=${failure.indexUrl} target="_blank" rel="noreferrer">Create required Firestore index</a>` : nothing}
    ${button({ label: "Try again", sign: "refresh", onTap: () => loadOrdersAgain() })}
  </div>`;
}
