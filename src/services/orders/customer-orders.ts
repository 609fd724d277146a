import { firstText, textOf } from "../../base/text";
import { MINUTE } from "../../base/time";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { sharedNumberOf } from "./rules/numbers";
import type { OrderDoc } from "./rules/order-document";
import type { OrderRow } from "./rules/order-row";
import { normalizePhone } from "./rules/phones";
import { type OrderState, stateOf } from "./rules/state";

/** How often a customer has ordered at the branch, on whichever day. */
export interface CustomerOrders {
  total: number;
  voided: number;
  /** Every id and number under which a counted order may be known here. */
  ids: ReadonlySet<string>;
}

const CUSTOMER_ORDER_COUNT_TTL_MS = 5 * MINUTE;
const counts = new Map<string, { count: Promise<CustomerOrders>; at: number }>();

/** Asks the cloud once for all who want to know within some minutes. A count that failed is not kept. */
export function countCustomerOrders(phone: string, key: string): Promise<CustomerOrders> {
  const known = counts.get(key);
  if (known && performance.now() < known.at + CUSTOMER_ORDER_COUNT_TTL_MS) return known.count;
  const count = askCloud(phone, key);
  counts.set(key, { count, at: performance.now() });
  count.catch(() => counts.delete(key));
  return count;
}

async function askCloud(phone: string, key: string): Promise<CustomerOrders> {
  // the kit's other part takes each of a regular's orders into the device's copy, which holds up the till
  const { readMatches } = await import("../cloud/records");
  const { path } = branchCollection("orders");
  const wanted = [
    ["customerPhoneNormalized", key],
    ["customerPhone", key],
    ...(phone === key ? [] : [["customerPhone", phone]]),
    ["phone", phone],
  ] as [string, string][];
  const answers = await Promise.allSettled(
    wanted.map(([field, value]) => awaitAnswer(readMatches(path, { [field]: value }))),
  );
  const found = answers.flatMap((answer) => (answer.status === "fulfilled" ? [answer.value] : []));
  if (found.length === 0) throw new Error("The customer's orders could not be counted");
  const orders = found.flat().map(({ id, fields }): OrderDoc => ({ ...fields, id }));
  // a guest whose bill was split has ordered once
  const numbers = new Set(orders.map(sharedNumberOf));
  const numbersOf = (state: OrderState) =>
    new Set(orders.filter((order) => stateOf(order) === state).map(sharedNumberOf));
  const open = numbersOf("open");
  const voided = [...numbersOf("cancelled")].filter((number) => !open.has(number));
  const ids = orders.flatMap(({ id, clientOrderId }) => [textOf(id), textOf(clientOrderId)]);
  return { total: numbers.size, voided: voided.length, ids: new Set([...ids, ...numbers]) };
}

export interface Customer {
  name: string;
  phone: string;
  /** The phone as the customer's orders are counted by it; empty when there is none. */
  phoneKey: string;
}

export function customerOf(order: OrderRow): Customer {
  const phone = firstText(order.customerPhone, order.phone);
  const phoneKey = phone && (textOf(order.customerPhoneNormalized) || normalizePhone(phone));
  return { name: textOf(order.customerName), phone, phoneKey };
}
