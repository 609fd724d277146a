import { randomUuid } from "../../../base/ids";
import { readJson, writeJson } from "../../../base/store";
import type { RequestOf } from "../../cloud/rules/functions";
import { type DetailsBefore, detailsBefore, joinDetailsBefore } from "../rules/edits/details";

type Discount = RequestOf<"setOrderDiscount">;

/** The reason of an edit that gives an order back the discount that it had: nobody has saved anything. */
export const DISCOUNT_PUT_BACK = "discount_put_back";

/**
 * The requests that nobody has confirmed, each with its order. They may still arrive, so every window of the device has to know
 * of them: the board and the order screen both give discounts.
 */
const UNCONFIRMED = "ps:unconfirmedDiscounts:v1";
const MOST_KNOWN = 50;

/** Older versions have not noted which discount it was. */
type Unconfirmed = [orderId: string, idempotencyKey: string, wanted?: DetailsBefore][];

const listUnconfirmed = () =>
  readJson(UNCONFIRMED, (value) => (Array.isArray(value) ? (value as Unconfirmed) : undefined)) ?? [];

const unconfirmedOf = (orderId: string) =>
  listUnconfirmed().flatMap(([id, key]) => (id === orderId ? key : []));

/** For an edit that says the discount, too: no earlier discount that comes late may undo it. */
export function insteadOfDiscounts(orderId: string): { insteadOf?: readonly string[] } {
  const insteadOf = unconfirmedOf(orderId);
  return insteadOf.length > 0 ? { insteadOf } : {};
}

/** The discounts that the order may have by now, though this device has heard no answer: nobody else has given them. */
export const unconfirmedDiscounts = (orderId: string): DetailsBefore =>
  joinDetailsBefore(...listUnconfirmed().map(([id, , wanted]) => (id === orderId ? wanted : undefined)));

/**
 * Gives an order a discount through `send`, which may ask more than once. A request that comes late undoes no newer discount:
 * each has a name, and says which earlier ones it takes the place of.
 */
export async function sendDiscount<Answer>(
  discount: Discount,
  send: (request: Discount) => Promise<Answer>,
): Promise<Answer> {
  const { orderId } = discount;
  const idempotencyKey = randomUuid();
  const insteadOf = unconfirmedOf(orderId);
  const terms = { discountType: discount.type, discountValue: discount.value };
  const sent = [orderId, idempotencyKey, detailsBefore(terms, terms)];
  writeJson(UNCONFIRMED, [...listUnconfirmed(), sent].slice(-MOST_KNOWN));
  const answer = await send({ ...discount, idempotencyKey, insteadOf });
  // a newer discount may have been sent meanwhile
  const settled = [...insteadOf, idempotencyKey];
  writeJson(
    UNCONFIRMED,
    listUnconfirmed().filter(([, key]) => !settled.includes(key)),
  );
  return answer;
}
