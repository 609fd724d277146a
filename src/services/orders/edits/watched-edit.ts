import { currentTime } from "../../../base/clock";
import { onStoreChange } from "../../../base/store";
import { decodeTask, taskKey } from "../../outbox/entries";
import type { OutboxTask } from "../../outbox/rules/task";
import type { EditWork } from "../../outbox/rules/work";
import { enqueue, QUEUES, readTask, removeTask } from "../../outbox/tasks";
import { editTaskId, type QueuedEdit, queueEdit } from "./send-edit";

const { orderEdits } = QUEUES;

interface WatchedEdit extends QueuedEdit {
  /** The cloud has taken the change. Else it is on its way. */
  isInCloud: boolean;
}

/**
 * Keeps a change like `queueEdit`, for somebody who waits to hear what the cloud makes of it, up to so long. A refusal
 * takes it back and fails with its sentence; what had waited before goes on waiting.
 */
export async function queueAndWatch(edit: EditWork, limitMs: number): Promise<WatchedEdit> {
  const id = editTaskId(edit);
  const before = readTask(orderEdits, id);
  const queued = queueEdit({ ...edit, watchedUntil: currentTime() + limitMs });
  const { last, isDone } = await attemptOn(taskKey(orderEdits, id), queued.idempotencyKey, limitMs);
  if (last?.isRefused) {
    // in one step: another window that waits for its own part would take a missing task for a saved one. Nobody may be
    // waiting for that part any more, so a refusal of it is told at once
    if (before && !before.isRefused)
      enqueue(orderEdits, { ...before, payload: { ...before.payload, watchedUntil: undefined } });
    else removeTask(orderEdits, id);
    throw new Error(`Save failed: ${last.deadReason}`);
  }
  const isWhole = queued.isWhole && !(isDone && (last?.payload as EditWork | undefined)?.unsaved?.length);
  return { ...queued, isWhole, isInCloud: isDone };
}

/**
 * The work as it was last stored, once an attempt on it has ended or the time is over. A refusal of what another window has put
 * on top of this edit says nothing of it: that window takes its own part back, and this one is sent by itself.
 */
function attemptOn(
  key: string,
  edit: string,
  limitMs: number,
): Promise<{ last: OutboxTask | undefined; isDone: boolean }> {
  return new Promise((resolve) => {
    let last: OutboxTask | undefined;
    const end = (isDone: boolean) => {
      stop();
      clearTimeout(late);
      resolve({ last, isDone });
    };
    const stop = onStoreChange(key, ({ value }) => {
      const task = decodeTask(value);
      if (task?.isRefused && (task.payload as EditWork).idempotencyKey !== edit) return;
      last = task ?? last;
      if (!task || task.lastError) end(!task);
    });
    const late = setTimeout(end, limitMs, false);
  });
}
