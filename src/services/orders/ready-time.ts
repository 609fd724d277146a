import { readText, remove, writeText } from "../../base/store";
import { startOfDay } from "../../base/time";
import {
  choiceIn,
  DEFAULT_LEAD_MINUTES,
  HOURS,
  MINUTES,
  QUICK_CHOICES,
  type ReadyChoice,
} from "./rules/ready-time";

/** What this device remembers of ready times: they are much the same all day. */

const LEAD = "m2:kitchenLeadTime:v1";
const LAST_HOUR = "m2:readyTime:lastHour:v1";
const LAST_MINUTE = "m2:readyTime:lastMinute:v1";
const LAST_QUICK = "m2:readyTime:lastQuick:v1";

/** What takes the kitchen longer is a party: the dinners after it are none. */
const LONGEST_DINNER = 60;

/** How many minutes before its ready time the kitchen sees an order that does not say so itself. */
export function getKitchenLeadTime(): number {
  const minutes = Number.parseInt(readText(LEAD) ?? "", 10);
  return minutes >= 1 && minutes <= LONGEST_DINNER ? minutes : DEFAULT_LEAD_MINUTES;
}

export function noteKitchenLeadTime(minutes: number): void {
  if (minutes <= LONGEST_DINNER) writeText(LEAD, String(minutes));
}

export interface RememberedChoice extends ReadyChoice {
  /** Minutes from now, when the time was chosen so. */
  quick?: number | undefined;
}

/** What was chosen last, as it would be for an order of today. */
export function readLastChoice(now: number): RememberedChoice {
  const quick = readWithin(LAST_QUICK, QUICK_CHOICES);
  if (quick !== undefined) return { ...choiceIn(quick, now), quick };
  return {
    day: startOfDay(now),
    hour: readWithin(LAST_HOUR, HOURS),
    minute: readWithin(LAST_MINUTE, MINUTES),
  };
}

function readWithin(key: string, choices: readonly number[]): number | undefined {
  const text = readText(key);
  return choices.find((choice) => String(choice) === text);
}

export function noteLastChoice({ hour, minute, quick }: RememberedChoice): void {
  writeText(LAST_HOUR, String(hour));
  writeText(LAST_MINUTE, String(minute));
  if (quick === undefined) remove(LAST_QUICK);
  else writeText(LAST_QUICK, String(quick));
}
