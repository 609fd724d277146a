import { isRecord, messageOf, textOf } from "../../base/text";
import { callFunction } from "./client";
import type { AnswerOf, FunctionName, RequestOf } from "./rules/functions";

/** The others say "Cloud <name> failed". */
const FAILURES: { [Name in FunctionName]?: string } = {
  placeOrder: "Cloud order placement failed",
  updateOrderPayment: "Cloud payment update failed",
  calculateOrderTotal: "Cloud pricing calculation failed",
};

/** Calls once. Whoever must not lose the work puts it into an outbox, which calls again. */
export async function callCloud<Name extends FunctionName>(
  name: Name,
  request: RequestOf<Name>,
  limitMs?: number,
): Promise<AnswerOf<Name>> {
  try {
    return await callFunction(name, request, limitMs);
  } catch (error) {
    console.error(`[CLOUD] ${name} failed:`, error);
    const reason = (name === "createRestaurantConnectAccount" && detailsOf(error)) || messageOf(error);
    throw new Error(`${FAILURES[name] ?? `Cloud ${name} failed`}: ${reason}`, { cause: error });
  }
}

/** What the payment provider said, where the cloud passes it on. */
function detailsOf(error: unknown): string {
  return isRecord(error) ? textOf(error.details) : "";
}
