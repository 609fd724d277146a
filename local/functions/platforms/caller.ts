import { randomText } from "../../../src/base/ids";
import type { ChannelFailure } from "../../../src/services/cloud/rules/channel-functions";
import { isKiosk } from "../../access/rules";
import type { Fields } from "../../database/types";
import { branchOf } from "../caller";
import { type FunctionContext, Refusal } from "../types";

export const newRequestId = () => `req_${randomText(12)}`;

/** A platform refuses: beside what staff read stand its own words, and by which number it can be asked about it. */
export function platformRefusal(message: string, status: number): Refusal {
  const details: ChannelFailure = { uberBody: { message }, status, requestId: newRequestId() };
  return new Refusal(status === 404 ? "not-found" : "failed-precondition", message, details);
}

/** A kiosk stands among guests: it has no business with what the restaurant sells elsewhere. */
export function channelBranchOf(data: Fields, context: FunctionContext): string {
  if (isKiosk(context.caller)) {
    throw new Refusal("permission-denied", "A kiosk may not change what is sold elsewhere.");
  }
  return branchOf(data, context);
}
