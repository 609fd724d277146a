import { clockSlowBy, mayHaveWrongZone, onClockCorrected } from "../../../base/clock";
import { DAY, HOUR, MINUTE } from "../../../base/time";
import { showPanelWarningBanner } from "./warning-banner";

/** Smaller errors harm nobody: the screens go by the cloud's time. */
const LARGE = 5 * MINUTE;

/** Other programs of the device, and its first start without the cloud, know only the device's own clock. */
export function warnOfWrongClock(): void {
  let takeAway = () => {};
  const tell = () => {
    takeAway();
    const slowBy = clockSlowBy();
    if (Math.abs(slowBy) < LARGE) return;
    const text = mayHaveWrongZone() ? wrongZone(Math.abs(slowBy)) : wrongTime(slowBy);
    takeAway = showPanelWarningBanner(text, { persist: false, isLast: true });
  };
  onClockCorrected(tell);
  tell();
}

function wrongTime(slowBy: number): string {
  const error = `${lengthText(Math.abs(slowBy))} ${slowBy > 0 ? "slow" : "fast"}`;
  return `This device's clock is ${error}. Orders get the right time all the same. Please set the device's date and time.`;
}

/** People look at the clock, and it reads right. Which of the two computers is wrong, nobody can tell from here. */
function wrongZone(error: number): string {
  const apart = lengthText(Math.round(error / (HOUR / 2)) * (HOUR / 2));
  return `This device and the restaurant's computer are ${apart} apart. One of them may have the wrong time zone: ready times chosen here can be wrong. Choose the right zone on both, then let them set their clocks by themselves.`;
}

/** "3 days", "1.5 hours" */
function lengthText(ms: number): string {
  const [unit, length] =
    ms >= DAY
      ? (["day", DAY] as const)
      : ms >= HOUR
        ? (["hour", HOUR] as const)
        : (["minute", MINUTE] as const);
  const parts = unit === "hour" ? 2 : 1;
  return new Intl.NumberFormat("en-US", { style: "unit", unit, unitDisplay: "long" }).format(
    Math.round((ms / length) * parts) / parts,
  );
}
