import { type Cents, moneyText, readNumber } from "../../../base/money";
import { recordOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { sendMessage } from "../../../services/frames/frames";
import { hurry, QUEUES, tasksOfOrder } from "../../../services/outbox/tasks";
import { codeOf, type Run } from "../../../services/payments/card/reader";
import { type NewAttempt, startCharge, whenStarted } from "../../../services/payments/card/run";
import { change, getPayment, refuse, say } from "../state";

/** The cloud refuses to charge a card more than its order owes there. */
export function exceededBalance({ reply, attempt }: Run): boolean {
  const isOfOrder = attempt.orderId !== undefined && !attempt.charge.ending;
  return isOfOrder && codeOf(reply) === "AMOUNT_EXCEEDS_BALANCE_DUE";
}

/** What was changed on the order goes out at once, so that the cloud knows what is due before a card pays it. */
export function flushEdits(orderId: string): void {
  if (parent === window) hurry(QUEUES.orderEdits);
  else sendMessage(parent, "zuriz-ivere:payment:flush-edits", { orderId });
}

const TRIES = 4;

/**
 * Charges a card for an order of the cloud. While a change of it is still on its way there, the cloud knows the balance of
 * before: the same amount is tried again. Otherwise the cloud's balance is right, and that is charged. Each try is a charge
 * of its own, and none follows once nobody wants it any more. `chargeFor` describes one that pays the whole of a balance.
 */
export async function payBalance(
  attempt: NewAttempt,
  chargeFor: (balance: Cents) => NewAttempt,
  isWanted: () => boolean,
): Promise<void> {
  const isEdited = () =>
    [QUEUES.orderEdits, QUEUES.checkout].some((queue) => tasksOfOrder(queue, attempt.names).length > 0);
  // the change may arrive right behind the refusal
  const wasEdited = isEdited();
  const run = await whenStarted(startCharge(attempt));
  if (!exceededBalance(run) || !isWanted()) return;
  if (wasEdited || isEdited()) return tryAgain(attempt, isWanted);
  const balance = Math.max(0, Math.floor(readNumber(recordOf(run.reply.body).balanceDueCents) ?? 0));
  if (balance > 0) {
    change({ tender: { ...getPayment()?.tender, digits: String(balance) } });
    if (!exceededBalance(await whenStarted(startCharge(chargeFor(balance)))) || !isWanted()) return;
  }
  refuse(`Card amount cannot exceed remaining due ${moneyText(balance)}.`);
}

async function tryAgain(attempt: NewAttempt, isWanted: () => boolean): Promise<void> {
  for (let tries = 1; tries <= TRIES; tries++) {
    flushEdits(attempt.orderId!);
    say(`Edit syncing to server… retry ${tries}/${TRIES}`);
    await delay(1.5 * SECOND * tries);
    if (!isWanted()) return;
    say("");
    if (!exceededBalance(await whenStarted(startCharge(attempt))) || !isWanted()) return;
  }
  refuse("Edit is still syncing. Please wait a moment and tap Card again.");
}
