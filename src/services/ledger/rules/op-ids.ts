/*
 * Builds the ids under which the ledger keeps its operations, so that a repeated id counts once.
 * `makeOpId` chooses the form by operation type. A card payment's id depends on the payment alone;
 * the others carry device, sequence, time and random text, so recording twice gives two
 * operations.
 */
import { randomText } from "../../../base/ids";
import type { NewOp } from "./operations";
import { toText, wholeAmount } from "./values";

/** `<prefix>_<device>_<sequence>_<milliseconds>_<random>` */
export function makeClientOpId(
  prefix: string,
  deviceId: string,
  localSeq: number,
  nonce = randomText(10),
): string {
  const device = clean(deviceId) || "device";
  return `${clean(prefix) || "op"}_${device}_${wholeAmount(localSeq)}_${Date.now()}_${clean(nonce)}`;
}

export function makeCashOpId(deviceId: string, localSeq: number): string {
  return makeClientOpId("cash", deviceId, localSeq);
}

export function makeLifecycleOpId(label: string, deviceId: string, localSeq: number): string {
  return makeClientOpId(clean(label).toLowerCase() || "life", deviceId, localSeq);
}

export function makeVoidOpId(paymentOpId: string, deviceId: string, localSeq: number): string {
  // The prefix is cleaned and cut to 120 characters again, so a very long payment id loses its end
  // here; `payload.paymentOpId` is what names the payment.
  return makeClientOpId(`void_${clean(paymentOpId) || "unknown"}`, deviceId, localSeq);
}

/** The same for whoever records the payment, so that it counts once. */
export function makeStripeCardOpId(paymentIntentId: string): string {
  const id = clean(paymentIntentId);
  if (id === "") throw new Error("paymentIntentId is required");
  // `opsOfChange` derives the same id to name the payment that a void takes back, so the form must
  // stay the same for both.
  return `stripe_${id}`;
}

/** The id for a new operation of this device. */
export function makeOpId({ type, payload }: NewOp, deviceId: string, localSeq: number): string {
  if (type === "RECORD_CARD_PAYMENT") return makeStripeCardOpId(payload.paymentIntentId);
  if (type === "RECORD_CASH_PAYMENT") return makeCashOpId(deviceId, localSeq);
  if (type === "VOID_PAYMENT") return makeVoidOpId(payload.paymentOpId, deviceId, localSeq);
  // `MARK_READY` from device `till` with sequence 7 begins `mark_ready_till_7_`.
  return makeLifecycleOpId(type, deviceId, localSeq);
}

function clean(part: unknown): string {
  return toText(part)
    .replace(/[^\w:-]/g, "_")
    .slice(0, 120);
}
