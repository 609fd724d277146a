import { readNumber } from "../../../base/money";
import { firstText, textOf, wordOf } from "../../../base/text";
import { dayKey, readTime, SECOND } from "../../../base/time";
import type { OrderDoc } from "./order-document";
import { getOrderDateMs, isLikelyLocalRow, type OrderRow, orderDayOf } from "./order-row";
import { originOf } from "./origin";

/** `YYYYMMDD-NNN` */
export function orderNumberOf(day: string, daySequence: number): string {
  return `${day}-${String(daySequence).padStart(3, "0")}`;
}

/** The business day at a moment, in the branch's time zone. An unknown zone counts as the machine's own. */
export function dayKeyIn(time: number, timeZone: string): string {
  try {
    // this locale writes the year first
    const date = new Intl.DateTimeFormat("en-CA", { timeZone, dateStyle: "short" }).format(time);
    return date.replace(/\D/g, "");
  } catch {
    return dayKey(time);
  }
}

/** The numbers of the front counter: 1 to 99, A1 to A99, B1 … Past Z99 they are plain numbers. */
export function panelDisplayNumber(sequence: number): string {
  const letter = Math.floor((sequence - 1) / 99);
  if (letter === 0 || letter > 26) return String(sequence);
  return `${String.fromCharCode(64 + letter)}${sequence - letter * 99}`;
}

/** Which of the front counter's numbers it is: 7 is the 7th, A7 the 106th; 0 for any other text. */
export function psParsePanelDisplaySequence(displayNumber: string): number {
  const [, letter = "", digits] = /^#?([A-Z]?)(\d{1,3})$/.exec(displayNumber.trim().toUpperCase()) ?? [];
  const value = Number(digits);
  if (!(value >= 1 && value <= 99)) return 0;
  return letter === "" ? value : (letter.charCodeAt(0) - 64) * 99 + value;
}

/**
 * The place of a display number in its series, 0 when it is none. After 99 comes A1, but a till that runs an older version
 * goes on with 100.
 */
export function displaySequence(displayNumber: string): number {
  if (/^[1-9]\d{0,3}$/.test(displayNumber)) return Number(displayNumber);
  return /^[A-Z][1-9]\d?$/.test(displayNumber) ? psParsePanelDisplaySequence(displayNumber) : 0;
}

/**
 * Whether an order has a number of the front counter. Kiosks and online orders have their own, from 100 on, so
 * that they take none that a counter device has already called out.
 */
export function psIsPanelDisplaySlotOrder(order: OrderDoc): boolean {
  const slot = wordOf(order.displaySlot);
  if (slot !== "") return slot === "panel";
  const origin = originOf(order);
  if (origin && origin !== "platform") return origin === "counter";
  return !/^0*[1-9]\d{2,}$/.test(firstText(order.displayNumber, order.orderDisplayNumber));
}

/** Which of the day's front-counter numbers an order has; 0 for none. */
export function panelSequenceOf(order: OrderRow, day: string): number {
  const called = firstText(order.displayNumber, order.orderDisplayNumber);
  // an order that the cloud does not have yet has its number from the order screen
  if (isLikelyLocalRow(order)) return orderDayOf(order) === day ? displaySequence(called) : 0;
  // an order that was sent a moment ago has no copy from the cloud yet, and may have waited since yesterday
  const orderDay = firstText(order.orderDayKey) || orderDayOf(order);
  if ((orderDay !== "" && orderDay !== day) || !psIsPanelDisplaySlotOrder(order)) return 0;
  const sequence = readNumber(order.slotDaySeq || order.slotCounter) || psParsePanelDisplaySequence(called);
  if (sequence > 0) return sequence;
  const [, counter] = /^\d{8}-(\d+)(?:-|$)/.exec(textOf(order.orderNumber)) ?? [];
  return originOf(order) === "counter" ? Number(counter ?? 0) : 0;
}

/** The number to show for an order: what staff call out, else what its day number says. */
export function getDisplayNumber(order: OrderDoc): string {
  const called = firstText(order.displayNumber, order.orderDisplayNumber);
  if (called !== "") return called;
  const daySequence = Math.trunc(readNumber(order.orderDaySeq || order.daySeq) ?? 0);
  if (daySequence > 0) {
    return withSuffix(daySequence, firstText(order.subId, order.suffix, order.addonSuffix));
  }
  const id = textOf(order.id);
  const number = firstText(order.orderNumber, order.orderId !== id && order.orderId, id.slice(-6));
  return withSuffix(shortNumber(number), textOf(order.addonSuffix));
}

/**
 * "20260118-045", as the number that is called comes again every day. Online orders and outages let the two differ: the full
 * one would then name another order than the board, so it is the one that is called.
 */
export function getFullNumber(order: OrderDoc): string {
  const [full, called] = [textOf(order.orderNumber), getDisplayNumber(order)];
  return getDisplayNumber({ orderNumber: full }) === called ? full : called;
}

/** The same for an order and all tickets that belong to it or were made of it: its day number without what these add. */
export function sharedNumberOf(order: OrderDoc): string {
  const { parentOrderNumber, orderNumber, displayNumber, orderDisplayNumber, orderId, id } = order;
  const number = firstText(parentOrderNumber, orderNumber, displayNumber, orderDisplayNumber).replace(
    /^#/,
    "",
  );
  return /^(\d{8}-\d+|\d+)/.exec(number)?.[0] ?? firstText(number, orderId, id);
}

/** "20260118-001-A" is "1-A"; merged orders keep both numbers. */
function shortNumber(number: string): string {
  const parts = number.split("+").map((part) => part.trim());
  if (parts.length > 1 && parts.some(Boolean)) return parts.filter(Boolean).map(shortNumber).join("+");
  const [, counter, suffix = ""] = /^(?:\d{8}-)?(\d+)(?:-(.*))?$/.exec(number) ?? [];
  if (counter === undefined) return number;
  return withSuffix(Number(counter), suffix.trim());
}

function withSuffix(number: string | number, suffix: string): string {
  return suffix === "" ? String(number) : `${number}-${suffix}`;
}

/**
 * So long people wait for the cloud's number before they hear the one that the device has guessed: another may get it. At a
 * counter somebody has paid and gone by then.
 */
export const NUMBER_WAITS = 4 * SECOND;

/** What people have heard at the counter: the device's own number only where the cloud's came late. */
export function numberTold(order: OrderRow): string {
  const wasLate = (readTime(order.createdAt) ?? 0) - getOrderDateMs(order) > NUMBER_WAITS;
  return (wasLate && textOf(order.localDisplayNumber)) || getDisplayNumber(order);
}
