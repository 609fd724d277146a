import { announce } from "../../base/announce";
import { currentTime } from "../../base/clock";
import { nextTask } from "../../base/pause";
import { createSignal } from "../../base/signal";
import { onStoreChange, readText, withLock } from "../../base/store";
import { isRecord, textOf } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";
import { LateError, withLimit } from "../../base/wait";
import { findRestaurantContext } from "../identity/context";
import { isOnline, tellOfReturn } from "../platform/online";
import { taskKey, writeTask } from "./entries";
import { failureOf, isUnreached, NotYetError } from "./failure";
import { writeForSure } from "./headroom";
import { noteChange } from "./journal";
import { afterFailure, dueTasks, haveSameOrder, isDue, type OutboxTask, orderNamesOf } from "./rules/task";
import type { Queue, TaskOf } from "./rules/work";
import {
  hurry,
  hurryOrder,
  listTasks,
  readTask,
  removeTask,
  requeueSpent,
  unsentWorkByOrder,
  waitsForOrder,
} from "./tasks";

const ATTEMPT_LIMIT = 12 * SECOND;
/** So that a slow answer holds up only its own order. A browser opens six connections to one host, for all queues. */
const AT_ONCE = 3;
/** What was given up after hours of a fault gets another round: nobody tells the device that it is mended. */
const ANEW_EVERY = 5 * MINUTE;

/** Stores with the task what its handler has found out, before a lost answer can lose it. False when there is no room for it. */
export type Keep = (more: object) => boolean;

interface OutboxOptions {
  storageKey: Queue;
  /**
   * Carries out one task; its failure means another try later. An attempt that was given up as too late may
   * still land, so doing a task twice must have the effect of doing it once.
   */
  handler(task: TaskOf, keep: Keep): Promise<unknown>;
  flushIntervalMs?: number | undefined;
  now?(): number;
  /** From 0 up to 1. */
  chance?(): number;
}

/**
 * No queue has found the cloud since its last answer. Then each tries one task at a time, another one every time, and the
 * others wait for an answer: hundreds of tries would keep the page busy, and a silent cloud would hold all connections.
 */
let isCut = false;
/** By `performance.now()`, when a task last got no answer. */
let lastSilence = 0;
/** How often the cloud has taken or refused something. */
let answers = 0;

/** The names of an order for which something has just reached the cloud. */
const orderMoved = createSignal<string[]>();

/**
 * Sends what a queue holds until the cloud has taken it: a few orders at once, the work for each one after the other.
 * Several pages may do so for one queue: a lock lets one of them at a task at a time, for one attempt.
 */
export class LocalOutbox {
  private readonly underWay = new Map<string, { task: TaskOf; attempt: Promise<void> }>();
  /** The tasks that were tried since the last call or success: a full device cannot store when to try again. */
  private readonly tried = new Set<string>();
  private endings: (() => void)[] = [];

  constructor(private readonly options: OutboxOptions) {}

  start(): void {
    if (this.endings.length > 0) return;
    const { storageKey, flushIntervalMs = 8 * SECOND } = this.options;
    const soon = (reason: string) => setTimeout(() => this.flush({ reason }));
    const timer = setInterval(() => this.flush({ reason: "interval" }), flushIntervalMs);
    const online = () => {
      // by its pause the next try may be a minute away
      if (isCut) hurryOrder(undefined, this.options.now?.());
      this.flush({ reason: "online" });
    };
    const enqueued = ({ detail }: WindowEventMap["zel:outbox"]) => {
      if (detail.outboxKey === storageKey && detail.event === "task_enqueued") soon("enqueue");
    };
    addEventListener("online", online);
    addEventListener("zel:outbox", enqueued);
    const anew = setInterval(() => requeueSpent(storageKey), ANEW_EVERY);
    this.endings = [
      () => clearInterval(timer),
      () => clearInterval(anew),
      () => removeEventListener("online", online),
      () => removeEventListener("zel:outbox", enqueued),
      onStoreChange(`${storageKey}:`, ({ foreign, value }) => {
        if (foreign && value) soon("enqueue");
      }),
    ];
    // the page that was open during an outage may be gone, and nobody else ends the pause of what it has left
    hurry(storageKey, this.options.now?.());
    soon("start");
  }

  /** Attempts under way end by themselves. */
  stop(): void {
    for (const end of this.endings.splice(0)) end();
  }

  /** Tries everything that is due, and ends when nothing is under way any more. */
  async flush({ reason = "manual" } = {}): Promise<void> {
    this.tried.clear();
    this.sendNext(reason);
    while (this.underWay.size > 0) {
      await Promise.all([...this.underWay.values()].map(({ attempt }) => attempt));
    }
  }

  private sendNext(reason: string): void {
    const { storageKey, now = currentTime } = this.options;
    const due = isOnline() ? dueTasks(listTasks(storageKey), now(), isCut) : [];
    const unsent = due.length > 0 ? unsentWorkByOrder() : undefined;
    for (const task of due) {
      if (this.underWay.size >= AT_ONCE || (isCut && this.tried.size > 0)) return;
      const { id } = task;
      const isBusy = [...this.underWay.values()].some((other) => haveSameOrder(other.task, task));
      if (isBusy || this.underWay.has(id) || this.tried.has(id) || waitsForOrder(task, unsent)) continue;
      this.tried.add(id);
      const begin = async () => {
        // the browser hands out several locks at a time
        await nextTask();
        await this.attempt(id, reason);
      };
      const attempt = withLock(taskKey(storageKey, id), begin).finally(() => {
        this.underWay.delete(id);
        this.sendNext(reason);
      });
      this.underWay.set(id, { task, attempt });
    }
  }

