import { type Cents, readNumber } from "../../../../base/money";
import { firstText, recordOf, textOf } from "../../../../base/text";
import type { ChargeEvent } from "./charge";

/** A reply of the card endpoints. Without `http` there was none. */
export interface Reply {
  http?: number;
  body?: unknown;
}

export interface Started {
  event: ChargeEvent & ("started" | "refused" | "lost");
  intentId?: string;
}

/**
 * What became of a start. `isSearch`: it only looks for an earlier one whose answer was lost. Then a refusal of this
 * device, or of too many requests, says nothing about the earlier one; a refusal of the charge itself does.
 */
export function readStart({ http = 0, body }: Reply, isSearch = false): Started {
  const reply = recordOf(body);
  const intentId = textOf(recordOf(reply.payment_intent).id);
  const isAnswered = http >= 200 && http < 300;
  if (isAnswered && reply.ok === true && intentId) return { event: "started", intentId };
  const code = textOf(reply.error).toUpperCase();
  const isRefused = (http >= 400 && http < 500) || (isAnswered && reply.ok === false && code !== "");
  const isOfCharge = code.startsWith("AMOUNT_") || code === "CARD_PAYMENT_ALREADY_IN_PROGRESS";
  return { event: isRefused && (!isSearch || isOfCharge) ? "refused" : "lost" };
}

/** What the card processor says of a charge. */
export function readStatus(answer: unknown): ChargeEvent {
  const { status, charge, lastPaymentError } = recordOf(answer);
  const { paid, status: chargeStatus } = recordOf(charge);
  if (status === "succeeded" || paid === true || chargeStatus === "succeeded") return "succeeded";
  if (status === "canceled") return "canceled";
  if (status !== "requires_payment_method") return "unknown";
  const { code, declineCode, message } = recordOf(lastPaymentError);
  return firstText(code, declineCode, message) ? "declined" : "waits";
}

/** The tip that a guest added at the reader. */
export function readTip(answer: unknown): Cents {
  const reply = recordOf(answer);
  const charge = recordOf(reply.charge);
  const intent = recordOf(reply.payment_intent);
  const ofAmount = (from: Record<string, unknown>) => recordOf(from.amount_details).tip;
  // some answers have the tip in one place, and 0 in the others
  const tip = firstCents(reply.tipCents) || firstCents(ofAmount(reply), ofAmount(charge), ofAmount(intent));
  if (tip) return tip;
  const paid = firstCents(reply.totalPaidCents, reply.amount, charge.amount, intent.amount);
  const net = firstCents(reply.netCents);
  return paid === undefined || net === undefined ? 0 : Math.max(0, paid - net);
}

function firstCents(...values: unknown[]): Cents | undefined {
  const first = values.map(readNumber).find((value) => value !== undefined);
  return first === undefined ? undefined : Math.max(0, Math.round(first));
}

const APPROVED = ["succeeded", "success", "approved", "paid"];
const CANCELLED = ["canceled", "cancelled", "user_canceled", "user_cancelled"];

/** Some versions of the terminal's app answer with text: a record as JSON, or one word. */
function recordOfPay(answer: unknown): Record<string, unknown> {
  if (typeof answer !== "string") return recordOf(answer);
  try {
    return recordOf(JSON.parse(answer));
  } catch {
    return { status: answer };
  }
}

/** Why the reader of an Android terminal has not taken the card. */
export function readPayProblem(answer: unknown): string {
  const { error, message } = recordOfPay(answer);
  return firstText(error, message, "Card was not approved.");
}

/** The charge that was made, where the app names it. The card processor reports it by this id, too. */
export function readPayIntent(answer: unknown): string {
  const { paymentIntentId, payment_intent_id, paymentIntent, intentId } = recordOfPay(answer);
  return firstText(paymentIntentId, payment_intent_id, paymentIntent, intentId);
}

/** What the reader of an Android terminal answers once a guest has paid, or has not. */
export function readPay(answer: unknown): ChargeEvent {
  const reply = recordOfPay(answer);
  const outcome = firstText(reply.status, reply.result, reply.outcome, reply.state).toLowerCase();
  if (reply.approved === true || reply.success === true || APPROVED.includes(outcome)) return "succeeded";
  const isCancelled =
    [reply.canceled, reply.cancelled, reply.cancel].includes(true) || CANCELLED.includes(outcome);
  return isCancelled ? "back" : "declined";
}
