import { readNumber } from "../../../../base/money";
import { textOf } from "../../../../base/text";
import { guestOfAll } from "../guest";
import { addUnits, isSameDish, newLineId, type OrderLine } from "../items/line";
import { noteLines } from "../items/notes";
import { toOrderItem } from "../items/written-line";
import { extractOrderServiceFeesArray } from "../money/fees";
import { costOf } from "../money/money";
import type { OrderDoc, RenamedLine } from "../order-document";
import { getBoardDateMs } from "../order-list";
import { getOrderDateMs } from "../order-row";
import { isHeldBack } from "../state";
import { type BillSource, moneyFields, newBill } from "./bill";
import { splittableLines } from "./split";

/** Whether one tax holds for all these orders: a bill has only one. */
export function areTaxedAlike(orders: readonly OrderDoc[], branchTaxRate: number): boolean {
  const taxes = orders.map(({ taxRate, taxExempt }) =>
    taxExempt === true ? 0 : (readNumber(taxRate) ?? branchTaxRate),
  );
  return taxes.every((tax) => tax === taxes[0]);
}

/**
 * The order that takes the place of several, without its id. It costs what they cost, and is as old as the oldest: the kitchen
 * would take the dishes of a younger one for new.
 */
export function mergeOrders(sources: readonly BillSource[]): OrderDoc {
  const [oldest] = [...sources].sort((one, other) => getOrderDateMs(one) - getOrderDateMs(other));
  // what waited for its money is made along with what the kitchen had, also once the bill is split again
  const made = isHeldBack(oldest!) && sources.find((source) => !isHeldBack(source));
  const newestAt = Math.max(...sources.map(getBoardDateMs));
  const costs = sources.map(costOf);
  const sum = (field: "subtotal" | "tax" | "fees" | "total") =>
    costs.reduce((all, cost) => all + cost[field], 0);
  const [subtotal, tax, total] = [sum("subtotal"), sum("tax"), sum("total")];
  const discount = subtotal + tax + sum("fees") - total;
  const serviceFees = sources.flatMap(extractOrderServiceFeesArray);
  const money = moneyFields({ subtotal, tax, total, discount, serviceFees });
  const numbers = sources.map(({ orderNumber }) => textOf(orderNumber));
  const { lines, renamedLines } = joinLines(sources);
  return newBill(oldest!, {
    ...money,
    ...guestOfAll(sources),
    // a dinner for another evening goes by its own time, which can still change
    ...(newestAt > getBoardDateMs(oldest!) && { newestAt }),
    ...(sources.some(({ hadBegun }) => hadBegun) && { hadBegun: true }),
    ...(made && { orderStatus: "NEW", sentToKitchen: true, sentToKitchenAt: made.sentToKitchenAt }),
    notes: noteLines(...sources.map((order) => order.notes)).join("\n") || undefined,
    // of several kinds of discount only the sum still means anything
    discountType: money.discountAmount > 0 ? "cash" : null,
    discountValue: money.discountAmount,
    items: lines.map(toOrderItem),
    ...(renamedLines.length > 0 && { renamedLines }),
    addons: sources.flatMap(({ addons = [] }) => addons),
    mergedFrom: sources.map(({ id }) => id),
    mergedFromOrderNumbers: numbers,
    orderNumber: numbers.join("+"),
    displayNumber: sources
      .map(({ displayNumber, orderNumber }) => displayNumber ?? textOf(orderNumber))
      .join("+"),
  });
}

/** What was one line before it was split is one again, unless a guest has changed his part since. */
function joinLines(sources: readonly BillSource[]): { lines: OrderLine[]; renamedLines: RenamedLine[] } {
  const joined = new Map<string, OrderLine>();
  const renamedLines: RenamedLine[] = [];
  for (const source of sources) {
    for (const line of splittableLines(source)) {
      const known = joined.get(line.lineId);
      if (!known) joined.set(line.lineId, line);
      else if (wasOneLine(known, line)) joined.set(line.lineId, withUnits(known, line));
      else {
        const lineId = newLineId();
        joined.set(lineId, { ...line, lineId });
        renamedLines.push({ orderId: source.id, before: line.lineId, lineId });
      }
    }
  }
  return { lines: [...joined.values()], renamedLines };
}

/** Three for $10.00 are $3.33, $3.33 and $3.34 apart. */
function wasOneLine(one: OrderLine, other: OrderLine): boolean {
  return (
    Math.abs(one.unitPrice - other.unitPrice) < 0.0101 &&
    isSameDish(one, { ...other, unitPrice: one.unitPrice })
  );
}

function withUnits(line: OrderLine, more: OrderLine): OrderLine {
  const joined = addUnits(line, more);
  return { ...joined, stored: { ...line.stored, kitchenQuantity: joined.quantity } };
}
