import {
  doc,
  getDocFromCache,
  getDocsFromCache,
  getDocsFromServer,
  type QuerySnapshot,
} from "firebase/firestore";
import { naturalOrder, textOf, wordOf } from "../../base/text";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { changeBranchSettings } from "../cloud/branch-settings";
import { getCloud } from "../cloud/client";
import { isDeviceActive } from "../devices/rules/device-types";
import { saveViewConfig } from "../menu/configs";
import { viewPathFor } from "../menu/documents";
import type { Place } from "../menu/place";
import { type KioskMenu, kioskFields } from "./rules/kiosk-menu";
import { type ReaderSide, withCashKiosk, withReaderSide } from "./rules/kiosks";
import type { WeeklySchedule } from "./rules/opening-hours";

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

/** Days that have not changed stay as they are, whoever changes them meanwhile. Without tips, those stay too. */
export function saveKioskMenu(place: Place, view: Record<string, unknown>, menu: KioskMenu): Promise<void> {
  return saveViewConfig({ ...place, patch: kioskFields(view, menu) });
}

/** Over what this device knows of the view, so that it also works without a connection. */
export async function saveKioskHours(place: Place, hours: WeeklySchedule): Promise<void> {
  const known = await getDocFromCache(doc(getCloud().database, viewPathFor(place))).catch(() => undefined);
  await saveKioskMenu(place, known?.data() ?? {}, { hours, tips: undefined });
}
