import { type Cents, centsOf } from "../../../base/money";
import { firstText } from "../../../base/text";
import { hasPaidStatus } from "../../../services/orders/rules/money/money";
import { sharedNumberOf } from "../../../services/orders/rules/numbers";
import { normalizePhone } from "../../../services/orders/rules/phones";
import { stateOf } from "../../../services/orders/rules/state";

/** The branch's customers, one a phone number, as its latest orders show them. */

export interface CustomerSummary {
  /** As it is shown: as somebody typed it, where that is known. */
  phone: string;
  phoneRaw: string;
  phoneNormalized: string;
  name: string;
  ordersCount: number;
  /** Of one order there may be several: what was added later, or what was split off. */
  ticketsCount: number;
  cancelOrdersCount: number;
  totalPaid: Cents;
}

type Order = Record<string, unknown>;

/** The orders come newest first, so that name and phone are the latest ones. */
export function summarizeCustomers(orders: readonly { id: string; fields: Order }[]): CustomerSummary[] {
  const customers = new Map<string, { row: CustomerSummary; orders: Set<string>; cancelled: Set<string> }>();
  for (const { id, fields } of orders) {
    const phoneRaw = firstText(fields.customerPhone, fields.phone);
    const phoneNormalized = normalizePhone(firstText(fields.customerPhoneNormalized, phoneRaw));
    // a bill that was split or merged is counted by its tickets
    if (phoneNormalized === "" || stateOf(fields) === "replaced") continue;
    let customer = customers.get(phoneNormalized);
    if (!customer) {
      const phone = phoneRaw || phoneNormalized;
      const counts = { ordersCount: 0, ticketsCount: 0, cancelOrdersCount: 0, totalPaid: 0 };
      const row = { phone, phoneRaw, phoneNormalized, name: "", ...counts };
      customer = { row, orders: new Set(), cancelled: new Set() };
      customers.set(phoneNormalized, customer);
    }
    const { row } = customer;
    row.name ||= firstText(fields.customerName, fields.name);
    const key = sharedNumberOf({ id, ...fields });
    row.ordersCount = customer.orders.add(key).size;
    row.ticketsCount++;
    if (stateOf(fields) === "cancelled") row.cancelOrdersCount = customer.cancelled.add(key).size;
    if (hasPaidStatus(fields)) {
      row.totalPaid += Math.max(0, centsOf(fields.total));
    }
  }
  return [...customers.values()].map(({ row }) => row);
}

type Compare = (one: CustomerSummary, other: CustomerSummary) => number;

const by =
  (first: keyof CustomerSummary, second: keyof CustomerSummary): Compare =>
  (one, other) =>
    Number(one[first]) - Number(other[first]) || Number(one[second]) - Number(other[second]);

const ORDERS = {
  name: (one, other) => one.name.localeCompare(other.name, undefined, { sensitivity: "base" }),
  orders: by("ordersCount", "totalPaid"),
  tickets: by("ticketsCount", "totalPaid"),
  paid: by("totalPaid", "ordersCount"),
  cancelled: by("cancelOrdersCount", "ordersCount"),
} satisfies Record<string, Compare>;

export interface CustomerSort {
  key: keyof typeof ORDERS;
  direction: "asc" | "desc";
}

export function findCustomers(
  rows: readonly CustomerSummary[],
  search: string,
  { key, direction }: CustomerSort,
): CustomerSummary[] {
  const wanted = search.trim().toLowerCase();
  const sign = direction === "asc" ? 1 : -1;
  return rows
    .filter(({ name, phone, phoneNormalized }) =>
      [name, phone, phoneNormalized].some((text) => text.toLowerCase().includes(wanted)),
    )
    .sort((one, other) => sign * ORDERS[key](one, other));
}
