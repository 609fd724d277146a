/*
 * Runs print jobs through the filter and compares what is left, then pins the drawer job's exact
 * bytes.
 */
import { afterEach, expect, test, vi } from "vitest";
import { DRAWER_JOB, toBytes } from "./escpos";
import { stripCashDrawerKick } from "./guard";

// Without this, the warn spy would carry its calls from one row into the next.
afterEach(() => vi.restoreAllMocks());

// An `undefined` third value means the job passes unchanged. The picture's header announces 2 × 1
// bytes, so it spans 8 + 2 = 10; with only 9 there, all of it goes.
test.each([
  [
    "text in every script and layout stay",
    "\x1ba\x01Crème عربي\n\x1b3\x12\t\x1d!\x11A\r\n\x1b2",
    undefined,
    false,
  ],
  ["a picture whose dots look like commands", "\x1c.\x1bt\x10\x1dv0\0\x02\0\x01\0\x1b@\n", undefined, false],
  ["but not one that lacks dots", "A\x1dv0\0\x02\0\x01\0\x1b", "A", false],
  ["a parameter is not read as a command", "\x1ba\x1b@\n", undefined, false],
  ["the initialise command", "\x1b@Hello\n", "Hello\n", false],
  ["drawer pulses, also two in a row", `A${DRAWER_JOB}B`, "A\x1bd\x01B", false],
  ["a pulse in real time", "A\x10\x14\x01\0\x05B", "AB", false],
  ["cuts of both forms", "A\x1dV\x01B\x1dVA\x03C", "ABC", false],
  ["unless they are allowed", "A\x1dV\x01B\x1dVA\x03C", undefined, true],
  ["commands that the job's end breaks off", "A\x1dV", "A", true],
  ["and there", "A\x1ba", "A", true],
  ["what a printer might not know", "A\x1d(kB\0\x1e", "AB", true],
])("%s", (_, job, kept, mayCut) => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(stripCashDrawerKick(job, mayCut)).toBe(kept ?? job);
  // One warning covers the whole job: the drawer row strips three commands.
  expect(warn).toHaveBeenCalledTimes(kept === undefined ? 0 : 1);
});

test("the drawer's bytes", () => {
  // 250 must stay one byte; UTF-8 would make it two.
  expect(toBytes(DRAWER_JOB)).toEqual([27, 64, 27, 112, 0, 25, 250, 27, 112, 1, 25, 250, 27, 100, 1]);
});
