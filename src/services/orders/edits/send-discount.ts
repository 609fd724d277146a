import { randomUuid } from "../../../base/ids";
import type { RequestOf } from "../../cloud/rules/functions";

type Discount = RequestOf<"setOrderDiscount">;

/** The reason of an edit that gives an order back the discount that it had: nobody has saved anything. */
export const DISCOUNT_PUT_BACK = "discount_put_back";

/** By order, the requests that nobody has confirmed. They may still arrive. */
const unconfirmed = new Map<string, string[]>();

/** For an edit that says the discount, too: what comes late of them must not undo it. */
export function insteadOfDiscounts(orderId: string): { insteadOf?: readonly string[] } {
  const insteadOf = unconfirmed.get(orderId);
  return insteadOf ? { insteadOf } : {};
}

/**
 * Gives an order a discount through `send`, which may ask more than once. What comes late of it undoes no newer one: each
 * request has a name, and says which earlier ones it takes the place of.
 */
export async function sendDiscount<Answer>(
  discount: Discount,
  send: (request: Discount) => Promise<Answer>,
): Promise<Answer> {
  const { orderId } = discount;
  const idempotencyKey = randomUuid();
  const insteadOf = unconfirmed.get(orderId) ?? [];
  const settled = [...insteadOf, idempotencyKey];
  unconfirmed.set(orderId, settled);
  const answer = await send({ ...discount, idempotencyKey, insteadOf });
  // a newer one may have been sent meanwhile
  const left = (unconfirmed.get(orderId) ?? []).filter((key) => !settled.includes(key));
  if (left.length > 0) unconfirmed.set(orderId, left);
  else unconfirmed.delete(orderId);
  return answer;
}
