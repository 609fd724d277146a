import { firstText, textOf, wordOf } from "../../../../base/text";
import { MINUTE } from "../../../../base/time";
import { errorIn, eventOf, type LogRecord, timeOf } from "./records";

/** How a card payment at a kiosk ended. */
export type Outcome =
  "succeeded" | "failed" | "auto_cash" | "retry" | "home" | "switched_to_cash" | "active" | "unknown";

/** One guest's try to pay by card. */
export interface KioskPayment {
  sessionId: string;
  /** In the order in which they happened. */
  events: readonly LogRecord[];
  deviceId: string;
  startedAt: number;
  totalElapsedMs: number;
  /** One of `Outcome`, or a word that only a newer kiosk knows. */
  outcome: string;
  orderId: string;
  orderDisplayNumber: string;
}

/** A payment of which nothing is heard for so long is over: its kiosk was switched off, or the guest has long gone. */
const LONGEST_SILENCE = 10 * MINUTE;

/** The newest first. `others` counts the records that belong to no payment. */
export function readPayments(
  records: readonly LogRecord[],
  now: number,
): { payments: KioskPayment[]; others: number } {
  const sessions = new Map<string, LogRecord[]>();
  let others = 0;
  for (const record of records) {
    const sessionId = textOf(record.fields.sessionId);
    const session = sessions.get(sessionId);
    if (sessionId === "") others++;
    else if (session) session.push(record);
    else sessions.set(sessionId, [record]);
  }
  const payments = [...sessions].map(([sessionId, events]) => readPayment(sessionId, events, now));
  return { payments: payments.sort((one, other) => other.startedAt - one.startedAt), others };
}

function readPayment(sessionId: string, found: readonly LogRecord[], now: number): KioskPayment {
  const events = found.toSorted((one, other) => timeOf(one) - timeOf(other));
  const [first, last] = [events[0]!, events.at(-1)!];
  const start = events.find((event) => eventOf(event) === "card_session_started") ?? first;
  const end = events.find(isEnd);
  const [startedAt, endedAt] = [timeOf(start), end ? timeOf(end) : 0];
  const isRunning = !end && now - timeOf(last) < LONGEST_SILENCE;
  const text = (field: string) => firstText(end?.fields[field], last.fields[field]);
  return {
    sessionId,
    events,
    deviceId: textOf(first.fields.deviceId),
    startedAt,
    totalElapsedMs: startedAt > 0 && endedAt > 0 ? endedAt - startedAt : timeOf(last) - timeOf(first),
    outcome: isRunning ? "active" : wordOf(end?.fields.outcome) || "unknown",
    orderId: text("orderId"),
    orderDisplayNumber: text("orderDisplayNumber"),
  };
}

const isEnd = (event: LogRecord) => eventOf(event) === "card_session_ended";

export type EventKind = "good" | "bad" | "again" | "reader" | "step";

/** What an event means, by its name: kiosks have more of them than anybody here knows. */
export function kindOfEvent(event: LogRecord): EventKind {
  const name = eventOf(event);
  if (/succeeded|(_done|_ready|^card_session_started)$/.test(name)) return "good";
  if (/failed|timeout|stuck|_error$/.test(name)) return "bad";
  if (/recovery|retry|auto_cash/.test(name)) return "again";
  return name.includes("native_m2") ? "reader" : "step";
}

export interface StuckStep {
  event: LogRecord;
  /** Until the next one. */
  waitedMs: number;
}

/**
 * The last step that a payment reached before it went wrong. What was tried after a failure, and the failure itself, are
 * none.
 */
export function stuckStepOf({ events, outcome }: KioskPayment): StuckStep | undefined {
  if (outcome === "succeeded" || outcome === "active") return undefined;
  const steps = events.filter((event) => !isEnd(event));
  const failure = steps.findLastIndex((event) => kindOfEvent(event) === "bad");
  const before = failure < 0 ? steps : steps.slice(0, failure);
  const event =
    before.findLast((step) => !["bad", "again"].includes(kindOfEvent(step))) ??
    steps[failure] ??
    steps.at(-1);
  if (!event) return undefined;
  const next = events[events.indexOf(event) + 1];
  return { event, waitedMs: next ? timeOf(next) - timeOf(event) : 0 };
}

/** "waiting_for_input": the reader's own word for it says more than the name of the event. */
export function stepName({ fields }: LogRecord): string {
  return firstText(fields.nativePhase, fields.event, "event").replaceAll("_", " ");
}

/** Why a payment came to nothing, when its kiosk knows. */
export function reasonOf({ events }: KioskPayment): string {
  const failure = events.findLast((event) => kindOfEvent(event) === "bad" && errorIn(event) !== "");
  return failure ? errorIn(failure) : "";
}
