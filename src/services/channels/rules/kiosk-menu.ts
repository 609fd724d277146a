import { firstText, recordOf, textOf } from "../../../base/text";
import { isSame } from "../../menu/rules/same";
import { readHours, WEEK_DAYS, type WeeklySchedule } from "./opening-hours";

/** What holds for a menu while a kiosk shows it. */
export interface KioskMenu {
  hours: WeeklySchedule;
  /** In percent, as guests may choose. Nothing when none are set. */
  tips: number[] | undefined;
}

type Fields = Record<string, unknown>;

export function readKioskMenu(view: Fields): KioskMenu {
  const tips = recordOf(view.kiosk).tipPercents ?? view.kioskTipPercents;
  return { hours: readHours(view, "kiosk"), tips: readTips(tips) };
}

/** What a change writes into the view's document, once more beside the record for older applications. */
export function kioskFields(view: Fields, { hours, tips }: KioskMenu): Fields {
  const { weeklySchedule, tzOffsetMinutes } = recordOf(view.kiosk);
  const { hours: before } = readKioskMenu(view);
  const isWhole = isSame(weeklySchedule, before) && isSame(view.kioskWeeklySchedule, before);
  const changed = WEEK_DAYS.filter((day) => !isWhole || !isSame(hours[day], before[day]));
  const fields = {
    enabled: true,
    start: null,
    end: null,
    // an empty record would take all days away
    ...(changed.length > 0 && {
      weeklySchedule: Object.fromEntries(changed.map((day) => [day, hours[day]])),
    }),
    withoutPayment: false,
    // the counter's, which renews it: whoever saves may be on a journey
    tzOffsetMinutes: tzOffsetMinutes ?? view.kioskTzOffsetMinutes ?? -new Date().getTimezoneOffset(),
    ...(tips && { tipPercents: tips }),
  };
  const beside = Object.entries(fields).map(([name, value]) => [
    `kiosk${name[0]!.toUpperCase()}${name.slice(1)}`,
    value,
  ]);
  return { ...Object.fromEntries(beside), kiosk: fields };
}

/** The picture that a kiosk shows while it waits for a guest. */
export function starterPhotoOf(settings: Fields): string {
  return firstText(
    settings.kioskStarterPhotoUrl,
    settings.kioskStarterImageUrl,
    settings.kioskSplashImageUrl,
  );
}

/** "0, 10%, 15": nothing for an entry that is no tip. */
export function readTipEntry(text: string): number[] | undefined {
  const tips = text
    .split(",")
    .map((piece) => piece.trim().replace(/\s*%$/, ""))
    .filter((piece) => piece !== "");
  const isTip = (piece: string) => /^\d+(\.\d+)?$/.test(piece);
  return tips.every(isTip) ? tips.map(Number) : undefined;
}

/** Nothing when none are set. */
export function readTips(stored: unknown): number[] | undefined {
  const tips = (Array.isArray(stored) ? stored : [])
    .filter((tip) => textOf(tip) !== "")
    .map(Number)
    .filter((tip) => Number.isFinite(tip) && tip >= 0);
  return tips.length > 0 ? tips : undefined;
}
