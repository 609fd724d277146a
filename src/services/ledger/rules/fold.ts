import { recordOf } from "../../../base/text";
import type { OrderOp } from "./operations";
import { reduce } from "./reduce";
import { type OrderSnapshot, toLineSnapshot } from "./snapshot";

/**
 * The order that its operations make, in whatever order they arrived. Nothing while none of them opens it: what
 * came from other devices then waits for the order itself.
 *
 * Of several openings the first stands. The others come from windows that met the order at the same time, or
 * from its copy in the cloud; they only say how the order is called by now. The opening counts before
 * everything else, because clocks differ and a payment that seems older must not be lost.
 */
export function foldOrder(ops: Iterable<OrderOp>): OrderSnapshot | undefined {
  const sorted = [...ops].sort(byTime);
  const openings = sorted.filter((op) => op.type === "CREATE_ORDER");
  const [first] = openings;
  const last = openings.at(-1);
  if (!first || !last) return undefined;
  let order = reduce(undefined, first);
  for (const op of sorted) {
    if (op.type === "CREATE_ORDER" || isInOpening(op, first)) continue;
    order = reduce(order, asKnownLine(order, op));
  }
  return { ...order, orderId: last.orderId, orderMeta: recordOf(last.payload.meta) };
}

export function byTime(one: OrderOp, other: OrderOp): number {
  return one.emittedAt - other.emittedAt || one.localSeq - other.localSeq || (one.opId < other.opId ? -1 : 1);
}

/**
 * Cash is recorded where the order was opened before. Older cash is what is left of an order that a window forgot with
 * its day, and that was opened again with all that had been paid.
 */
function isInOpening({ type, emittedAt }: OrderOp, opening: OrderOp): boolean {
  return type === "RECORD_CASH_PAYMENT" && emittedAt < opening.emittedAt;
}

/** A line that two devices add, each when it first meets the order's lines, is one line. */
function asKnownLine(order: OrderSnapshot, op: OrderOp): OrderOp {
  if (op.type !== "ADD_ITEM") return op;
  const { lineId, ...changes } = toLineSnapshot(op.payload);
  const isKnown = order.itemLines.some((line) => line.lineId === lineId);
  return isKnown ? { ...op, type: "EDIT_ITEM", payload: { lineId, changes } } : op;
}
