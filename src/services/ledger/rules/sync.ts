import { messageOf, recordOf } from "../../../base/text";
import type { OrderOp } from "./operations";
import { toText, wholeAmount } from "./values";

/** In one request. */
export const MOST_OPS = 200;

export interface SyncOrderOpsRequest {
  branchCode: string;
  /** The oldest first. */
  ops: OrderOp[];
  /** The mark of the answer before; 0 asks for all of today. */
  sinceMs: number;
}

export interface SyncOrderOpsResponse {
  /** One for each operation; without any, all that were sent are taken. */
  acks?: SyncOrderOpsAck[];
  remoteOps?: OrderOp[];
  remoteSinceMs?: number;
}

export interface SyncOrderOpsAck {
  opId: string;
  /** "error", "rejected" or "failed" refuses it. */
  status?: string;
  code?: string;
  message?: string;
  cloudAppliedAt?: number;
}

export type RejectedAck = Required<Omit<SyncOrderOpsAck, "cloudAppliedAt">>;

/** Which operations the cloud has taken, by the time when it did, and which it refuses. */
export function readAcks(
  acks: unknown,
  sent: readonly OrderOp[],
  now: number,
): { taken: Map<string, number>; rejected: RejectedAck[] } {
  if (!Array.isArray(acks) || acks.length === 0) {
    return { taken: new Map(sent.map(({ opId }) => [opId, now])), rejected: [] };
  }
  const taken = new Map<string, number>();
  const rejected: RejectedAck[] = [];
  for (const ack of acks.map(recordOf)) {
    const opId = toText(ack.opId);
    const status = toText(ack.status).toLowerCase();
    if (["error", "rejected", "failed"].includes(status)) {
      if (opId !== "") rejected.push({ opId, status, code: toText(ack.code), message: toText(ack.message) });
    } else if (opId !== "") {
      taken.set(opId, wholeAmount(ack.cloudAppliedAt) || now);
    }
  }
  return { taken, rejected };
}

export type SyncErrorKind = "callable_missing" | "transient" | "auth" | "unknown";

export function classifySyncError(error: unknown): SyncErrorKind {
  const code = toText(recordOf(error).code).toLowerCase();
  const message = toText(messageOf(error)).toLowerCase();
  const has = (text: string, ...parts: string[]) => parts.some((part) => text.includes(part));
  if (has(code, "not-found") || has(message, "not found", "syncorderops")) return "callable_missing";
  if (has(code, "unavailable", "deadline-exceeded", "internal")) return "transient";
  if (has(code, "unauthenticated", "permission-denied")) return "auth";
  return has(message, "network", "offline", "failed to fetch") ? "transient" : "unknown";
}

/** How long to wait after so many failures in a row. `chance` from 0 to 1 keeps devices from coming all at once. */
export function syncBackoffMs(
  attempts: number,
  chance: number,
  { flushIntervalMs, maxBackoffMs }: { flushIntervalMs: number; maxBackoffMs: number },
): number {
  const base = Math.min(maxBackoffMs, flushIntervalMs * 2 ** attempts);
  return Math.min(maxBackoffMs, base + Math.floor(base * (0.15 + chance * 0.2)));
}
