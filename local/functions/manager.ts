/*
 * Both callables maintain, in the account's document, the branches that a single sign-in covers.
 * The entry is keyed by the session claim of the caller's token. One writes it after finding the
 * restaurant in the caller's own record; the other removes it and records the session as ended.
 */
import { isRecord, textOf } from "../../src/base/text";
import { recordBranches } from "../auth/accounts";
import { ACCOUNTS, ENDED_SESSIONS } from "../auth/secrets";
import { DELETE_FIELD, type Fields } from "../database/types";
import { type CallableFunction, Refusal } from "./types";

/** Ties a manager's sign-in to one of his restaurants; its tokens carry the branches from the next refresh on. */
export const setManagerSessionScope: CallableFunction<"setManagerSessionScope"> = async (data, context) => {
  const { uid, claims } = context.caller;
  const restaurants = context.database.get(`restaurants/${uid}`)?.fields.managerRestaurants;
  const wanted = textOf(data.restaurantUid);
  // An entry without a uid reads as empty text, so an empty request must match nothing instead of
  // the first such entry.
  const restaurant = (Array.isArray(restaurants) ? restaurants : []).find(
    (entry): entry is Fields => isRecord(entry) && wanted !== "" && textOf(entry.uid) === wanted,
  );
  const branches = restaurant ? recordBranches(restaurant) : [];
  if (branches.length === 0) {
    throw new Refusal("permission-denied", "This restaurant is not one of yours, or it has no branch yet.");
  }
  await context.database.transaction((transaction) => {
    transaction.merge(`${ACCOUNTS}/${uid}`, { scopes: { [textOf(claims.session)]: branches } });
  });
  return {};
};

/** Every logout calls this last: the sign-in's tokens count no more. */
export const clearManagerSessionScope: CallableFunction<"clearManagerSessionScope"> = async (_, context) => {
  const { uid, claims } = context.caller;
  const session = textOf(claims.session);
  // One transaction, so that no session is marked as ended while its branches still stand in the
  // account.
  await context.database.transaction((transaction) => {
    transaction.merge(`${ACCOUNTS}/${uid}`, { scopes: { [session]: DELETE_FIELD } });
    transaction.set(`${ENDED_SESSIONS}/${session}`, { uid });
  });
  return {};
};
