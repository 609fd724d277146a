import { isRecord, messageOf, textOf } from "../../base/text";
import { LateError } from "../../base/wait";
import type { Failure } from "./rules/task";

/** Thrown by a handler whose task has to wait for something else, such as the order that it changes. */
export class NotYetError extends Error {
  override name = "NotYetError";
}

/** Thrown by a handler that knows by the cloud's words that it will never take the task, whatever code came with them. */
export class RefusedError extends Error {
  override name = "RefusedError";
}

/**
 * What the cloud kit reports when nobody has looked at the order itself: no network, a crash, a sign-in that is not
 * ready, an account without the permission, a cloud over its quota or its rate.
 */
const UNDECIDED =
  /(^|\/)(unavailable|deadline-exceeded|internal|cancelled|aborted|unauthenticated|permission-denied|resource-exhausted)$/;
/** A function has looked at the order and said no. It would say the same again. */
const DECIDED = /(^|\/)(failed-precondition|invalid-argument|out-of-range|already-exists|not-found)$/;

export function failureOf(error: unknown): Failure {
  const decision = findCause(error, isDecision);
  return {
    message: messageOf(decision ?? error) || "Unknown error",
    unanswered: findCause(error, isUndecided) !== undefined,
    isFinal: decision !== undefined,
  };
}

/** The cloud was not reached, as far as one can tell. */
export function isUnreached(error: unknown): boolean {
  const isSilence = (cause: unknown) =>
    cause instanceof LateError || /(^|\/)(unavailable|deadline-exceeded|internal)$/.test(codeOf(cause));
  return findCause(error, isSilence) !== undefined;
}

/** Whether others have changed the same order first. A change on top of theirs can be taken at once. */
export function isOvertaken(error: unknown): boolean {
  return findCause(error, (cause) => /(^|\/)aborted$/.test(codeOf(cause))) !== undefined;
}

/** Whether the cloud has something else already under the id of what was to be made. */
export function isTaken(error: unknown): boolean {
  return findCause(error, (cause) => /(^|\/)already-exists$/.test(codeOf(cause))) !== undefined;
}

function isUndecided(error: unknown): boolean {
  return error instanceof LateError || error instanceof NotYetError || UNDECIDED.test(codeOf(error));
}

/** A function that is missing, as during an update of the cloud, has the same codes and no sentence. */
function isDecision(error: unknown): boolean {
  if (error instanceof RefusedError) return true;
  return DECIDED.test(codeOf(error)) && /\s/.test(messageOf(error).trim());
}

const codeOf = (error: unknown) => (isRecord(error) ? textOf(error.code) : "");

/** The error itself, or the one behind it. */
function findCause(error: unknown, is: (error: unknown) => boolean): unknown {
  if (is(error)) return error;
  return isRecord(error) && error.cause !== undefined ? findCause(error.cause, is) : undefined;
}
