import { asRecord, isRecord, recordOf, textOf } from "../../../base/text";
import { isSame } from "../../menu/rules/same";

/** When a restaurant takes orders from guests who order by themselves: online, or at its kiosks. */

/** As `Date` counts them. */
export const WEEK_DAYS = [
  "sunday",
  "monday",
  "tuesday",
  "wednesday",
  "thursday",
  "friday",
  "saturday",
] as const;
export type WeekDay = (typeof WEEK_DAYS)[number];

export interface ScheduleDay {
  /** The opposite of `closed`. Other applications read either. */
  enabled: boolean;
  closed: boolean;
  /** "09:30", or empty when nobody has set it. A closed day keeps its times. */
  start: string;
  end: string;
}

export type WeeklySchedule = Record<WeekDay, ScheduleDay>;

/** "7:05" is "07:05"; what is no time is none. */
export function readClockTime(value: unknown): string {
  const [, hours = "", minutes] = /^(\d{1,2}):(\d\d)$/.exec(textOf(value)) ?? [];
  return hours !== "" && Number(hours) < 24 && Number(minutes) < 60
    ? `${hours.padStart(2, "0")}:${minutes}`
    : "";
}

/** "09:30" in minutes after midnight; nothing when nobody has set it. */
export function minutesOf(time: string): number | undefined {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return time === "" ? undefined : hours * 60 + minutes;
}

/** All seven days, whatever is stored. A day without times takes those of older views, which had one for all days. */
export function readSchedule(
  stored: unknown,
  usual: { start?: unknown; end?: unknown } = {},
): WeeklySchedule {
  const week = recordOf(stored);
  const days = WEEK_DAYS.map((name): [WeekDay, ScheduleDay] => {
    const { enabled, closed, start, end } = recordOf(week[name]);
    const isClosed = closed === true || enabled === false;
    return [
      name,
      {
        enabled: !isClosed,
        closed: isClosed,
        start: readClockTime(textOf(start) || usual.start),
        end: readClockTime(textOf(end) || usual.end),
      },
    ];
  });
  return Object.fromEntries(days) as WeeklySchedule;
}

/** Views keep the hours of each channel in a record, and once more beside it for older applications. */
export type Channel = "onlineOrder" | "kiosk";

export function readHours(view: unknown, channel: Channel): WeeklySchedule {
  const stored = recordOf(view);
  const { weeklySchedule, start, end } = recordOf(stored[channel]);
  return readSchedule(asRecord(weeklySchedule) ?? stored[`${channel}WeeklySchedule`], {
    start: textOf(start) || stored[`${channel}Start`],
    end: textOf(end) || stored[`${channel}End`],
  });
}

/** Days that somebody has changed since they were shown, among those that hold by now: another device may have changed others. */
export function changedHours(
  shown: WeeklySchedule,
  wanted: WeeklySchedule,
  now: WeeklySchedule,
): WeeklySchedule {
  const days = WEEK_DAYS.map((day) => [day, isSame(shown[day], wanted[day]) ? now[day] : wanted[day]]);
  return Object.fromEntries(days);
}

/**
 * What a change writes into the view's document. What has not changed, be it a day or one of `more`, which the channel keeps
 * beside its hours, is left out: somebody else may be changing it.
 */
export function channelFields(
  view: Record<string, unknown>,
  channel: Channel,
  { hours, ...more }: { hours: WeeklySchedule } & Record<string, unknown>,
): Record<string, unknown> {
  const { weeklySchedule } = recordOf(view[channel]);
  const before = readHours(view, channel);
  const isWhole = isSame(weeklySchedule, before) && isSame(view[`${channel}WeeklySchedule`], before);
  const changed = WEEK_DAYS.filter((day) => !isWhole || !isSame(hours[day], before[day]));
  const offsets = [channel, ...CHANNELS].map((one) => offsetIn(view, one));
  const mirrorOf = (name: string) => `${channel}${name[0]!.toUpperCase()}${name.slice(1)}`;
  const others = Object.entries(more).filter(
    ([name, value]) => !isSame(recordOf(view[channel])[name], value) || !isSame(view[mirrorOf(name)], value),
  );
  const fields = {
    enabled: true,
    start: null,
    end: null,
    // an empty record would take all days away
    ...(changed.length > 0 && {
      weeklySchedule: Object.fromEntries(changed.map((day) => [day, hours[day]])),
    }),
    // the counter's, which renews it: whoever saves may be on a journey
    tzOffsetMinutes: offsets.find((offset) => offset !== undefined) ?? -new Date().getTimezoneOffset(),
    ...Object.fromEntries(others),
  };
  const beside = Object.entries(fields).map(([name, value]) => [mirrorOf(name), value]);
  return { ...Object.fromEntries(beside), [channel]: fields };
}

/** Whether a view says all of it already: then there is nothing for which the cloud would be needed. */
export function hasFields(view: unknown, fields: Record<string, unknown>): boolean {
  const stored = recordOf(view);
  return Object.entries(fields).every(([name, value]) =>
    isRecord(value) ? hasFields(stored[name], value) : isSame(stored[name] ?? null, value ?? null),
  );
}

const CHANNELS: readonly Channel[] = ["onlineOrder", "kiosk"];

/** How far the counter's clock is from Greenwich, in minutes to the east; nothing for a view that never had hours. */
export function offsetIn(view: Record<string, unknown>, channel: Channel): unknown {
  return recordOf(view[channel]).tzOffsetMinutes ?? view[`${channel}TzOffsetMinutes`] ?? undefined;
}

/**
 * What a view's document lacks to say the same as the counter's clock, in minutes east of Greenwich; nothing when it does.
 * A view that never had hours gets none.
 */
export function offsetFields(view: Record<string, unknown>, offset: number): object | undefined {
  const fields = CHANNELS.flatMap((channel): [string, unknown][] => {
    const known = offsetIn(view, channel);
    if (known === undefined || known === offset) return [];
    return [
      [channel, { tzOffsetMinutes: offset }],
      [`${channel}TzOffsetMinutes`, offset],
    ];
  });
  return fields.length > 0 ? Object.fromEntries(fields) : undefined;
}
