import { getDocsFromCache, getDocsFromServer, type QuerySnapshot } from "firebase/firestore";
import { messageOf, naturalOrder, textOf, wordOf } from "../../base/text";
import { awaitAnswer, branchCollection, Unheard } from "../cloud/branch";
import { changeBranchSettings } from "../cloud/branch-settings";
import { isRefused } from "../cloud/rules/refused";
import { isDeviceActive } from "../devices/rules/device-types";
import { changeViews } from "../menu/configs";
import type { Place } from "../menu/place";
import { isSame } from "../menu/rules/same";
import { type KioskMenu, kioskFields, readKioskMenu } from "./rules/kiosk-menu";
import { type ReaderSide, withCashKiosk, withReaderSide } from "./rules/kiosks";
import { changedHours, hasFields } from "./rules/opening-hours";

/** The kiosks of a branch, at which guests order by themselves, and what holds for a menu there. */

export interface Kiosk {
  id: string;
  name: string;
  /** False for one that is retired. It can come back, and its log stays. */
  isActive: boolean;
}

/** By their names, those that are retired last. Without the cloud, those that this device has heard of. */
export async function readKiosks(branch: string): Promise<Kiosk[]> {
  const devices = branchCollection("devices", branch);
  const kiosksIn = ({ docs }: QuerySnapshot) =>
    docs.filter((device) => wordOf(device.get("type")) === "public");
  const kiosks = await awaitAnswer(getDocsFromServer(devices)).then(kiosksIn, async (error) => {
    const known = kiosksIn(await getDocsFromCache(devices));
    // every device knows itself: that is no branch without kiosks
    if (known.length === 0) throw error;
    return known;
  });
  return kiosks
    .map((device) => ({
      id: device.id,
      name: textOf(device.get("name")) || `Kiosk ${device.id.slice(0, 6)}`,
      isActive: isDeviceActive(device.data()),
    }))
    .sort(
      (one, other) => Number(other.isActive) - Number(one.isActive) || naturalOrder(one.name, other.name),
    );
}

/** Others may change another kiosk at the same moment. Without the cloud nothing changes. */
export function saveTakesCash(branch: string, kioskId: string, takesCash: boolean): Promise<void> {
  return changeBranchSettings(branch, ({ kioskWithoutPaymentDeviceIds }) => ({
    kioskWithoutPaymentDeviceIds: withCashKiosk(kioskWithoutPaymentDeviceIds, kioskId, takesCash),
    // an older switch that put all of them on cash
    kioskWithoutPayment: false,
  }));
}

export function saveReaderSide(branch: string, kioskId: string, side: ReaderSide): Promise<void> {
  return changeBranchSettings(branch, ({ kioskReaderArrowByDeviceId }) => ({
    kioskReaderArrowByDeviceId: withReaderSide(kioskReaderArrowByDeviceId, kioskId, side),
  }));
}

/** Saves what was changed of the menu since it was shown. Without tips, those stay. Without the cloud nothing changes. */
export async function saveKioskMenu(
  place: Place,
  view: Record<string, unknown>,
  menu: KioskMenu,
): Promise<void> {
  if (hasFields(view, kioskFields(view, menu))) return;
  const shown = readKioskMenu(view);
  const fieldsOf = (now: Record<string, unknown>) => {
    const there = readKioskMenu(now);
    const { tips } = isSame(shown.tips, menu.tips) ? there : menu;
    return kioskFields(now, { hours: changedHours(shown.hours, menu.hours, there.hours), tips });
  };
  await changeViews([{ place, fieldsOf }]).catch(hoursStay);
}

export function hoursStay(error: unknown): never {
  if (isRefused(error) || error instanceof Unheard) throw error;
  throw new Error(`Nothing was saved, so the hours stay as they were. ${messageOf(error)}`, { cause: error });
}
