import { currentTime, onClockCorrected } from "../../base/clock";
import { messageOf } from "../../base/text";
import { dayKey, MINUTE, SECOND, startOfDay } from "../../base/time";
import type { TodayOrdersStore } from "../orders/today";
import type { TodayOrdersSync } from "../orders/today-sync";

/** What has to happen when the calendar goes on while the shell stays open. */

const MAINTENANCE_HOUR = 5;

export interface DayWork {
  store: TodayOrdersStore;
  sync: TodayOrdersSync;
}

/** At midnight the board begins anew; the orders' store tells everybody. A device that slept notices when it wakes. */
export function followDays(work: DayWork): void {
  const check = () => work.store.ensureCurrentDay();
  setInterval(check, MINUTE);
  onClockCorrected(check);
  addEventListener("focus", check);
  document.addEventListener("visibilitychange", () => document.visibilityState === "visible" && check());
  scheduleFiveAmMaintenance(work);
}

function scheduleFiveAmMaintenance(work: DayWork): void {
  setTimeout(() => {
    // tomorrow's maintenance does not wait for a cloud that falls silent in this one
    scheduleFiveAmMaintenance(work);
    runFiveAmMaintenance(work, "auto_5am");
  }, msUntilNextFiveAm(currentTime()));
}

/** By the clock on the wall, whatever a change of the clocks makes of the night. */
export function msUntilNextFiveAm(now: number): number {
  const next = new Date(now);
  next.setHours(MAINTENANCE_HOUR, 0, 0, 0);
  if (next.getTime() <= now) next.setDate(next.getDate() + 1);
  return Math.max(SECOND, next.getTime() - now);
}

type MaintenanceResult = { ok: boolean; reason: string; removedKeys: number; error?: string };

/** Before the restaurant opens: orders of yesterday go that were sent only after midnight, and the cloud is asked anew. */
export async function runFiveAmMaintenance(
  { store, sync }: DayWork,
  reason = "5am_maintenance",
): Promise<MaintenanceResult> {
  try {
    store.ensureCurrentDay();
    const removedKeys = store.dropEarlierDays();
    sync.follow();
    await sync.refreshNow({ reason: `${reason}:sync_refresh` });
    return { ok: true, reason, removedKeys };
  } catch (error) {
    return { ok: false, reason, removedKeys: 0, error: messageOf(error) };
  }
}

/** Lets the day change as it does at midnight: the store is told that its day was yesterday. */
export function forceDayRolloverForTest({ store }: DayWork, reason = "manual_rollover_test") {
  const beforeDayKey = store.dayKey;
  const forcedFromDayKey = dayKey(startOfDay(currentTime()) - 1);
  store.dayKey = forcedFromDayKey;
  const ok = store.ensureCurrentDay();
  return { ok, reason, beforeDayKey, forcedFromDayKey, afterDayKey: store.dayKey };
}
