/*
 * Makes up the log entries that a kiosk would leave behind for a card payment or for a test of its
 * reader. Payments come from fixed scripts in `PAYMENTS`, whose steps `writeKioskLog` moves to the
 * wanted time and marks with the payment's ids; reader tests are worked out by `testReader`.
 * Nothing here is random or reads the clock, so the same call gives the same entries.
 */
import type { Outcome } from "../../src/services/channels/rules/kiosk-log/payments";

/** What a kiosk writes down about its card reader, as the screens find it. */

type Fields = Record<string, string | number | boolean | object[]>;
export type LogEntry = Fields & { at: number };
/** Milliseconds after the payment's start, the event, and what is told of it. */
type Step = readonly [after: number, event: string, fields?: Fields];

/** What can happen when a guest wants to pay by card, or when somebody tests the reader. */
export type KioskEvent =
  Exclude<Outcome, "active" | "unknown"> | "broken_off" | "reader_test" | "bad_reader_test";

/**
 * Both the searches that time out and the failed reader tests give this reason.
 */
const MISSING = "No card reader found.";
/**
 * Every payment begins with these steps. Times count from the payment's start, not from the step
 * before, so longer scripts can take them over unchanged.
 */
const SEARCH: readonly Step[] = [
  [0, "card_session_started", { stage: "start" }],
  [140, "reader_prepare_started", { stage: "prepare", prepState: "searching" }],
  [420, "native_m2_phase", { nativePhase: "searching_for_reader" }],
];
const READY: readonly Step[] = [
  ...SEARCH,
  [1_900, "reader_ready", { stage: "prepare", prepState: "connected" }],
  [2_300, "payment_intent_ready", { stage: "collect" }],
  [
    2_600,
    "native_m2_phase",
    { nativePhase: "waiting_for_input", nativeMessage: "Insert, tap or swipe card" },
  ],
];
const PROCESSING: readonly Step[] = [
  ...READY,
  [9_400, "native_m2_phase", { nativePhase: "processing", nativeStatus: "requires_confirmation" }],
];
/**
 * The search gives up 300 ms before `ms`, which leaves room for what follows: `hanging(45_000)`
 * times out at 44,700, and the recovery comes at 45,100.
 */
const hanging = (ms: number): readonly Step[] => [
  ...SEARCH,
  [ms - 300, "reader_search_timeout", { stage: "prepare", elapsedMs: ms - 300, error: MISSING }],
];

/**
 * The type asks for a script for each event that is not a reader test, so a new outcome does not
 * compile until it has one here.
 */
const PAYMENTS: Record<Exclude<KioskEvent, "reader_test" | "bad_reader_test">, readonly Step[]> = {
  succeeded: [
    ...PROCESSING,
    [11_800, "card_payment_succeeded", { stage: "confirm", bridgeStatus: "succeeded" }],
    [12_000, "card_session_ended", { outcome: "succeeded" }],
  ],
  failed: [
    ...PROCESSING,
    [
      11_300,
      "card_payment_failed",
      { stage: "confirm", code: "card_declined", error: "The card was declined." },
    ],
    [18_000, "card_session_ended", { outcome: "failed" }],
  ],
  auto_cash: [
    ...hanging(45_000),
    [45_100, "recovery_auto_cash", { stage: "recovery", attempt: 1 }],
    [45_400, "card_session_ended", { outcome: "auto_cash" }],
  ],
  retry: [
    ...SEARCH,
    [
      21_000,
      "reader_connect_error",
      { stage: "prepare", code: "reader_busy", nativeError: "The reader is in use." },
    ],
    [26_500, "card_session_ended", { outcome: "retry", choice: "retry" }],
  ],
  home: [...hanging(30_000), [38_000, "card_session_ended", { outcome: "home", choice: "home" }]],
  switched_to_cash: [
    ...hanging(30_000),
    [35_500, "card_session_ended", { outcome: "switched_to_cash", choice: "cash" }],
  ],
  // somebody has pulled the plug
  broken_off: SEARCH,
};

export function isKioskEvent(event: unknown): event is KioskEvent {
  // `Object.hasOwn` keeps out names that every object inherits, such as "toString".
  return event === "reader_test" || event === "bad_reader_test" || Object.hasOwn(PAYMENTS, String(event));
}

