import { deleteField, serverTimestamp } from "firebase/firestore";
import { createSignal } from "../../base/signal";
import { messageOf, textOf } from "../../base/text";
import { readTime, SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { branchCollection } from "../cloud/branch";
import { followDocument } from "../cloud/follow";
import { getStoredDeviceId } from "./binding";
import { getPanelDeviceId } from "./panel-id";
import { type DeviceRecord, updateDevice } from "./registry";

/**
 * A computer that broke is replaced by a new one, which somebody sets up as the same device. Once it is repaired, both work
 * as that device: its record says which browser was chosen last.
 */

export const chosenHere = () => ({ chosenBy: getPanelDeviceId() });

/** In a device's record: when the print service of its computer first answered. */
export const PRINT_SERVICE_ANSWERED_AT = "printServiceAnsweredAt";

/**
 * The device is on from then on: the first sign of life after a login may come minutes later, and until then its tickets would
 * go elsewhere. Ends without the cloud's answer, too: then the cloud hears of it later.
 */
export async function noteChosenHere({ id, branchCode, chosenBy }: DeviceRecord): Promise<void> {
  const isNew = chosenBy !== getPanelDeviceId();
  const news = {
    branchCode,
    ...chosenHere(),
    runtimeLastSeenAt: serverTimestamp(),
    // a tablet that takes the place of a computer has no way to its printers
    ...(isNew && { [PRINT_SERVICE_ANSWERED_AT]: deleteField() }),
  };
  await withLimit(updateDevice(id, news), 5 * SECOND).catch((error) =>
    console.warn("[DEVICE] Which computer it is now was not noted:", messageOf(error)),
  );
}

/** Fires once it is known whether another computer is this device now, and when that changes. */
export const otherComputerChanged = createSignal();

let isOther: boolean | undefined;

/** Nothing as long as the cloud has not said so. */
export const isOtherComputer = (): boolean | undefined => isOther;

export function followOtherComputer(): () => void {
  const deviceId = getStoredDeviceId();
  if (deviceId === "") return () => {};
  const path = `${branchCollection("devices").path}/${deviceId}`;
  let end: (() => void) | undefined = () => {};
  let newest = 0;
  const take = ({ chosenBy, updatedAt }: Record<string, unknown> = {}) => {
    const at = readTime(updatedAt) ?? 0;
    if (at < newest) return;
    newest = at;
    const next = textOf(chosenBy) !== "" && textOf(chosenBy) !== getPanelDeviceId();
    const isNews = next !== isOther;
    isOther = next;
    if (isNews) otherComputerChanged.emit();
  };
  const warn = (error: unknown) => console.warn("[DEVICE] Which computer it is now:", messageOf(error));
  // for a while after a start the kit passes its old copy off as news; without an answer the device goes on as it was
  const asked = import("../cloud/records").then(({ readRecord }) => readRecord(path));
  void withLimit(asked, 5 * SECOND)
    .catch(warn)
    .then((record) => {
      if (!end) return;
      take(record ?? {});
      end = followDocument(path, (device) => take(device.data()), warn);
    });
  return () => {
    end?.();
    end = undefined;
  };
}
