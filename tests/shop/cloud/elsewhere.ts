import type { Database, Fields } from "../../../local/database/types";
import { mergeOrders } from "../../../local/functions/orders/merge-orders";
import { splitOrder } from "../../../local/functions/orders/split-order";
import { findOrder } from "../../../local/functions/orders/store";
import { type CallableFunction, Refusal } from "../../../local/functions/types";
import { splittableLines } from "../../../src/services/orders/rules/billing/split";
import { takeUnits } from "../../../src/services/orders/rules/items/line";
import { toOrderItem } from "../../../src/services/orders/rules/items/written-line";
import type { OrderDoc, OrderItem } from "../../../src/services/orders/rules/order-document";

/** What a terminal does that has no other part in the run. Both answer false when the cloud refuses it by now. */

export async function splitElsewhere(database: Database, branch: string, id: string): Promise<boolean> {
  const children = dividedInTwo(findOrder(database, branch, id).order);
  return children !== undefined && isDone(database, branch, splitOrder, { orderId: id, children });
}

/** One guest pays for a unit of the first dish, another for the rest. Nothing when there is no rest. */
export function dividedInTwo(order: OrderDoc): { items: OrderItem[] }[] | undefined {
  const [first, ...others] = splittableLines(order);
  if (!first) return undefined;
  const { taken, left } = takeUnits(first, 1);
  const rest = left.quantity > 0 ? [left, ...others] : others;
  if (rest.length === 0) return undefined;
  return [[taken], rest].map((lines) => ({ items: lines.map(toOrderItem) }));
}

export function mergeElsewhere(database: Database, branch: string, ids: string[]): Promise<boolean> {
  return isDone(database, branch, mergeOrders, { sourceOrderIds: ids });
}

async function isDone(
  database: Database,
  branch: string,
  work: CallableFunction<"splitOrder"> | CallableFunction<"mergeOrders">,
  request: object,
): Promise<boolean> {
  const caller = { uid: "elsewhere", email: "", claims: {}, branches: [branch] };
  try {
    await work(request as Fields, { database, caller, settings: { bootstrapPin: "" }, now: Date.now });
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}
