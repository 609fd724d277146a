import { moneyText, toCents } from "../../../src/base/money";
import type { OrderDoc } from "../../../src/services/orders/rules/order-document";
import { type BookedOrder, sumOf, totalCentsOf } from "../book";
import type { Till } from "../browser/device";
import { BRANCH } from "../cloud/cloud";
import type { Shop } from "../shop";

/** The orders of the book, of the cloud and of the tills in the same words, so that equal texts are equal orders. */

export const tillsOf = ({ devices }: Shop): Till[] => devices.flatMap(({ tills }) => tills);

export const boardOf = ({ shell }: Till): OrderDoc[] => shell.findOrders()?.listForRender() ?? [];

export function ordersInCloud({ cloud }: Shop): OrderDoc[] {
  const stored = cloud.find({ collection: `branches/${BRANCH}/orders` });
  return stored.map(
    ({ path, fields }) => ({ ...fields, id: path.slice(path.lastIndexOf("/") + 1) }) as OrderDoc,
  );
}

export function bookedInShort({ id, lines, payments }: BookedOrder, isVoid = false): string {
  return inShort(id, { total: totalCentsOf(lines), paid: sumOf(payments), isVoid });
}

export function docInShort({ clientOrderId, total = 0, amountPaid = 0, noshow = false }: OrderDoc): string {
  return inShort(`${clientOrderId}`, { total: toCents(total), paid: toCents(amountPaid), isVoid: noshow });
}

function inShort(
  id: string,
  { total, paid, isVoid }: { total: number; paid: number; isVoid: boolean },
): string {
  return `${id} of ${moneyText(total)}, ${moneyText(paid)} paid${isVoid ? ", void" : ""}`;
}

/** With its lines and each payment. */
export function bookedInFull(order: BookedOrder, isVoid = false): string {
  const payments = order.payments.map(({ id, cents }) => `${id} ${moneyText(cents)}`);
  return inFull(bookedInShort(order, isVoid), order.lines, payments);
}

export function docInFull(doc: OrderDoc): string {
  const payments = doc.payments ?? [];
  const texts = payments.map(({ paymentId, amountCents = 0 }) => `${paymentId} ${moneyText(amountCents)}`);
  return inFull(docInShort(doc), doc.items ?? [], texts);
}

function inFull(
  order: string,
  lines: readonly { quantity?: number; itemId?: string }[],
  payments: string[],
): string {
  return [order, ...lines.map(({ quantity, itemId }) => `${quantity} ${itemId}`), ...payments.sort()].join(
    ", ",
  );
}