  private async attempt(id: string, reason: string): Promise<void> {
    const { storageKey: outboxKey, now = currentTime, chance = Math.random } = this.options;
    // read anew: another page may have tried it meanwhile, or another account signed in
    const task = readTask(outboxKey, id);
    const here = findRestaurantContext();
    if (!task || !isDue(task, now()) || task.uid !== here?.uid || task.branch !== here.branch) return;
    let sending = { ...task, attempts: task.attempts + 1, updatedAt: new Date(now()).toISOString() };
    writeTask(outboxKey, sending);
    const key = taskKey(outboxKey, id);
    let sent = readText(key);
    const names = orderNamesOf(task);
    const before = answers;
    let hasMoved = false;
    const endListening = orderMoved.listen((moved) => {
      hasMoved ||= moved.some((name) => names.includes(name));
    });
    announce("zel:outbox", { outboxKey, event: "task_sending", task: sending, reason });
    const keep: Keep = (more) => {
      if (readText(key) !== sent) throw new NotYetError("It has changed since.");
      sending = { ...sending, payload: { ...sending.payload, ...more } } as TaskOf;
      const stored = writeTask(outboxKey, sending);
      noteChange(key);
      sent = readText(key);
      return stored === "stored";
    };
    const work = (async () => this.options.handler(sending, keep))();
    try {
      const result = await withLimit(work, ...limitOf(sending));
      // a newer task under the same id is still to be sent
      this.succeed(sending, result, readText(key) === sent);
    } catch (error) {
      // a cloud that is only slow has taken other tasks meanwhile
      if (isUnreached(error) && answers === before) {
        isCut = true;
        lastSilence = performance.now();
      }
      if (error instanceof LateError)
        work.then((result) => this.succeedLate(sending, result)).catch(() => {});
      if (readText(key) !== sent) return;
      const failure = failureOf(error);
      const failed = afterFailure(sending, failure, now(), chance());
      if (hasMoved && !failed.deadAt) {
        // the task may have waited for what has just reached the cloud
        failed.nextAttemptAt = now();
        this.tried.delete(id);
      }
      // a refusal that finds no room would be asked for again and again, and told to nobody
      if (failed.deadAt) writeForSure(key, JSON.stringify(failed));
      else writeTask(outboxKey, failed);
      announce("zel:outbox", {
        outboxKey,
        task: failed,
        error: failure.message,
        ...(failed.deadAt
          ? { event: "task_dead_lettered" }
          : { event: "task_failed", retryInMs: failed.nextAttemptAt - now() }),
      });
      // a task that is denied without a decision stays, and would wake all others again and again
      if (failure.isFinal) {
        answers++;
        if (isCut) this.endCut();
      }
    } finally {
      endListening();
    }
  }

  private succeed(task: TaskOf, result: unknown, isDone: boolean): void {
    const { storageKey: outboxKey, now = currentTime } = this.options;
    answers++;
    announce("zel:outbox", { outboxKey, event: "task_success", task, result });
    if (isDone) removeTask(outboxKey, task.id);
    this.tried.clear();
    const order = [...orderNamesOf(task), isRecord(result) ? textOf(result.orderId) : ""];
    const names = order.filter((name) => name !== "");
    orderMoved.emit(names);
    if (isCut) this.endCut();
    else hurryOrder(names, now());
    requeueSpent(outboxKey, now());
  }

  /** The cloud has answered: all that waits goes out. */
  private endCut(): void {
    isCut = false;
    setTimeout(() => tellOfReturn(lastSilence));
    hurryOrder(undefined, this.options.now?.());
  }

  /** The answer to an attempt that was given up. A cloud that always takes so long would never be done with it. */
  private succeedLate(task: TaskOf, result: unknown): void {
    const waiting = readTask(this.options.storageKey, task.id);
    if (!waiting || JSON.stringify(waiting.payload) !== JSON.stringify(task.payload)) return;
    this.succeed(task, result, true);
    this.sendNext("late answer");
  }
}

function limitOf({ type, payload: { timeoutMs } }: TaskOf): [ms: number, message: string] {
  const limit = typeof timeoutMs === "number" && timeoutMs > 0 ? timeoutMs : ATTEMPT_LIMIT;
  return [limit, `${type} timed out after ${limit}ms`];
}

const running = new Map<Queue, LocalOutbox>();

/** Sends what a queue holds, from the first call on for as long as the page is open. What has failed waits for the next pass. */
export function startOutbox<Of extends Queue>(
  storageKey: Of,
  handler: (task: TaskOf<Of>, keep: Keep) => Promise<unknown>,
  flushIntervalMs?: number,
): LocalOutbox {
  // a queue holds no other tasks than its own
  const carryOut = (task: OutboxTask, keep: Keep) => handler(task as TaskOf<Of>, keep);
  const outbox =
    running.get(storageKey) ?? new LocalOutbox({ storageKey, handler: carryOut, flushIntervalMs });
  running.set(storageKey, outbox);
  outbox.start();
  return outbox;
}
