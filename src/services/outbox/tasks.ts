import { announce } from "../../base/announce";
import { currentTime } from "../../base/clock";
import { timedId } from "../../base/ids";
import { createSignal } from "../../base/signal";
import { remove, type Stored } from "../../base/store";
import { findRestaurantContext, getAllowedBranches, getRestaurantContext } from "../identity/context";
import {
  entriesChanged,
  queueOf,
  readEntries,
  readEntriesByOrder,
  readEntry,
  taskKey,
  writeTask,
} from "./entries";
import { writeForSure } from "./headroom";
import { noteChange, noteNew } from "./journal";
import { byAge, isDue, isOfOrder, type OutboxTask, orderNamesOf, revived } from "./rules/task";
import type { Queue, TaskOf, WorkOf } from "./rules/work";

export { QUEUES, type TaskOf } from "./rules/work";

/** What happens to a task, raised on the screen where it happens. */
export type OutboxEvent = { outboxKey: Queue; task: TaskOf } & (
  | { event: "task_enqueued" }
  | { event: "task_sending"; reason: string }
  | { event: "task_success"; result: unknown }
  | { event: "task_failed"; error: string; retryInMs: number }
  | { event: "task_dead_lettered"; error: string }
);

declare global {
  interface WindowEventMap {
    "zel:outbox": CustomEvent<OutboxEvent>;
  }
}

export const NOT_SAVED = "This device's storage is full, so nothing was saved. Please contact support.";

type NewTask<Of extends Queue = Queue> = WorkOf<Of> & { id?: string; createdAt?: string; attempts?: number };

/**
 * Puts work into a queue, for the account and branch that the device works for now. Once this returns, it
 * stays on the device through reloads and logouts until it is sent. Fails when the device could not store it.
 */
export function enqueue<Of extends Queue>(queue: Of, work: NewTask<Of>, now = currentTime()): OutboxTask {
  const { id, type, payload, createdAt, attempts = 0 } = work as NewTask;
  const { uid, branch } = getRestaurantContext();
  const at = new Date(now).toISOString();
  const task: OutboxTask = {
    id: id || timedId("task", now),
    type,
    payload,
    uid,
    branch,
    createdAt: createdAt ?? at,
    updatedAt: at,
    attempts,
    refusals: 0,
    nextAttemptAt: now,
    lastError: null,
  };
  if (keepTask(queue, task) !== "stored") throw new Error(NOT_SAVED);
  announce("zel:outbox", { outboxKey: queue, event: "task_enqueued", task: task as TaskOf });
  return task;
}

/** What waits to be sent, the oldest first. */
export function listTasks<Of extends Queue>(queue: Of): TaskOf<Of>[] {
  return ownTasks(queue, (task) => !task.deadAt);
}

/** What the cloud lacks and has not refused: also what is between two rounds of attempts. */
export function listUnsent<Of extends Queue>(queue: Of): TaskOf<Of>[] {
  return ownTasks(queue, (task) => !task.isRefused);
}

/** What the queue has given up on, in any branch: the cloud has decided against it, or it has failed for hours. */
export function listDeadLetters<Of extends Queue>(queue: Of): TaskOf<Of>[] {
  return listEverywhere(queue, (task) => task.deadAt !== undefined);
}

/** All that the account has left in one queue or in any, also for other branches that it may use. */
export function listEverywhere<Of extends Queue>(
  queue?: Of,
  isWanted = (_: TaskOf) => true,
  branchesOf = getAllowedBranches,
): TaskOf<Of>[] {
  const wanted = [...readEntries(queue && `${queue}:`).values()].filter(isWanted);
  // most often asked for is what was given up, and there is none
  if (wanted.length === 0) return [];
  const here = findRestaurantContext();
  const tasks = wanted.filter(({ uid }) => uid === here?.uid);
  // nearly always no task is for another branch
  const others = tasks.some(({ branch }) => branch !== here?.branch) ? branchesOf() : [];
  return tasks
    .map((task) => task as OutboxTask as TaskOf<Of>)
    .filter(({ branch }) => branch === here?.branch || others.includes(branch))
    .sort(byAge);
}

/**
 * Changes the payload of a waiting task. One that has been tried may have arrived as it was: then the change
 * has to follow it as work of its own, and this answers "sent". One that was refused has not, and is tried anew.
 */
export function patchTask<Of extends Queue>(
  queue: Of,
  id: string,
  patch: Partial<WorkOf<Of>["payload"]>,
): Stored | "sent" | "missing" {
  const task = readTask(queue, id);
  if (!task) return "missing";
  if (task.attempts > 0 && !task.isRefused) return "sent";
  const now = currentTime();
  const left = task.isRefused ? revived(task, now) : { ...task, updatedAt: new Date(now).toISOString() };
  const changed = { ...left, payload: { ...task.payload, ...patch } };
  const stored = keepTask(queue, changed);
  if (task.isRefused && stored === "stored") {
    announce("zel:outbox", {
      outboxKey: queue,
      event: "task_enqueued",
      task: changed as OutboxTask as TaskOf,
    });
  }
  return stored;
}

