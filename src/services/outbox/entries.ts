import { randomUuid } from "../../base/ids";
import { createSignal } from "../../base/signal";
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
import { type OutboxTask, orderNamesOf } from "./rules/task";
import type { Queue, TaskOf } from "./rules/work";

/** The stored entries of all queues, one a task, so that a write touches one of them. */

/** With this the key of every task begins. */
export const OUTBOX = "zel:outbox:";
/** Gets a new text after each change of a task, in whichever window: until then nobody has to read the tasks again. */
const STATE = "zel:outboxState:v1";

/** After hours without a network hundreds of tasks wait, and each tap asks for all of them. */
let known = new Map<string, { text: string; task: TaskOf }>();
/** The text of `STATE` as it was when `known` had all tasks. */
let knownState: string | undefined;
/**
 * What was asked for since the last new task: tasks by the beginning of their keys, and all tasks by the ids of their orders.
 */
const groups = new Map<string, Map<string, TaskOf>>();
let byOrder: Map<string, TaskOf[]> | undefined;

/** The ids of the orders whose entries have changed, in whichever window. Nothing when it may be any. */
export const entriesChanged = createSignal<readonly string[] | undefined>();

onStoreChange(OUTBOX, ({ key, foreign }) => {
  const isKnown = knownState !== undefined && readText(STATE) === knownState;
  knownState = undefined;
  entriesChanged.emit(key && !foreign ? followOwnChange(key, isKnown) : undefined);
});

function followOwnChange(key: string, isKnown: boolean): readonly string[] | undefined {
  const state = randomUuid();
  // on a full device everybody reads all tasks each time
  if (writeText(STATE, state) !== "stored") remove(STATE);
  else if (isKnown) {
    const before = known.get(key)?.task;
    const task = readEntry(key);
    if (task && !before) known = new Map([...known].sort(byKey));
    knownState = state;
    return [before, task].flatMap((each) => (each ? orderNamesOf(each) : []));
  }
  return undefined;
}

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
  if (before) replace(key, before.task, task);
  else if (task) forgetGroups();
  return task;
}

function forgetGroups(): void {
  groups.clear();
  byOrder = undefined;
}

function replace(key: string, before: TaskOf, task: TaskOf | undefined): void {
  for (const [prefix, group] of groups) {
    if (!key.startsWith(prefix)) continue;
    if (task) group.set(key, task);
    else group.delete(key);
  }
  const names = orderNamesOf(before);
  if (task && orderNamesOf(task).join() !== names.join()) byOrder = undefined;
  for (const name of byOrder ? names : []) {
    const left = byOrder!.get(name)!.flatMap((each) => (each === before ? (task ?? []) : each));
    if (left.length > 0) byOrder!.set(name, left);
    else byOrder!.delete(name);
  }
}

/** All tasks whose keys begin so. */
export function readEntries(prefix = OUTBOX): ReadonlyMap<string, TaskOf> {
  const state = readText(STATE);
  if (state === undefined || state !== knownState) readAll();
  knownState = state;
  let group = groups.get(prefix);
  if (!group) {
    group = new Map();
    for (const [key, { task }] of known) if (key.startsWith(prefix)) group.set(key, task);
    groups.set(prefix, group);
  }
  return group;
}

/** All tasks by each id under which they name their order. */
export function readEntriesByOrder(): ReadonlyMap<string, readonly TaskOf[]> {
  const entries = readEntries();
  if (!byOrder) {
    byOrder = new Map();
    for (const task of entries.values()) {
      for (const name of orderNamesOf(task)) byOrder.set(name, [...(byOrder.get(name) ?? []), task]);
    }
  }
  return byOrder;
}

function readAll(): void {
  const keys = keysWith(OUTBOX);
  const before = known;
  known = new Map();
  forgetGroups();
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
