import { readJson, remove } from "../../base/store";
import { asRecord, isRecord } from "../../base/text";
import { leftovers } from "./headroom";
import { enqueue, QUEUES, type TaskOf } from "./tasks";

/**
 * Older programs kept each queue as one list under its plain name, which says nothing of the account. What they have left on
 * the device becomes work like any other, once: as soon as it is known for whom the device works.
 */
export function takeOverOlderWork(): void {
  for (const queue of Object.values(QUEUES)) {
    const { tasks } = readJson(queue, asRecord) ?? {};
    if (!Array.isArray(tasks)) continue;
    try {
      for (const task of tasks as TaskOf[]) {
        // it may have arrived, whatever was answered
        if (isRecord(task?.payload)) enqueue(queue, { ...task, attempts: 1 });
      }
      remove(queue);
    } catch (error) {
      console.error("[OUTBOX] What an older program has left waits for room on this device:", error);
    }
  }
  // else no menu would find room
  for (const key of leftovers()) remove(key);
}
