import { randomUuid } from "../../base/ids";
import {
  keysWith,
  onStoreChange,
  readText,
  remove,
  type Stored,
  writeJson,
  writeText,
} from "../../base/store";
import { isRecord } from "../../base/text";
import type { OutboxTask } from "./rules/task";
import type { Queue, TaskOf } from "./rules/work";

/** The stored entries of all queues, one a task, so that a write touches one of them. */

/** Begins their keys. */
export const OUTBOX = "zel:outbox:";
/** Another one after each change of an entry, in whichever window: until then nobody has to read them again. */
const STATE = "zel:outboxState:v1";

/** After hours without a network hundreds of tasks wait, and each tap asks for all of them. */
let known = new Map<string, { text: string; task: TaskOf }>();
/** The state in which these were all. */
let knownState: string | undefined;

onStoreChange(OUTBOX, ({ key, foreign }) => {
  const isKnown = knownState !== undefined && readText(STATE) === knownState;
  knownState = undefined;
  if (foreign || !key) return;
  const state = randomUuid();
  // on a full device everybody reads them each time
  if (writeText(STATE, state) !== "stored") remove(STATE);
  else if (isKnown) {
    const isNew = !known.has(key);
    if (readEntry(key) && isNew) known = new Map([...known].sort(byKey));
    knownState = state;
  }
});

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
  else known.delete(key);
  return task;
}

/** Those whose keys have this beginning. */
export function readEntries(prefix = OUTBOX): Map<string, TaskOf> {
  const state = readText(STATE);
  if (state === undefined || state !== knownState) readAll();
  knownState = state;
  const found = new Map<string, TaskOf>();
  for (const [key, { task }] of known) if (key.startsWith(prefix)) found.set(key, task);
  return found;
}

function readAll(): void {
  const keys = keysWith(OUTBOX);
  const before = known;
  known = new Map();
  for (const key of keys) {
    const entry = before.get(key);
    if (entry) known.set(key, entry);
    readEntry(key);
  }
}

const byKey = ([one]: [string, unknown], [other]: [string, unknown]) => (one < other ? -1 : 1);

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
