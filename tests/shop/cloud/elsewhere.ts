import { type Changes, type Database, SERVER_TIME, type Transaction } from "../../../local/database/types";
import { findOrder, orderPath, type StoredOrder, toChanges } from "../../../local/functions/orders/store";
import { fromCents, shareCents, toCents } from "../../../src/base/money";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import { paidFigures } from "../../../src/services/orders/rules/money/pay";
import type { OrderDoc } from "../../../src/services/orders/rules/order-document";

/** What a terminal does that has no other part in the run: it splits and merges orders for which nobody has paid. */

/** Answers false when there is nothing to split. */
export function splitElsewhere(database: Database, branch: string, id: string): Promise<boolean> {
  return database.transaction((transaction) => {
    const source = openOrder(transaction, branch, id);
    const { items = [], total = 0 } = source?.order ?? {};
    if (!source || items.length < 2) return false;
    const parts = [items.slice(0, 1), items.slice(1)];
    const costs = parts.map((lines) => lines.reduce((sum, line) => sum + toCents(line.totalPrice ?? 0), 0));
    const totals = shareCents(toCents(total), costs).map(fromCents);
    parts.forEach((lines, place) => {
      const letter = "AB"[place]!;
      put(transaction, orderPath(branch, `ord_${source.id}_${letter}`), {
        ...ticketOf(source.order, { items: lines, total: totals[place]! }),
        parentOrderId: source.id,
        parentOrderNumber: source.order.orderNumber,
        subId: letter,
        orderNumber: `${source.order.orderNumber}-${letter}`,
        displayNumber: `${source.order.displayNumber}-${letter}`,
      });
    });
    replace(transaction, source, { isSplitParent: true, orderStatus: "SPLIT_SOURCE" });
    return true;
  });
}

/** Answers false when one of them can no longer be merged. */
export function mergeElsewhere(database: Database, branch: string, ids: string[]): Promise<boolean> {
  return database.transaction((transaction) => {
    const sources = ids.flatMap((id) => openOrder(transaction, branch, id) ?? []);
    const [first] = sources;
    if (!first || sources.length < ids.length) return false;
    const orders = sources.map(({ order }) => order);
    const total = fromCents(orders.reduce((sum, order) => sum + toCents(order.total ?? 0), 0));
    put(transaction, orderPath(branch, `ord_${sources.map(({ id }) => id).join("_")}`), {
      ...ticketOf(first.order, { items: orders.flatMap(({ items = [] }) => items), total }),
      mergedFrom: sources.map(({ id }) => id),
      mergedFromOrderNumbers: orders.map(({ orderNumber }) => `${orderNumber}`),
      orderNumber: orders.map(({ orderNumber }) => orderNumber).join("+"),
      displayNumber: orders.map(({ displayNumber }) => displayNumber).join("+"),
    });
    for (const source of sources) {
      replace(transaction, source, { isMergedSource: true, orderStatus: "MERGED_SOURCE" });
    }
    return true;
  });
}

function openOrder(transaction: Transaction, branch: string, id: string): StoredOrder | undefined {
  const found = findOrder(transaction, branch, id);
  const { isLocked, state } = moneyOf(found.order);
  return isLocked || state !== "unpaid" ? undefined : found;
}

/** A new order with the source's guest and time, but none of the ids by which a till would take it for the source. */
function ticketOf(
  { clientOrderId, subtotal, tax, subtotalCents, taxCents, totalCents, ...source }: OrderDoc,
  own: { items: OrderDoc["items"]; total: number },
): OrderDoc {
  return { ...source, ...own, ...paidFigures({ total: own.total }) };
}

function put(transaction: Transaction, path: string, order: OrderDoc): void {
  transaction.set(path, { ...toChanges(order), updatedAt: SERVER_TIME });
}

function replace(transaction: Transaction, { path }: StoredOrder, marks: Changes): void {
  transaction.update(path, { ...marks, hiddenInRegister: true, updatedAt: SERVER_TIME });
}