interface KioskCall {
  deviceId: string;
  /** When the guest wants to pay, or the test begins. */
  at: number;
  /** Tells one payment from the others. */
  number: string;
  amountCents?: number;
}

/**
 * Number "123" gives the session card_123, the order k123 and, at the end, the display number
 * K123; of a longer number only the last three characters are displayed.
 */
export function writeKioskLog(event: KioskEvent, call: KioskCall): LogEntry[] {
  if (event === "reader_test") return testReader(call, 50, () => false);
  if (event === "bad_reader_test") return testReader(call, 20, (iteration) => iteration % 3 === 0);
  const { deviceId, at, number, amountCents = 1_850 } = call;
  const payment = { deviceId, sessionId: `card_${number}`, orderId: `k${number}` };
  // `at` and `event` come after the script's fields, so these cannot replace them. Where a
  // condition is false, spreading it adds nothing: the amount is only in the first entry, the
  // display number only in the last.
  const entries = PAYMENTS[event].map(
    ([after, name, fields]): LogEntry => ({
      ...payment,
      ...fields,
      at: at + after,
      event: name,
      ...(name === "card_session_started" && { amountCents }),
      ...(after > 2_000 && event !== "auto_cash" && { paymentIntentId: `pi_${number}` }),
      ...(name === "card_session_ended" && { orderDisplayNumber: `K${number.slice(-3)}` }),
    }),
  );
  if (event !== "auto_cash") return entries;
  const stuck = {
    event: "reader_search_stuck_auto_cash",
    elapsedMs: 45_000,
    readerHint: "M2 at the right side",
  };
  // It has no session or order, only the device. It stands last in the list although its time,
  // 45,050, lies before the recovery at 45,100: whoever needs the order of time has to sort.
  return [...entries, { ...stuck, deviceId, at: at + 45_050 }];
}

/** How long all of it takes. */
export function lengthOf(entries: readonly LogEntry[]): number {
  // Takes the earliest and the latest time, not the first and last entry, since the list may be
  // out of order. It needs at least one entry; a payment that succeeded gives 12,000.
  const times = entries.map(({ at }) => at);
  return Math.max(...times) - Math.min(...times);
}

function testReader(
  { deviceId, at }: KioskCall,
  count: number,
  fails: (iteration: number) => boolean,
): LogEntry[] {
  const base = { kind: "reader_stress", deviceId };
  const iterations = Array.from({ length: count }, (_, index) => {
    // Iterations count from 1, so in the bad test the 3rd, 6th and so on up to the 18th fail: six
    // of 20.
    const isBad = fails(index + 1);
    // Spreads the good times between 1,100 and 1,699 ms without chance: the first takes 1,100, the
    // second 1,237, the sixth 1,185.
    const prepareMs = isBad ? 8_000 : 1_100 + ((index * 137) % 600);
    return { ...base, event: "stress_test_iter", prepareMs, outcome: isBad ? "error" : "succeeded" };
  });
  let time = at;
  const timed = iterations.map((iteration) => {
    // Each entry is written when its iteration is over, with 400 ms on top of the preparation: the
    // first good one comes 1,500 ms after the start.
    time += iteration.prepareMs + 400;
    return { ...iteration, at: time };
  });
  const times = iterations.map(({ prepareMs }) => prepareMs);
  const failed = iterations.flatMap(({ outcome }, index) => (outcome === "error" ? [index + 1] : []));
  // A test with failures looks broken off halfway: the bad one has done 20 of 40, with 14
  // succeeded, 6 failed, 3 forced disconnects, and iterations 12, 15 and 18 as the last errors.
  const finish = {
    ...base,
    event: "stress_test_finished",
    at: time + 200,
    aborted: failed.length > 0,
    total: failed.length > 0 ? 2 * count : count,
    completed: count,
    succeeded: count - failed.length,
    failed: failed.length,
    forcedRefreshes: failed.length,
    forcedDisconnects: Math.floor(failed.length / 2),
    averagePrepareMs: Math.round(times.reduce((sum, each) => sum + each, 0) / count),
    longestPrepareMs: Math.max(...times),
    shortestPrepareMs: Math.min(...times),
    lastErrors: failed.slice(-3).map((iter) => ({ iter, error: MISSING })),
  };
  // The start announces the planned total, which is known only from `finish`; that is why the
  // first entry is put together last.
  return [{ ...base, event: "stress_test_started", at, iterations: finish.total }, ...timed, finish];
}
