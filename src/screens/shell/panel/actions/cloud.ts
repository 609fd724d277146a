import { SECOND } from "../../../../base/time";
import { delay, withLimit } from "../../../../base/wait";
import { callCloud } from "../../../../services/cloud/functions";
import type { AnswerOf, RequestOf } from "../../../../services/cloud/rules/functions";
import { sendDiscount } from "../../../../services/orders/edits/send-discount";
import { failureOf } from "../../../../services/outbox/failure";

/** What Split, Merge and Discount need of the cloud while it changes an order. */

type BillFunction = "splitOrder" | "mergeOrders" | "setOrderDiscount";
const TRIES = 3;

/**
 * The cloud carries out the same request once, so a lost answer is asked for again. With a limit only as long as that
 * leaves time, and what has not arrived by then is taken back.
 */
export async function changeBills<Name extends BillFunction>(
  name: Name,
  request: RequestOf<Name>,
  limitMs = Number.POSITIVE_INFINITY,
): Promise<AnswerOf<Name>> {
  const end = performance.now() + limitMs;
  for (let tries = 1; ; tries++) {
    try {
      const attemptMs = Math.min(12 * SECOND, end - performance.now());
      return await withLimit(callCloud(name, request, attemptMs), attemptMs, UNKNOWN);
    } catch (error) {
      if (!failureOf(error).unanswered) throw error;
      if (tries === TRIES || performance.now() + PAUSE >= end) throw new Error(UNKNOWN, { cause: error });
      await delay(PAUSE);
    }
  }
}

const PAUSE = 2 * SECOND;

export const setDiscount = (discount: RequestOf<"setOrderDiscount">, limitMs?: number) =>
  sendDiscount(discount, (request) => changeBills("setOrderDiscount", request, limitMs));

const UNKNOWN =
  "the cloud does not answer. Once the connection is back, the board shows whether it was done.";
