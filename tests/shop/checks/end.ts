import { moneyText } from "../../../src/base/money";
import { getDisplayNumber } from "../../../src/services/orders/rules/numbers";
import {
  type BookedOrder,
  type Discounted,
  isOfToday,
  mustBeVoid,
  type StoredLine,
  sumOf,
  unitsOf,
  wasRefused,
} from "../book";
import type { Till } from "../browser/device";
import type { Run } from "../day";
import type { Shop } from "../shop";
import {
  boardOf,
  bookedInFull,
  bookedInShort,
  compare,
  docInFull,
  docInShort,
  joinTickets,
  ordersInCloud,
  tillsOf,
} from "./words";

/** Once all is calm: the cloud and every till have what staff did, each thing once. */
export function checkEnd({ shop, book }: Run): void {
  const documents = ordersInCloud(shop);
  const inCloud = joinTickets(documents, documents);
  // whether an order was still to be voided, only the cloud can say
  const isVoid = ({ id, isVoidAsked }: BookedOrder) =>
    isVoidAsked && inCloud.some((doc) => doc.clientOrderId === id && doc.noshow === true);
  const orders = book.filter(({ isGone }) => !isGone);
  for (const order of orders.filter(mustBeVoid)) {
    if (!isVoid(order)) shop.fault("the cloud", `has not voided ${order.id}`);
  }
  const docOf = ({ id }: BookedOrder) => inCloud.find(({ clientOrderId }) => clientOrderId === id);
  for (const { id } of orders.filter((order) => order.voided && !isVoid(order))) {
    const copies = documents.filter(({ clientOrderId = "" }) => id.split("+").includes(clientOrderId));
    const numbers = copies.flatMap((doc) => [getDisplayNumber(doc), doc.localDisplayNumber]);
    const isTold = (text: string) =>
      numbers.some((number) => text.startsWith(`Order #${number} was not voided`));
    if (!shop.devices.some(({ said }) => said.some(isTold)))
      shop.fault("the cloud", `has not voided ${id}, and nobody was told`);
  }
  const texts = orders.map((order) => bookedInFull(order, docOf(order), isVoid(order)));
  compare(shop, "the cloud", { found: inCloud.map(docInFull), expected: texts });

  for (const order of orders) checkDiscount(shop, order);
  const open = orders.filter((order) => !order.isVoidAsked && !order.isSplit && !order.sources);
  checkUnits(
    shop,
    open.map((order) => ({ order, items: docOf(order)?.items ?? [] })),
  );

  const isToday = (order: BookedOrder) => isOfToday(order, shop.clock.now());
  const earlier = orders.filter((order) => !isToday(order)).map(({ id }) => id);
  for (const till of tillsOf(shop)) {
    const { name } = till.device;
    if (!till.shell.findOrders()) shop.fault(name, "has not started");
    compare(shop, name, {
      // what was taken before midnight may still be there
      found: joinTickets(boardOf(till), documents)
        .filter(({ clientOrderId = "" }) => !earlier.includes(clientOrderId))
        .map(docInShort),
      expected: orders.filter(isToday).map((order) => bookedInShort(order, docOf(order), isVoid(order))),
    });
    for (const order of orders.filter(isToday)) checkLedger(shop, till, order);
    for (const task of till.counter.listUnsent()) shop.fault(name, `has not sent ${task}`);
  }
}

/** What somebody has added is there, unless somebody has taken it off or the till that added it was told. */
function checkUnits(shop: Shop, orders: { order: BookedOrder; items: readonly StoredLine[] }[]): void {
  const missing = new Map<string, number>();
  for (const { order, items } of orders) {
    // some of a refused edit may have arrived all the same
    if (order.edits.some((_, place) => wasRefused(order, place))) continue;
    const units = new Map<string, number>();
    const add = (itemId = "", count: number) => units.set(itemId, (units.get(itemId) ?? 0) + count);
    for (const { itemId, quantity } of order.lines) add(itemId, quantity);
    for (const { line, before = 0 } of order.edits) add(line.itemId, line.quantity - before);
    for (const line of items) add(line.itemId, -unitsOf(line));
    for (const [itemId, count] of units) {
      if (count > 0) missing.set(itemId, (missing.get(itemId) ?? 0) + count);
    }
  }
  const said = shop.devices.flatMap((device) => device.said).join(" ");
  for (const [itemId, count] of missing) {
    const told = [...said.matchAll(new RegExp(`${itemId} was [^.]*\\. Not saved: (\\d+) more`, "g"))];
    const sum = told.reduce((all, [, more]) => all + Number(more), 0);
    if (count > sum) shop.fault("the cloud", `lacks ${count} ${itemId}, and staff know of ${sum}`);
  }
}

/** The last one that staff were told of, unless a later one has arrived all the same. Of several tills any may be last. */
function checkDiscount(shop: Shop, { id, sources, discount = {}, discounts }: BookedOrder): void {
  if (sources) return;
  const textOf = ({ discountType, discountValue = 0 }: Discounted) =>
    discountType ? `${discountValue} ${discountType}` : "nothing";
  const isOneTill = new Set(discounts.map(({ till }) => till)).size === 1;
  const last = isOneTill ? discounts.findLastIndex(({ isDone }) => isDone) : 0;
  const given = discounts.slice(Math.max(0, last)).map(textOf);
  if (!discounts.some(({ isDone }) => isDone)) given.push("nothing");
  if (given.includes(textOf(discount))) return;
  shop.fault("the cloud", `has ${textOf(discount)} off ${id} for ${given.join(" or ")}`);
}

/** The ledger has each order once, with what was taken for it on any till; tickets of others are orders of their own. */
function checkLedger(shop: Shop, { device, shell, isRegister }: Till, order: BookedOrder): void {
  if (order.isSplit || order.sources || isRegister) return;
  const ledger = shell.findLedger()?.listOrders() ?? [];
  const found = ledger.filter(({ orderMeta }) => orderMeta.clientOrderId === order.id);
  const paid = (tender: string) => sumOf(order.payments.filter((payment) => payment.tender === tender));
  // a cent more than the order costs counts as rounded
  const isRight = ({ cashCents, cardCents }: (typeof found)[number]) =>
    Math.abs(cashCents - paid("cash")) <= 1 && Math.abs(cardCents - paid("card")) <= 1;
  if (found.length === 1 && found.every(isRight)) return;
  const texts = found.map(
    (entry) => `${moneyText(entry.cashCents)} cash, ${moneyText(entry.cardCents)} card`,
  );
  shop.fault(
    device.name,
    `has in its ledger ${texts.join(" and ") || "nothing"} for ${bookedInFull(order, undefined)}`,
  );
}
