import { isSplitSource } from "../../src/services/orders/rules/state";
import type { BookedOrder } from "./book";
import { ordersInCloud } from "./checks/words";
import type { Run } from "./day";

/**
 * Enters into the book what the cloud has made of whole orders. Who asked for it may never have heard whether it was done.
 */
export function enterBills({ shop, book }: Run): void {
  const documents = ordersInCloud(shop);
  const docOf = ({ id }: BookedOrder) => documents.find(({ clientOrderId }) => clientOrderId === id);
  for (const order of book) {
    const doc = docOf(order);
    if (!doc) continue;
    order.discount = doc;
    order.isSplit ||= isSplitSource(doc);
  }
  for (const { mergedFrom = [] } of documents) {
    const sources = book.filter((order) => mergedFrom.some((id) => id === docOf(order)?.id));
    if (sources.length > 1) enterMerged(book, sources);
  }
}

/** Money that was taken before the tills heard of it follows. */
function enterMerged(book: BookedOrder[], sources: BookedOrder[]): void {
  const ids = sources.map(({ id }) => id);
  // it belongs to the day of the oldest
  const [oldest] = [...sources].sort((one, other) => one.taken.at - other.taken.at);
  const merged: BookedOrder = {
    ...oldest!,
    id: ids.sort().join("+"),
    payments: sources.flatMap(({ payments }) => payments),
    isVoidAsked: sources.some(({ isVoidAsked }) => isVoidAsked),
    sources,
  };
  book.splice(book.indexOf(sources[0]!), 1, merged);
  for (const source of sources) if (book.includes(source)) book.splice(book.indexOf(source), 1);
}
