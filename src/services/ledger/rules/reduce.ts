/*
 * Turns operations into an order, one at a time. Each goes through reduce, which validates it,
 * skips a repeat, has apply work out its effect and then derives afresh what is paid and due. An
 * opening builds the order from its payload; the other types look up their effect in a table.
 * Effects therefore change just lines, amounts or status, and leave ids, times and balances to
 * reduce.
 */
import { recordOf } from "../../../base/text";
import { type OpType, type OrderOp, validateOp } from "./operations";
import { recordCard, recordCash, voidPayment, withKnownPayments, withPaymentState } from "./payments";
import { emptySnapshot, type OrderSnapshot, toLineSnapshot } from "./snapshot";
import { readDiscount, readRate, withTax, withTotals } from "./totals";
import { readRecords, toText, wholeAmount } from "./values";

/**
 * The order after one more operation; the one before stays as it is. An operation that it has counted already
 * changes nothing. Fails when the operation is invalid.
 */
export function reduce(order: OrderSnapshot | undefined, raw: unknown): OrderSnapshot {
  const result = validateOp(raw);
  if (!result.ok) throw new Error(result.error);
  const { op } = result;
  if (order?.appliedOpIds.includes(op.opId)) return order;
  const next = apply(order, op);
  // updatedAt has to be set before withPaymentState runs, which takes paidAt from it when the
  // order becomes paid. The id is noted even when the operation had no effect.
  return withPaymentState({
    ...next,
    appliedOpIds: [...next.appliedOpIds, op.opId],
    updatedAt: op.emittedAt,
  });
}

/** The order that the operations make one after the other; nothing without any. */
export function replay(ops: readonly unknown[] = []): OrderSnapshot | undefined {
  // The explicit undefined matters: without it the first operation would be taken for the order
  // itself.
  return ops.reduce<OrderSnapshot | undefined>(reduce, undefined);
}

function apply(order: OrderSnapshot | undefined, op: OrderOp): OrderSnapshot {
  // An opening ignores the order so far, its applied ids included, and starts anew.
  if (op.type === "CREATE_ORDER") return create(op);
  const { orderId, branchCode, emittedAt } = op;
  // Without an opening before it, an operation yields an empty order and its own effect is left
  // out.
  if (!order) return emptySnapshot({ orderId, branchCode, createdAt: emittedAt });
  return (EFFECTS[op.type] as Effect<OpType>)(order, op);
}

function create(op: OrderOp<"CREATE_ORDER">): OrderSnapshot {
  const { orderId, branchCode, emittedAt, payload } = op;
  const { totalCents, subtotalCents, taxCents, source, meta } = payload;
  const itemLines = readRecords(payload.items).map((item) => toLineSnapshot(item));
  const rate = readRate(payload.taxRate);
  let order: OrderSnapshot = {
    ...emptySnapshot({ orderId, branchCode, totalCents, subtotalCents, taxCents, source, orderMeta: meta }),
    createdAt: emittedAt,
    updatedAt: emittedAt,
    serviceFeeCents: wholeAmount(payload.serviceFeeCents),
    taxRate: rate !== undefined && rate >= 0 ? rate : undefined,
    taxExempt: payload.taxExempt === undefined ? undefined : payload.taxExempt === true,
    ...(payload.discountType === undefined ? {} : readDiscount(payload)),
    itemLines,
  };
  // a total that was given is what the guest was told: it stands, also when the lines make another
  if (order.totalCents === 0 && itemLines.length > 0) {
    order = withTotals(order, {});
    // A tax that was given replaces the one computed from the lines.
    if (taxCents !== undefined) order = withTax(order, wholeAmount(taxCents));
  }
  // Earlier cash is passed as already applied, so it is not cut to the balance. With a total of
  // 1000, cash of 300 and a card of 400, reduce then derives 300 due.
  return withKnownPayments(withPaymentState(order), op);
}

type Effect<Type extends OpType> = (order: OrderSnapshot, op: OrderOp<Type>) => OrderSnapshot;

const EFFECTS: { [Type in Exclude<OpType, "CREATE_ORDER">]: Effect<Type> } = {
  ADD_ITEM: (order, { payload }) =>
    withTotals(order, { itemLines: [...order.itemLines, toLineSnapshot(payload)] }),
  REMOVE_ITEM: (order, { payload }) => {
    const lineId = toText(payload.lineId);
    return withTotals(order, { itemLines: order.itemLines.filter((line) => line.lineId !== lineId) });
  },
  EDIT_ITEM: (order, { payload }) => {
    const lineId = toText(payload.lineId);
    // lineId comes last so that changes cannot rename the line. The merge is shallow: a new detail
    // replaces the old one whole, and a changed quantity keeps the line's total, since that is
    // already set.
    const changes = { ...recordOf(payload.changes), lineId };
    return withTotals(order, {
      itemLines: order.itemLines.map((line) =>
        line.lineId === lineId ? toLineSnapshot({ ...line, ...changes }) : line,
      ),
    });
  },
  APPLY_DISCOUNT: (order, { payload }) =>
    withTotals(order, {
      ...readDiscount(payload),
      taxRate: readRate(payload.taxRate) ?? order.taxRate,
      taxExempt: payload.taxExempt === undefined ? order.taxExempt : payload.taxExempt === true,
    }),
  APPLY_SERVICE_FEE: (order, { payload }) => {
    const serviceFeeCents = wholeAmount(payload.serviceFeeCents);
    // Takes the former fee out first: 1300 with a fee of 300 goes back to 1000, and a fee of 100
    // makes 1100.
    const withoutFee = Math.max(0, order.totalCents - wholeAmount(order.serviceFeeCents));
    return { ...order, serviceFeeCents, totalCents: withoutFee + serviceFeeCents };
  },
  RECORD_CASH_PAYMENT: recordCash,
  RECORD_CARD_PAYMENT: (order, op) => recordCard(order, op, op.payload),
  VOID_PAYMENT: voidPayment,
  // Once something is paid the mark is ignored.
  PAY_LATER_MARKED: (order) => (order.paidCents > 0 ? order : { ...order, paymentType: "pay_later" }),
  MARK_READY: (order) => ({ ...order, status: "READY" }),
  MARK_DONE: (order) => ({ ...order, status: "DONE" }),
  KITCHEN_SEEN: (order) => order,
  // Only the status changes here; total and payments stay as they were.
  CANCEL_ORDER: (order) => ({ ...order, status: "CANCELLED" }),
  SPLIT_SOURCE: (order) => ({ ...order, status: "SPLIT_SOURCE" }),
  MERGED_SOURCE: (order) => ({ ...order, status: "MERGED_SOURCE" }),
};
