import { readTime } from "../../../../base/time";
import type { OrderEdit } from "../../../cloud/rules/functions";
import type { OrderDoc } from "../order-document";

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

/** Each is one thing to say, as people call it: a discount is nothing without its kind. */
const SAYINGS: Readonly<Record<string, readonly (keyof OrderDetails)[]>> = {
  "order type": ["orderType"],
  name: ["customerName"],
  phone: ["customerPhone", "customerPhoneNormalized"],
  address: ["deliveryAddress"],
  "ready time": ["scheduledFor", "kitchenLeadTimeMin"],
  exemption: ["taxExempt"],
  discount: ["discountType", "discountValue"],
};

/** Every field of an edit that says something besides its lines. */
export const DETAIL_FIELDS: readonly string[] = Object.values(SAYINGS).flat();

/** What an edit has changed since its start. All else may have been changed at another till, and stays as it is there. */
export function changedDetails(start: OrderDetails, now: OrderDetails): OrderDetails {
  const changed = Object.values(SAYINGS)
    .filter((fields) => fields.some((field) => start[field] !== now[field]))
    .flat();
  return Object.fromEntries(changed.map((field) => [field, now[field]]));
}

/** What the edit says and the order does not, by name. */
export function unsavedDetails(edit: OrderDetails, order: Partial<OrderDoc>): string[] {
  const plain = (field: keyof OrderDetails, value: unknown) =>
    field === "scheduledFor" ? (readTime(value) ?? 0) : String(value || "").trim();
  const isUnsaved = (field: keyof OrderDetails) =>
    edit[field] !== undefined && plain(field, edit[field]) !== plain(field, order[field]);
  return Object.keys(SAYINGS).filter((name) => SAYINGS[name]!.some(isUnsaved));
}
