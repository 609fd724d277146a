import type { OrderEdit } from "../../../cloud/rules/functions";

/** What is said of an order besides its lines. */
export type OrderDetails = Pick<
  OrderEdit,
  | "orderType"
  | "customerName"
  | "customerPhone"
  | "customerPhoneNormalized"
  | "deliveryAddress"
  | "scheduledFor"
  | "kitchenLeadTimeMin"
  | "taxExempt"
  | "discountType"
  | "discountValue"
>;

/** Each list is one thing to say: a discount is nothing without its kind. */
const SAYINGS: readonly (readonly (keyof OrderDetails)[])[] = [
  ["orderType"],
  ["customerName"],
  ["customerPhone", "customerPhoneNormalized"],
  ["deliveryAddress"],
  ["scheduledFor", "kitchenLeadTimeMin"],
  ["taxExempt"],
  ["discountType", "discountValue"],
];

/** Every field of an edit that says something besides its lines. */
export const DETAIL_FIELDS: readonly string[] = SAYINGS.flat();

/** What an edit has changed since its start. All else may have been changed at another till, and stays as it is there. */
export function changedDetails(start: OrderDetails, now: OrderDetails): OrderDetails {
  const changed = SAYINGS.filter((fields) => fields.some((field) => start[field] !== now[field])).flat();
  return Object.fromEntries(changed.map((field) => [field, now[field]]));
}
