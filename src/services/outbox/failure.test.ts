/*
 * Checks how failureOf sorts errors into undecided, refused and failed. The cloud's errors sit
 * behind an outer error without a code, so their rows also test the search through the causes.
 */
import { expect, test } from "vitest";
import { LateError } from "../../base/wait";
import { failureOf, NotYetError } from "./failure";

/** As `callCloud` passes on what the kit reports. */
const cloudSays = (code: string, message: string) =>
  new Error(`Cloud order placement failed: ${message}`, {
    cause: Object.assign(new Error(message), { code: `functions/${code}` }),
  });

// The missing function has a code that could refuse, but its message is one word without a space,
// so it counts as no decision.
test.each<[string, Error, "undecided" | "refused" | "failed"]>([
  ["a late answer", new LateError("placeOrder timed out after 12000ms"), "undecided"],
  ["an order that has to come first", new NotYetError("The order comes first"), "undecided"],
  ["a cloud over its quota", cloudSays("resource-exhausted", "Quota exceeded."), "undecided"],
  ["an account without the permission", cloudSays("permission-denied", "No access."), "undecided"],
  ["a closed kitchen", cloudSays("failed-precondition", "The kitchen is closed."), "refused"],
  ["a function that is missing for a moment", cloudSays("not-found", "not-found"), "failed"],
  ["a fault of our own", new TypeError("order is undefined"), "failed"],
])("%s", (_, error, outcome) => {
  const { unanswered, isFinal } = failureOf(error);
  expect(unanswered ? "undecided" : isFinal ? "refused" : "failed").toBe(outcome);
});
