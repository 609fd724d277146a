import { moneyText, toCents } from "../../../src/base/money";
import { messageOf } from "../../../src/base/text";
import { DAY, MINUTE, SECOND, startOfDay } from "../../../src/base/time";
import { isOnTab } from "../../../src/screens/shell/board/tabs";
import { type BoardTab, TABS } from "../../../src/screens/shell/board/view";
import { type OrderLine, readLines } from "../../../src/services/orders/rules/items/line";
import type { OrderItem } from "../../../src/services/orders/rules/order-document";
import { getOrderScheduledMs } from "../../../src/services/orders/rules/order-row";
import {
  isOrderPaymentLockedForEdit,
  takesAdditionsOnly,
} from "../../../src/services/orders/rules/payment-state";
import { readyTimeText } from "../../../src/services/orders/rules/ready-time";
import type { TodayOrderRow } from "../../../src/services/orders/today";
import { type BookedLine, type BookedOrder, possibleLines, totalCentsOf } from "../book";
import type { Device, Till } from "../browser/device";
import { boardOf, nameOf, ordersInCloud } from "../checks/words";
import type { Run } from "../day";
import type { TakenPayment } from "../screens/counter";
import { MENU } from "../shop";

/** What staff do at a till. A new screen adds its own here, with what it puts into the book. */

export function takeOrder(run: Run, device: Device): void {
  const till = pickTill(run, device);
  if (!till) return;
  const lines = Array.from({ length: run.random.whole(1, 3) }, () => someLine(run, till) ?? []).flat();
  if (lines.length === 0) return;
  const id = `loc_${++run.lastNumber}`;
  const way = run.random.pick(["checkout", "kitchen"] as const);
  const now = run.shop.clock.now();
  // at noon of the next day, or so soon that the kitchen begins while guests still change their minds
  const later = [startOfDay(now) + 1.5 * DAY, now + run.random.whole(30, 40) * MINUTE];
  const dueAt = run.random.chance(0.2) ? run.random.pick(later) : undefined;
  finish(run, till, `has ${textOf(lines)} in the cart`, () =>
    attempt(run, till, `takes ${id}: ${textOf(lines)}${dueAt ? `, for ${readyTimeText(dueAt)}` : ""}`, () => {
      till.counter.takeOrder(id, lines.map(toItem), way, dueAt);
      const taken = { at: run.shop.clock.now(), till };
      run.book.push({ id, taken, dueAt, lines, edits: [], payments: [], discounts: [] });
    }),
  );
}

/** At once, or a while later: prices change meanwhile, dishes run out, and others work on the same order. */
function finish(run: Run, till: Till, begun: string, work: () => void): void {
  const { random, shop, lastTaps } = run;
  if (random.chance(0.7)) {
    work();
    return;
  }
  shop.tell(till.device.name, begun);
  shop.clock.after(random.whole(0, 40 * SECOND), () => {
    const now = shop.clock.now();
    if (!till.device.tills.includes(till) || till.frozenUntil > now) return;
    lastTaps.set(till.device, { at: now, till });
    work();
  });
}

/** Changes a line, or adds one; once money was taken and the kitchen has begun, the lines there are stay. */
export function editOrder(run: Run, device: Device): void {
  const till = pickTill(run, device);
  const [row, order] = pickOrder(run, till);
  const isNew = run.random.chance(0.4);
  if (till && row && order)
    editLine(run, till, { row, order, line: isNew ? undefined : run.random.pick(ownLines(row)) });
}

/** Two people change one line, each as his own till shows it. */
export function editTogether(run: Run, device: Device): void {
  const till = pickTill(run, device);
  const [row, order] = pickOrder(run, till);
  const lineId = run.random.pick(ownLines(row))?.lineId;
  if (!till || !row || !order || !lineId) return;
  for (const other of run.shop.devices) {
    const place = other === device ? till : pickTill(run, other);
    const shown = place && boardOf(place).find(({ clientOrderId }) => clientOrderId === row.clientOrderId);
    const line = ownLines(shown).find((each) => each.lineId === lineId);
    if (shown && line) editLine(run, place, { row: shown, order, line });
  }
}

