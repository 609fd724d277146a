import { textOf, wordOf } from "../../../../base/text";
import type { PrintedOrder } from "../order";
import { mayCutPaper } from "../printer-config";
import { priceText } from "../text";
import type { ReceiptAmounts } from "./amounts";
import { inWeight, line, rule, type Sheet, setNormalSize, setSize } from "./sheet";
import { sizeOf } from "./type-size";

/** What was charged, how it was paid, and the end of the paper. */
export function writeTotals(sheet: Sheet, order: PrintedOrder, amounts: ReceiptAmounts): void {
  const { showTotals, showPaymentMethod } = sheet.config.content;
  if (showTotals || showPaymentMethod) rule(sheet, "-");
  if (showTotals) {
    setSize(sheet, sizeOf(sheet.config, "showTotals"));
    inWeight(sheet, "showTotals", () => {
      for (const text of moneyLines(amounts)) line(sheet, text);
    });
    setNormalSize(sheet);
  }
  const payment = showPaymentMethod ? paymentName(order, amounts) : "";
  if (payment !== "") {
    setSize(sheet, sizeOf(sheet.config, "showPaymentMethod"));
    inWeight(sheet, "showPaymentMethod", () => line(sheet, `Payment: ${payment}`));
    setNormalSize(sheet);
  }
  if (mayCutPaper(sheet.config)) sheet.steps.push({ step: "feed", lines: 4 }, { step: "cut" });
  else sheet.steps.push({ step: "feed", lines: 6 });
}

function moneyLines(amounts: ReceiptAmounts): string[] {
  const { subtotal, discount, refunded, over } = amounts;
  const others: [name: string, amount: number][] = [
    ["Tax", amounts.tax],
    ...amounts.fees.map((fee): [string, number] => [fee.name, fee.amount]),
    ["Tips", amounts.tips],
    ["Cash", amounts.cashPaid],
    ["Credit Card", amounts.cardPaid],
    ["Change", amounts.change],
    ["Balance Due", amounts.due],
  ];
  return [
    `Subtotal: ${priceText(subtotal)}`,
    ...(discount > 0 ? [`Discount: -${priceText(discount)}`] : []),
    ...others
      // a refund gives back the tax, too
      .filter(([, amount]) => amount > 0 || (amount < 0 && refunded > 0))
      .map(([name, amount]) => `${name}: ${priceText(amount)}`),
    ...(refunded > 0 ? [`Refunded: ${priceText(refunded)}`] : []),
    ...(over === "" ? [] : [over]),
  ];
}

function paymentName(order: PrintedOrder, { cashPaid, cardPaid, due }: ReceiptAmounts): string {
  const type = textOf(order.paymentType).toUpperCase();
  const unpaid = due > 0.0001 ? "UNPAID" : "";
  if (type === "PAY_LATER") return unpaid;
  if (type !== "") return type;
  const [cash, card] = [cashPaid > 0.0001, cardPaid > 0.0001];
  if (cash || card) return cash && card ? "MIXED" : cash ? "CASH" : "CARD";
  return unpaid || (wordOf(order.paymentStatus) === "paid" ? "PAID" : "");
}
