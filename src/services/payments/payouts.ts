import { currentTime } from "../../base/clock";
import { timedId } from "../../base/ids";
import { type Cents, fromCents } from "../../base/money";
import { keysWith, readJson, remove, withLock, writeJson } from "../../base/store";
import { asRecord } from "../../base/text";
import { DAY, SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { callCloud } from "../cloud/functions";
import { getStoredDeviceId } from "../devices/binding";
import { branchKey } from "../identity/branch-key";
import { taskKey } from "../outbox/entries";
import { failureOf } from "../outbox/failure";
import type { PayoutWork } from "../outbox/rules/work";
import { enqueue, QUEUES, removeTask } from "../outbox/tasks";

export interface Payout {
  cents: Cents;
  note: string;
  /** Who takes the cash. */
  employee: { id: string; name: string };
  /** As entered for this payout: the cloud checks it once more. */
  pin: string;
  /** In its place when the payout has waited. */
  pinMark: string;
}

/**
 * Records cash that was taken out of the drawer. It is stored before anything is sent, so a device that loses its power
 * still knows of it. Without an answer it stays in the queue, from where the cloud records it once, and without the PIN,
 * which no device keeps. Fails when the cloud refuses it, or the device cannot store it.
 */
export async function recordPayout(
  { cents, note, employee, pin, pinMark }: Payout,
  now = currentTime(),
): Promise<"recorded" | "waiting"> {
  const id = timedId("payout", now);
  const work: PayoutWork = {
    amount: fromCents(cents),
    note: note.trim(),
    deviceId: getStoredDeviceId(),
    idempotencyKey: id,
    employeeId: employee.id,
    employeeName: employee.name,
    pinMark,
    takenAt: now,
  };
  enqueue(QUEUES.payments, { id, type: "createPayout", payload: work }, now);
  // the queue sends nothing under this lock: the first attempt is the one that knows the PIN
  return withLock(taskKey(QUEUES.payments, id), async () => {
    try {
      await withLimit(sendPayout(work, pin), 12 * SECOND);
    } catch (error) {
      if (!failureOf(error).isFinal) return "waiting";
      removeTask(QUEUES.payments, id);
      throw error;
    }
    removeTask(QUEUES.payments, id);
    return "recorded";
  });
}

export async function sendPayout({ timeoutMs, ...work }: PayoutWork, employeePin = ""): Promise<unknown> {
  const answer = await callCloud("createPayout", { ...work, employeePin });
  // drops the payouts that are too old
  listRecorded();
  writeJson(`${branchKey(RECORDED)}:${work.idempotencyKey}`, work);
  return answer;
}

/** The payouts that the cloud has recorded, by their keys: no other copy of them is on any device. */
const RECORDED = "ps:recordedPayouts:v1";
const KEPT_FOR = 7 * DAY;

function listRecorded(now = currentTime()): PayoutWork[] {
  return keysWith(`${branchKey(RECORDED)}:`).flatMap((key) => {
    const work = readJson(key, asRecord) as PayoutWork | undefined;
    if (work && now - work.takenAt < KEPT_FOR) return work;
    remove(key);
    return [];
  });
}

/** An older copy of the cloud's data was put back: it gets what this device has paid out since, and records each once. */
export function sendPayoutsAgain(): void {
  for (const work of listRecorded()) {
    enqueue(QUEUES.payments, { id: work.idempotencyKey, type: "createPayout", payload: work });
  }
}

export function forgetRecordedPayouts(): void {
  for (const key of keysWith(RECORDED)) remove(key);
}
