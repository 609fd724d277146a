import { fromCents, parseMoney } from "../../../../base/money";
import { wordOf } from "../../../../base/text";
import { extractOrderServiceFeesArray } from "../../../orders/rules/money/fees";
import { moneyOf, overText } from "../../../orders/rules/money/money";
import { paidBy } from "../../../orders/rules/money/tenders";
import type { OrderDoc, PaidField } from "../../../orders/rules/order-document";
import type { PrintedOrder } from "../order";
import { firstPresent } from "../text";

/** The money on a receipt. It lists the order's own dishes: what was added and is paid apart stands only in `due`. */
export interface ReceiptAmounts extends Record<PaidField, number> {
  subtotal: number;
  discount: number;
  tax: number;
  fees: { name: string; amount: number }[];
  tips: number;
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
    fees: extractOrderServiceFeesArray(document),
    tips: fromCents(own.tips),
    ...paidBy(own),
    change: fromCents(own.change),
    due: fromCents(all.due),
    refunded: wordOf(order.type) === "refund" ? fromCents(Math.max(0, -own.total)) : 0,
    over: overText(all),
  };
}

/** The order under the names and in the forms of the cloud's documents: other writers have their own. */
function asDocument(order: PrintedOrder): OrderDoc {
  const amount = (...values: unknown[]) => parseMoney(firstPresent(...values));
  return {
    ...(order as OrderDoc),
    subtotal: amount(order.subtotal, order.subTotal, order.sub_total),
    tax: amount(order.tax, order.taxAmount, order.tax_total),
    total: amount(order.total, order.totalAmount),
    discountAmount: amount(order.discountAmount),
    serviceFeeAmount: amount(order.serviceFeeAmount, order.service_fee_amount),
    serviceFeeValue: amount(order.serviceFeeValue, order.serviceFeeRate, order.serviceFeePercent),
    cashPaid: amount(order.cashPaid),
    cardPaid: amount(order.cardPaid),
    amountPaid: amount(order.amountPaid),
    changeDue: amount(order.changeDue, order.change),
  };
}
