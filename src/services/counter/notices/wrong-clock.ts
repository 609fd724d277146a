import { clockSlowBy, onClockCorrected } from "../../../base/clock";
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
    const error = `${lengthText(Math.abs(slowBy))} ${slowBy > 0 ? "slow" : "fast"}`;
    takeAway = showPanelWarningBanner(
      `This device's clock is ${error}. Orders get the right time all the same. Please set the device's date and time.`,
      { persist: false, isLast: true },
    );
  };
  onClockCorrected(tell);
  tell();
}

/** "3 days", "1 hour" */
function lengthText(ms: number): string {
  const [unit, length] =
    ms >= DAY
      ? (["day", DAY] as const)
      : ms >= HOUR
        ? (["hour", HOUR] as const)
        : (["minute", MINUTE] as const);
  return new Intl.NumberFormat("en-US", { style: "unit", unit, unitDisplay: "long" }).format(
    Math.round(ms / length),
  );
}
