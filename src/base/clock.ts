import { onStoreChange, readText, remove, writeText } from "./store";
import { MINUTE, SECOND } from "./time";

/**
 * What time it is, whatever the device's own clock says: a till whose date is off takes its orders today, and not
 * yesterday. Pauses within a screen are measured by `performance.now()`, which nobody can set.
 */

/** By how many milliseconds the device's clock is slow. Stored, as a start without the cloud needs it too. */
const SLOW_BY = "clockSlowBy";
/** Less than this says more of the line to the cloud than of the clock. */
const SMALLEST = 30 * SECOND;

/** When this page began, by the device's clock. It moves when somebody sets that clock, and when the device has slept. */
const startOfPage = () => Date.now() - performance.now();
let knownStart = startOfPage();

const readSlowBy = () => Number(readText(SLOW_BY)) || 0;
let slowBy = readSlowBy();
onStoreChange(SLOW_BY, () => {
  const news = readSlowBy();
  // a window that was frozen hears old words late, which say the same to some milliseconds: the clock may have been set since
  if (Math.abs(news - slowBy) < SMALLEST) return;
  slowBy = news;
  knownStart = startOfPage();
});

/**
 * Between the moment at which somebody sets the clock and the next word from the cloud, the time goes on as before: a
 * correction that no longer fits would put everything into another day.
 */
export function currentTime(): number {
  const jump = startOfPage() - knownStart;
  const wasSetBack = jump < -SMALLEST;
  const wasPutRight = slowBy > 0 && jump > SMALLEST && Math.abs(jump - slowBy) < 10 * MINUTE;
  return Date.now() + slowBy - (wasSetBack || wasPutRight ? jump : 0);
}

/** Whether the device's clock has moved since the cloud's time was last known. */
export function wasClockMoved(): boolean {
  return Math.abs(startOfPage() - knownStart) >= SMALLEST;
}

/** Below 0 when the clock is fast. */
export function clockSlowBy(): number {
  return slowBy;
}

/**
 * Whether the clock is off by what lies between time zones, which differ by half hours. Then it was probably set by hand
 * until it read right, in a wrong zone: moments are right once corrected, but "6 PM" is another one than elsewhere.
 */
export function mayHaveWrongZone(): boolean {
  const error = Math.abs(slowBy);
  const zones = Math.round(error / (30 * MINUTE));
  return zones >= 1 && zones <= 28 && Math.abs(error - zones * 30 * MINUTE) <= 5 * MINUTE;
}

export function noteClockSlowBy(ms: number): void {
  knownStart = startOfPage();
  const noted = Math.abs(ms) < SMALLEST ? 0 : Math.round(ms);
  // a change of some seconds would only make the time jump
  if (noted !== 0 && Math.abs(noted - slowBy) < SMALLEST) return;
  if (noted === 0) remove(SLOW_BY);
  else writeText(SLOW_BY, String(noted));
  // also where the device has no room to store it
  slowBy = noted;
}

/** Hears when the time has become another one. */
export function onClockCorrected(listener: () => void): () => void {
  return onStoreChange(SLOW_BY, listener);
}
