/*
 * Exchanges pending operations with the cloud in batches, one flush at a time. Timers, a kick, the
 * network's return or a caller all lead to flushNow, which picks a batch, sends it, marks what was
 * taken in the store and then applies what other devices did. A failure sets a growing wait that
 * later flushes respect unless they are forced, while a refused operation is put off by itself.
 * The waits, the refusals and the mark up to which remote operations are known live in memory and
 * start anew with each engine; pending operations are the store's. Each step is announced as a
 * window event.
 */
import { announce } from "../../base/announce";
import { currentTime } from "../../base/clock";
import { messageOf } from "../../base/text";
import { isPausing, MINUTE, SECOND } from "../../base/time";
import { callFunction } from "../cloud/client";
import { findRestaurantContext } from "../identity/context";
import type { OrderStore } from "./order-store";
import type { OrderOp } from "./rules/operations";
import {
  classifySyncError,
  MOST_OPS,
  type RejectedAck,
  readAcks,
  type SyncErrorKind,
  type SyncOrderOpsRequest,
  type SyncOrderOpsResponse,
  syncBackoffMs,
} from "./rules/sync";
import { toFiniteNumber, wholeAmount } from "./rules/values";

interface EventOrderSyncOptions {
  store: Pick<OrderStore, "uid" | "branchCode" | "listPendingOps" | "markSynced" | "applyRemoteOps">;
  batchSize?: number;
  flushIntervalMs?: number;
  maxBackoffMs?: number;
  callableName?: "syncOrderOps";
  /** Takes the place of the cloud function. */
  cloudSync?(request: SyncOrderOpsRequest): SyncOrderOpsResponse | Promise<SyncOrderOpsResponse>;
  /** Counts operations as sent when the cloud has no such function. They never reach it then. */
  shadowAcknowledgeWhenUnavailable?: boolean;
  now?(): number;
  /** From 0 up to 1. */
  chance?(): number;
}

/**
 * Tell the cases apart by ok first, then by skipped, shadow or kind. A skipped flush has sent
 * nothing and doesn't count as a failure.
 */
type FlushResult =
  | { ok: true; synced: number; pending: number; rejected?: RejectedAck[] }
  | { ok: true; shadow: true; synced: number }
  | { ok: false; skipped: "busy" }
  | { ok: false; skipped: "backoff"; waitMs: number }
  | { ok: false; error: string; kind: SyncErrorKind; retryInMs: number };

export type EventSyncDetail = { branchCode: string } & EventSyncNews;

type EventSyncNews =
  | { event: "started"; flushIntervalMs: number; batchSize: number }
  | { event: "stopped" }
  | { event: "idle"; reason: string }
  | { event: "flush_start"; reason: string; count: number }
  | {
      /**
       * Here rejectedCount covers the whole batch even where the list beside it is cut.
       */
      event: "flush_success";
      reason: string;
      synced: number;
      ackCount: number;
      remoteOpsApplied: number;
      remoteSinceMs: number;
      rejectedCount: number;
      /** The first 20. */
      rejected: RejectedAck[];
    }
  | { event: "flush_failed"; reason: string; kind: SyncErrorKind; message: string; retryInMs: number }
  | { event: "shadow_ack"; reason: "callable_missing"; count: number; opIds: string[] }
  | { event: "flush_shadow_success"; reason: string; synced: number };

declare global {
  interface WindowEventMap {
    "ps:v2:event-sync": CustomEvent<EventSyncDetail>;
  }
}

/** An operation that the cloud refuses lets the others pass, and is tried again when nothing else waits. */
const REFUSED_RETRY = 5 * MINUTE;

/**
 * Sends the ledger's pending operations to the cloud, a batch at a time, and brings in those of other devices.
 * An operation stays pending until the cloud has said that it has it; sent twice, it counts once.
 */
export class EventOrderSyncEngine {
  private readonly store: EventOrderSyncOptions["store"];
  private readonly batchSize: number;
  readonly flushIntervalMs: number;
  readonly maxBackoffMs: number;
  private readonly send: NonNullable<EventOrderSyncOptions["cloudSync"]>;
  private readonly shadowAcknowledges: boolean;
  private readonly now: () => number;
  private readonly chance: () => number;

