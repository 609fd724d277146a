import { onStoreChange, readText, remove, writeText } from "./store";
import { SECOND } from "./time";

/**
 * What time it is, whatever the device's own clock says: a till whose date is off takes its orders today, and not
 * yesterday. Pauses within a screen are measured by `performance.now()`, which nobody can set.
 */

/** By how many milliseconds the device's clock is slow. Stored, as a start without the cloud needs it too. */
const SLOW_BY = "clockSlowBy";
/** Less than this says more of the line to the cloud than of the clock. */
const SMALLEST = 30 * SECOND;

const readSlowBy = () => Number(readText(SLOW_BY)) || 0;
let slowBy = readSlowBy();
onStoreChange(SLOW_BY, () => {
  slowBy = readSlowBy();
});

export function currentTime(): number {
  return Date.now() + slowBy;
}

/** Below 0 when the clock is fast. */
export function clockSlowBy(): number {
  return slowBy;
}

export function noteClockSlowBy(ms: number): void {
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
