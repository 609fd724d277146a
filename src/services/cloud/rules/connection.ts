import { messageOf, recordOf, wordOf } from "../../../base/text";
import { LateError } from "../../../base/wait";

const CODES = ["unavailable", "deadline-exceeded", "network-request-failed", "aborted"];
const WORDS = /offline|network|internet|timed out|failed to get document|failed to fetch/i;

/**
 * Whether the kit for the cloud's database has given up for good: it found no room on the device, or the browser has lost the
 * device's copy. An error in words for staff has the kit's own as its cause.
 */
export function isDeadDatabase(error: unknown): boolean {
  const { cause } = recordOf(error);
  return (
    /INTERNAL ASSERTION FAILED|IndexedDB transaction|Indexed Database server/.test(messageOf(error)) ||
    (cause !== undefined && isDeadDatabase(cause))
  );
}

/** Whether the connection failed rather than that something was refused. */
export function isLikelyTransientNetworkError(error: unknown): boolean {
  return (
    error instanceof LateError || CODES.includes(wordOf(recordOf(error).code)) || WORDS.test(messageOf(error))
  );
}
