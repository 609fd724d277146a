import { randomText } from "../../../base/ids";
import { type DayWork, forceDayRolloverForTest, runFiveAmMaintenance } from "../../../services/counter/days";
import { onMessage, sendMessage } from "../../../services/frames/frames";
import { ZelEventSourcing } from "../../../services/ledger";
import type { OrderStore } from "../../../services/ledger/order-store";
import type { EventOrderSyncEngine } from "../../../services/ledger/sync-engine";
import { Brain } from "../../../services/menu/brain";
import { kioskCoreAPI, kioskFunctions } from "../../../services/menu/outside/kiosk-core-api";
import type { TodayOrdersStore } from "../../../services/orders/today";
import type { TodayOrdersSync } from "../../../services/orders/today-sync";
import {
  listDeadLetters,
  QUEUES,
  removeTask,
  requeueDeadLetters,
  type TaskOf,
} from "../../../services/outbox/tasks";
import { findFrame } from "../find-frame";
import type { ShellLedger } from "./ledger";
import {
  getEventStoreHealthIntervalMs,
  getEventStoreReadKillBranches,
  getEventStoreReadMode,
  isEventStoreCanaryMatch,
  isEventStoreReadKilledForBranch,
  shouldUseEventStoreRows,
} from "./read-mode";

/** What the shell offers on its window: to the screens in its frames, and to technicians at the console. */
declare global {
  /** For older applications of the restaurant. */
  interface Window extends Partial<typeof kioskFunctions> {
    kioskCoreAPI?: typeof kioskCoreAPI;
    __psV2TodayOrdersStore?: TodayOrdersStore;
    __psV2TodayOrdersSync?: TodayOrdersSync;
    __psV2EventOrderStore?: OrderStore;
    __psV2EventOrderSync?: EventOrderSyncEngine;
    /** Whether the board listens to the ledger, and why. */
    __psV2UseEventStoreRows?: typeof shouldUseEventStoreRows;
    __psV2EventStoreReadMode?: typeof getEventStoreReadMode;
    __psV2EventStoreCanaryMatch?: typeof isEventStoreCanaryMatch;
    __psV2EventStoreReadKillBranches?: typeof getEventStoreReadKillBranches;
    __psV2EventStoreReadKilled?: typeof isEventStoreReadKilledForBranch;
    /** What the ledger did since the last summary, and the orders with which it disagrees. */
    __psV2EventStoreHealthNow?: ShellLedger["summarize"];
    __psV2EventStoreHealthIntervalMs?: typeof getEventStoreHealthIntervalMs;
    ZelEventSourcing?: typeof ZelEventSourcing;
    /** The device's menus, also as a file and back. */
    Brain?: typeof Brain;
    __psV2RunFiveAmMaintenanceNow?: (reason?: string) => ReturnType<typeof runFiveAmMaintenance>;
    __psV2ForceDayRolloverTest?: (reason?: string) => ReturnType<typeof forceDayRolloverForTest>;
    __psForceTodayRolloverCheck?: (reason?: string) => ReturnType<typeof forceDayRolloverForTest>;
    /** Opens the live query on today's orders anew. */
    __psForceTodayOrdersResubscribe?: (reason?: string) => { ok: true; reason: string; dayKey: string };
    /** The payments that were given up; the others try them again, or take away those whose order is deleted. */
    __paymentOutboxDeadLetter?: () => TaskOf<typeof QUEUES.payments>[];
    __paymentOutboxRequeueDead?: () => number;
    __paymentOutboxClearDeleted?: () => Promise<number>;
    /** Forgets the payments that were given up, whatever they were for. */
    __paymentOutboxClearDead?: () => true;
    /** Looks at once for payments that have nothing left to wait for. */
    updatePaymentDeadLetterBadge?: () => void;
    /** Asks the order screen what it works with; its answer stands in `__lastM2Debug` a moment later. */
    requestM2Debug?: () => boolean;
    __lastM2Debug?: Record<string, unknown> | null;
  }
}

export function publishHandles(work: DayWork, ledger: ShellLedger | undefined): void {
  const { store, sync } = work;
  const changeDay = (reason?: string) => forceDayRolloverForTest(work, reason);
  Object.assign(window, {
    __psV2TodayOrdersStore: store,
    __psV2TodayOrdersSync: sync,
    __psV2EventOrderStore: ledger?.orders,
    __psV2EventOrderSync: ledger?.sync,
    __psV2UseEventStoreRows: shouldUseEventStoreRows,
    __psV2EventStoreReadMode: getEventStoreReadMode,
    __psV2EventStoreCanaryMatch: isEventStoreCanaryMatch,
    __psV2EventStoreReadKillBranches: getEventStoreReadKillBranches,
    __psV2EventStoreReadKilled: isEventStoreReadKilledForBranch,
    __psV2EventStoreHealthNow: ledger?.summarize,
    __psV2EventStoreHealthIntervalMs: getEventStoreHealthIntervalMs,
    ZelEventSourcing,
    Brain,
    ...kioskFunctions,
    kioskCoreAPI,
    __psV2RunFiveAmMaintenanceNow: (reason) => runFiveAmMaintenance(work, reason),
    __psV2ForceDayRolloverTest: changeDay,
    __psForceTodayRolloverCheck: changeDay,
    __psForceTodayOrdersResubscribe(reason = "manual_force") {
      sync.follow();
      return { ok: true, reason, dayKey: store.dayKey };
    },
    __paymentOutboxDeadLetter: () => listDeadLetters(QUEUES.payments),
    __paymentOutboxRequeueDead: () => requeueDeadLetters(QUEUES.payments),
    __paymentOutboxClearDeleted: clearDeletedOrders,
    __paymentOutboxClearDead() {
      for (const { id } of listDeadLetters(QUEUES.payments)) removeTask(QUEUES.payments, id);
      return true;
    },
    updatePaymentDeadLetterBadge: () => void clearDeletedOrders(),
    requestM2Debug() {
      const screen = findFrame("m2Frame")?.contentWindow;
      const requestId = `m2dbg_manual_${Date.now()}_${randomText(5).toLowerCase()}`;
      if (screen) sendMessage(screen, "zuriz-ivere:m2:debug-request", { requestId });
      return Boolean(screen);
    },
    __lastM2Debug: null,
  } satisfies Partial<Window>);
  onMessage(() => [findFrame("m2Frame")?.contentWindow], {
    "m2:debug-response": ({ payload = null }) => {
      window.__lastM2Debug = payload;
    },
  });
}

/** Few counters ever need it. */
async function clearDeletedOrders(): Promise<number> {
  return (await import("../../../services/counter/dead-tasks")).clearDeletedOrders();
}
