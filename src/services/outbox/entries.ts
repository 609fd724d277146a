import { keysWith, readText, type Stored, writeJson } from "../../base/store";
import { isRecord } from "../../base/text";
import type { OutboxTask } from "./rules/task";
import type { Queue, TaskOf } from "./rules/work";

/** The stored entries of all queues, one a task, so that a write touches one of them. */

/** Begins their keys. */
export const OUTBOX = "zel:outbox:";

/** After hours without a network hundreds of tasks wait, and each tap asks for all of them. */
let known = new Map<string, { text: string; task: TaskOf }>();

export function taskKey(queue: Queue, id: string): string {
  return `${queue}:${id}`;
}

export function queueOf(key: string, task: OutboxTask): Queue {
  return key.slice(0, -task.id.length - 1) as Queue;
}

export function readEntry(key: string): TaskOf | undefined {
  const text = readText(key);
  const before = known.get(key);
  if (before && before.text === text) return before.task;
  const task = decodeTask(text);
  if (task) known.set(key, { text: text!, task });
  return task;
}

/** Those whose keys have this beginning. */
export function readEntries(prefix = OUTBOX): Map<string, TaskOf> {
  const keys = keysWith(prefix);
  const found = new Map<string, TaskOf>();
  for (const key of keys) {
    const task = readEntry(key);
    if (task) found.set(key, task);
  }
  // what has been sent is forgotten
  if (prefix === OUTBOX) known = new Map([...known].filter(([key]) => found.has(key)));
  return found;
}

export function writeTask(queue: Queue, task: OutboxTask): Stored {
  return writeJson(taskKey(queue, task.id), task);
}

export function decodeTask(text: string | undefined): TaskOf | undefined {
  try {
    const value: unknown = JSON.parse(text ?? "null");
    const isTask = isRecord(value) && isRecord(value.payload) && typeof value.createdAt === "string";
    return isTask ? (value as unknown as TaskOf) : undefined;
  } catch {
    return undefined;
  }
}
