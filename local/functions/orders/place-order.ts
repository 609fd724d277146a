import { randomText } from "../../../src/base/ids";
import { toCents } from "../../../src/base/money";
import { firstText, textOf } from "../../../src/base/text";
import { type OrderLine, priceOfParts } from "../../../src/services/orders/rules/items/line";
import { toOrderItem } from "../../../src/services/orders/rules/items/written-line";
import { paidFigures } from "../../../src/services/orders/rules/money/pay";
import { dayKeyIn, psIsPanelDisplaySlotOrder } from "../../../src/services/orders/rules/numbers";
import type {
  ClientOrderId,
  CloudOrderId,
  OrderDoc,
  PlaceOrderResponse,
} from "../../../src/services/orders/rules/order-document";
import { isOrderOutDeliveryOrder } from "../../../src/services/orders/rules/order-kinds";
import { begunAt } from "../../../src/services/orders/rules/order-row";
import { originOf } from "../../../src/services/orders/rules/origin";
import { readTaxRate, storedTotals } from "../../../src/services/orders/rules/totals";
import { SERVER_TIME } from "../../database/types";
import { branchOf } from "../caller";
import { type CallableFunction, Refusal } from "../types";
import { readAmount } from "./amounts";
import { takeNumbers } from "./day-numbers";
import { logBelowMenu } from "./edit-log";
import { readItems } from "./items";
import { readMetadata } from "./metadata";
import { priceOrder } from "./pricing";
import { begunAfter, idempotencyPath, orderPath, readBranchSettings, readId, toChanges } from "./store";

/**
 * Makes the order of a client order id, once: whoever sends the id again gets the first answer, also when that
 * one was lost on its way or the order has changed since. For other dishes that would be a false "done": it is refused.
 */
export const placeOrder: CallableFunction<"placeOrder"> = (data, context) => {
  const branch = branchOf(data, context);
  const clientOrderId = readId(data.clientOrderId) as ClientOrderId;
  const requested = readItems(data.items);
  if (requested.length === 0) throw new Refusal("invalid-argument", "The order has no items.");
  const metadata = readMetadata(data.metadata);
  if (isOrderOutDeliveryOrder({ ...metadata, clientOrderId, paymentType: textOf(data.paymentType) })) {
    // its money would count as the platform's
    throw new Refusal("invalid-argument", "Orders of OrderOut come from OrderOut alone.");
  }
  const { displayNumber = "", orderDiscount: discount, localTotals, timeZone, ...said } = metadata;

  return context.database.transaction((transaction) => {
    const made = clientOrderId && transaction.get(idempotencyPath(branch, clientOrderId));
    const asked = requested.map(wishOf).sort();
    if (made) {
      if (made.fields.asked && JSON.stringify(made.fields.asked) !== JSON.stringify(asked)) {
        throw new Refusal("already-exists", "This order was sent before, with other dishes.");
      }
      return made.fields.answer as unknown as PlaceOrderResponse;
    }

    const settings = readBranchSettings(transaction, branch);
    const { viewId, taxExempt } = metadata;
    // an order that has waited was begun under the rate that its guest was told
    const taxRate = localTotals ? readTaxRate(said.taxRate ?? settings.taxRate) : settings.taxRate;
    const unpriced = { branch, viewId, lines: requested, discount, taxRate, taxExempt };
    const priced = priceOrder(transaction, unpriced);
    // the guest has been told the device's totals, and its prices where it sends them
    const totals = localTotals ? storedTotals(localTotals) : priced.totals;
    readAmount(totals.total, "total");
    const lines = priced.lines.map((line, place) => {
      const told = requested[place]!;
      if (!localTotals || !told.isPriced) return line;
      const { basePrice, unitPrice, path } = told;
      // where its parts add up nothing was left to the menu, in which an option can cost something beside another dish
      const isWhole = toCents(priceOfParts(told)) === toCents(unitPrice);
      return { ...line, basePrice, unitPrice, ...(isWhole && { path }) };
    });
    const orderDayKey = dayKeyIn(
      begunAt(said.createdAtClient, context.now()),
      firstText(settings.timeZone, timeZone),
    );
    // a counter without a connection gives its own numbers out by itself: no platform may take them meanwhile
    const panel = psIsPanelDisplaySlotOrder(said) && originOf(said) !== "platform";
    const numbers = takeNumbers(transaction, { branch, day: orderDayKey, displayNumber, panel });

    const figures = paidFigures(totals);
    const order: OrderDoc = {
      ...said,
      ...numbers,
      orderDisplayNumber: numbers.displayNumber,
      localDisplayNumber:
        displayNumber !== "" && displayNumber !== numbers.displayNumber ? displayNumber : undefined,
      orderDayKey,
      clientOrderId: clientOrderId || undefined,
      savedEdits: [],
      branch,
      items: lines.map(toOrderItem),
      ...totals,
      taxRate,
      discountType: discount?.type,
      discountValue: discount?.value,
      discountAmount: discount && totals.discountAmount,
      ...figures,
      paymentType: firstText(data.paymentType, "pay_later"),
      paymentStatus: "pending",
      sentToKitchenAt: said.sentToKitchenAt ?? (said.sentToKitchen ? SERVER_TIME : undefined),
      isVisibleToKitchen: said.sentToKitchen,
      hiddenInKitchen: false,
      hiddenInRegister: false,
      createdAt: SERVER_TIME,
      updatedAt: SERVER_TIME,
    };
    const orderId = randomText(20) as CloudOrderId;
    transaction.set(orderPath(branch, orderId), toChanges({ ...order, ...begunAfter(order, figures) }));

    // a cent is rounding
    const less = priced.totals.totalCents - totals.totalCents;
    if (less > 1) logBelowMenu({ transaction, branch }, order, less, context);

    const answer: PlaceOrderResponse = {
      orderId,
      orderNumber: numbers.orderNumber,
      displayNumber: numbers.displayNumber,
      orderDisplayNumber: numbers.displayNumber,
      defaultPrepMinutes: settings.defaultPrepMinutes,
      subtotal: totals.subtotal,
      tax: totals.tax,
      total: totals.total,
      cloudSubtotal: priced.totals.subtotal,
      cloudTax: priced.totals.tax,
      cloudTotal: priced.totals.total,
      priceMismatch: Math.abs(less) > 1 || undefined,
    };
    if (clientOrderId) {
      const made = { orderId, orderNumber: numbers.orderNumber, answer, asked };
      transaction.set(idempotencyPath(branch, clientOrderId), toChanges(made));
    }
    return answer;
  });
};

/** What the guest gets, without what the menu may have changed about it between two tries. */
function wishOf({ itemId, name, quantity, unitPrice, note, path }: OrderLine): string {
  const chosen = path.map(({ id, count }) => `${count} ${id}`);
  return [quantity, itemId || name, unitPrice, ...chosen, note].join("|");
}
