import type { Cents } from "../../../base/money";
import { keysWith, readJson, readText, remove, type Stored } from "../../../base/store";
import { asRecord, isRecord, textOf } from "../../../base/text";
import { findRestaurantContext } from "../../identity/context";
import { writeForSure } from "../../outbox/headroom";
import { noteChange } from "../../outbox/journal";
import type { PaymentWork } from "../../outbox/rules/work";
import type { OpenCharge } from "../rules/card/tap";

/** A charge on record, from before its first request until it is booked or certain that there is none. */
export interface CardAttempt extends OpenCharge {
  /** Stands in all requests of this charge: the cloud makes one for each key. */
  key: string;
  names: string[];
  displayNumber: string;
  uid: string;
  branch: string;
  /** The reader that the cloud drives, or that of an Android terminal. */
  road: "cloud" | "android";
  /** The cloud's order, when the charge is made for it and not for a reference that the order follows to. */
  orderId?: string;
  /** Later requests go where the first went. */
  isTest: boolean;
  amountCents: Cents;
  /** As the tap made it: what it pays, and its fees. */
  payment: PaymentWork;
  at: number;
}

const ATTEMPTS = "ps:cardAttempt:v1:";

/** The charges on record for this account and branch. Those of others stay where they are. */
export function listAttempts(): CardAttempt[] {
  const context = findRestaurantContext();
  return keysWith(ATTEMPTS)
    .map((key) => readJson(key, decode))
    .filter((attempt) => attempt !== undefined)
    .filter(({ uid, branch }) => uid === context?.uid && branch === context.branch);
}

/** Keeps a charge on record, also through a power cut: the guest may have paid meanwhile. */
export function keepAttempt(attempt: CardAttempt): Stored {
  const key = ATTEMPTS + attempt.key;
  // in another window somebody may have taken cash all the same
  const isAccepted = attempt.isAccepted || readJson(key, decode)?.isAccepted;
  const text = JSON.stringify({ ...attempt, ...(isAccepted && { isAccepted }) });
  if (readText(key) === text) return "stored";
  const stored = writeForSure(key, text);
  if (stored === "stored") noteChange(key);
  return stored;
}

export function forgetAttempt(attempt: CardAttempt): void {
  const key = ATTEMPTS + attempt.key;
  remove(key);
  noteChange(key);
}

function decode(value: unknown): CardAttempt | undefined {
  const attempt = asRecord(value);
  const isAttempt =
    attempt && textOf(attempt.key) !== "" && Array.isArray(attempt.names) && isRecord(attempt.charge);
  return isAttempt && isRecord(attempt.payment) ? (value as CardAttempt) : undefined;
}
