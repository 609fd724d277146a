import type { Tender } from "../../../orders/rules/order-document";
import type { Charge } from "./charge";

/** A charge that has not ended, as a tap on Card or Cash has to know it. */
export interface OpenCharge {
  /** Every id of its order. */
  names: readonly string[];
  /** Somebody took cash although it was open. */
  isAccepted?: boolean;
  charge: Charge;
}

export interface Tap {
  tender: Tender;
  /** Every id of the order that is to be paid. */
  names: readonly string[];
}

/**
 * - `take`: nothing is in the way.
 * - `refuse`: a guest stands at the reader.
 * - `settle`: end what is in the way, wait for it a little, and check again.
 * - `wait`, `ask`: it did not end. A card has to wait for it; for cash a person decides.
 */
export type TapAnswer = "take" | "refuse" | "settle" | "wait" | "ask";

/** Asked before any money is taken, so that no guest pays twice. */
export function checkTap(tap: Tap, open: readonly OpenCharge[], isSettled = false): TapAnswer {
  const isRefused = open.some((one) => !one.charge.ending && (tap.tender === "card" || isChargeOf(tap, one)));
  if (isRefused) return "refuse";
  if (inTheWay(tap, open).length === 0) return "take";
  if (!isSettled) return "settle";
  return tap.tender === "card" ? "wait" : "ask";
}

/** The charges that have to end first. */
export function inTheWay<T extends OpenCharge>(tap: Tap, open: readonly T[]): T[] {
  return open.filter((one) => {
    if (tap.tender === "cash") return isChargeOf(tap, one) && !one.isAccepted;
    return isChargeOf(tap, one) || one.charge.reader !== "released";
  });
}

function isChargeOf({ names }: Tap, charge: OpenCharge) {
  return charge.names.some((name) => names.includes(name));
}