const ownLines = (row: TodayOrderRow | undefined) => readLines(row?.items).filter(({ voided }) => !voided);

/** Without a line, something new comes on the order. */
export function editLine(
  run: Run,
  till: Till,
  { row, order, line: chosen }: { row: TodayOrderRow; order: BookedOrder; line?: OrderLine | undefined },
): void {
  const { random, shop } = run;
  const isTicket = isPlainTicket(row, order);
  if ((row.clientOrderId !== order.id && !isTicket) || order.isVoidAsked) return;
  const isFixed = takesAdditionsOnly(row, shop.clock.now());
  const known = isFixed ? undefined : possibleLines(order).find(({ lineId }) => lineId === chosen?.lineId);
  const line = known ? { ...known, quantity: random.whole(0, 3) } : someLine(run, till);
  if (!line || (line.quantity === 0 && ownLines(row).length === 1)) return;
  const before = known && chosen?.quantity;
  const what = `${before ?? "no"} ${line.itemId} to ${line.quantity} (${line.lineId})`;
  finish(run, till, `opens ${order.id}`, () =>
    attempt(run, till, `changes ${order.id}: ${what}`, () => {
      const key = till.counter.editOrder(row, { line: toItem(line), quantity: line.quantity });
      const by = isTicket && before !== undefined ? { by: line.quantity - before } : {};
      order.edits.push({ line, before, key, ...by, taken: { at: shop.clock.now(), till } });
    }),
  );
}

/** One of those that an order was split into. A discount on all of them would be shared anew. */
const isPlainTicket = (row: TodayOrderRow, { isSplit, sources, discounts }: BookedOrder) =>
  isSplit === true && !sources && discounts.length === 0 && row.parentOrderId !== undefined;

/** Units that the kitchen has, as the register takes them back: by a ticket of their own. */
export function cancelUnits(run: Run, device: Device): void {
  const till = pickTill(run, device);
  const [row, order] = pickOrder(run, till);
  if (!till || !row || !order || order.isVoidAsked) return;
  if (row.clientOrderId !== order.id && !isPlainTicket(row, order)) return;
  const line = run.random.pick(ownLines(row));
  const known = possibleLines(order).find(({ lineId }) => lineId === line?.lineId);
  if (!line || !known || isOrderPaymentLockedForEdit(row) || ownLines(row).length === 1) return;
  const cancelled = run.random.whole(1, line.quantity);
  attempt(run, till, `cancels ${cancelled} ${known.itemId} of ${order.id} (${known.lineId})`, async () => {
    if (!(await till.shell.settledOrderId(row))) throw new Error("It is still on its way to the cloud.");
    order.edits.push({
      line: { ...known, quantity: line.quantity - cancelled },
      before: line.quantity,
      by: -cancelled,
      taken: { at: run.shop.clock.now(), till },
    });
    await till.counter.cancelUnits(row, line.lineId, cancelled);
  });
}

/** The guest comes early: the order has no time any more. */
export function clearTime(run: Run, device: Device): void {
  const till = pickTill(run, device);
  const now = run.shop.clock.now();
  const later = till && boardOf(till).filter((row) => getOrderScheduledMs(row) > now);
  const row = later && run.random.pick(later);
  const order = run.book.find(({ id }) => id === row?.clientOrderId);
  if (!till || !row || !order || order.isVoidAsked) return;
  attempt(run, till, `serves ${order.id} at once`, () => {
    till.counter.clearTime(row);
    order.dueAt = now;
  });
}

/** Asks for what the till shows as due, or for a part of it. */
export function pay(run: Run, device: Device): void {
  const till = pickTill(run, device);
  const [row, order] = pickOrder(run, till);
  const due = row?.balanceDueCents ?? row?.totalCents ?? 0;
  if (!till || !row || !order || due === 0) return;
  const tender = run.random.pick(["cash", "cash", "card"] as const);
  const cents = run.random.chance(0.6) ? due : run.random.whole(1, due);
  const payment = { id: `${tender === "card" ? "card" : "cash"}_${++run.lastNumber}`, tender, cents };
  attempt(run, till, `takes ${moneyText(cents)} of ${moneyText(due)} in ${tender} for ${order.id}`, () => {
    till.counter.payOrder(row, payment);
    order.payments.push({ ...payment, taken: { at: run.shop.clock.now(), till } });
  });
}

