import { moneyText, toCents } from "../../../src/base/money";
import { dayKey, SECOND, startOfDay } from "../../../src/base/time";
import type { OrderDoc } from "../../../src/services/orders/rules/order-document";
import { type BookedOrder, type Deed, sumOf, totalCentsOf } from "../book";
import type { Till } from "../browser/device";
import type { Run } from "../day";
import type { Shop } from "../shop";
import { boardOf, docInShort, ordersInCloud, tillsOf } from "./words";

/** At any moment: what was taken at a till is on its board, and no guest is asked for the same money twice. */
export function checkBoards({ shop, book }: Run): void {
  const inCloud = ordersInCloud(shop);
  for (const till of tillsOf(shop)) {
    // right after its start, and until it could store again what it had no room for, a till may lack something
    const { openedAt, device } = till;
    if (shop.clock.now() < Math.max(openedAt + SECOND, device.roomSince + 6 * SECOND)) continue;
    const board = boardOf(till);
    const unsent = till.counter.listUnsent();
    for (const order of book) {
      const shown = board.filter(({ clientOrderId }) => clientOrderId === order.id);
      const doc = inCloud.find(({ clientOrderId }) => clientOrderId === order.id);
      if (!order.isVoidAsked) checkOrder(shop, till, { order, shown, doc, unsent });
    }
  }
}

interface Seen {
  order: BookedOrder;
  /** On the till's board. */
  shown: OrderDoc[];
  /** In the cloud. */
  doc: OrderDoc | undefined;
  /** The orders and payments that wait on the till's device. */
  unsent: string[];
}

function checkOrder(shop: Shop, till: Till, { order, shown, doc, unsent }: Seen): void {
  const payments = order.payments.filter(
    ({ id, taken }) => isKnown(shop, till, taken) || hasArrived(shop, till, timeOf(doc, id)),
  );
  const isOpen =
    dayKey(order.taken.at) === dayKey(shop.clock.now()) ||
    [order, ...order.payments].some(({ id }) => unsent.includes(id));
  const isExpected = isOpen && (isKnown(shop, till, order.taken) || payments.length > 0);
  if (!isExpected && shown.length === 0) return;

  const total = totalCentsOf(order.lines);
  const paid = Math.min(total, sumOf(payments));
  const isRight =
    shown.length === 1 &&
    toCents(shown[0]!.amountPaid ?? 0) >= paid &&
    (toCents(shown[0]!.total ?? 0) === total || !isKnown(shop, till, order.changed));
  if (isRight) return;
  const texts = shown.map(docInShort).join(" and ") || "nothing";
  shop.fault(
    till.device.name,
    `shows ${texts} for ${order.id} of ${moneyText(total)}, ${moneyText(paid)} paid`,
  );
}

/** Whether the till has it from its own device. Another window may close before it could tell. */
function isKnown({ clock }: Shop, till: Till, deed: Deed): boolean {
  if (deed.till.device !== till.device || clock.now() < deed.at + SECOND) return false;
  return deed.till === till || deed.at < till.openedAt;
}

/** Whether the cloud, which has it since then, had the time to tell the till. */
function hasArrived({ clock }: Shop, { device, openedAt }: Till, since: number): boolean {
  const now = clock.now();
  // a till looks once a minute whether a new day has begun
  const midnight = startOfDay(now) + 120 * SECOND;
  return now > Math.max(Math.max(since, device.onlineSince, openedAt) + 60 * SECOND, midnight);
}

function timeOf(doc: OrderDoc | undefined, payment: string): number {
  const stored = doc?.payments?.find(({ paymentId }) => paymentId === payment);
  return stored ? Number(stored.at) : Number.POSITIVE_INFINITY;
}
