import { readNumber } from "../../../../base/money";
import { firstText, isRecord, textOf, wordOf } from "../../../../base/text";
import type { PrintedOrder } from "../order";
import { firstPresent, moneyNum } from "../text";

/** The money on a receipt, unrounded: `amountText` rounds it once, when it prints. */
export interface ReceiptAmounts {
  subtotal: number;
  tax: number;
  fees: { name: string; amount: number }[];
  tips: number;
  cashPaid: number;
  cardPaid: number;
  change: number;
  /** Still to pay, unpaid add-on tickets included. */
  due: number;
}

/** Less than this is a trace of binary arithmetic, not money. */
const NOTHING = 0.0001;

export function receiptAmounts(order: PrintedOrder): ReceiptAmounts {
  const subtotal = moneyNum(firstPresent(order.subtotal, order.subTotal, order.sub_total));
  const tax = moneyNum(firstPresent(order.tax, order.taxAmount, order.tax_total));
  const fees = serviceFees(order, subtotal + tax);
  const stored = firstPresent(order.total, order.totalAmount);
  const total = stored === undefined ? subtotal + tax + sum(fees.map((fee) => fee.amount)) : moneyNum(stored);
  const [cashPaid, cardPaid] = [moneyNum(order.cashPaid), moneyNum(order.cardPaid)];
  const paid = amountPaid(order, total, cashPaid + cardPaid);
  return {
    subtotal,
    tax,
    fees,
    tips: tipsOf(order),
    cashPaid,
    cardPaid,
    change: changeOf(order),
    due: Math.max(0, Math.max(0, total - paid) + unpaidAddons(order)),
  };
}

function serviceFees(order: PrintedOrder, base: number): ReceiptAmounts["fees"] {
  const listed = recordsOf(order.serviceFees)
    .map((fee, index) => ({ name: textOf(fee.name) || `Fee ${index + 1}`, amount: moneyNum(fee.amount) }))
    .filter((fee) => fee.amount > NOTHING);
  if (listed.length > 0) return listed;
  const amount = singleFee(order, base);
  return amount > NOTHING ? [{ name: textOf(order.serviceFeeName) || "Service Fee", amount }] : [];
}

/** Older orders have one fee, and some of them only its rate. */
function singleFee(order: PrintedOrder, base: number): number {
  const direct = moneyNum(firstPresent(order.serviceFeeAmount, order.service_fee_amount));
  if (direct > NOTHING) return direct;
  if (order.serviceFeeApplied !== true && wordOf(order.serviceFeeApplied) !== "true") return 0;
  const value = moneyNum(firstPresent(order.serviceFeeValue, order.serviceFeeRate, order.serviceFeePercent));
  return wordOf(order.serviceFeeType) === "fixed" ? value : (base * value) / 100;
}

function amountPaid(order: PrintedOrder, total: number, byTender: number): number {
  const stored = moneyNum(order.amountPaid);
  if (stored > NOTHING) return stored;
  if (byTender > NOTHING) return byTender;
  return wordOf(order.paymentStatus) === "paid" ? total : 0;
}

function unpaidAddons(order: PrintedOrder): number {
  const unpaid = recordsOf(order.addons).filter((addon) => wordOf(addon.paymentStatus) !== "paid");
  return sum(unpaid.map((addon) => moneyNum(addon.total)));
}

function changeOf(order: PrintedOrder): number {
  const stored = moneyNum(firstPresent(order.changeDue, order.change));
  if (stored > NOTHING) return stored;
  const cash = recordsOf(order.payments).filter((payment) => ["", "cash"].includes(wordOf(payment.method)));
  const given = cash.map((payment) => moneyNum(payment.changeDue)).findLast((change) => change > NOTHING);
  return given ?? 0;
}

function tipsOf(order: PrintedOrder): number {
  const cents = readNumber(order.tipCents) ?? 0;
  const tips = [
    tipField(order),
    Math.abs(cents) >= 1 ? cents / 100 : 0,
    tipsOfPayments(recordsOf(order.payments)),
    tipsOfPayments(recordsOf(order.paymentsV2)),
  ];
  return Math.max(0, tips.find((tip) => Math.abs(tip) > NOTHING) ?? 0);
}

function tipField(record: Record<string, unknown>): number {
  const { tipAmount, tip, gratuityAmount, gratuity, serviceCharge } = record;
  return readNumber(firstPresent(tipAmount, tip, gratuityAmount, gratuity, serviceCharge)) ?? 0;
}

/** The same payment may be listed twice; its tip was given once. */
function tipsOfPayments(payments: Record<string, unknown>[]): number {
  const seen = new Set<string>();
  let tips = 0;
  for (const [index, payment] of payments.entries()) {
    const { paymentId, paymentIntentId, terminalRef, id } = payment;
    const key = firstText(paymentId, paymentIntentId, terminalRef, id, `row_${index}`);
    if (seen.has(key)) continue;
    seen.add(key);
    tips += tipOfPayment(payment);
  }
  return tips;
}

function tipOfPayment(payment: Record<string, unknown>): number {
  const cents = readNumber(payment.tipCents) ?? 0;
  if (Math.abs(cents) >= 1) return cents / 100;
  const amount = tipField(payment);
  if (Math.abs(amount) > NOTHING) return amount;
  // what a card was charged beyond the amount that was applied to the order
  const [charged, applied] = [readNumber(payment.totalCents), readNumber(payment.amountCents)];
  return charged !== undefined && applied !== undefined && charged - applied >= 1
    ? (charged - applied) / 100
    : 0;
}

function recordsOf(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : [];
}

function sum(amounts: number[]): number {
  return amounts.reduce((total, amount) => total + amount, 0);
}
