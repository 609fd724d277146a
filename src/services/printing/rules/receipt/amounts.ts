import { fromCents, roundToCents } from "../../../../base/money";
import { recordOf, textOf, wordOf } from "../../../../base/text";
import { moneyOf, overText } from "../../../orders/rules/money/money";
import type { AppliedServiceFee, OrderDoc } from "../../../orders/rules/order-document";
import type { PrintedOrder } from "../order";
import { firstPresent, moneyNum } from "../text";

/** The money on a receipt. It lists the order's own dishes: what was added and is paid apart stands only in `due`. */
export interface ReceiptAmounts {
  subtotal: number;
  discount: number;
  tax: number;
  fees: { name: string; amount: number }[];
  tips: number;
  cashPaid: number;
  cardPaid: number;
  change: number;
  /** Still to pay, unpaid additions included. */
  due: number;
  /** What the guest gets back on this refund. */
  refunded: number;
  /** In words, what was taken and is not owed. */
  over: string;
}

export function receiptAmounts(order: PrintedOrder): ReceiptAmounts {
  const document = asDocument(order);
  const own = moneyOf({ ...document, addons: [] });
  const all = moneyOf(document);
  return {
    subtotal: fromCents(own.subtotal),
    discount: fromCents(own.discount),
    tax: fromCents(own.tax),
    fees: document.serviceFees,
    tips: fromCents(own.tips),
    cashPaid: fromCents(own.cash),
    cardPaid: fromCents(own.card),
    change: fromCents(own.change),
    due: fromCents(all.due),
    refunded: wordOf(order.type) === "refund" ? fromCents(Math.max(0, -own.total)) : 0,
    over: overText(all),
  };
}

/** The order under the names and in the forms of the cloud's documents: other writers have their own. */
function asDocument(order: PrintedOrder): OrderDoc & { serviceFees: AppliedServiceFee[] } {
  const amount = (...values: unknown[]) => {
    const value = firstPresent(...values);
    return value === undefined ? undefined : moneyNum(value);
  };
  const subtotal = amount(order.subtotal, order.subTotal, order.sub_total);
  const tax = amount(order.tax, order.taxAmount, order.tax_total);
  return {
    ...(order as OrderDoc),
    subtotal,
    tax,
    total: amount(order.total, order.totalAmount),
    discountAmount: amount(order.discountAmount),
    serviceFees: serviceFees(order, (subtotal ?? 0) + (tax ?? 0)),
    cashPaid: amount(order.cashPaid),
    cardPaid: amount(order.cardPaid),
    amountPaid: amount(order.amountPaid),
    changeDue: amount(order.changeDue, order.change),
  };
}

function serviceFees(order: PrintedOrder, base: number): AppliedServiceFee[] {
  const fee = (name: string, amount: number): AppliedServiceFee => {
    return { id: name, name, type: "fixed", value: amount, amount: roundToCents(amount) };
  };
  const stored: unknown[] = Array.isArray(order.serviceFees) ? order.serviceFees : [];
  const listed = stored
    .map((each, index) =>
      fee(textOf(recordOf(each).name) || `Fee ${index + 1}`, moneyNum(recordOf(each).amount)),
    )
    .filter(({ amount }) => amount > 0);
  if (listed.length > 0) return listed;
  const single = fee(textOf(order.serviceFeeName) || "Service Fee", singleFee(order, base));
  return single.amount > 0 ? [single] : [];
}

/** Older orders have one fee, and some of them only its rate. */
function singleFee(order: PrintedOrder, base: number): number {
  const direct = moneyNum(firstPresent(order.serviceFeeAmount, order.service_fee_amount));
  if (direct > 0) return direct;
  if (order.serviceFeeApplied !== true && wordOf(order.serviceFeeApplied) !== "true") return 0;
  const value = moneyNum(firstPresent(order.serviceFeeValue, order.serviceFeeRate, order.serviceFeePercent));
  return wordOf(order.serviceFeeType) === "fixed" ? value : (base * value) / 100;
}
