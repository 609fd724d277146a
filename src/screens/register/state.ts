import { currentTime } from "../../base/clock";
import { createSignal } from "../../base/signal";
import { endOfDay, startOfDay } from "../../base/time";
import { findOrder, getOrdersState, listOrders, ordersChanged } from "../../services/counter/orders";
import {
  type DayWindow,
  groupOrders,
  isListed,
  isMadeOrDueOn,
  type ListFilters,
  type OrderGroup,
} from "../../services/orders/rules/order-list";
import { successorOf } from "../../services/orders/rules/successors";
import type { TodayOrderRow } from "../../services/orders/today";
import { createDrawing } from "../../ui/drawing";

/** What the register lists, and which order it shows beside the list. */

export type Group = OrderGroup<TodayOrderRow>;

export const DAYS = { today: "Today", yesterday: "Yesterday", week: "Last 7 days" };

export interface Filters extends ListFilters {
  days: keyof typeof DAYS;
}

export const { onDraw, redraw, drawNow } = createDrawing();
export const daysChanged = createSignal();

let filters: Filters = { days: "today", payment: "all", pendingCashOnly: false };
/** With all of an order's tickets, whatever the list leaves out. */
let groups: readonly Group[] = [];
let listed: readonly Group[] = [];
/** The ticket beside the list. */
let shownTicket: TodayOrderRow | undefined;
let isStarting = true;

export const getFilters = (): Filters => filters;

export function setFilters(patch: Partial<Filters>): void {
  const isOtherDay = patch.days !== undefined && patch.days !== filters.days;
  filters = { ...filters, ...patch };
  isStarting ||= isOtherDay;
  if (isOtherDay) daysChanged.emit();
  update();
}

export function daysOf({ days }: Filters, now: number): DayWindow {
  const daysAgo = (count: number) => new Date(startOfDay(now)).setDate(new Date(now).getDate() - count);
  if (days === "yesterday") return { start: daysAgo(1), end: endOfDay(daysAgo(1)) };
  return { start: days === "week" ? daysAgo(6) : startOfDay(now), end: endOfDay(now) };
}

export const listGroups = (): readonly Group[] => listed;

/** From the first orders on. */
export function followOrders(): void {
  ordersChanged.listen(update);
  update();
}

function update(): void {
  const now = currentTime();
  const days = daysOf(filters, now);
  const orders = listOrders().filter((order) => isMadeOrDueOn(order, days, now) && isListed(order));
  groups = groupOrders(orders);
  listed = groupOrders(orders.filter((order) => isListed(order, filters)));
  // at the start they come bit by bit, and the newest is meant
  if (isStarting) shownTicket = listed[0] && firstTicketOf(listed[0]);
  // no other guest's order comes under a finger that is on its way to Pay, but the one that this was merged into
  else if (shownTicket && !groups.some(isShown)) shownTicket = successorOfShown(shownTicket) ?? shownTicket;
  shownTicket = getShown()?.ticket ?? shownTicket;
  // without the cloud, too, the one that somebody looks at stays
  isStarting &&= !shownTicket || getOrdersState() === "loading";
  redraw();
}

function successorOfShown({ id }: TodayOrderRow): TodayOrderRow | undefined {
  const now = findOrder({ orderId: id });
  return now && successorOf(now, listOrders());
}

/** What was added last is what the guest is asked for next. */
function firstTicketOf({ tickets, representative }: Group): TodayOrderRow {
  const [newest] = tickets
    .filter(({ isAddon }) => isAddon)
    .sort((one, other) => Number(other.createdAt ?? 0) - Number(one.createdAt ?? 0));
  return newest ?? representative;
}

export function selectOrderGroup(group: Group): void {
  selectTicket(firstTicketOf(group));
}

export function selectTicket(ticket: TodayOrderRow): void {
  isStarting = false;
  shownTicket = ticket;
  redraw();
}

export const isShown = ({ tickets }: Group) => tickets.some(isShownTicket);

/** One of another day gets another key once something is done with it. */
function isShownTicket({ id, screenKey }: TodayOrderRow): boolean {
  return screenKey === shownTicket?.screenKey || id === shownTicket?.id;
}

/** The order beside the list, and which of its tickets is meant. */
export function getShown(): { group: Group; ticket: TodayOrderRow } | undefined {
  const group = groups.find(isShown);
  const ticket = group?.tickets.find(isShownTicket);
  return group && ticket && { group, ticket };
}

/** An order with its tickets as they stand now, also when its id has changed or another day has begun. */
export function ticketsOf(order: TodayOrderRow): readonly TodayOrderRow[] {
  const now = findOrder({ orderId: order.id }) ?? order;
  const isOwn = ({ tickets }: Group) => tickets.some(({ screenKey }) => screenKey === now.screenKey);
  const ofAnyDay = () => groupOrders(listOrders().filter((other) => isListed(other)));
  return (groups.find(isOwn) ?? ofAnyDay().find(isOwn))?.tickets ?? [now];
}
