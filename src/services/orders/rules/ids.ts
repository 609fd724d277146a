import { textOf } from "../../../base/text";

/**
 * Whether a device made this id. Every other id is an order's document in the cloud, also one that begins with
 * `ord_`: the tickets of a split order have such.
 */
export function isLikelyLocalId(id: unknown): boolean {
  return /^(loc|draft|client|kv2)_/i.test(textOf(id));
}

/** The entry of the branch's security log that says who has deleted the order. */
export const deletionEntryOf = (orderId: string) => `deleted_${orderId}`;

/** What an order number says within its day: "#20260118-007-b" and "7-B" are both "7-B". */
export function normalizeOrderNumber(value: unknown): string {
  const text = textOf(value).replace(/^#/, "").toUpperCase();
  const [, counter, suffix = ""] = /^(?:\d{8}-)?(\d+)(-[A-Z\d]+)?$/.exec(text) ?? [];
  return counter === undefined ? text : `${Number(counter)}${suffix}`;
}
