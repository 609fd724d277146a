import { DAY, HOUR, MINUTE, SECOND, startOfDay } from "../../src/base/time";
import { type KioskEvent, type LogEntry, writeKioskLog } from "../platforms/kiosk-log";
import { createRandom, type Random } from "./random";
import { deviceIdIn } from "./restaurant";

/** How card payments go at a kiosk: each event as often as its number says. */
type Mood = Partial<Record<KioskEvent, number>>;

const WELL: Mood = { succeeded: 92, failed: 4, home: 2, retry: 1, switched_to_cash: 1 };
/** Its reader is found only now and then. */
const BADLY: Mood = {
  succeeded: 12,
  auto_cash: 34,
  home: 26,
  switched_to_cash: 12,
  retry: 10,
  broken_off: 6,
};

/**
 * A week at the kiosks: the one by the door does well, the one on the patio has lost its reader two evenings ago, and the old
 * one in the lobby was retired in between.
 */
export function planKioskWeek(branch: string, now: number): LogEntry[] {
  const random = createRandom(47);
  const today = startOfDay(now);
  const dayBefore = (days: number) => startOfDay(today + 12 * HOUR - days * DAY);
  const reader = { lost: dayBefore(2) + 18 * HOUR + 10 * MINUTE, retired: dayBefore(4) };
  const entries: LogEntry[] = [];
  let count = 0;
  const add = (kiosk: string, event: KioskEvent, at: number) => {
    count++;
    const number = `${String(at).slice(-7)}${String(count).padStart(3, "0")}`;
    const amountCents = random.whole(650, 4_200);
    entries.push(...writeKioskLog(event, { deviceId: deviceIdIn(branch, kiosk), at, number, amountCents }));
  };
  for (let days = 7; days >= 0; days--) {
    const opensAt = dayBefore(days) + 11 * HOUR;
    for (const at of timesOfDay(random, opensAt, 22)) add("kiosk-1", pickEvent(random, WELL), at);
    for (const at of timesOfDay(random, opensAt, 20))
      add("kiosk-2", pickEvent(random, at < reader.lost ? WELL : BADLY), at);
    if (opensAt < reader.retired)
      for (const at of timesOfDay(random, opensAt, 6)) add("kiosk-3", pickEvent(random, WELL), at);
  }
  add("kiosk-1", "reader_test", dayBefore(5) + 9 * HOUR);
  add("kiosk-2", "bad_reader_test", dayBefore(1) + 9 * HOUR);
  // a guest stands there now
  add("kiosk-1", "broken_off", now - 5 * SECOND);
  return entries.filter(({ at }) => at <= now);
}

function timesOfDay(random: Random, opensAt: number, count: number): number[] {
  return Array.from({ length: count }, (_, index) => {
    const share = (index + random.next()) / count;
    return Math.round(opensAt + share * 10 * HOUR);
  });
}

function pickEvent(random: Random, mood: Mood): KioskEvent {
  const shares = Object.entries(mood) as [KioskEvent, number][];
  return random.pick(shares.flatMap(([event, share]) => Array<KioskEvent>(share).fill(event)));
}
