import { readTime } from "../../../../base/time";
import { readCustomerInfo } from "../customer-info";
import { orderDiscountOf } from "../discount";
import type { GuestDetails } from "../guest";
import type { DiscountType, OrderDoc } from "../order-document";
import { getOrderScheduledMs, type OrderRow } from "../order-row";
import { normalizePhone } from "../phones";

/** What an edit can say of an order besides its lines. A field that it leaves out stays as the order has it. */
export interface OrderDetails extends GuestDetails {
  taxExempt?: boolean;
  discountType?: DiscountType | null;
  discountValue?: number;
}

/**
 * Each thing that can be said of an order, as people call it, with what an order or an edit says of it. Two that mean the same
 * say so in one text, whichever program has written them. Without a ready time it is 0.
 */
const SAID = {
  "order type": (order: OrderRow) => readCustomerInfo(order).orderType,
  name: (order: OrderRow) => readCustomerInfo(order).name,
  phone: (order: OrderRow) => normalizePhone(readCustomerInfo(order).phone),
  address: (order: OrderRow) => readCustomerInfo(order).deliveryAddress,
  "ready time": (order: OrderRow) => String(getOrderScheduledMs(order)),
  exemption: (order: OrderRow) => String(order.taxExempt === true),
  discount(order: OrderRow) {
    const discount = orderDiscountOf(order);
    return discount ? `${discount.type} ${discount.value}` : "";
  },
};
type Saying = keyof typeof SAID;

/** Fields of one name are one thing to say: a discount is nothing without its kind. */
const SAYINGS: Record<keyof OrderDetails, Saying> = {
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

/**
 * How each thing that an edit changes stood at its start, "none" included, and what this device has wanted of it since: any
 * of that may have arrived without an answer.
 */
export type DetailsBefore = { readonly [Name in Saying]?: readonly string[] };

const namesIn = (edit: OrderDetails): Saying[] => [
  ...new Set(FIELDS.filter((field) => edit[field] !== undefined).map((field) => SAYINGS[field])),
];

const saidBy = (order: OrderRow, names: readonly Saying[]): DetailsBefore =>
  Object.fromEntries(names.map((name) => [name, [SAID[name](order)]]));

/** `order` is as the edit began with it. */
export const detailsBefore = (order: OrderRow, edit: OrderDetails): DetailsBefore =>
  saidBy(order, namesIn(edit));

export function joinDetailsBefore(...all: (DetailsBefore | undefined)[]): DetailsBefore {
  const names = new Set(all.flatMap((each = {}) => Object.keys(each) as Saying[]));
  return Object.fromEntries(
    [...names].map((name) => [name, [...new Set(all.flatMap((each) => each?.[name] ?? []))]]),
  );
}

/**
 * How the details stood before an edit that has taken up an earlier one. An edit that an older version has left does not say
 * that, and goes out as it is.
 */
export function beforeBoth(
  earlier: OrderDetails & { detailsBefore?: DetailsBefore | undefined },
  later: DetailsBefore | undefined,
): DetailsBefore {
  const { detailsBefore: known = {} } = earlier;
  const wanted = saidBy(earlier as OrderRow, namesIn(earlier));
  const all = Object.entries(joinDetailsBefore(known, wanted, later)) as [Saying, readonly string[]][];
  return Object.fromEntries(all.filter(([name]) => known[name] || !wanted[name]));
}

/** What an order does not take of an edit, for whoever made it. */
export const disputedText = (names: readonly string[]): string[] =>
  names.length > 0 ? [`Others have changed the order meanwhile. Not saved: ${names.join(", ")}.`] : [];

/** An edit without what others have changed since its start: that stays as the order has it. */
export function detailsOnTop<Edit extends OrderDetails>(
  edit: Edit,
  before: DetailsBefore | undefined,
  order: OrderRow,
): { edit: Edit; disputed: Saying[] } {
  const disputed = namesIn(edit).filter((name) => {
    const known = before?.[name];
    return known && ![...known, SAID[name](edit as OrderRow)].includes(SAID[name](order));
  });
  if (disputed.length === 0) return { edit, disputed };
  const isLeft = ([field]: [string, unknown]) => !disputed.includes(SAYINGS[field as keyof OrderDetails]);
  return { edit: Object.fromEntries(Object.entries(edit).filter(isLeft)) as Edit, disputed };
}
