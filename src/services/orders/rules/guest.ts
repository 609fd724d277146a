import { readNumber } from "../../../base/money";
import { firstText, textOf } from "../../../base/text";
import type { GuestInfo, OrderDoc } from "./order-document";
import { getOrderScheduledMs, type OrderRow } from "./order-row";

/**
 * What an order says of its guest: who comes, how and when. A new field begins in `GuestInfo`; the compiler then names each
 * place that has to decide about it. All others take along whatever stands there.
 */
export interface GuestDetails extends GuestInfo {
  scheduledFor?: number | null;
  kitchenLeadTimeMin?: number | null;
}

interface GuestRule<Value> {
  /** What an order says in this field, whoever wrote it. Nothing where an edit need not repeat it. */
  read(order: OrderRow): Value | undefined;
  /** When several orders become one: that of the oldest, or of the first guest who can be reached, or all of them. */
  merge: "oldest" | "reached" | "all";
}

/**
 * Nobody cooks by any of these, so the kitchen hears of no change once the ticket is out. The first that somebody does cook by,
 * such as an allergy, needs a ticket that tells of it (`kitchen-print/rules/to-cook.ts`).
 */
const GUEST: { [Field in keyof GuestDetails]-?: GuestRule<GuestDetails[Field]> } = {
  orderType: { read: ({ orderType }) => orderType || undefined, merge: "oldest" },
  customerName: { read: ({ customerName }) => textOf(customerName), merge: "all" },
  customerPhone: { read: ({ customerPhone, phone }) => firstText(customerPhone, phone), merge: "reached" },
  customerPhoneNormalized: {
    read: ({ customerPhoneNormalized }) => textOf(customerPhoneNormalized),
    merge: "reached",
  },
  deliveryAddress: { read: ({ deliveryAddress }) => textOf(deliveryAddress), merge: "reached" },
  scheduledFor: { read: (order) => getOrderScheduledMs(order) || undefined, merge: "oldest" },
  kitchenLeadTimeMin: {
    read: ({ kitchenLeadTimeMin }) => readNumber(kitchenLeadTimeMin) || undefined,
    merge: "oldest",
  },
};
const FIELDS = Object.entries(GUEST) as [keyof GuestDetails, GuestRule<unknown>][];

/**
 * All that an order says of its guest. Each edit tells it to the cloud again: a cloud can take what is left out for empty,
 * and a dinner for the evening would be cooked at once.
 */
export function guestOf(order: OrderRow): GuestDetails {
  const said = FIELDS.map(([field, { read }]) => [field, read(order)]);
  return Object.fromEntries(said.filter(([, value]) => value !== undefined));
}

/**
 * The guest of a merged bill, as far as he differs from that of its oldest order. A bill has room for one phone and one
 * address.
 */
export function guestOfAll(orders: readonly OrderDoc[]): GuestInfo {
  const reached = orders.find((order) => order.customerPhone || order.deliveryAddress);
  const all = (field: keyof GuestDetails) =>
    [...new Set(orders.map((order) => textOf(order[field])).filter(Boolean))].join(", ");
  return Object.fromEntries(
    FIELDS.filter(([, { merge }]) => merge !== "oldest").map(([field, { merge }]) => [
      field,
      merge === "all" ? all(field) : reached?.[field],
    ]),
  );
}
