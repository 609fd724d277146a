import { isRecord, messageOf } from "../../base/text";
import { LateError } from "../../base/wait";
import type { Failure } from "./rules/task";

/** Thrown by a handler whose task has to wait for something else, such as the order that it changes. */
export class NotYetError extends Error {
  override name = "NotYetError";
}

/** Thrown by a handler when the cloud has decided against the task, and would again. */
export class RefusedError extends Error {
  override name = "RefusedError";
}

/** What the cloud kit reports when no function has decided: no network, a crash, a sign-in that is not ready. */
const UNDECIDED = /(^|\/)(unavailable|deadline-exceeded|internal|cancelled|aborted|unauthenticated)$/;

export function failureOf(error: unknown): Failure {
  return {
    message: messageOf(error) || "Unknown error",
    unanswered: isUnanswered(error),
    isFinal: error instanceof RefusedError,
  };
}

function isUnanswered(error: unknown): boolean {
  if (error instanceof LateError || error instanceof NotYetError) return true;
  if (!isRecord(error)) return false;
  return (typeof error.code === "string" && UNDECIDED.test(error.code)) || isUnanswered(error.cause);
}