export function removeTask(queue: Queue, id: string): void {
  remove(taskKey(queue, id));
  noteChange(taskKey(queue, id));
}

/** Gives everything that the queue has given up on another round; answers how many there were. */
export function requeueDeadLetters(queue: Queue, now = currentTime()): number {
  return requeue(queue, listDeadLetters(queue), now);
}

/** The same for what the cloud has not decided against: hours of a fault that may be mended by now. */
export function requeueSpent(queue: Queue, now = currentTime()): void {
  requeue(
    queue,
    listDeadLetters(queue).filter(({ isRefused }) => !isRefused),
    now,
  );
}

/**
 * For somebody who waits for it: what pauses between two attempts, or has failed for hours, is tried at once, in any branch.
 * What the cloud has refused stays so until a person wants it: each try would show it on its order again.
 */
export function hurry(queue: Queue, now = currentTime()): void {
  // what is being sent is left alone, as it was due
  const pausing = listEverywhere(queue, (task) => !task.isRefused && !isDue(task, now));
  requeue(queue, pausing, now);
}

function requeue(queue: Queue, tasks: TaskOf[], now: number): number {
  // shorter than what it replaces, so that a full device takes it too
  wake(
    tasks.map((task) => [queue, task]),
    (task) => revived(task, now),
  );
  return tasks.length;
}

/** After an outage hundreds wake at once, and whoever hears of it goes through all of them. */
function wake(found: [queue: Queue, task: TaskOf][], awake: (task: TaskOf) => TaskOf): void {
  // what another window has just changed or removed would come back as it was
  const tasks = found.filter(([queue, task]) => readTask(queue, task.id) === task);
  isWaking = true;
  for (const [queue, task] of tasks) {
    const next = awake(task);
    // most of them were not even tried, and stay as they are
    if (next !== task) writeTask(queue, next);
  }
  isWaking = false;
  if (tasks.length > 0) unsentWorkChanged.emit(tasks.flatMap(([, task]) => orderNamesOf(task)));
  for (const [queue, { id }] of new Map(tasks)) {
    const task = readTask(queue, id);
    if (task) announce("zel:outbox", { outboxKey: queue, event: "task_enqueued", task });
  }
}

/** Ends the waiting of all work for an order, in whichever queue it stands; without names, that of all work. */
export function hurryOrder(names?: readonly string[], now = currentTime()): void {
  const wanted = [...readEntries()].filter(([, task]) => !names || isOfOrder(task, names));
  wake(
    wanted.map(([key, task]) => [queueOf(key, task), task]),
    (task) => (task.nextAttemptAt > now ? { ...task, nextAttemptAt: now } : task),
  );
}

/** The unsent work for an order, by whichever of its ids it names the order. */
export function tasksOfOrder<Of extends Queue>(queue: Of, names: readonly string[]): TaskOf<Of>[] {
  return ownTasks(queue, (task) => isOfOrder(task, names));
}

/**
 * The unsent work of any account, by each id under which it names its order. What the device keeps for these
 * orders has to stay.
 */
export const unsentWorkByOrder = readEntriesByOrder;

const unsentWorkChanged = createSignal<readonly string[] | undefined>();
let isWaking = false;
entriesChanged.listen((names) => {
  if (!isWaking) unsentWorkChanged.emit(names);
});

/** Whether the cloud has to get the order itself from this device first. Its arrival hurries what waits for it. */
export function waitsForOrder(task: TaskOf, unsent = unsentWorkByOrder()): boolean {
  const isNew = ({ payload }: TaskOf) => "cartItems" in payload;
  // once tried it may have arrived, whatever was answered
  const isComing = (name: string) =>
    unsent.get(name)?.some((other) => isNew(other) && other.attempts === 0 && !other.deadAt);
  return !isNew(task) && orderNamesOf(task).some(isComing);
}

/**
 * Hears when work comes in, changes or is sent, whichever window of the device has to do with it: by which ids it names its
 * order, or nothing when it may be that of any.
 */
export const onUnsentWork = (listener: (names?: readonly string[]) => void): (() => void) =>
  unsentWorkChanged.listen(listener);

export function readTask<Of extends Queue>(queue: Of, id: string): TaskOf<Of> | undefined {
  return readEntry(taskKey(queue, id)) as TaskOf<Of> | undefined;
}

/** Stores work that is new, or says something else than before. */
function keepTask(queue: Queue, task: OutboxTask): Stored {
  const key = taskKey(queue, task.id);
  const note = readEntry(key) ? noteChange : noteNew;
  const stored = writeForSure(key, JSON.stringify(task));
  if (stored === "stored") note(key);
  return stored;
}

function ownTasks<Of extends Queue>(queue: Of, isWanted: (task: TaskOf) => boolean): TaskOf<Of>[] {
  const here = findRestaurantContext();
  return [...readEntries(`${queue}:`).values()]
    .filter(isWanted)
    .map((task) => task as OutboxTask as TaskOf<Of>)
    .filter((task) => task.uid === here?.uid && task.branch === here.branch)
    .sort(byAge);
}
