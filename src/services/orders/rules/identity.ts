import { firstText, textOf, wordOf } from "../../../base/text";
import { MINUTE } from "../../../base/time";
import { normalizeOrderNumber } from "./ids";
import { getCartItemLineTotal, linesOf } from "./items/line";
import { moneyOf } from "./money/money";
import {
  getIntentKey,
  getOrderDateMs,
  isLikelyLocalRow,
  type OrderRow,
  orderDayOf,
  orderIdOf,
} from "./order-row";

/** The cloud order that a local id or client id has become, as far as this device knows. */
type Resolve = (reference: string) => string | undefined;

/**
 * Whether two rows are one order. One of them may be as little as what a message says of an order. The first
 * rule that decides holds.
 */
export function isSameOrder(one: OrderRow, other: OrderRow, resolve: Resolve = () => undefined): boolean {
  if (areDistinctSplitSiblings(one, other)) return false;
  const [id, otherId] = [orderIdOf(one), orderIdOf(other)];
  if (id !== "" && id === otherId) return true;
  // an order in the cloud is always itself, whatever it shares with another
  const [cloudId, otherCloudId] = [cloudIdOf(one, resolve), cloudIdOf(other, resolve)];
  if (cloudId && otherCloudId) return cloudId === otherCloudId;
  if (isCreatedAs(one, other) || isCreatedAs(other, one)) return true;
  // The device gives each of its orders a client id, so an order in the cloud without one came from elsewhere,
  // perhaps online with the same number or the same meal. Only a row that is not the cloud's is looked for so.
  if ((cloudId || textOf(one.clientOrderId)) && (otherCloudId || textOf(other.clientOrderId))) return false;
  return haveSameNumber(one, other) || isUnpaidCopy(one, other) || isUnpaidCopy(other, one);
}

function cloudIdOf(row: OrderRow, resolve: Resolve): string | undefined {
  const id = orderIdOf(row);
  if (id !== "" && !isLikelyLocalRow(row)) return id;
  return [id, textOf(row.clientOrderId)].map((reference) => reference && resolve(reference)).find(Boolean);
}

/** Whether a row names the other as the order that it was created as. */
function isCreatedAs(row: OrderRow, other: OrderRow): boolean {
  const names = [orderIdOf(other), textOf(other.clientOrderId), getIntentKey(other)];
  return [textOf(row.clientOrderId), getIntentKey(row)].some((key) => key !== "" && names.includes(key));
}

/** Two different tickets of one order that was split. */
function areDistinctSplitSiblings(one: OrderRow, other: OrderRow): boolean {
  const [id, otherId] = [orderIdOf(one), orderIdOf(other)];
  const parent = textOf(one.parentOrderNumber).toUpperCase();
  if (id === "" || otherId === "" || id === otherId || parent === "") return false;
  if (parent !== textOf(other.parentOrderNumber).toUpperCase()) return false;
  const [suffix, otherSuffix] = [splitSuffixOf(one), splitSuffixOf(other)];
  if (!(one.isSplitChild || suffix) || !(other.isSplitChild || otherSuffix)) return false;
  if (suffix && otherSuffix) return suffix !== otherSuffix;
  const [number, otherNumber] = [numberKeyOf(one), numberKeyOf(other)];
  return number !== "" && otherNumber !== "" && number !== otherNumber;
}

function splitSuffixOf(row: OrderRow): string {
  const parent = `${textOf(row.parentOrderNumber)}-`;
  const number = textOf(row.orderNumber);
  return firstText(
    row.subId,
    row.suffix,
    number.startsWith(parent) ? number.slice(parent.length) : "",
  ).toUpperCase();
}

function numberKeyOf(row: OrderRow): string {
  return normalizeOrderNumber(firstText(row.orderNumber, row.orderDisplayNumber, row.displayNumber));
}

/** The day's running number says it when both have one, else the number that staff call out. */
function haveSameNumber(one: OrderRow, other: OrderRow): boolean {
  const day = orderDayOf(one);
  if (day === "" || day !== orderDayOf(other)) return false;
  const rows = [one, other];
  const isRunning = rows.every(({ orderNumber }) => /^#?\d{8}-/.test(textOf(orderNumber)));
  const [number = "", otherNumber = ""] = rows.map(isRunning ? numberKeyOf : calledNumberOf);
  return areEqualTexts(number, otherNumber);
}

function calledNumberOf(row: OrderRow): string {
  return normalizeOrderNumber(firstText(row.displayNumber, row.orderDisplayNumber, row.orderNumber));
}

/** Whether the first is an unpaid local row of what the second shows as paid: same time, total, items or guest. */
function isUnpaidCopy(local: OrderRow, paid: OrderRow): boolean {
  const [time, paidTime] = [getOrderDateMs(local), getOrderDateMs(paid)];
  if (!isLikelyLocalRow(local) || isLikelyLocalRow(paid)) return false;
  if (time === 0 || paidTime === 0 || Math.abs(time - paidTime) > 90 * MINUTE) return false;
  const [money, paidMoney] = [moneyOf(local), moneyOf(paid)];
  return (
    money.due > 0 &&
    paidMoney.paid >= paidMoney.total &&
    Math.abs(money.total - paidMoney.total) <= 1 &&
    (areEqualTexts(itemsText(local), itemsText(paid)) || areEqualTexts(phoneOf(local), phoneOf(paid)))
  );
}

const areEqualTexts = (one: string, other: string) => one !== "" && one === other;

const phoneOf = (row: OrderRow) =>
  firstText(row.customerPhone, row.customerPhoneNormalized).replace(/\D/g, "");

/** The same for the same dishes in any order. */
function itemsText(order: OrderRow): string {
  return linesOf(order)
    .map((line) => `${wordOf(line.name)}|${line.quantity}|${getCartItemLineTotal(line)}`)
    .sort()
    .join("||");
}
