import { currentTime } from "../../base/clock";
import { readNumber } from "../../base/money";
import { isFirst, readJson, type Stored, writeJson } from "../../base/store";
import { asRecord } from "../../base/text";
import { dayKey, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { branchKey } from "../identity/branch-key";
import { panelDisplayNumber, panelSequenceOf } from "./rules/numbers";
import type { OrderRow } from "./rules/order-row";

/** The numbers that the counter calls out, as far as this device has given or seen them today. */

const COUNTER = "ps:localDisplayCounter:v1";
const CLOUD_SEQUENCE = "ps:lastCloudDisplaySeq:v1";

const nextNumber = (now: number) =>
  Math.max(readToday(COUNTER, "counter", now), readToday(CLOUD_SEQUENCE, "seq", now)) + 1;

/** So long other windows may not have read yet which number was given here. */
const UNREAD = 5 * SECOND;

interface Touch {
  day: string;
  /** By `performance.now()`. */
  at: number;
  /** What was claimed for it. */
  number: Promise<number>;
}

/** The last finger on a button that takes an order, until it has taken one. */
let early: Touch | undefined;

/**
 * For a finger that comes down on such a button: when it lets go, the browser has answered, and the next screen comes a frame
 * earlier. Where it takes no order after all, the next one has the same number.
 */
export function claimEarly(): void {
  const at = performance.now();
  if (early) {
    early.at = at;
    return;
  }
  const end = async () => {
    for (let left = UNREAD; left > 0; left = touch.at + UNREAD - performance.now()) await delay(left);
    if (early === touch) early = undefined;
  };
  const touch: Touch = { day: dayKey(currentTime()), at, number: claimNext(end) };
  early = touch;
}

/**
 * Takes the next number for an order that is surely taken now, else the number is left out. Two windows that are tapped in
 * one moment do not hear of each other's number in time.
 */
export async function claimDisplayNumber(): Promise<number> {
  const touch = early;
  early = undefined;
  if (touch) {
    touch.at = performance.now();
    const number = await touch.number;
    const now = currentTime();
    // another window may have gone on from there, or a new day has begun with number 1
    if (touch.day === dayKey(now) && number >= nextNumber(now)) return number;
  }
  return claimNext();
}

async function claimNext(end = () => delay(UNREAD)): Promise<number> {
  const now = currentTime();
  let number = nextNumber(now);
  while (!(await isFirst(`${branchKey(COUNTER)}:${dayKey(now)}:${number}`, end))) number++;
  return number;
}

/** The next number of the day for an order taken here. It counts as given, also when nobody uses it. */
export function takeLocalDisplayNumber(now = currentTime(), claimed = 0): string {
  const counter = Math.max(nextNumber(now), claimed);
  const store = () => writeToday(COUNTER, { counter }, now);
  store();
  // a window that was tapped in the same moment can have stored its lower number over this one
  const putRight = () => {
    const stored = readToday(COUNTER, "counter", now);
    // after midnight the next day's counter stands there
    if (stored > 0 && stored < counter) store();
  };
  if (claimed > 0) setTimeout(putRight, SECOND);
  return panelDisplayNumber(counter);
}

/** Local numbers go on after the highest one among these orders. */
export function updateLocalDisplayCounterFromCloud(orders: readonly OrderRow[], now = currentTime()): void {
  const day = dayKey(now);
  const seq = orders.reduce((highest, order) => Math.max(highest, panelSequenceOf(order, day)), 0);
  if (seq === 0) return;
  if (readToday(COUNTER, "counter", now) < seq) writeToday(COUNTER, { counter: seq }, now);
  if (readToday(CLOUD_SEQUENCE, "seq", now) !== seq) writeToday(CLOUD_SEQUENCE, { seq }, now);
}

function readToday(key: string, field: string, now: number): number {
  const stored = readJson(branchKey(key), asRecord);
  if (stored?.dayKey !== dayKey(now)) return 0;
  return Math.max(0, Math.trunc(readNumber(stored[field]) ?? 0));
}

function writeToday(key: string, value: object, now: number): Stored {
  return writeJson(branchKey(key), { ...value, dayKey: dayKey(now), updatedAt: now });
}
