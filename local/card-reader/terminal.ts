/*
 * Answers the two calls that come before a terminal takes a card: one hands out a random token,
 * the other opens a charge for an order. The second checks the request first and then does all
 * that depends on stored state in one transaction, so no other payment can come between the check
 * of what is due and the new charge. The charge starts with isAtReader set, which puts it before
 * the guest.
 */
import { randomBytes } from "node:crypto";
import { moneyText } from "../../src/base/money";
import { textOf } from "../../src/base/text";
import { dueOf } from "../../src/services/payments/rules/due";
import { branchOf } from "../functions/caller";
import { findOrder, readBranchSettings } from "../functions/orders/store";
import { type CallableFunction, Refusal } from "../functions/types";
import { addCharge, answerBefore, freeReader, keepAnswer, markAsCardOrder, requestOf } from "./charges";

/** What the reader of an Android terminal needs before it takes a card. The reader's page then stands in for it. */
export const createM2ConnectionToken: CallableFunction<"createM2ConnectionToken"> = () => ({
  secret: `pst_${randomBytes(16).toString("hex")}`,
});

export const createM2PaymentIntent: CallableFunction<"createM2PaymentIntent"> = async (data, context) => {
  const branch = branchOf(data, context);
  const { id: orderId } = findOrder(context.database, branch, data.orderId);
  const amountCents = Number(data.amountCents);
  // Text such as "1250" passes as 1250; 12.5, 0 and a missing amount, which becomes NaN, are
  // refused.
  if (!Number.isSafeInteger(amountCents) || amountCents <= 0) {
    throw new Refusal("invalid-argument", "The amount of a card payment is whole cents.");
  }
  const place = { branch, deviceId: textOf(data.deviceId), reference: orderId, orderId };
  const key = textOf(data.idempotencyKey);
  const request = requestOf(place, key);
  const id = await context.database.transaction((transaction) => {
    // Must come before the check of what is due: a repeated request gets its first charge back,
    // even if that has been paid since. Without a key each call adds a charge.
    const before = key && answerBefore(transaction, request);
    if (before) return textOf(before.id);
    // another till may have taken the money a moment ago
    const found = findOrder(transaction, branch, orderId);
    const { due } = dueOf(found.order, "card", readBranchSettings(transaction, branch).serviceFees);
    if (amountCents > due) {
      throw new Refusal("failed-precondition", `Card amount cannot exceed remaining due ${moneyText(due)}.`);
    }
    // Runs before addCharge, so that the new charge is not yet there to be taken off the reader.
    if (place.deviceId !== "") freeReader(transaction, place);
    markAsCardOrder(transaction, found);
    const charge = addCharge(transaction, { ...place, amountCents, isAtReader: true, at: context.now() });
    if (key) keepAnswer(transaction, request, { id: charge.id });
    return charge.id;
  });
  // The secret is new on each call, also when a repeated request gets the same id.
  return { clientSecret: `${id}_secret_${randomBytes(8).toString("hex")}`, paymentIntentId: id };
};
