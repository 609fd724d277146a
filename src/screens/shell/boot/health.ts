/*
 * Gathers how the ledger fares and turns it into summaries, on a timer and through the returned
 * function. Both ways first report how orders are read, then compare, then emit the summary, so
 * that the comparison's result is already in it. They share one window of counts: a summary on
 * request also takes away what the timer would have counted next.
 */
import { messageOf } from "../../../base/text";
import {
  type EventStoreHealthSummary,
  emitEventStoreDebug,
  emitEventStoreHealthSummary,
  emitEventStoreParityReport,
  recordEventSyncHealth,
  resetEventStoreHealthWindow,
} from "../../../services/ledger/health";
import type { OrderStore } from "../../../services/ledger/order-store";
import type { ParityMismatch } from "../../../services/ledger/rules/parity";
import type { TodayOrdersStore } from "../../../services/orders/today";
import {
  eventStoreParityCardWebhookOnlyEnabled,
  getEventStoreHealthIntervalMs,
  getEventStoreReadMode,
  isEventStoreCanaryMatch,
  isEventStoreReadKilledForBranch,
  shouldEmitEventStoreParity,
  shouldEmitEventStoreParityVerbose,
  shouldUseEventStoreRows,
} from "./read-mode";

/** For technicians: how the ledger fares, every two minutes and whenever one asks. */

type LedgerSummary = EventStoreHealthSummary & {
  /** Orders whose payments are not what their documents say; nothing when they were not compared. */
  mismatches?: ParityMismatch[];
};

/** Answers how to ask for a summary: then all orders are compared, whatever the settings say of every two minutes. */
export function followHealth(
  today: TodayOrdersStore,
  ledger: OrderStore,
): (reason?: string) => Promise<LedgerSummary> {
  addEventListener("ps:v2:event-sync", ({ detail }) => recordEventSyncHealth(detail));

  async function compare(isCardOnly: boolean): Promise<ParityMismatch[] | undefined> {
    // Covers the import as well as the comparison: whichever fails, the caller gets undefined and
    // still emits its summary.
    try {
      // no cashier needs it
      const { compareInPauses, isCardRelated } = await import("./parity");
      const { checked, mismatches } = await compareInPauses(today.listForRender(), ledger);
      const counted = isCardOnly ? mismatches.filter(isCardRelated) : mismatches;
      const most = shouldEmitEventStoreParityVerbose() ? 100 : 20;
      // Agreement is measured against all mismatches, not only the counted ones. With 10 orders
      // checked, 3 differing and 1 of these related to cards, 7 agree, 1 is reported and 2 appear
      // in neither number.
      emitEventStoreParityReport(checked, counted, { agreeing: checked - mismatches.length, most });
      return counted;
    } catch (error) {
      emitEventStoreDebug("event_rows_failed", { error: messageOf(error) });
      return undefined;
    }
  }

  function reportReading(): void {
    emitEventStoreDebug(shouldUseEventStoreRows() ? "event_rows_applied" : "event_rows_shadow_only", {
      baseCount: today.listForRender().length,
      eventCount: ledger.listOrders().length,
      readMode: getEventStoreReadMode(),
      canary: isEventStoreCanaryMatch(),
      killSwitch: isEventStoreReadKilledForBranch(),
    });
  }

  resetEventStoreHealthWindow();
  // The interval is read once, here; a setting changed later does not move a running timer.
  setInterval(async () => {
    reportReading();
    if (shouldEmitEventStoreParity()) await compare(eventStoreParityCardWebhookOnlyEnabled() ?? true);
    emitEventStoreHealthSummary("interval");
  }, getEventStoreHealthIntervalMs());

  return async (reason = "") => {
    reportReading();
    // Where the setting is absent, a request counts every mismatch, while the timer counts only
    // those related to cards.
    const mismatches = await compare(eventStoreParityCardWebhookOnlyEnabled() ?? false);
    return { ...emitEventStoreHealthSummary(reason.trim() || "interval"), mismatches };
  };
}
