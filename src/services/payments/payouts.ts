import { currentTime } from "../../base/clock";
import { timedId } from "../../base/ids";
import { type Cents, fromCents } from "../../base/money";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { callCloud } from "../cloud/functions";
import { getStoredDeviceId } from "../devices/binding";
import { failureOf } from "../outbox/failure";
import type { PayoutWork } from "../outbox/rules/work";
import { enqueue, QUEUES } from "../outbox/tasks";

export interface Payout {
  cents: Cents;
  note: string;
  /** Who takes the cash. */
  employee: { id: string; name: string };
  /** As entered for this payout: the cloud checks it once more. */
  pin: string;
}

/**
 * Records cash that was taken out of the drawer. Without an answer it waits in the queue, from where the cloud records it
 * once, and without the PIN, which no device keeps. Fails when the cloud refuses it.
 */
export async function recordPayout(
  { cents, note, employee, pin }: Payout,
  now = currentTime(),
): Promise<"recorded" | "waiting"> {
  const work: PayoutWork = {
    amount: fromCents(cents),
    note: note.trim(),
    deviceId: getStoredDeviceId(),
    idempotencyKey: timedId("payout", now),
    employeeId: employee.id,
    employeeName: employee.name,
    takenAt: now,
  };
  try {
    await withLimit(sendPayout(work, pin), 12 * SECOND);
    return "recorded";
  } catch (error) {
    if (!failureOf(error).unanswered) throw error;
    enqueue(QUEUES.payments, { id: work.idempotencyKey, type: "createPayout", payload: work }, now);
    return "waiting";
  }
}

export function sendPayout({ timeoutMs, ...work }: PayoutWork, employeePin = ""): Promise<unknown> {
  return callCloud("createPayout", { ...work, employeePin });
}
