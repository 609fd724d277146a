import { moneyText, toCents } from "../../../src/base/money";
import { messageOf } from "../../../src/base/text";
import { SECOND } from "../../../src/base/time";
import { readLines } from "../../../src/services/orders/rules/items/line";
import type { OrderItem } from "../../../src/services/orders/rules/order-document";
import { isOrderPaymentLockedForEdit } from "../../../src/services/orders/rules/payment-state";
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
  finish(run, till, `has ${textOf(lines)} in the cart`, () =>
    attempt(run, till, `takes ${id}: ${textOf(lines)}`, () => {
      till.counter.takeOrder(id, lines.map(toItem), way);
      const taken = { at: run.shop.clock.now(), till };
      run.book.push({ id, taken, lines, edits: [], payments: [], discounts: [] });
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

/** Changes a line, or adds one; once money was taken, the lines there are stay. */
export function editOrder(run: Run, device: Device): void {
  const { random, shop } = run;
  const till = pickTill(run, device);
  const [row, order] = pickOrder(run, till);
  // tickets of an order are not what the book knows
  if (!till || !row || !order || row.clientOrderId !== order.id || order.isVoidAsked) return;
  const own = readLines(row.items).filter(({ voided }) => !voided);
  const chosen = isOrderPaymentLockedForEdit(row) || random.chance(0.4) ? undefined : random.pick(own);
  const known = chosen && possibleLines(order).find(({ lineId }) => lineId === chosen.lineId);
  const line = known ? { ...known, quantity: random.whole(0, 3) } : someLine(run, till);
  if (!line || (line.quantity === 0 && own.length === 1)) return;
  const before = known && chosen?.quantity;
  const what = `${before ?? "no"} ${line.itemId} to ${line.quantity} (${line.lineId})`;
  finish(run, till, `opens ${order.id}`, () =>
    attempt(run, till, `changes ${order.id}: ${what}`, () => {
      const key = till.counter.editOrder(row, { line: toItem(line), quantity: line.quantity });
      order.edits.push({ line, before, key, taken: { at: shop.clock.now(), till } });
    }),
  );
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
  const row = till && random.pick(boardOf(till));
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
