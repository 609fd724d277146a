import { centsOf, moneyText, toCents } from "../../../src/base/money";
import { dayKey } from "../../../src/base/time";
import type { ReportOrder } from "../../../src/screens/reports/figures/dates";
import { drawerGapsOf } from "../../../src/screens/reports/figures/drawer";
import { reportOf } from "../../../src/screens/reports/figures/summary";
import { type BookedOrder, type BookedPayout, type Discounted, mustBeVoid, sumOf } from "../book";
import type { Till } from "../browser/device";
import { BRANCH } from "../cloud/cloud";
import type { Run } from "../day";
import type { Shop } from "../shop";
import {
  boardOf,
  bookedInFull,
  bookedInShort,
  docInFull,
  docInShort,
  joinTickets,
  ordersInCloud,
  tillsOf,
} from "./words";

/** Once all is calm: the cloud and every till have what staff did, each thing once. */
export function checkEnd({ shop, book, payouts }: Run): void {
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
  const texts = orders.map((order) => bookedInFull(order, docOf(order), isVoid(order)));
  compare(shop, "the cloud", { found: inCloud.map(docInFull), expected: texts });

  for (const order of orders) checkDiscount(shop, order);
  checkDrawer(shop, { orders, documents, payouts });

  const isToday = ({ taken }: BookedOrder) => dayKey(taken.at) === dayKey(shop.clock.now());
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

/** The reports say what staff have put into the drawers, or name what they leave out. */
function checkDrawer(
  shop: Shop,
  {
    orders,
    documents,
    payouts,
  }: { orders: readonly BookedOrder[]; documents: ReportOrder[]; payouts: readonly BookedPayout[] },
): void {
  const always = { start: 0, end: Number.POSITIVE_INFINITY };
  const recorded = shop.cloud.find({ collection: `branches/${BRANCH}/payouts` }).map(({ fields }) => fields);
  const nameOf = ({ note, cents }: BookedPayout) => `${note} ${moneyText(cents)}`;
  const found = recorded.map(({ note, amount }) => `${note} ${moneyText(centsOf(amount))}`);
  const isExpected = (payout: BookedPayout) => payout.isDone || found.includes(nameOf(payout));
  const out = payouts.filter(isExpected);
  compare(shop, "the cloud", { found, expected: out.map(nameOf) });

  const { cashOnHand } = reportOf(documents, recorded, always).figures;
  const gaps = drawerGapsOf(documents, always);
  const said = gaps.reduce((sum, { cents }) => sum + cents, cashOnHand);
  const taken = orders.flatMap(({ payments }) => payments).filter(({ tender }) => tender === "cash");
  const left = sumOf(taken) - out.reduce((sum, { cents }) => sum + cents, 0);
  // a cent more than an order costs counts as rounded
  const isRounded = ({ amountPaid = 0, total = 0 }: ReportOrder) =>
    toCents(amountPaid) - toCents(total) === 1;
  if (said <= left && left <= said + documents.filter(isRounded).length) return;
  shop.fault("the report", `has ${moneyText(said)} in cash, and the drawers ${moneyText(left)}`);
}

/** The ledger has each order once, with what was taken for it on any till; tickets of others are orders of their own. */
function checkLedger(shop: Shop, { device, shell }: Till, order: BookedOrder): void {
  if (order.isSplit || order.sources) return;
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

function compare(
  shop: Shop,
  who: string,
  { found, expected }: { found: string[]; expected: string[] },
): void {
  const left = [...found];
  for (const text of expected) {
    const at = left.indexOf(text);
    if (at >= 0) left.splice(at, 1);
    else shop.fault(who, `lacks ${text}`);
  }
  for (const text of left) shop.fault(who, `has   ${text}`);
}
