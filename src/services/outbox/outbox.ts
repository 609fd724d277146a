import { announce } from "../../base/announce";
import { onStoreChange, readText, remove, withLock } from "../../base/store";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { findRestaurantContext } from "../identity/context";
import { failureOf } from "./failure";
import { afterFailure, dueTasks, isDue, type OutboxTask } from "./rules/task";
import type { Queue, TaskOf } from "./rules/work";
import { listTasks, readTask, taskKey, writeTask } from "./tasks";

const ATTEMPT_LIMIT = 12 * SECOND;

export interface OutboxOptions {
  storageKey: Queue;
  /**
   * Carries out one task; its failure means another try later. An attempt that was given up as too late may
   * still land, so doing a task twice must have the effect of doing it once.
   */
  handler(task: TaskOf): Promise<unknown>;
  flushIntervalMs?: number;
  now?(): number;
  /** From 0 up to 1. */
  chance?(): number;
}

/**
 * Sends what a queue holds, one task at a time, until the cloud has taken it. Several pages may do so for one
 * queue: a lock lets one of them at it at a time, for one attempt.
 */
export class LocalOutbox {
  private passing = false;
  private askedAgain = false;
  private endings: (() => void)[] = [];

  constructor(private readonly options: OutboxOptions) {}

  start(): void {
    if (this.endings.length > 0) return;
    const { storageKey, flushIntervalMs = 8 * SECOND } = this.options;
    const soon = (reason: string) => setTimeout(() => this.flush({ reason }));
    const timer = setInterval(() => this.flush({ reason: "interval" }), flushIntervalMs);
    const online = () => this.flush({ reason: "online" });
    const enqueued = ({ detail }: WindowEventMap["zel:outbox"]) => {
      if (detail.outboxKey === storageKey && detail.event === "task_enqueued") soon("enqueue");
    };
    addEventListener("online", online);
    addEventListener("zel:outbox", enqueued);
    this.endings = [
      () => clearInterval(timer),
      () => removeEventListener("online", online),
      () => removeEventListener("zel:outbox", enqueued),
      onStoreChange(`${storageKey}:`, ({ foreign, value }) => {
        if (foreign && value) soon("enqueue");
      }),
    ];
    soon("start");
  }

  /** A pass under way ends by itself. */
  stop(): void {
    for (const end of this.endings.splice(0)) end();
  }

  /** Tries everything that is due. Work that comes in meanwhile gets a pass of its own right after. */
  async flush({ reason = "manual" } = {}): Promise<void> {
    this.askedAgain = true;
    if (this.passing) return;
    this.passing = true;
    try {
      while (this.askedAgain) {
        this.askedAgain = false;
        await this.pass(reason);
      }
    } finally {
      this.passing = false;
    }
  }

  private async pass(reason: string): Promise<void> {
    const { storageKey, now = Date.now } = this.options;
    for (const { id } of dueTasks(listTasks(storageKey), now())) {
      if (navigator.onLine === false) return;
      await withLock(storageKey, () => this.attempt(id, reason));
    }
  }

  private async attempt(id: string, reason: string): Promise<void> {
    const { storageKey: outboxKey, handler, now = Date.now, chance = Math.random } = this.options;
    // read anew: since the pass began another page may have tried it, or another account signed in
    const task = readTask(outboxKey, id);
    const here = findRestaurantContext();
    if (!task || !isDue(task, now()) || task.uid !== here?.uid || task.branch !== here.branch) return;
    const sending = { ...task, attempts: task.attempts + 1, updatedAt: new Date(now()).toISOString() };
    writeTask(outboxKey, sending);
    const key = taskKey(outboxKey, id);
    const sent = readText(key);
    announce("zel:outbox", { outboxKey, event: "task_sending", task: sending, reason });
    try {
      const { timeoutMs } = task.payload;
      const limit = typeof timeoutMs === "number" && timeoutMs > 0 ? timeoutMs : ATTEMPT_LIMIT;
      const result = await withLimit(
        (async () => handler(sending))(),
        limit,
        `${task.type} timed out after ${limit}ms`,
      );
      announce("zel:outbox", { outboxKey, event: "task_success", task: sending, result });
      // a newer task under the same id is still to be sent
      if (readText(key) === sent) remove(key);
      // others may have waited for it
      this.askedAgain = true;
    } catch (error) {
      if (readText(key) !== sent) return;
      const failure = failureOf(error);
      const failed = afterFailure(sending, failure, now(), chance());
      writeTask(outboxKey, failed);
      announce("zel:outbox", {
        outboxKey,
        task: failed,
        error: failure.message,
        ...(failed.deadAt
          ? { event: "task_dead_lettered" }
          : { event: "task_failed", retryInMs: failed.nextAttemptAt - now() }),
      });
    }
  }
}

const running = new Map<Queue, LocalOutbox>();

/** Sends what a queue holds, from the first call on for as long as the page is open. */
export function startOutbox<Of extends Queue>(
  storageKey: Of,
  handler: (task: TaskOf<Of>) => Promise<unknown>,
): LocalOutbox {
  // a queue holds no other tasks than its own
  const carryOut = (task: OutboxTask) => handler(task as TaskOf<Of>);
  const outbox = running.get(storageKey) ?? new LocalOutbox({ storageKey, handler: carryOut });
  running.set(storageKey, outbox);
  outbox.start();
  return outbox;
}
