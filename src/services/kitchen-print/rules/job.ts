import { firstText, isRecord, recordOf, textOf, wordOf } from "../../../base/text";
import { HOUR, readTime } from "../../../base/time";
import { readLines } from "../../orders/rules/items/line";
import { toOrderItem } from "../../orders/rules/items/written-line";
import type { OrderItem } from "../../orders/rules/order-document";
import type { PrintedOrder } from "../../printing/rules/order";

/** Something that one device of the branch has another one print. */
export interface PrintJob {
  kind: "kitchen_ticket" | "order_receipt";
  /** The route that it prints on, or "kv2_" and the id of a kitchen printer. */
  profileId: string;
  status: "pending" | "printing" | "done" | "error";
  orderId: string;
  orderNumber: string | null;
  requestedAt: unknown;
  /** When a counter asked for it once more. */
  askedAgainAt?: unknown;
  requestedByDeviceId: string | null;
  /** "panel" when a counter asks a kitchen device; everything else is for a counter. */
  requestedByMode: string;
  requestedByUid?: string | null;
  reason: string;
  targetDeviceId?: string;
  /** No till printed the station when its ticket was asked for: the first one that does takes it. */
  isForAnyTill?: true;
  /** The order as it was when the job was made, so that whoever prints need not ask the cloud for it. */
  orderPayload?: Record<string, unknown>;
  printEngine?: string;
  kv2PrinterId?: string;
  copies?: number;
  claimedByDeviceId?: string | null;
  claimedAt?: unknown;
  /** Tells apart two browsers that were set up as the same device. */
  claimId?: string;
  /** When it came out, or failed. */
  printedAt?: unknown;
  /**
   * It came out after somebody had asked for it again. The till that had begun with it may tell only after an outage that it
   * failed there, and that takes the place of "done".
   */
  cameOut?: true;
  error?: string;
  result?: unknown;
}

const PANEL_MODES = ["panel", "panel_shell", "zurizivere"];

/** Asked for by a counter, and printed by a kitchen device. */
export const isPanelRoutedJob = ({ requestedByMode }: Partial<PrintJob>) =>
  PANEL_MODES.includes(wordOf(requestedByMode));

export function isKv2CloudPrintJob({ printEngine, kv2PrinterId, profileId }: Partial<PrintJob>): boolean {
  return wordOf(printEngine) === "kv2" || textOf(kv2PrinterId) !== "" || wordOf(profileId).startsWith("kv2_");
}

export function normalizeRouteId(value: unknown, fallback: unknown = "panel"): string {
  const isOne = (id: string) => /^[a-z0-9_-]{2,40}$/.test(id);
  return [wordOf(value), wordOf(fallback)].find(isOne) ?? "panel";
}

/** The route on which a job for a counter prints: another program may name none. */
export const routeOf = ({ kind, profileId }: Partial<PrintJob>) =>
  normalizeRouteId(profileId, wordOf(kind) === "kitchen_ticket" ? "kitchen" : "panel");

/** More than that the cloud does not take in one document. */
const PAYLOAD_MAX_BYTES = 700 * 1024;
const LEFT_OUT = new Set(["auditTrail", "rawProviderPayload", "webhookHistory"]);

/** The order as plain data; nothing when it is too large for a job. */
export function sanitizeOrderForPrintJob(order: unknown): Record<string, unknown> | undefined {
  if (!isRecord(order)) return undefined;
  try {
    const text = JSON.stringify(plain(order));
    if (new TextEncoder().encode(text).length > PAYLOAD_MAX_BYTES) return undefined;
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * A kitchen ticket as plain data. What the kitchen knows of an order it knows from these, so one that is too large goes
 * without all that no ticket prints.
 */
export function sanitizeTicketForPrintJob(ticket: PrintedOrder): Record<string, unknown> | undefined {
  const whole = sanitizeOrderForPrintJob(ticket);
  if (whole) return whole;
  const items = readLines(ticket.items as OrderItem[]).map(({ stored, ...line }) => toOrderItem(line));
  const short = Object.entries(ticket).filter(([, value]) => (JSON.stringify(value)?.length ?? 0) < 10_000);
  return sanitizeOrderForPrintJob({ ...Object.fromEntries(short), items });
}

function plain(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(plain);
  if (!isRecord(value) || value instanceof Date) return value;
  if ("toMillis" in value && typeof value.toMillis === "function") {
    return { _ts: true, seconds: value.seconds, nanoseconds: value.nanoseconds ?? 0 };
  }
  const fields = Object.entries(value).filter(([name]) => !LEFT_OUT.has(name));
  return Object.fromEntries(fields.map(([name, part]) => [name, plain(part)]));
}

/** What somebody can do about its failure; empty where nobody knows. */
export const helpOf = ({ result }: Pick<PrintJob, "result">) => textOf(recordOf(result).help);

/** Whether nobody has to print it any more. */
export const isDone = ({ status, cameOut }: Partial<PrintJob>) => status === "done" || cameOut === true;

/** The ticket waits until somebody has a till print its station. By then its guest may have left. */
export function waitsForTill(job: Partial<PrintJob>, now: number): boolean {
  const { isForAnyTill = false, status, targetDeviceId } = job;
  return isForAnyTill && status === "pending" && !targetDeviceId && ageOf(job, now) < HOUR;
}

/** How long ago a job was last asked for. One that the cloud has not dated yet is new. */
export function ageOf({ requestedAt, askedAgainAt }: Partial<PrintJob>, now: number): number {
  return now - (readTime(askedAgainAt ?? requestedAt) ?? now);
}

/**
 * When the kitchen's page found that a ticket was missing. It is one time for all tickets of an order that it then asks for:
 * a printer can be replaced between them.
 */
export function missedAt({ orderPayload, requestedAt }: Partial<PrintJob>): number {
  return readTime(orderPayload?.__kitchenLookAt ?? requestedAt) ?? Number.MAX_SAFE_INTEGER;
}

export function orderNumberText(order: Record<string, unknown>, given?: unknown): string | null {
  return (textOf(given) || firstText(order.orderNumber, order.displayNumber)).slice(0, 80) || null;
}

/** The cloud did not answer, and may have the job all the same: what is printed elsewhere now may come out twice. */
export class MaybeQueuedError extends Error {
  override name = "MaybeQueuedError";
}