  private interval: ReturnType<typeof setInterval> | undefined;
  private kickTimer: ReturnType<typeof setTimeout> | undefined;
  /**
   * Set from before the request until its outcome is stored, so that two flushes can't send the
   * same batch side by side.
   */
  private isBusy = false;
  /**
   * Failures in a row, from which the next wait is reckoned. A success or an empty queue sets it
   * back to 0.
   */
  private failures = 0;
  private nextAllowedAt = 0;
  /**
   * Sent with each request as the point from which remote operations are wanted. It never goes
   * back.
   */
  private remoteSinceMs = 0;
  /** By when each refused operation may be tried again. */
  private readonly refused = new Map<string, number>();

  constructor(options: EventOrderSyncOptions) {
    const { store, callableName = "syncOrderOps" } = options;
    this.store = store;
    // Zero or nothing means 40, and a negative number ends as 1, since wholeAmount makes it 0
    // first.
    this.batchSize = Math.min(MOST_OPS, Math.max(1, wholeAmount(options.batchSize || 40)));
    // At least two seconds: 1000 becomes 2000, while 0 means the usual six seconds.
    this.flushIntervalMs = Math.max(2 * SECOND, wholeAmount(options.flushIntervalMs || 6 * SECOND));
    // The longest wait can't be shorter than the interval.
    this.maxBackoffMs = Math.max(this.flushIntervalMs, wholeAmount(options.maxBackoffMs || MINUTE));
    this.send = options.cloudSync ?? ((request) => sendFor(store.uid, callableName, request));
    this.shadowAcknowledges = options.shadowAcknowledgeWhenUnavailable === true;
    this.now = options.now ?? currentTime;
    this.chance = options.chance ?? Math.random;
  }

  start(): void {
    // The interval doubles as the sign that the engine runs, so a second start adds neither a
    // timer nor a listener.
    if (this.interval !== undefined) return;
    const { flushIntervalMs, batchSize } = this;
    addEventListener("online", this.flushOnline);
    this.interval = setInterval(() => this.flushNow({ reason: "interval" }), flushIntervalMs);
    // Runs up to its first await at once, so its "idle" or "flush_start" is heard before
    // "started".
    this.flushNow({ reason: "start", force: true });
    this.announce({ event: "started", flushIntervalMs, batchSize });
  }

  /** A flush under way ends by itself. */
  stop(): void {
    if (this.interval === undefined) return;
    removeEventListener("online", this.flushOnline);
    clearInterval(this.interval);
    clearTimeout(this.kickTimer);
    this.interval = this.kickTimer = undefined;
    this.announce({ event: "stopped" });
  }

  /** Sends soon. What is recorded until then goes with it. */
  kick(delayMs = 500): void {
    // A kick that is already waiting keeps its time; later ones neither hasten nor delay it.
    if (this.interval === undefined || this.kickTimer !== undefined) return;
    const delay = Math.min(3 * SECOND, Math.max(100, wholeAmount(delayMs || 500)));
    this.kickTimer = setTimeout(() => {
      // Cleared before the flush, so that a kick during the request can set a new timer for what
      // is recorded meanwhile.
      this.kickTimer = undefined;
      this.flushNow({ reason: "kick" });
    }, delay);
  }

  /** Sends one batch. Without anything to send the cloud is not asked at all. Never fails. */
  async flushNow({ reason = "manual", force = false } = {}): Promise<FlushResult> {
    if (this.isBusy) return { ok: false, skipped: "busy" };
    const now = this.now();
    // The longest wait goes along as a bound, so a clock that was set back doesn't stretch the
    // pause by the hours it lost.
    if (!force && isPausing(this.nextAllowedAt, now, this.maxBackoffMs)) {
      return { ok: false, skipped: "backoff", waitMs: this.nextAllowedAt - now };
    }
    const batch = this.nextBatch();
    if (batch.length === 0) {
      this.clearBackoff();
      this.announce({ event: "idle", reason });
      return { ok: true, synced: 0, pending: this.countPending() };
    }
    // Nothing is awaited between the check above and this line, so no other flush can slip in.
    this.isBusy = true;
    this.announce({ event: "flush_start", reason, count: batch.length });
    try {
      return await this.exchange(batch, reason);
    } catch (error) {
      // Awaited here because "finally" would otherwise free the engine while the store is still
      // marking operations.
      return await this.failed(error, batch, reason);
    } finally {
      this.isBusy = false;
    }
  }

