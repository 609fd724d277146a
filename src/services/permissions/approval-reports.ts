import { currentTime } from "../../base/clock";
import { textOf } from "../../base/text";
import { callFunction } from "../cloud/client";
import { startOutbox } from "../outbox/outbox";
import { enqueue, listDeadLetters, listTasks, QUEUES, removeTask, type TaskOf } from "../outbox/tasks";
import { forgetPin, type KnownPin } from "./device-pins";
import type { PinApprovalReport } from "./rules/pin";

/**
 * What the device opens by a PIN that it knows is told to the cloud afterwards: it goes into the security log, and the
 * device forgets a PIN that no longer counts, as of somebody who has left.
 */

type Report = Omit<PinApprovalReport, "approvalId" | "agoMs">;

/** A cloud that takes no reports must not fill the device with them. */
const MOST_WAITING = 500;

export function reportApproval(
  { employee, pinMark }: KnownPin,
  what: Omit<Report, "employeeId" | "pinMark">,
): void {
  const waiting = [...listDeadLetters(QUEUES.approvals), ...listTasks(QUEUES.approvals)];
  for (const { id } of waiting.slice(0, -MOST_WAITING)) removeTask(QUEUES.approvals, id);
  const payload: Report = { employeeId: employee.id, pinMark, ...what };
  try {
    enqueue(QUEUES.approvals, { type: "logPinApproval", payload });
    sendApprovalReports();
  } catch (error) {
    // somebody stands at the drawer
    console.warn("[PERM] Approval not reported:", error);
  }
}

/** From its first call on. */
export const sendApprovalReports = () => startOutbox(QUEUES.approvals, sendReport);

async function sendReport({
  id: approvalId,
  createdAt,
  branch: branchCode,
  payload,
}: TaskOf<typeof QUEUES.approvals>): Promise<void> {
  const agoMs = currentTime() - Date.parse(createdAt);
  const { isValid } = await callFunction("logPinApproval", { ...payload, approvalId, agoMs, branchCode });
  if (!isValid) await forgetPin(textOf(payload.employeeId), textOf(payload.pinMark));
}
