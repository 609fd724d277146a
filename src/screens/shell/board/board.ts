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
import { createNewsGate } from "./news";
import { orderCard } from "./order-card";
import { boardTimeOf, comparePlaces, type PlacedOrder } from "./order-times";
import { followScrolling, scrollButtons } from "./scroll-buttons";
import { isOnTab } from "./tabs";
import { type BoardView, chooseTab, getView, TABS, viewChanged } from "./view";
import "./board.css";

/** So many cards are drawn at once, more than anybody sees. The others follow, as many in each frame. */
const PORTION = 100;
/** How long a hand is on its way to a card. */
const REACH = 200;

/** Shows the orders as cards, and follows them, the selection and the header's choice from then on. */
export function startBoard(place: HTMLElement): void {
  let placed: PlacedOrder<TodayOrderRow>[] = [];
  let limit = PORTION;
  const draw = () => {
    render(board(placed, limit, { tap, press }), place);
    if (limit >= placed.length) return;
    limit += PORTION;
    requestAnimationFrame(draw);
  };

  const arrange = () => {
    const now = Date.now();
    placed = placeOrders(getView(), now);
    if (placed.length > 0 || !leaveEmptyTab(now)) draw();
  };
  let moved = { at: 0, before: placed };
  const showNews = () => {
    const before = placed;
    arrange();
    const isMoved = placed.some(({ order }, index) => order.screenKey !== before[index]?.order.screenKey);
    if (isMoved) moved = { at: Date.now(), before };
  };
  const showOtherOrders = () => {
    limit = PORTION;
    moved.at = 0;
    arrange();
    place.querySelector(".orders-list")!.scrollTop = 0;
  };

  let pressedAt = 0;
  let last = { order: "", at: 0 };
  function tap(event: Event): void {
    const key = (event.target as Element).closest(".order-card")?.id;
    const index = placed.findIndex(({ order }) => order.screenKey === key);
    // who reaches for a card while a new order pushes it on means the card that stood there
    const isAimedBefore = (event as PointerEvent).pointerType === "touch" && pressedAt < moved.at + REACH;
    const order = (isAimedBefore ? moved.before : placed)[index]?.order;
    if (!order) return;
    const isSecond = last.order === order.screenKey && event.timeStamp - last.at < 520;
    last = { order: order.screenKey, at: event.timeStamp };
    if (isSecond) showOrderDetails(order);
    else selectOrder(order);
  }
  place.addEventListener("pointerdown", () => {
    pressedAt = Date.now();
  });
  function press(event: KeyboardEvent): void {
    const { columns } = readGridSize();
    const steps: Record<string, number> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -columns,
      ArrowDown: columns,
    };
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    const chosen = getSelectedOrder()?.screenKey;
    const next = placed[placed.findIndex(({ order }) => order.screenKey === chosen) + step]?.order;
    if (!next) return;
    selectOrder(next);
    document.getElementById(next.screenKey)?.scrollIntoView({ block: "nearest" });
  }

  arrange();
  ordersChanged.listen(createNewsGate(place, showNews));
  viewChanged.listen(showOtherOrders);
  selectionChanged.listen(draw);
  onStoreChange(GRID_SETTINGS, draw);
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

interface Hands {
  tap: (event: Event) => void;
  press: (event: KeyboardEvent) => void;
}

function board(placed: PlacedOrder<TodayOrderRow>[], limit: number, hands: Hands): TemplateResult {
  const { tab, days } = getView();
  return html`<section class="orders-card">
    <div class="orders-head">
      <h2>${TABS[tab].title}${days ? ` · ${daysText(days, Date.now())}` : nothing}</h2>
      <span class="orders-counter ui-number">${placed.length}</span>
      ${scrollButtons()}
    </div>
    <div class="orders-list">
      <div class="orders-edge"></div>
      ${placed.length > 0 ? cards(placed.slice(0, limit), hands) : emptyNote()}
      <div class="orders-edge"></div>
    </div>
  </section>`;
}

function cards(placed: PlacedOrder<TodayOrderRow>[], { tap, press }: Hands): TemplateResult {
  const { tab } = getView();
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
