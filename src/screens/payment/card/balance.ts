import { moneyText, readNumber } from "../../../base/money";
import { recordOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { QUEUES, tasksOfOrder } from "../../../services/outbox/tasks";
import { codeOf, type Run } from "../../../services/payments/card/reader";
import { type NewAttempt, startCharge, whenEnded } from "../../../services/payments/card/run";
import { change, getPayment, say } from "../state";

/** The cloud refuses to charge a card more than its order owes there. */
export function exceededBalance({ reply, attempt }: Run): boolean {
  return attempt.orderId !== undefined && codeOf(reply) === "AMOUNT_EXCEEDS_BALANCE_DUE";
}

const TRIES = 4;

/**
 * Charges a card for an order of the cloud. While a change of it is still on its way there, the cloud knows the balance of
 * before: the same amount is tried again. Otherwise the cloud's balance is right. Each try is a charge of its own.
 */
export async function payBalance(attempt: NewAttempt, isShown: () => boolean): Promise<void> {
  const run = startCharge(attempt);
  // from the reader on it goes its own way
  const isRefused = async (tried: Run) => exceededBalance(await whenEnded(tried));
  if (!(await isRefused(run))) return;
  const isEdited = () =>
    [QUEUES.orderEdits, QUEUES.checkout].some((queue) => tasksOfOrder(queue, attempt.names).length > 0);
  if (isEdited()) {
    for (let tries = 1; tries <= TRIES; tries++) {
      if (isShown()) say(`Edit syncing to server… retry ${tries}/${TRIES}`);
      await delay(1.5 * SECOND * tries);
      if (!isShown() || !(await isRefused(startCharge(attempt)))) return;
    }
    say("Edit is still syncing. Please wait a moment and tap Card again.", true);
    return;
  }
  const balance = Math.floor(readNumber(recordOf(run.reply.body).balanceDueCents) ?? 0);
  const payment = getPayment();
  if (!isShown() || !payment) return;
  change({ tender: { ...payment.tender, digits: balance > 0 ? String(balance) : "" } });
  say(`Card amount cannot exceed remaining due ${moneyText(balance)}.`, true);
}
