import { announce } from "../../base/announce";
import type { Cents } from "../../base/money";
import { findRestaurantContext } from "../identity/context";
import type { ParityMismatch } from "./rules/parity";
import type { EventSyncDetail } from "./sync-engine";

/**
 * What the ledger did, failed at and disagreed on since the last summary. Each report goes to whoever listens on this
 * screen, and is counted; a summary begins anew.
 */

/** Who reports names by `reason` what it was that it followed. */
interface OfOrder {
  reason: string;
  orderId: string;
}

interface EventStoreReports {
  init: { ok: true };
  init_failed: { ok: false; error: string };
  sync_started: { flushIntervalMs: number; shadowAck: boolean };
  seed_bootstrap_rows: { count: number };
  create_order: OfOrder;
  cash_payment: OfOrder & { deltaCashCents: Cents };
  card_payment_skipped_stripe_authoritative: OfOrder & { paymentIntentId: string };
  order_edit_ops_emitted: OfOrder & { opCount: number };
  pay_later_marked: OfOrder;
  apply_discount: OfOrder & { discountType: string; discountValue: number };
  mutation_emit_failed: OfOrder & { type: string; error: string };
  /** The board shows what only the ledger knows, or does not. */
  event_rows_applied: Reading;
  event_rows_shadow_only: Reading;
  event_rows_failed: { error: string };
  parity_mismatch: {
    checkedCount: number;
    mismatchCount: number;
    mismatchFields: Record<string, number>;
    sample: ParityMismatch[];
  };
}

interface Reading {
  baseCount: number;
  eventCount: number;
  readMode: string;
  canary: boolean;
  killSwitch: boolean;
}

export interface EventStoreHealthSummary {
  summaryReason: string;
  windowMs: number;
  stats: EventStoreHealthStats;
  topReasons: { reason: string; count: number }[];
  topMismatchFields: { field: string; count: number }[];
}

declare global {
  interface WindowEventMap {
    "ps:v2:event-store": CustomEvent<{ reason: string; branchCode: string; deviceId: null }>;
  }
}

const emptyStats = () => ({
  /** Devices record no card payments: the cloud does, from the card processor's own confirmation. */
  cardPaymentOps: 0,
  cardPaymentFailed: 0,
  parityChecks: 0,
  parityMatches: 0,
  parityMismatches: 0,
  parityMismatchOrders: 0,
  parityMismatchFields: {} as Record<string, number>,
  eventRowsFailed: 0,
  syncStartFailed: 0,
  syncFlushFailed: 0,
  syncFlushSuccess: 0,
  syncShadowAck: 0,
  lastSyncFailureKind: "",
  lastSyncFailureMessage: "",
  lastReadMode: "",
  lastCanary: false,
  lastKillSwitch: false,
});
type EventStoreHealthStats = ReturnType<typeof emptyStats>;

const emptyWindow = () => ({
  startedAt: performance.now(),
  reasons: {} as Record<string, number>,
  stats: emptyStats(),
});
let current = emptyWindow();

export function emitEventStoreDebug<Reason extends keyof EventStoreReports>(
  reason: Reason,
  report: EventStoreReports[Reason],
): void {
  const { reasons, stats } = current;
  reasons[reason] = (reasons[reason] ?? 0) + 1;
  if (reason === "event_rows_failed") stats.eventRowsFailed++;
  if ("readMode" in report) {
    const { readMode: lastReadMode, canary: lastCanary, killSwitch: lastKillSwitch } = report;
    Object.assign(stats, { lastReadMode, lastCanary, lastKillSwitch });
  }
  send(reason, report);
}

function send(reason: string, report: object): void {
  const branchCode = findRestaurantContext()?.branch ?? "";
  announce("ps:v2:event-store", { reason, branchCode, deviceId: null, ...report });
}

/** How many orders were compared with the ledger, and which of them disagree. The event names the first of these. */
export function emitEventStoreParityReport(
  checkedCount: number,
  mismatches: readonly ParityMismatch[],
  { agreeing, most }: { agreeing: number; most: number },
): void {
  if (checkedCount === 0) return;
  const { stats } = current;
  stats.parityChecks += checkedCount;
  stats.parityMatches += agreeing;
  if (mismatches.length === 0) return;
  const mismatchFields: Record<string, number> = {};
  for (const field of mismatches.flatMap(({ fields }) => fields)) {
    mismatchFields[field] = (mismatchFields[field] ?? 0) + 1;
    stats.parityMismatchFields[field] = (stats.parityMismatchFields[field] ?? 0) + 1;
  }
  stats.parityMismatches += mismatches.length;
  stats.parityMismatchOrders += mismatches.length;
  const sample = mismatches.slice(0, most);
  emitEventStoreDebug("parity_mismatch", {
    checkedCount,
    mismatchCount: mismatches.length,
    mismatchFields,
    sample,
  });
}

export function recordEventSyncHealth(news: EventSyncDetail): void {
  const { stats } = current;
  if (news.event === "flush_success") stats.syncFlushSuccess++;
  if (news.event === "shadow_ack" || news.event === "flush_shadow_success") stats.syncShadowAck++;
  if (news.event !== "flush_failed") return;
  stats.syncFlushFailed++;
  stats.lastSyncFailureKind = news.kind;
  stats.lastSyncFailureMessage = news.message.trim().slice(0, 220);
}

/** Ends the window, and begins the next one. */
export function emitEventStoreHealthSummary(summaryReason: string): EventStoreHealthSummary {
  const { startedAt, reasons, stats } = current;
  const summary = {
    summaryReason,
    windowMs: Math.max(1, Math.round(performance.now() - startedAt)),
    stats,
    topReasons: top(reasons).map(([reason, count]) => ({ reason, count })),
    topMismatchFields: top(stats.parityMismatchFields).map(([field, count]) => ({ field, count })),
  };
  resetEventStoreHealthWindow();
  send("health_summary", summary);
  return summary;
}

export function resetEventStoreHealthWindow(): void {
  current = emptyWindow();
}

/** The six with the highest counts; of equal ones the first that was counted. */
const top = (counts: Record<string, number>) =>
  Object.entries(counts)
    .sort(([, one], [, other]) => other - one)
    .slice(0, 6);
