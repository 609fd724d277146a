import { type Cents, parseMoney, roundToCents, toCents } from "../../../../base/money";
import { firstText, isRecord, wordOf } from "../../../../base/text";
import type { AppliedServiceFee, OrderDoc } from "../order-document";

/** The fees that stand on an order; older orders have one, in fields of its own. */
export function extractOrderServiceFeesArray(order: OrderDoc): AppliedServiceFee[] {
  const stored: unknown[] = Array.isArray(order.serviceFees) ? order.serviceFees : [];
  const fees = stored.map((fee, index) => (isRecord(fee) ? storedFee(fee, index + 1) : undefined));
  const charged = fees.filter((fee) => fee !== undefined);
  if (charged.length > 0) return charged;
  const single = storedFee(
    {
      name: firstText(order.serviceFeeName, "Service Fee"),
      type: order.serviceFeeType,
      value: order.serviceFeeValue,
      amount: order.serviceFeeAmount,
    },
    1,
  );
  return single ? [single] : [];
}

/** All fees that stand on an order, in one sum. */
export function serviceFeeCentsOf(order: OrderDoc): Cents {
  return extractOrderServiceFeesArray(order).reduce((sum, fee) => sum + toCents(fee.amount), 0);
}

function storedFee(fee: Record<string, unknown>, place: number): AppliedServiceFee | undefined {
  const amount = roundToCents(parseMoney(fee.amount) ?? 0);
  if (amount <= 0) return undefined;
  return {
    id: firstText(fee.id, `fee_${place}`),
    name: firstText(fee.name, `Fee ${place}`),
    type: wordOf(fee.type) === "percent" ? "percent" : "fixed",
    value: roundToCents(parseMoney(fee.value) ?? 0),
    amount,
  };
}
