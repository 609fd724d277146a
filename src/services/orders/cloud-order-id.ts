import { textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { delay, withLimit } from "../../base/wait";
import { branchCollection } from "../cloud/branch";
import { unsentWorkByOrder } from "../outbox/tasks";
import { type CreatedOrder, readResolvedOrder, writeResolvedOrder } from "./resolves";
import type { CloudOrderId } from "./rules/order-document";
import { isLikelyLocalRow, type OrderRow, orderIdOf } from "./rules/order-row";

/**
 * The order's id in the cloud. While the cloud still creates an order of this device, this waits for it; nothing when there
 * is none by then.
 */
export async function resolveCloudOrderId(
  order: OrderRow,
  { waitMs = 12 * SECOND, pollMs = 350 } = {},
): Promise<CloudOrderId | undefined> {
  const id = orderIdOf(order);
  if (id !== "" && !isLikelyLocalRow(order) && !isToBeCreated(id)) return id as CloudOrderId;
  const names = [...new Set([textOf(order.clientOrderId), id])].filter((name) => name !== "");
  const end = performance.now() + waitMs;
  for (let round = 0; ; round++) {
    // the device mostly learns the id by itself
    const known = names.map(readResolvedOrder).find(Boolean);
    if (known) return known.orderId;
    if (round % 4 === 0) {
      const found = await findCreatedOrder(names).catch(() => undefined);
      if (found) return found;
    }
    if (performance.now() >= end) return undefined;
    await delay(pollMs);
  }
}

/**
 * A device's own id can look like one of the cloud's. The cloud would find no order by it, and money for that order would
 * pass for a deleted one's.
 */
export function isToBeCreated(id: string): boolean {
  return (unsentWorkByOrder().get(id) ?? []).some(({ payload }) => "cartItems" in payload);
}

/**
 * What the cloud has made of an order with one of these ids; fails when it does not say. By plain requests: after an outage,
 * or on a slow till, the live channel answers later than somebody waits.
 */
export function findCreatedOrder(names: string[]): Promise<CloudOrderId | undefined> {
  return withLimit(askCloud(names), 3 * SECOND);
}

async function askCloud(names: string[]): Promise<CloudOrderId | undefined> {
  // most screens learn an order's id without the cloud
  const records = await import("../cloud/records");
  for (const name of names) {
    const order = (await readCreated(records, name)) ?? (await findOrder(records, name));
    if (!order) continue;
    writeResolvedOrder(name, order);
    return order.orderId as CloudOrderId;
  }
  return undefined;
}

type Records = typeof import("../cloud/records");

/** The cloud notes which order it has made for a device's id. */
async function readCreated({ readRecord }: Records, name: string): Promise<CreatedOrder | undefined> {
  const created = await readRecord(`${branchCollection("orderIdempotency").path}/${name}`);
  return textOf(created?.orderId) === "" ? undefined : (created as unknown as CreatedOrder);
}

async function findOrder({ readMatches }: Records, name: string): Promise<CreatedOrder | undefined> {
  const [found] = await readMatches(branchCollection("orders").path, { clientOrderId: name });
  return found && { ...found.fields, orderId: found.id };
}
