import { centsOf, fromCents, shareCents } from "../../../../base/money";
import { orderDiscountOf } from "../discount";
import { getCartItemLineTotal, linesOf, type OrderLine } from "../items/line";
import { toOrderItem } from "../items/written-line";
import type { OrderDoc } from "../order-document";
import { type BillSource, newBill, shareMoney } from "./bill";

/** Without R: an order number that ends in "-R" is money given back. */
const LETTERS = "ABCDEFGHIJKLMNOPQSTUVWXYZ";

/** A to Z, then AA, AB … */
export function ticketLetter(index: number): string {
  const first = Math.floor(index / LETTERS.length);
  return (first > 0 ? ticketLetter(first - 1) : "") + LETTERS[index % LETTERS.length];
}

/** What can be divided among tickets. */
export function splittableLines(order: OrderDoc): OrderLine[] {
  return linesOf(order).filter(({ voided }) => !voided);
}

/** What the tickets cost with tax and discount, in cents. They add up to the order. */
export function ticketTotals(order: OrderDoc, tickets: readonly (readonly OrderLine[])[]): number[] {
  return shareMoney(order, tickets.map(sumOf)).map(({ totalCents }) => totalCents);
}

const sumOf = (lines: readonly OrderLine[]) =>
  lines.reduce((sum, line) => sum + getCartItemLineTotal(line), 0);

/** The orders that take the place of one whose guests pay apart, without their ids. */
export function splitOrder(source: BillSource, tickets: readonly (readonly OrderLine[])[]): OrderDoc[] {
  const money = shareMoney(source, tickets.map(sumOf));
  const { type, value } = orderDiscountOf(source) ?? {};
  const discounts = type === "cash" ? shareCents(centsOf(value), tickets.map(sumOf)) : [];
  return tickets.map((lines, at) => {
    const letter = ticketLetter(at);
    return newBill(source, {
      ...money[at],
      ...(type === "cash" && { discountType: type, discountValue: fromCents(discounts[at]!) }),
      items: lines.map(toOrderItem),
      // what older orders keep inside them has a price of its own
      addons: at === 0 ? source.addons : undefined,
      isSplitChild: true,
      parentOrderId: source.id,
      parentOrderNumber: source.orderNumber,
      subId: letter,
      orderNumber: `${source.orderNumber}-${letter}`,
      displayNumber: `${source.displayNumber ?? source.orderNumber}-${letter}`,
    });
  });
}

/**
 * The order's own lines as somebody has divided them, or nothing when these are not what the order has: then it was
 * changed while they were being divided. Only units and what they cost are taken from the request.
 */
export function dividedLines(
  order: OrderDoc,
  tickets: readonly (readonly OrderLine[])[],
): OrderLine[][] | undefined {
  const missing = new Map(
    splittableLines(order).map((line) => [
      line.lineId,
      { line, units: line.quantity, cents: getCartItemLineTotal(line) },
    ]),
  );
  const divided = tickets.map((lines) =>
    lines.flatMap((line) => {
      const own = missing.get(line.lineId);
      if (!own || line.unitPrice < 0 || line.voided) return [];
      const { quantity, unitPrice } = line;
      own.units -= quantity;
      own.cents -= getCartItemLineTotal(line);
      return { ...own.line, quantity, unitPrice, stored: { ...own.line.stored, kitchenQuantity: quantity } };
    }),
  );
  const isWhole = [...missing.values()].every(({ units, cents }) => units === 0 && cents === 0);
  const areKnown = divided.every((lines, at) => {
    const ids = new Set(lines.map(({ lineId }) => lineId));
    return lines.length === tickets[at]!.length && ids.size === lines.length;
  });
  return isWhole && areKnown ? divided : undefined;
}