  /**
   * Operations that were never refused go first. When there are none, those refused come back once
   * their five minutes are over, so one that is refused time after time can't block the queue.
   */
  private nextBatch(): OrderOp[] {
    const fresh = this.store.listPendingOps(this.batchSize, (opId) => this.refused.has(opId));
    if (fresh.length > 0) return fresh;
    const now = this.now();
    const isPutOff = (opId: string) => isPausing(this.refused.get(opId) ?? 0, now, REFUSED_RETRY);
    return this.store.listPendingOps(this.batchSize, isPutOff);
  }

  private async exchange(batch: OrderOp[], reason: string): Promise<FlushResult> {
    const { branchCode } = this.store;
    // An empty answer is read like one without acks and without remote operations.
    const answer = (await this.send({ branchCode, ops: batch, sinceMs: this.remoteSinceMs })) ?? {};
    const { taken, rejected } = readAcks(answer.acks, batch, this.now());
    // Stored before the remote operations are applied: should applying them fail, what the cloud
    // has taken isn't sent again.
    const synced = await this.store.markSynced(taken);
    for (const opId of taken.keys()) this.refused.delete(opId);
    for (const { opId } of rejected) this.refused.set(opId, this.now() + REFUSED_RETRY);

    const remoteOps = Array.isArray(answer.remoteOps) ? answer.remoteOps : [];
    await this.store.applyRemoteOps(remoteOps);
    const mark = Math.round(toFiniteNumber(answer.remoteSinceMs));
    // Moved only after the remote operations are in the store, so that after a failure the same
    // ones are asked for again. A mark of 400 after 500 leaves 500; without a mark above 0 the
    // engine's clock is used.
    this.remoteSinceMs = Math.max(this.remoteSinceMs, mark > 0 ? mark : this.now());
    this.clearBackoff();
    this.announce({
      event: "flush_success",
      reason,
      synced,
      ackCount: synced,
      remoteOpsApplied: remoteOps.length,
      remoteSinceMs: this.remoteSinceMs,
      rejectedCount: rejected.length,
      rejected: rejected.slice(0, 20),
    });
    return { ok: true, synced, pending: this.countPending(), rejected };
  }

  private async failed(error: unknown, batch: OrderOp[], reason: string): Promise<FlushResult> {
    const kind = classifySyncError(error);
    // Marks the batch as sent without the cloud having it, and leaves failures and wait as they
    // are. Without the option a missing function is a failure like others, and the operations
    // stay.
    if (kind === "callable_missing" && this.shadowAcknowledges) {
      const opIds = batch.map(({ opId }) => opId);
      const synced = await this.store.markSynced(new Map(opIds.map((opId) => [opId, this.now()])));
      this.announce({ event: "shadow_ack", reason: kind, count: synced, opIds: opIds.slice(0, 100) });
      this.announce({ event: "flush_shadow_success", reason, synced });
      return { ok: true, shadow: true, synced };
    }
    // Raised first, so the first failure reckons with 1. The engine itself is passed for its
    // interval and its longest wait.
    this.failures++;
    const retryInMs = syncBackoffMs(this.failures, this.chance(), this);
    this.nextAllowedAt = this.now() + retryInMs;
    const message = messageOf(error);
    this.announce({ event: "flush_failed", reason, kind, message, retryInMs });
    return { ok: false, error: message, kind, retryInMs };
  }

  private clearBackoff(): void {
    this.failures = this.nextAllowedAt = 0;
  }

  /** Up to one batch. */
  private countPending(): number {
    // Counts refused operations too, and stops at the batch size: with a batch of 2 and three
    // pending it says 2.
    return this.store.listPendingOps(this.batchSize).length;
  }

  /**
   * A field rather than a method: adding and removing the listener need the same function, and it
   * must keep its "this".
   */
  private readonly flushOnline = () => this.flushNow({ reason: "online", force: true });

  private announce(news: EventSyncNews): void {
    announce("ps:v2:event-sync", { branchCode: this.store.branchCode, ...news });
  }
}

/** Only while the device works for whom the operations were made: another account's name must not stand on them. */
async function sendFor(
  uid: string,
  callableName: "syncOrderOps",
  request: SyncOrderOpsRequest,
): Promise<SyncOrderOpsResponse> {
  // Looked up at each sending, as the account can change while the engine runs. No context at all
  // is refused as well.
  const here = findRestaurantContext();
  if (here?.uid !== uid || here.branch !== request.branchCode) {
    const message = "The device works for another account or branch now";
    // The code lets classifySyncError tell this from a network failure; the operations stay
    // pending.
    throw Object.assign(new Error(message), { code: "unauthenticated" });
  }
  return callFunction(callableName, request);
}
