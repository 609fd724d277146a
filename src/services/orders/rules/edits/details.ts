import { readNumber } from "../../../../base/money";
import { firstText, textOf } from "../../../../base/text";
import { readTime } from "../../../../base/time";
import { orderDiscountOf } from "../discount";
import type { DiscountType, OrderDoc, OrderType } from "../order-document";
import { getOrderScheduledMs, type OrderRow } from "../order-row";

/** What an edit can say of an order besides its lines. A field that it leaves out stays as the order has it. */
export interface OrderDetails {
  orderType?: OrderType;
  customerName?: string;
  customerPhone?: string;
  customerPhoneNormalized?: string;
  deliveryAddress?: string;
  scheduledFor?: number | null;
  kitchenLeadTimeMin?: number | null;
  taxExempt?: boolean;
  discountType?: DiscountType | null;
  discountValue?: number;
}

/** As people call it. Fields of one name are one thing to say: a discount is nothing without its kind. */
const SAYINGS: Record<keyof OrderDetails, string> = {
  orderType: "order type",
  customerName: "name",
  customerPhone: "phone",
  customerPhoneNormalized: "phone",
  deliveryAddress: "address",
  scheduledFor: "ready time",
  kitchenLeadTimeMin: "ready time",
  taxExempt: "exemption",
  discountType: "discount",
  discountValue: "discount",
};
const FIELDS = Object.keys(SAYINGS) as (keyof OrderDetails)[];

/** An edit without its lines, and without what only its way to the cloud needs. */
export function detailsOf(edit: OrderDetails): OrderDetails {
  return Object.fromEntries(Object.entries(edit).filter(([field]) => Object.hasOwn(SAYINGS, field)));
}

/**
 * What an order says of its guest. Each edit tells it whole: a cloud can take what is left out for empty, and a dinner for
 * the evening would be cooked at once.
 */
export function guestOf(order: OrderRow): OrderDetails {
  const { orderType, customerName, customerPhoneNormalized, deliveryAddress } = order;
  const scheduledFor = getOrderScheduledMs(order);
  const kitchenLeadTimeMin = readNumber(order.kitchenLeadTimeMin);
  return {
    ...(orderType && { orderType }),
    customerName: textOf(customerName),
    customerPhone: firstText(order.customerPhone, order.phone),
    customerPhoneNormalized: textOf(customerPhoneNormalized),
    deliveryAddress: textOf(deliveryAddress),
    ...(scheduledFor && { scheduledFor }),
    ...(kitchenLeadTimeMin && { kitchenLeadTimeMin }),
  };
}

/** What an edit has changed since its start. All else may have been changed at another till, and stays as it is there. */
export function changedDetails(start: OrderDetails, now: OrderDetails): OrderDetails {
  const changed = new Set(
    FIELDS.filter((field) => start[field] !== now[field]).map((field) => SAYINGS[field]),
  );
  return Object.fromEntries(
    FIELDS.filter((field) => changed.has(SAYINGS[field])).map((field) => [field, now[field]]),
  );
}

/** What the edit says and the order does not, by name. */
export function unsavedDetails(edit: OrderDetails, order: Partial<OrderDoc>): string[] {
  const plain = (field: keyof OrderDetails, value: unknown) =>
    field === "scheduledFor" ? (readTime(value) ?? 0) : String(value || "").trim();
  const discount = orderDiscountOf(order);
  const now = { ...order, discountType: discount?.type, discountValue: discount?.value };
  const isUnsaved = (field: keyof OrderDetails) =>
    edit[field] !== undefined && plain(field, edit[field]) !== plain(field, now[field]);
  return [...new Set(FIELDS.filter(isUnsaved).map((field) => SAYINGS[field]))];
}
