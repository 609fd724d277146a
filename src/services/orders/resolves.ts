import { currentTime } from "../../base/clock";
import {
  keysWith,
  onStoreChange,
  readJson,
  readText,
  remove,
  type Stored,
  writeJson,
} from "../../base/store";
import { firstText, isRecord, textOf } from "../../base/text";
import { startOfDay } from "../../base/time";
import { noteChange } from "../outbox/journal";
import { isLikelyLocalId } from "./rules/ids";
import type { CloudOrderId } from "./rules/order-document";
import { isLikelyLocalRow, type OrderRow, orderIdOf } from "./rules/order-row";

/** What has become of an order that this device knows by an id of its own. */
interface CloudResolveEntry {
  ok: boolean;
  orderId: string | null;
  /** All three the number that staff see. */
  orderNumber: string | null;
  displayNumber: string | null;
  orderDisplayNumber: string | null;
  at: number;
}

/** For local and client ids. */
const ORDERS = "ps:v2:cloudResolve:v1:";
const REMOVED = "ps:v2:removedOrder:v1:";

interface ResolvedOrder {
  orderId: CloudOrderId;
  displayNumber: string;
}

/** The cloud order that a local id or client id has become, if this device has learned of it. */
export function readResolvedOrder(reference: string): ResolvedOrder | undefined {
  const id = reference.trim();
  if (id === "") return undefined;
  return readJson(ORDERS + id, decodeResolved);
}

/** The order's id in the cloud, as far as this device has heard of it. */
export function cloudIdOf(order: OrderRow): CloudOrderId | undefined {
  if (!isLikelyLocalRow(order)) return orderIdOf(order) as CloudOrderId;
  return readResolvedOrder(orderIdOf(order))?.orderId;
}

export interface CreatedOrder {
  orderId: string;
  orderNumber?: string | number;
  displayNumber?: string | number;
  orderDisplayNumber?: string | number;
}

export function writeResolvedOrder(reference: string, order: CreatedOrder, now = currentTime()): Stored {
  return writeJson(ORDERS + reference.trim(), entryOf(order, now));
}

/** Notes that an order was taken back before the cloud had it, or that it has come again. */
export function noteOrderRemoved(reference: string, isRemoved: boolean): void {
  if (isRemoved === isOrderRemoved(reference)) return;
  if (isRemoved) writeJson(REMOVED + reference, { at: currentTime() });
  else remove(REMOVED + reference);
  // else a power cut would bring it back to the board
  noteChange(REMOVED + reference);
}

export function isOrderRemoved(reference: string): boolean {
  return readText(REMOVED + reference) !== undefined;
}

/** Hears which orders another window has taken back. */
export function onOrderRemoved(listener: (reference: string) => void): () => void {
  return onStoreChange(REMOVED, ({ key = "", value, foreign }) => {
    if (foreign && value) listener(key.slice(REMOVED.length));
  });
}

/** Hears which order a local id has become, whichever window of the device has learned it. */
export function onOrderResolved(listener: (reference: string, orderId: CloudOrderId) => void): () => void {
  return onStoreChange(ORDERS, ({ key = "" }) => {
    const order = readJson(key, decodeResolved);
    if (order) listener(key.slice(ORDERS.length), order.orderId);
  });
}

/** Forgets the entries of earlier days, except those that unsent work will ask for. */
export function dropEarlierResolves(now: number, needed: Pick<ReadonlySet<string>, "has">): void {
  for (const prefix of [ORDERS, REMOVED]) {
    for (const key of keysWith(prefix)) {
      const at = readJson(key, (value) => (isRecord(value) ? Number(value.at) : undefined)) ?? 0;
      if (at < startOfDay(now) && !needed.has(key.slice(prefix.length))) remove(key);
    }
  }
}

function entryOf(order: CreatedOrder, now: number): CloudResolveEntry {
  const number = firstText(order.displayNumber, order.orderDisplayNumber, order.orderNumber) || null;
  return {
    ok: true,
    orderId: textOf(order.orderId) || null,
    orderNumber: number,
    displayNumber: number,
    orderDisplayNumber: number,
    at: now,
  };
}

function decodeResolved(value: unknown): ResolvedOrder | undefined {
  if (!isRecord(value)) return undefined;
  const orderId = textOf(value.orderId);
  if (orderId === "" || isLikelyLocalId(orderId)) return undefined;
  const number = firstText(value.displayNumber, value.orderDisplayNumber, value.orderNumber);
  // the cloud may have told only its own long number, by which nobody calls the order
  return { orderId: orderId as CloudOrderId, displayNumber: /^\d{8}-/.test(number) ? "" : number };
}
