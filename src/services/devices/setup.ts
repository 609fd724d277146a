import { readJson, remove, writeJson } from "../../base/store";
import { asRecord, messageOf, textOf, wordOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { callFunction } from "../cloud/client";
import { getAllowedBranches, setActiveBranch } from "../identity/context";
import { findBranchCode } from "../identity/rules/restaurant-record";
import { bindDevice, getKioskExitPassword, getStoredDeviceId } from "./binding";
import { chosenHere, noteChosenHere } from "./other-computer";
import {
  createDevice,
  type DeviceRecord,
  getBranchDevicesForPicker,
  newDeviceId,
  validateDevice,
} from "./registry";
import { getDeviceNameSuggestion } from "./rules/device-types";
import { getPageLockedDeviceTypes } from "./rules/page-types";

/** Binds this installation to a device of the account. Nothing is stored before the cloud has agreed. */

export async function listDevicesForSetup(): Promise<DeviceRecord[]> {
  const types = getPageLockedDeviceTypes();
  const devices = await getBranchDevicesForPicker();
  return devices.filter(({ type }) => !types || types.includes(wordOf(type)));
}

const REASONS = {
  "no-device-id": "Device validation failed: no-device-id",
  "device-not-found": "Selected device was not found in allowed branches.",
  "device-inactive": "Selected device is inactive.",
  "device-refused": "This account may not use the selected device.",
  "validation-error": "Device validation failed: validation-error",
};

export async function selectDeviceForSetup({ id, branchCode }: DeviceRecord): Promise<void> {
  // side by side, as somebody waits for both; the secret of a device that is not taken serves nobody
  const [answer, secret] = await Promise.all([
    validateDevice(id, [branchCode]),
    askForSecret(id, ["generateDeviceSecret", "createDeviceSecret"]),
  ]);
  if (!answer.valid) throw new Error(REASONS[answer.reason]);
  await noteChosenHere(answer.device);
  bind(answer.device, secret);
}

interface DeviceForm {
  type: string;
  name: string;
  branchCode: string;
  printSinkDeviceId?: string;
  printProfileId?: string;
}

/**
 * Makes a device and binds this installation to it. Without a connection this goes on until the cloud has the device;
 * whoever chooses another one meanwhile keeps that one.
 */
export async function createDeviceForSetup(form: DeviceForm): Promise<void> {
  const { type, name } = form;
  if (type === "" || form.branchCode === "") throw new Error("Type and Branch Code are required");
  const branchCode = findBranchCode(getAllowedBranches(), form.branchCode);
  if (branchCode === undefined) throw new Error("Cross-branch device creation is blocked for this account.");
  const boundBefore = getStoredDeviceId();
  const device = await createDevice({
    ...form,
    ...chosenHere(),
    deviceId: idOfNewDevice(branchCode),
    branchCode,
    name: name || getDeviceNameSuggestion(type),
    kioskExitPassword: getKioskExitPassword(getAllowedBranches()),
  });
  const secret = await askForSecret(device.id, ["generateDeviceSecret"]);
  if (getStoredDeviceId() === boundBefore) bind(device, secret);
}

function bind(device: DeviceRecord, secret: string): void {
  setActiveBranch(device.branchCode);
  bindDevice(device, secret);
  remove(NEW_DEVICE);
}

/** The device that is being made, so that a second tap, a reload or another window makes no second one. */
const NEW_DEVICE = "newDevice";

function idOfNewDevice(branchCode: string): string {
  const begun = readJson(NEW_DEVICE, asRecord);
  if (begun?.branchCode === branchCode && textOf(begun.deviceId) !== "") return textOf(begun.deviceId);
  const deviceId = newDeviceId();
  writeJson(NEW_DEVICE, { deviceId, branchCode });
  return deviceId;
}

type SecretFunction = "generateDeviceSecret" | "createDeviceSecret";

/** Only card readers need it, so a device is set up without it too. */
async function askForSecret(deviceId: string, functions: SecretFunction[]): Promise<string> {
  for (const name of functions) {
    try {
      const { deviceSecret } = await withLimit(callFunction(name, { deviceId }), 8 * SECOND);
      return textOf(deviceSecret);
    } catch (error) {
      console.warn("[AUTH] Failed to generate deviceSecret (non-fatal):", messageOf(error));
    }
  }
  return "";
}
