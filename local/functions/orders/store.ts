import { parseMoney } from "../../../src/base/money";
import { firstText, textOf } from "../../../src/base/text";
import { branchSettingsPath } from "../../../src/services/cloud/rules/branch-settings";
import type { PaidFigures } from "../../../src/services/orders/rules/money/pay";
import type { CloudOrderId, OrderDoc } from "../../../src/services/orders/rules/order-document";
import { isReplaced, waitsForMoney } from "../../../src/services/orders/rules/state";
import { successorIdsOf } from "../../../src/services/orders/rules/successors";
import { readTaxRate } from "../../../src/services/orders/rules/totals";
import {
  readServiceFeesListFromBranchSettings,
  type ServiceFee,
} from "../../../src/services/payments/rules/service-fees";
import {
  type Change,
  type Changes,
  type Fields,
  type Reader,
  SERVER_TIME,
  type Value,
} from "../../database/types";
import { isFields } from "../../database/values";
import { Refusal } from "../types";

/** Where the functions find orders and the settings that price them. */

export interface StoredOrder {
  id: CloudOrderId;
  path: string;
  order: OrderDoc;
}

export function orderPath(branch: string, id: string): string {
  return `branches/${branch}/orders/${id}`;
}

/** `branches/{branch}/orderIdempotency/{clientOrderId}`: which order a client order id became. */
export function idempotencyPath(branch: string, clientOrderId: string): string {
  return `branches/${branch}/orderIdempotency/${clientOrderId}`;
}

/** The order of this id, which may be the one that the order had on its device. */
export function findOrder(reader: Reader, branch: string, givenId: unknown): StoredOrder {
  const given = readId(givenId);
  if (given !== "") {
    const id = firstText(reader.get(idempotencyPath(branch, given))?.fields.orderId, given) as CloudOrderId;
    const path = orderPath(branch, id);
    const stored = reader.get(path);
    if (stored) return { id, path, order: stored.fields as OrderDoc };
  }
  throw new Refusal("not-found", "Order not found. It may not have reached the cloud yet.");
}

/**
 * The order, or the tickets that took its place when it was split or merged; none when these were deleted. Parts that were
 * merged again have one bill, which counts once.
 */
export function findBills(
  reader: Reader,
  branch: string,
  found: StoredOrder,
  seen = new Set<string>([found.id]),
): StoredOrder[] {
  const ids = isReplaced(found.order) ? successorIdsOf(found.order) : [];
  if (ids.length === 0) return [found];
  return ids.flatMap((id) => {
    // outside programs write orders too, and one that leads back to itself must not end the cloud
    if (seen.has(id)) return [];
    seen.add(id);
    const path = orderPath(branch, id);
    const order = reader.get(path)?.fields as OrderDoc | undefined;
    return order ? findBills(reader, branch, { id: id as CloudOrderId, path, order }, seen) : [];
  });
}

/**
 * A guest who has ordered by himself, to pay at the counter, waits for the food as soon as nothing is due any more: paid,
 * given away, taken off, or free from the start. So does one that the counter sends on.
 */
export function begunAfter(order: OrderDoc, { balanceDueCents }: PaidFigures, isSentOn = false) {
  if ((balanceDueCents > 0 && !isSentOn) || !waitsForMoney(order)) return {};
  const kitchen = { sentToKitchen: true, sentToKitchenAt: SERVER_TIME, isVisibleToKitchen: true };
  return { orderStatus: "NEW", ...(!order.sentToKitchen && kitchen) };
}

/** An id that is about to stand in a path, where a slash would lead to another document. */
export function readId(value: unknown): string {
  const id = textOf(value);
  if (!id.includes("/")) return id;
  throw new Refusal("invalid-argument", `The id ${id} holds a slash.`);
}

export interface BranchSettings {
  /** Percent. */
  taxRate: number;
  serviceFees: ServiceFee[];
  /** Empty when the branch names none. */
  timeZone: string;
  defaultPrepMinutes: number;
}

export function readBranchSettings(reader: Reader, branch: string): BranchSettings {
  const stored = reader.get(branchSettingsPath(branch))?.fields ?? {};
  const minutes = Math.floor(parseMoney(stored.defaultPrepMinutes) ?? 0);
  return {
    taxRate: readTaxRate(stored.taxRate),
    serviceFees: readServiceFeesListFromBranchSettings(stored),
    timeZone: firstText(stored.timeZone, stored.timezone),
    defaultPrepMinutes: minutes >= 1 ? minutes : 10,
  };
}

/** A record as the database takes it: fields without a value are left out, at any depth. */
export function toChanges(record: object): Changes {
  const present = Object.entries(record).filter(([, value]) => value !== undefined);
  return Object.fromEntries(present.map(([name, value]) => [name, toChange(value)]));
}

function toChange(value: unknown): Change {
  if (Array.isArray(value)) return value.map(toChange) as Change;
  return isFields(value as Value) ? toChanges(value as Fields) : (value as Change);
}
