import { centsOf, fromCents, shareCents } from "../../../../base/money";
import { OTHER_LISTS } from "../items/order-items";
import { extractOrderServiceFeesArray } from "../money/fees";
import { costOf } from "../money/money";
import { paidFigures } from "../money/pay";
import { PAID_FIELDS } from "../money/tenders";
import type { CloudOrderId, OrderDoc } from "../order-document";

/** An order in the cloud that is about to be replaced by others. */
export interface BillSource extends OrderDoc {
  id: CloudOrderId;
}

/**
 * What belongs to one order alone: its names, its ties to other orders, its lines and its money. With any of them a new
 * bill would pass for the order that it comes from.
 */
const OWN = new Set([
  ...["id", "clientOrderId", "idempotencyKey", "orderIntentKey", "savedEdits", "orderId", "type", "isAddon"],
  ...[
    "subId",
    "suffix",
    "addonSuffix",
    "parentOrderId",
    "parentOrderNumber",
    "isSplitChild",
    "isSplitParent",
  ],
  ...[
    "splitInto",
    "splitRequest",
    "isMergedSource",
    "mergedIntoOrderId",
    "mergedFrom",
    "mergedFromOrderNumbers",
    "renamedLines",
  ],
  ...["items", ...OTHER_LISTS],
  ...["addons", "hasVoids", "voidStatus", "payments", "paymentsV2", "amountPaid", ...PAID_FIELDS],
  ...["paidCents", "paidTotal", "paid", "paidAt", "tipCents", "tipAmount", "amountReceived", "changeDue"],
  ...["serviceFeesTotal", "serviceFeeAmount", "serviceFeeApplied", "serviceFeeName", "serviceFeeType"],
  ...["serviceFeeValue", "remainingDue", "balanceDueCents"],
]);

/** A new order with the guest, the place and the time of another. Nobody has paid for it yet. */
export function newBill(from: OrderDoc, own: OrderDoc): OrderDoc {
  const kept = Object.entries(from).filter(([field]) => !OWN.has(field));
  const bill: OrderDoc = {
    ...Object.fromEntries(kept),
    ...own,
    orderDisplayNumber: own.displayNumber,
    // the kitchen has these dishes from the order that they were on
    isVisibleToKitchen: false,
  };
  return { ...bill, ...paidFigures(bill) };
}

type Money = Required<
  Pick<
    OrderDoc,
    | "subtotal"
    | "tax"
    | "total"
    | "subtotalCents"
    | "taxCents"
    | "totalCents"
    | "discountAmount"
    | "serviceFees"
  >
>;

/**
 * What each part of an order costs, by what its dishes cost. The parts add up to the order to the cent, also where its
 * stored amounts are not what its lines would make.
 */
export function shareMoney(order: OrderDoc, dishes: readonly number[]): Money[] {
  const { subtotal, tax, fees, total } = costOf(order);
  // dishes that cost nothing bear what there is alike
  const weights = dishes.some((cents) => cents > 0) ? dishes : dishes.map(() => 1);
  const [subtotals, taxes, discounts] = [subtotal, tax, subtotal + tax + fees - total].map((cents) =>
    shareCents(cents, weights),
  ) as [number[], number[], number[]];
  const allFees = extractOrderServiceFeesArray(order).map((fee) => ({
    fee,
    shares: shareCents(centsOf(fee.amount), weights),
  }));
  return dishes.map((_, at) => {
    const serviceFees = allFees
      .map(({ fee, shares }) => ({ ...fee, amount: fromCents(shares[at]!) }))
      .filter(({ amount }) => amount > 0);
    const feeCents = allFees.reduce((sum, { shares }) => sum + shares[at]!, 0);
    return moneyFields({
      subtotal: subtotals[at]!,
      tax: taxes[at]!,
      serviceFees,
      total: subtotals[at]! + taxes[at]! + feeCents - discounts[at]!,
      discount: discounts[at]!,
    });
  });
}

/** In cents. */
export function moneyFields(cents: {
  subtotal: number;
  tax: number;
  total: number;
  discount: number;
  serviceFees: Money["serviceFees"];
}): Money {
  const { subtotal, tax, total, discount, serviceFees } = cents;
  return {
    subtotal: fromCents(subtotal),
    tax: fromCents(tax),
    total: fromCents(total),
    subtotalCents: subtotal,
    taxCents: tax,
    totalCents: total,
    discountAmount: fromCents(Math.max(0, discount)),
    serviceFees,
  };
}
