import { type Cents, moneyText, readNumber } from "../../../base/money";
import { recordOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { sendMessage } from "../../../services/frames/frames";
import { isEditWaiting, untilEditsAreSaved } from "../../../services/orders/edits/waiting-edit";
import { hurry, QUEUES } from "../../../services/outbox/tasks";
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
 * Charges a card for an order of the cloud, which books it at once: what was changed on the order goes first. Then the
 * cloud's balance is right, and that is charged. Each try is a charge of its own, and none follows once nobody wants it any
 * more. `chargeFor` describes one that pays the whole of a balance.
 */
export async function payBalance(
  attempt: NewAttempt,
  chargeFor: (balance: Cents) => NewAttempt,
  isWanted: () => boolean,
): Promise<void> {
  if (!(await areEditsSaved(attempt, isWanted))) return;
  const run = await whenStarted(startCharge(attempt));
  if (!exceededBalance(run) || !isWanted()) return;
  const balance = Math.max(0, Math.floor(readNumber(recordOf(run.reply.body).balanceDueCents) ?? 0));
  if (balance > 0) {
    change({ tender: { ...getPayment()?.tender, digits: String(balance) } });
    if (!exceededBalance(await whenStarted(startCharge(chargeFor(balance)))) || !isWanted()) return;
  }
  refuse(`Card amount cannot exceed remaining due ${moneyText(balance)}.`);
}

/** Answers false when it takes too long, or nobody wants to pay any more. */
async function areEditsSaved({ names, orderId }: NewAttempt, isWanted: () => boolean): Promise<boolean> {
  for (let tries = 1; isEditWaiting(names); tries++) {
    if (tries > TRIES) {
      refuse("Edit is still syncing. Please wait a moment and tap Card again.");
      return false;
    }
    flushEdits(orderId!);
    say(`Edit syncing to server… retry ${tries}/${TRIES}`);
    await untilEditsAreSaved(names, 1.5 * SECOND * tries);
    if (!isWanted()) return false;
    say("");
  }
  return true;
}