export function voidOrder(run: Run, device: Device): void {
  const till = pickTill(run, device);
  const [row, order] = pickOrder(run, till);
  // nobody changes their mind within a second
  if (!till || !row || !order || run.shop.clock.now() < order.taken.at + SECOND) return;
  // a single ticket of an order is not what the book knows
  if (!row.clientOrderId) return;
  order.isVoidAsked = true;
  attempt(run, till, `voids ${order.id}`, async () => {
    await till.shell.voidOrder(row);
    const shown = till.shell.findOrders()?.find({ clientOrderId: row.clientOrderId });
    // one that has never left the device is taken back without a trace
    if (!shown) order.isGone = true;
    else if (shown.noshow) order.voided ??= { at: run.shop.clock.now(), till };
  });
}

/** The same once more, at another till. */
export function takeAgain({ counter }: Till, { id, lines }: BookedOrder): boolean {
  counter.takeOrder(id, lines.map(toItem));
  return true;
}

/** Answers false while the till does not show the order. */
export function payAgain({ shell, counter }: Till, { id }: BookedOrder, payment: TakenPayment): boolean {
  const row = shell.findOrders()?.find({ clientOrderId: id });
  if (row) counter.payOrder(row, payment);
  return row !== undefined;
}

/** One that staff can work with. Nobody taps in two windows at once. */
export function pickTill({ random, lastTaps, shop }: Run, device: Device): Till | undefined {
  const last = lastTaps.get(device);
  const isSoon = last !== undefined && shop.clock.now() < last.at + 200;
  const till = random.pick(
    device.tills
      .filter(({ shell, frozenUntil }) => shell.findOrders() && frozenUntil <= shop.clock.now())
      .filter((each) => !isSoon || each === last.till),
  );
  if (till) lastTaps.set(device, { at: shop.clock.now(), till });
  return till;
}

/** One from the till's board, as it stands there and in the book. */
export function pickOrder({ random, book, shop }: Run, till: Till | undefined) {
  const tabs = Object.keys(TABS) as BoardTab[];
  const isShown = (row: TodayOrderRow) => tabs.some((tab) => isOnTab(row, { tab }, shop.clock.now()));
  const row = till && random.pick(boardOf(till).filter(isShown));
  const name = row && nameOf(row, ordersInCloud(shop));
  return [row, book.find(({ id }) => id === name)] as const;
}

/** What fails with a message has not happened, and staff know it. */
export function attempt({ shop }: Run, { device }: Till, what: string, work: () => unknown): void {
  const fail = (error: unknown) => shop.tell(device.name, `${what}: NOT DONE, ${messageOf(error)}`);
  try {
    const ending = work();
    shop.tell(device.name, what);
    if (ending instanceof Promise) ending.catch(fail);
  } catch (error) {
    fail(error);
  }
}

/** Some of a dish, at the price that the till shows by now; nothing when it cannot sell it. */
function someLine(run: Run, till: Till): BookedLine | undefined {
  const itemId = run.random.pick([...MENU.keys()]);
  const dish = till.counter.tapDish(itemId);
  if (!dish) return undefined;
  const lineId = `line_${++run.lastNumber}`;
  const { basePrice = 0, extraPrinterRoutes: stations } = dish;
  return { lineId, itemId, quantity: run.random.whole(1, 3), priceCents: toCents(basePrice), stations };
}

function toItem({ lineId, itemId, quantity, priceCents, stations }: BookedLine): OrderItem {
  const price = priceCents / 100;
  return {
    lineId,
    itemId,
    name: itemId,
    quantity,
    basePrice: price,
    totalPrice: (priceCents * quantity) / 100,
    ...(stations && { extraPrinterRoutes: stations }),
  };
}

function textOf(lines: BookedLine[]): string {
  const text = lines.map(({ quantity, itemId }) => `${quantity} ${itemId}`).join(", ");
  return `${text} = ${moneyText(totalCentsOf(lines))}`;
}
