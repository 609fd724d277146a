import { readNumber } from "../../../base/money";
import { recordOf, textOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import type { OrderDoc, OrderMetadata } from "./order-document";

/**
 * What is said of a new order besides its lines, from the cart to the board, the queue, the cloud and paper. Most fields
 * only pass: they are listed here, and every step takes them along. The others are worked out on the way.
 */

type Reader<Value> = (stored: unknown) => Value | undefined;

const text: Reader<string> = (stored) => textOf(stored) || undefined;
const positive: Reader<number> = (stored) => {
  const number = readNumber(stored) ?? 0;
  return number > 0 ? number : undefined;
};

const FIELDS = {
  source: text,
  viewId: text,
  pickupTime: text,
  notes: text,
  scheduledFor: readTime,
  kitchenLeadTimeMin: positive,
  createdAtClient: readTime,
  deviceId: "own rule",
  branch: "own rule",
  sentToKitchen: "own rule",
  sentToKitchenAt: "own rule",
  paymentStatus: "own rule",
  orderStatus: "own rule",
  taxExempt: "own rule",
  customerName: "own rule",
  customerPhone: "own rule",
  customerPhoneNormalized: "own rule",
  orderType: "own rule",
  deliveryAddress: "own rule",
  orderDiscount: "own rule",
  displayNumber: "own rule",
  orderDisplayNumber: "own rule",
  localDisplayNumber: "own rule",
  localTotals: "own rule",
  localTotalsPreferred: "own rule",
  localFirst: "own rule",
  taxRate: "own rule",
  sentMode: "own rule",
  amountReceived: "own rule",
  changeDue: "own rule",
  timeZone: "own rule",
  timezone: "own rule",
} satisfies { [Field in keyof Required<OrderMetadata>]: Reader<OrderMetadata[Field]> | "own rule" };

type PassingField = {
  [Field in keyof typeof FIELDS]: (typeof FIELDS)[Field] extends "own rule" ? never : Field;
}[keyof typeof FIELDS];

/** An order has each of them under the same name. */
export type PassingFields = Pick<OrderDoc, PassingField> & Pick<OrderMetadata, PassingField>;

/** The passing fields of an order, as far as this step has been told them. */
export function passingFields(said: object): PassingFields {
  const given = recordOf(said);
  const read = Object.entries(FIELDS).flatMap(([field, reader]) => {
    const value = typeof reader === "function" ? reader(given[field]) : undefined;
    return value === undefined ? [] : [[field, value]];
  });
  return Object.fromEntries(read);
}
