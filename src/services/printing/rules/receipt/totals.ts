/*
 * Appends the end of a receipt to the sheet: a divider, the money lines, the payment line, then
 * the paper feed and, where the settings allow it, a cut. Two helpers turn finished amounts into
 * text, and writeLines gives that text its size, weight and line breaks. Steps are pushed in
 * printing order, so feed and cut have to come last.
 */
import { wordOf } from "../../../../base/text";
import { methodOf } from "../../../orders/rules/money/taken";
import { TENDER_NAMES, TENDERS } from "../../../orders/rules/money/tenders";
import type { PrintedOrder } from "../order";
import { mayCutPaper, type SectionKey } from "../printer-config";
import { priceText, wrapText } from "../text";
import type { ReceiptAmounts } from "./amounts";
import { charsAt, inWeight, line, rule, type Sheet, setNormalSize, setSize } from "./sheet";
import { sizeOf } from "./type-size";

/** What was charged, how it was paid, and the end of the paper. */
export function writeTotals(sheet: Sheet, order: PrintedOrder, amounts: ReceiptAmounts): void {
  const { showTotals, showPaymentMethod } = sheet.config.content;
  if (showTotals || showPaymentMethod) rule(sheet, "-");
  if (showTotals) writeLines(sheet, "showTotals", moneyLines(amounts));
  // Empty means there is nothing to state, so no bare label is printed; the divider above stays
  // all the same.
  const payment = showPaymentMethod ? paymentName(order, amounts) : "";
  if (payment !== "") writeLines(sheet, "showPaymentMethod", [`Payment: ${payment}`]);
  // a kitchen ticket's lines stand closer, and the blade would go through the last of them
  sheet.steps.push({ step: "lineSpacing" });
  if (mayCutPaper(sheet.config)) sheet.steps.push({ step: "feed", lines: 4 }, { step: "cut" });
  else sheet.steps.push({ step: "feed", lines: 6 });
}

function writeLines(sheet: Sheet, key: SectionKey, texts: string[]): void {
  const size = sizeOf(sheet.config, key);
  setSize(sheet, size);
  inWeight(sheet, key, () => {
    for (const text of texts) for (const piece of wrapText(text, charsAt(sheet, size))) line(sheet, piece);
  });
  // Without this, whatever is pushed next would inherit the section's size.
  setNormalSize(sheet);
}

function moneyLines(amounts: ReceiptAmounts): string[] {
  const { subtotal, discount, refunded, over } = amounts;
  // These pairs stand in printing order. Zeros drop out below, and a negative amount stays only
  // beside a refund: tax of -1.2 with 5 refunded gives "Tax: $-1.20", with 0 refunded no line.
  const others: [name: string, amount: number][] = [
    ["Tax", amounts.tax],
    ...amounts.fees.map((fee): [string, number] => [fee.name, fee.amount]),
    ["Tips", amounts.tips],
    ...Object.values(TENDERS).map(({ field, word, paper = word }): [string, number] => [
      paper,
      amounts[field],
    ]),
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

function paymentName(order: PrintedOrder, amounts: ReceiptAmounts): string {
  const type = methodOf(order.paymentType).toUpperCase();
  const unpaid = amounts.due > 0.0001 ? "UNPAID" : "";
  if (type === "PAY_LATER") return unpaid;
  if (type !== "") return type;
  // The threshold keeps a rounding remainder such as 0.1 + 0.2 - 0.3 from counting as a tender.
  // Two tenders above it give "MIXED", a single one its own name.
  const [way, ...others] = TENDER_NAMES.filter((tender) => amounts[TENDERS[tender].field] > 0.0001);
  if (way) return others.length > 0 ? "MIXED" : way.toUpperCase();
  // An open balance outranks a status of "paid".
  return unpaid || (wordOf(order.paymentStatus) === "paid" ? "PAID" : "");
}
