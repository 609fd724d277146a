import { currentTime } from "../../base/clock";
import { readJson, remove, writeJson } from "../../base/store";
import { asRecord, isRecord } from "../../base/text";
import { DAY, readTime } from "../../base/time";
import { isLikelyLocalId } from "../orders/rules/ids";
import { leftovers } from "./headroom";
import { orderNamesOf } from "./rules/task";
import { enqueue, QUEUES, type TaskOf, unsentWorkByOrder } from "./tasks";

/**
 * Older programs kept each queue as one list under its plain name, which says nothing of the account, and beside it what they
 * had given up. What they have left on the device becomes work like any other, once: as soon as it is known for whom the
 * device works. `isCreated` says whether the cloud is known to have made an order of an id of the device.
 */
export function takeOverOlderWork(isCreated: (id: string) => boolean): void {
  for (const queue of Object.values(QUEUES)) {
    for (const key of [queue, `${queue}:dead`]) {
      const { tasks } = readJson(key, asRecord) ?? {};
      if (!Array.isArray(tasks)) continue;
      try {
        const sound = (tasks as TaskOf[]).filter((task) => isRecord(task?.payload));
        const wanted = key === queue ? sound : sound.filter((task) => isStillMissed(task, isCreated));
        // it may have arrived, whatever was answered
        for (const task of wanted) enqueue(queue, { ...task, attempts: 1 });
        const left = sound.filter((task) => !wanted.includes(task));
        if (left.length === 0) remove(key);
        else writeJson(key, { tasks: left });
      } catch (error) {
        console.error("[OUTBOX] What an older program has left waits for room on this device:", error);
      }
    }
  }
  // else no menu would find room
  for (const key of leftovers()) remove(key);
}

/** Whoever missed an order for so long has entered it anew. */
const KEPT_FOR = 7 * DAY;

/**
 * Older programs gave up after some hours without the Internet, too. What was sold and paid then is sent, unless it is too old,
 * or money whose order nobody knows any more: it would wait for ever. A change is not, if the cloud has its order: others may
 * have followed it.
 */
function isStillMissed(task: TaskOf, isCreated: (id: string) => boolean): boolean {
  const madeAt = readTime(task.createdAt);
  const waited = currentTime() - (madeAt ?? 0);
  if (waited < 0 || waited >= KEPT_FOR) return false;
  if ("cartItems" in task.payload) return true;
  const unsent = unsentWorkByOrder();
  const isToCome = (name: string) => unsent.get(name)?.some(({ payload }) => "cartItems" in payload);
  const isInCloud = (name: string) => !isLikelyLocalId(name) || isCreated(name);
  const isMoney = task.type === "updateOrderPayment";
  return orderNamesOf(task).some((name) => isToCome(name) || (isMoney && isInCloud(name)));
}
