import { type Cents, parseMoney, roundToCents, toCents } from "../../../../base/money";
import { firstText, isRecord, readFlag, wordOf } from "../../../../base/text";
import type { AppliedServiceFee, FeeType, OrderDoc } from "../order-document";

/** What the amount of a fee can depend on. A bill of several tickets has it of all of them. */
interface FeeBase {
  /** In dollars, with tax. */
  price: number;
}

export function feeBaseOf(tickets: readonly OrderDoc[]): FeeBase {
  const sum = tickets.reduce(
    (all, { subtotal, tax }) => all + (parseMoney(subtotal) ?? 0) + (parseMoney(tax) ?? 0),
    0,
  );
  return { price: Math.max(0, sum) };
}

const AMOUNTS: Record<FeeType, (value: number, base: FeeBase) => number> = {
  percent: (value, { price }) => (price * value) / 100,
  fixed: (value) => value,
};

export function readFeeType(stored: unknown, missing: FeeType): FeeType {
  const word = wordOf(stored);
  return (Object.keys(AMOUNTS) as FeeType[]).find((type) => wordOf(type) === word) ?? missing;
}

export function feeAmount({ type, value }: Pick<AppliedServiceFee, "type" | "value">, base: FeeBase): number {
  return roundToCents(AMOUNTS[type](value, base));
}

/** The fees that stand on an order; older orders have one, in fields of its own. */
export function extractOrderServiceFeesArray(order: OrderDoc): AppliedServiceFee[] {
  const stored: unknown[] = Array.isArray(order.serviceFees) ? order.serviceFees : [];
  const fees = stored.map((fee, index) => (isRecord(fee) ? storedFee(fee, index + 1) : undefined));
  const charged = fees.filter((fee) => fee !== undefined);
  if (charged.length > 0) return charged;
  const { serviceFeeName, serviceFeeType: type, serviceFeeValue: value, serviceFeeAmount: amount } = order;
  const name = firstText(serviceFeeName, "Service Fee");
  const single = storedFee({ name, type, value, amount }, 1) ?? storedFee({ name, ...rateOf(order) }, 1);
  return single ? [single] : [];
}

/** Some orders say only that the fee was charged, and its rate. */
function rateOf(order: OrderDoc): Partial<AppliedServiceFee> {
  if (!readFlag(order.serviceFeeApplied)) return {};
  const type = readFeeType(order.serviceFeeType, "percent");
  const value = parseMoney(order.serviceFeeValue) ?? 0;
  return { type, value, amount: feeAmount({ type, value }, feeBaseOf([order])) };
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
    type: readFeeType(fee.type, "fixed"),
    value: roundToCents(parseMoney(fee.value) ?? 0),
    amount,
  };
}
