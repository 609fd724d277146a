import { recordOf, textOf } from "../../../base/text";
import { isPausing, SECOND } from "../../../base/time";

/** Work for the cloud that a screen has handed over. The device keeps it until it is done. */
export interface OutboxTask {
  /** Unique in its queue. A task stored under the id of another one takes its place. */
  id: string;
  /** What kind of work; `rules/work.ts` lists them all. */
  type: string;
  payload: object;
  /** For which account and branch it was made. Only a page that works for them sends it. */
  uid: string;
  branch: string;
  /** Dates as ISO texts. */
  createdAt: string;
  updatedAt: string;
  /** An attempt counts before it is made: work with one behind it may have arrived, whatever was answered. */
  attempts: number;
  /** How many attempts the cloud, or the handler, turned down: those that found no cloud do not count. */
  refusals: number;
  nextAttemptAt: number;
  lastError: string | null;
  /** Set when the queue has given up on it. It stays on the device until somebody decides. */
  deadAt?: string;
  deadReason?: string;
  /** The cloud has decided against it. Without this only its attempts have run out, and the next start begins anew. */
  isRefused?: boolean;
}

export interface Failure {
  message: string;
  /** Nothing was turned down: the cloud did not answer, or something else has to come first. */
  unanswered: boolean;
  /** Another try would change nothing. */
  isFinal?: boolean;
}

const BASE_DELAY = 2 * SECOND;
const MAX_DELAY = 60 * SECOND;
const MAX_REFUSALS = 200;

const NAMES = ["orderId", "clientOrderId", "localOrderId", "cloudOrderId"];

/** A payload never changes itself, and hundreds are gone through whenever something is sent. */
const known = new WeakMap<object, readonly string[]>();

/** The ids by which a task names its order. */
export function orderNamesOf({ payload }: OutboxTask): readonly string[] {
  const before = known.get(payload);
  if (before) return before;
  const said = recordOf(payload);
  const names = [...new Set(NAMES.map((field) => textOf(said[field])))].filter((name) => name !== "");
  known.set(payload, names);
  return names;
}

export function isOfOrder(task: OutboxTask, names: readonly string[]): boolean {
  return orderNamesOf(task).some((name) => names.includes(name));
}

export function haveSameOrder(task: OutboxTask, other: OutboxTask): boolean {
  return isOfOrder(task, orderNamesOf(other));
}

/**
 * The tasks to try now, the oldest first: the kitchen begins with what reaches it first. While the cloud does not answer, each
 * has its turn, as it may fail over one of them. `tasks` come in the order in which they were made.
 */
export function dueTasks<Task extends OutboxTask>(tasks: Task[], now: number, isCut = false): Task[] {
  const withOlderOnes = new Set<string>();
  return tasks
    .filter((task) => {
      const names = goesInTurn(task) ? orderNamesOf(task) : [];
      const waits = names.some((name) => withOlderOnes.has(name));
      for (const name of names) withOlderOnes.add(name);
      return isDue(task, now) && !waits;
    })
    .sort((a, b) => (isCut ? a.nextAttemptAt - b.nextAttemptAt : 0) || byAge(a, b));
}

/** The oldest first. */
export function byAge({ createdAt: one }: OutboxTask, { createdAt: other }: OutboxTask): number {
  // hundreds are sorted for each tap, and dates need no letters compared as people would
  return one < other ? -1 : Number(one > other);
}

export function isDue({ deadAt, nextAttemptAt }: OutboxTask, now: number): boolean {
  return !deadAt && !isPausing(nextAttemptAt, now, MAX_DELAY);
}

/**
 * Whether a task waits for the older ones of its order. New lines take the place of all that the order had: older ones that
 * arrive later would undo them. The first payment brings the fees: an order that a later one has paid before takes none, and
 * is overpaid.
 */
function goesInTurn({ payload }: OutboxTask): boolean {
  return Array.isArray(recordOf(payload).items) || "paymentDetails" in payload;
}

/** How long to wait after the n-th attempt; spread, so that a branch's devices do not all come back at once. */
function retryDelay(attempts: number, chance: number): number {
  const delay = Math.floor(BASE_DELAY * 2 ** (attempts - 1) * (0.7 + 0.6 * chance));
  return Math.min(MAX_DELAY, Math.max(BASE_DELAY, delay));
}

/** The task after a failed attempt: it waits for the next one, or is given up. */
export function afterFailure<Task extends OutboxTask>(
  task: Task,
  failure: Failure,
  now: number,
  chance: number,
): Task {
  const at = new Date(now).toISOString();
  const refusals = task.refusals + (failure.unanswered ? 0 : 1);
  const failed = { ...task, refusals, lastError: failure.message, updatedAt: at };
  if (failure.isFinal || refusals >= MAX_REFUSALS) {
    return { ...failed, deadAt: at, deadReason: failure.message, isRefused: failure.isFinal };
  }
  return { ...failed, nextAttemptAt: now + retryDelay(task.attempts, chance) };
}

/** The task as new, for another round. What was not answered may have arrived all the same, and still counts. */
export function revived<Task extends OutboxTask>(dead: Task, now: number): Task {
  return {
    ...dead,
    attempts: dead.attempts - dead.refusals,
    refusals: 0,
    lastError: null,
    nextAttemptAt: now,
    updatedAt: new Date(now).toISOString(),
    deadAt: undefined,
    deadReason: undefined,
    isRefused: undefined,
  };
}
