import { type Cents, moneyText, toCents } from "../../../src/base/money";
import { firstText } from "../../../src/base/text";
import { MINUTE } from "../../../src/base/time";
import { type OrderLine, readLines } from "../../../src/services/orders/rules/items/line";
import { withOwnItems } from "../../../src/services/orders/rules/items/order-items";
import { costOf, moneyOf } from "../../../src/services/orders/rules/money/money";
import { dayKeyIn, getDisplayNumber } from "../../../src/services/orders/rules/numbers";
import type { OrderDoc, OrderItem } from "../../../src/services/orders/rules/order-document";
import {
  getOrderDateMs,
  getOrderScheduledMs,
  startOfCooking,
} from "../../../src/services/orders/rules/order-row";
import { hasKitchenBegun, hidesBegun } from "../../../src/services/orders/rules/payment-state";
import { addLogEntry, type LogEntry } from "../../access/security-log";
import type { Fields, Transaction } from "../../database/types";
import type { Caller, FunctionContext } from "../types";

/** What the security log hears of orders: dishes that were made, and would be missing in the day's figures without a word. */

interface EditedBranch {
  transaction: Transaction;
  branch: string;
}

/**
 * An order that nobody has paid counts on the day for which it is wanted. Once the kitchen has begun with it, another day
 * takes it out of that one's figures, so the log says who has moved it. What this answers is noted with the order: what was
 * cooked stays on it once it is paid.
 */
export function logPutOff(
  { transaction, branch, timeZone }: EditedBranch & { timeZone: string },
  order: OrderDoc,
  moved: OrderDoc,
  context: FunctionContext,
): Pick<OrderDoc, "hadBegun"> {
  const now = context.now();
  if (!hasKitchenBegun(order, now)) return {};
  const [own, day] = [order, moved].map((each) =>
    dayKeyIn(getOrderScheduledMs(each) || getOrderDateMs(each), timeZone),
  ) as [string, string];
  if (day !== own) {
    const date = day.replace(/(\d{4})(..)/, "$1-$2-");
    const reason = `Order #${getDisplayNumber(order)} moved to ${date}: ${moneyText(moneyOf(order).total)}`;
    addLogEntry(transaction, branch, entryOf("order_put_off", reason, context));
  }
  return hidesBegun(order, moved, now) && !isTakenBack(order, moved, now) ? { hadBegun: true } : {};
}

/**
 * Whether an order was sent for now by mistake: the cooks read that it is cancelled before they have made anything. Shortly
 * before its new time they keep their ticket.
 */
const isTakenBack = (order: OrderDoc, moved: OrderDoc, now: number) =>
  now - getOrderDateMs(order) < 3 * MINUTE && startOfCooking(moved) > now + 6 * MINUTE;

/** Whole dishes that are taken off stay on the order as voided. Of a smaller size, or an extra that went, nothing would be left. */
export function logCheaperDishes(
  { transaction, branch }: EditedBranch,
  order: OrderDoc,
  items: readonly OrderItem[],
  context: Pick<FunctionContext, "caller" | "now">,
): void {
  if (!hasKitchenBegun(order, context.now())) return;
  const before = readLines(order.items);
  const known = new Set(before.flatMap(({ lineId, itemId }) => [lineId, itemId]).filter(Boolean));
  // what is new on the order makes up for nothing
  const own = readLines(items).filter(({ lineId, voidsLineId = "", itemId }) =>
    [lineId, voidsLineId, itemId].some((name) => known.has(name)),
  );
  const lost = costWithVoided(before) - costWithVoided(own);
  if (lost <= 0) return;
  const what = "dishes changed after the kitchen had them";
  const reason = `Order #${getDisplayNumber(order)}: ${what}, ${moneyText(lost)} less`;
  addLogEntry(transaction, branch, entryOf("order_made_cheaper", reason, context));
}

/** The guest has mostly been told the whole by then, and the tax would stay with whoever takes his money. */
export function logTaxFree(
  { transaction, branch }: EditedBranch,
  order: OrderDoc,
  { taxExempt }: Pick<OrderDoc, "taxExempt">,
  context: Pick<FunctionContext, "caller" | "now">,
): void {
  const { tax } = costOf(order);
  const isFreed = taxExempt === true && order.taxExempt !== true && tax > 0;
  if (!isFreed || !hasKitchenBegun(order, context.now())) return;
  const reason = `Order #${getDisplayNumber(order)}: made tax free after the kitchen had it, ${moneyText(tax)} less`;
  addLogEntry(transaction, branch, entryOf("order_made_cheaper", reason, context));
}

/** A till goes by its own copy of the menu. Whoever changes that copy there would take burgers for a dollar. */
export function logBelowMenu(
  { transaction, branch }: EditedBranch,
  order: OrderDoc,
  less: Cents,
  context: FunctionContext,
): void {
  const reason = `Order #${getDisplayNumber(order)}: ${moneyText(less)} less than the menu asks`;
  addLogEntry(transaction, branch, { ...entryOf("order_made_cheaper", reason, context), action: "order" });
}

/** What became cheaper of an order that a screen has written by itself, or somebody with a browser's tools. */
export function logWrittenOrder(
  caller: Caller,
  transaction: Transaction,
  path: string,
  next?: Fields,
  stored?: Fields,
): void {
  const [, branch = "", collection] = path.split("/");
  if (collection !== "orders" || !next || !stored) return;
  const context = { caller, now: () => transaction.time.toMillis() };
  const { items = [] } = withOwnItems(next as OrderDoc);
  logCheaperDishes({ transaction, branch }, withOwnItems(stored as OrderDoc), items, context);
  logTaxFree({ transaction, branch }, stored as OrderDoc, next as OrderDoc, context);
}

const costWithVoided = (lines: readonly OrderLine[]): Cents =>
  lines.reduce((sum, { unitPrice, quantity }) => sum + toCents(unitPrice * quantity), 0);

const entryOf = (
  type: LogEntry["type"],
  reason: string,
  { caller }: Pick<FunctionContext, "caller">,
): LogEntry => ({
  type,
  action: "edit",
  requestedPermissionKey: "",
  reason,
  employeeId: "",
  // the tills share the owner's account: by itself it would say that it was he
  employeeName: `A device signed in as ${firstText(caller.email, caller.uid)}`,
});
