import { recordOf } from "../../../base/text";
import type { OrderOp } from "./operations";
import { reduce } from "./reduce";
import { type OrderSnapshot, toLineSnapshot } from "./snapshot";

/**
 * The order that its operations make, in whatever order they arrived. Nothing while none of them opens it: what
 * came from other devices then waits for the order itself.
 *
 * The latest opening from the cloud's copy stands, and what happened after that copy comes on top. Without one the
 * first opening stands: the others come from windows that met the order at the same time, and only say how it is
 * called by now. The opening counts before everything else, because clocks differ and a payment that seems older must
 * not be lost.
 */
export function foldOrder(ops: Iterable<OrderOp>): OrderSnapshot | undefined {
  const sorted = [...ops].sort(byTime);
  const openings = sorted.filter((op) => op.type === "CREATE_ORDER");
  const last = openings.at(-1);
  const opening = openings.findLast(({ payload }) => payload.copiedAt) ?? openings[0];
  if (!opening || !last) return undefined;
  let order = reduce(undefined, opening);
  for (const op of sorted) {
    if (op.type === "CREATE_ORDER" || isInOpening(op, opening)) continue;
    order = reduce(order, asKnownLine(order, op));
  }
  const { copiedAt } = opening.payload;
  return { ...order, orderId: last.orderId, orderMeta: recordOf(last.payload.meta), copiedAt };
}

export function byTime(one: OrderOp, other: OrderOp): number {
  return one.emittedAt - other.emittedAt || one.localSeq - other.localSeq || (one.opId < other.opId ? -1 : 1);
}

/**
 * The cloud's copy has all that other devices did until it was changed last, and all that this one did until it was
 * read. Cash in this ledger was always taken here, also under a name that the counter no longer has: the cloud's clock,
 * which may be seconds behind, says nothing about it. It is recorded where the order was opened before: older cash is
 * what is left of an order that a window forgot with its day, and that was opened again with all that had been paid.
 */
function isInOpening({ type, emittedAt, deviceId }: OrderOp, opening: OrderOp<"CREATE_ORDER">): boolean {
  const { copiedAt } = opening.payload;
  if (type === "RECORD_CASH_PAYMENT") return emittedAt < opening.emittedAt;
  if (copiedAt === undefined) return false;
  const isState = /^(MARK_|CANCEL_|KITCHEN_|SPLIT_|MERGED_)/.test(type);
  return !isState && (deviceId === opening.deviceId ? emittedAt < opening.emittedAt : emittedAt <= copiedAt);
}

/** A line that two devices add, each when it first meets the order's lines, is one line. */
function asKnownLine(order: OrderSnapshot, op: OrderOp): OrderOp {
  if (op.type !== "ADD_ITEM") return op;
  const { lineId, ...changes } = toLineSnapshot(op.payload);
  const isKnown = order.itemLines.some((line) => line.lineId === lineId);
  return isKnown ? { ...op, type: "EDIT_ITEM", payload: { lineId, changes } } : op;
}
