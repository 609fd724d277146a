/*
 * Checks that logs written for the demo are understood by the rules that read a kiosk's log.
 * Entries from `writeKioskLog` and `planKioskWeek` go through `asRead`, which puts them in the
 * order of the cloud's answer, and then to the readers of payments and of reader tests. Everything
 * is measured against the fixed `NOW`, so no result depends on the day of the run.
 */
import { expect, test } from "vitest";
import { HOUR, MINUTE } from "../../src/base/time";
import { healthOf } from "../../src/services/channels/rules/kiosk-log/health";
import {
  readPayments,
  reasonOf,
  stepName,
  stuckStepOf,
} from "../../src/services/channels/rules/kiosk-log/payments";
import { passRateOf, readReaderTests } from "../../src/services/channels/rules/kiosk-log/reader-tests";
import type { LogRecord } from "../../src/services/channels/rules/kiosk-log/records";
import { planKioskWeek } from "../demo/kiosk-week";
import { type KioskEvent, type LogEntry, writeKioskLog } from "./kiosk-log";

/**
 * Months count from 0, so the 2 is March. It is local time, as is `lostAt` further down.
 */
const NOW = new Date(2026, 2, 10, 18, 30).getTime();

/** As the cloud answers: the newest first. */
function asRead(entries: readonly LogEntry[]): LogRecord[] {
  return entries
    .toSorted((one, other) => other.at - one.at)
    .map((fields, index) => ({ id: String(index), fields }));
}

/**
 * Thirty minutes is long enough that a payment without an end no longer counts as running.
 */
const happened = (event: KioskEvent, minutesAgo = 30) =>
  asRead(writeKioskLog(event, { deviceId: "door", number: "123", at: NOW - minutesAgo * MINUTE }));

test.each<[KioskEvent, string, string | undefined, string]>([
  ["succeeded", "succeeded", undefined, ""],
  ["failed", "failed", "processing", "The card was declined."],
  ["auto_cash", "auto_cash", "searching for reader", "No card reader found."],
  ["home", "home", "searching for reader", "No card reader found."],
  ["retry", "retry", "searching for reader", "The reader is in use."],
  ["broken_off", "unknown", "searching for reader", ""],
])("%s: the log says how it ended, where it got stuck and why", (event, outcome, step, reason) => {
  // `others` has to be empty: the additional entry of `auto_cash` carries no session and must not
  // be taken for a second payment.
  const [payment, ...others] = readPayments(happened(event), NOW).payments;
  const stuck = stuckStepOf(payment!);
  expect(others).toEqual([]);
  expect([payment!.outcome, stuck && stepName(stuck.event), reasonOf(payment!)]).toEqual([
    outcome,
    step,
    reason,
  ]);
});

test("a payment runs until nothing has been heard of it for ten minutes", () => {
  const outcomeAfter = (minutes: number) =>
    readPayments(happened("broken_off", minutes), NOW).payments[0]!.outcome;
  // One minute on either side of the limit. The last entry comes 420 ms after the payment's start,
  // too little to matter.
  expect([outcomeAfter(9), outcomeAfter(11)]).toEqual(["active", "unknown"]);
});

test("in the demo, the patio's kiosk loses guests since its reader was lost, and the others do not", () => {
  const { payments } = readPayments(asRead(planKioskWeek("B", NOW)), NOW);
  const health = (id: string) => healthOf(payments.filter(({ deviceId }) => deviceId === `b-${id}`));
  const { trouble } = health("kiosk-2");
  const lostAt = new Date(2026, 2, 8, 18, 10).getTime();
  expect(trouble?.reason).toBe("No card reader found.");
  // An hour of leeway, because the loss shows only once a guest tries to pay.
  expect(Math.abs(trouble!.since - lostAt)).toBeLessThan(HOUR);
  expect([health("kiosk-1").trouble, health("kiosk-3").trouble]).toEqual([undefined, undefined]);
  // Without payments there would be no trouble either, so this makes sure that the third kiosk was
  // used.
  expect(health("kiosk-3").tried).toBeGreaterThan(0);
});

test("a test of the reader that was broken off, one that another begins over, and one that still runs", () => {
  const started = (at: number) => ({
    kind: "reader_stress",
    event: "stress_test_started",
    at,
    iterations: 9,
  });
  const iteration = {
    kind: "reader_stress",
    event: "stress_test_iter",
    at: 4,
    prepareMs: 700,
    outcome: "no_token",
  };
  const bad = writeKioskLog("bad_reader_test", { deviceId: "door", number: "1", at: 10 });
  const runs = readReaderTests(asRead([started(1), started(3), iteration, ...bad, started(NOW)]));
  // Newest first, so the list runs backwards: the test begun at `NOW` still runs, the one at 10
  // was broken off, and those at 3 and 1 were each followed by another start. The iteration at 4
  // belongs to the start at 3 and counts as failed. The rate of 35 is 14 successes out of the 40
  // planned, not out of the 20 done.
  expect(runs.map((run) => [run.status, run.completed, run.total, run.failed, passRateOf(run)])).toEqual([
    ["started", 0, 9, 0, 0],
    ["aborted", 20, 40, 6, 35],
    ["interrupted", 1, 9, 1, 0],
    ["interrupted", 0, 9, 0, 0],
  ]);
});
