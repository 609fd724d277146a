import { readNumber } from "../../base/money";
import { asRecord, firstText, recordOf, textOf, wordOf } from "../../base/text";
import { MINUTE } from "../../base/time";
import { callFunction } from "../cloud/client";
import type { ChannelFunctions } from "../cloud/rules/channel-functions";
import type { AnswerOf, RequestOf } from "../cloud/rules/functions";

/** A platform takes minutes over what the cloud passes on to it. */
export const PLATFORM_LIMIT = 10 * MINUTE;

export function callChannel<Name extends keyof ChannelFunctions>(
  name: Name,
  request: RequestOf<Name>,
  limitMs = PLATFORM_LIMIT,
): Promise<AnswerOf<Name>> {
  return callFunction(name, request, limitMs);
}

/**
 * What a failed call says: the platform's own words if it has any, with what it can be asked about them by. "internal" says
 * nothing to anybody.
 */
export function getFirebaseCallableErrorMessage(error: unknown, fallback: string): string {
  const { details: said, message } = recordOf(
    error instanceof Error ? { ...error, message: error.message } : error,
  );
  const details = asRecord(said);
  const texts = [recordOf(details?.uberBody).message, details?.message, details?.path, said, message];
  const text = firstText(...texts.filter((each) => wordOf(each) !== "internal"), fallback);
  const { status, requestId } = details ?? {};
  const marks = [
    ...(readNumber(status) === undefined ? [] : [`HTTP ${readNumber(status)}`]),
    ...(textOf(requestId) !== "" ? [`request_id=${textOf(requestId)}`] : []),
  ];
  return marks.length > 0 ? `${text} (${marks.join(" | ")})` : text;
}
