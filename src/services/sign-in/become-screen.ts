import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { showToast } from "../../ui/overlays/toast";
import { DEVICE_ID, getStoredDeviceId } from "../devices/binding";
import { updateDevice } from "../devices/registry";
import type { DeviceType } from "../devices/rules/device-types";
import { noteChange, recovered } from "../outbox/journal";
import { MODE_KEYS, SHELL_MODE, setDisplayMode } from "../platform/device-mode";
import { mayLoadPage } from "../platform/served";
import { mayLeaveUnsentWork } from "./unsent-work";

export interface DeviceScreen {
  mode: string;
  page: string;
  /** What the branch's list of devices calls such a device. */
  deviceType?: DeviceType;
  isForGuests?: boolean;
}

/** Makes this device another screen of the restaurant, unless somebody would rather wait for its unsent work. */
export async function becomeScreen({ mode, page, deviceType, isForGuests }: DeviceScreen): Promise<void> {
  if (!(await mayLoadPage())) return;
  // the board sends whatever any screen has left, and others may not
  if (mode !== SHELL_MODE && !(await mayLeaveUnsentWork("Switch screen"))) return;
  if (setDisplayMode(mode, { isForGuests }) !== "stored") {
    showToast("This device's storage is full, so the mode stays as it was.", "error");
    return;
  }
  // its plug may be pulled now to carry it to the guests, who would find a counter there, or the setup
  recovered.then(() => [DEVICE_ID, ...MODE_KEYS].forEach(noteChange));
  if (deviceType) await noteDeviceType(deviceType);
  // a guest's "Back" leads to no screen of the staff
  location.replace(page);
}

/**
 * Tells the registry what the device shows now. Nothing waits long for that, or fails by it: where the database keeps
 * a copy on the device, the next screen sends what this one could not.
 */
async function noteDeviceType(type: DeviceType): Promise<void> {
  const deviceId = getStoredDeviceId();
  if (deviceId === "") return;
  await withLimit(updateDevice(deviceId, { type }), SECOND).catch((error) =>
    console.warn("[DEVICE] Device type not stored:", error),
  );
}
