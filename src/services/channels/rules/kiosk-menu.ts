import { firstText, recordOf, textOf } from "../../../base/text";
import { channelFields, readHours, type WeeklySchedule } from "./opening-hours";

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

/** Whether anybody has said yet when kiosks sell from this menu. */
export function hasKioskHours(view: Fields): boolean {
  const { weeklySchedule, start } = recordOf(view.kiosk);
  return [weeklySchedule, start, view.kioskWeeklySchedule, view.kioskStart].some(Boolean);
}

export function kioskFields(view: Fields, { hours, tips }: KioskMenu): Fields {
  return channelFields(view, "kiosk", { hours, withoutPayment: false, ...(tips && { tipPercents: tips }) });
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
function readTips(stored: unknown): number[] | undefined {
  const tips = (Array.isArray(stored) ? stored : [])
    .filter((tip) => textOf(tip) !== "")
    .map(Number)
    .filter((tip) => Number.isFinite(tip) && tip >= 0);
  return tips.length > 0 ? tips : undefined;
}
