import { messageOf, textOf } from "../../base/text";
import { forgetFormerDevice, getStoredDeviceId, isDeviceOf, wasDevice } from "../../services/devices/binding";
import { noteChosenHere } from "../../services/devices/other-computer";
import { getBranchDevicesForPicker, validateDevice } from "../../services/devices/registry";
import { createDeviceForSetup } from "../../services/devices/setup";
import { getAllowedBranches } from "../../services/identity/context";

/**
 * Makes this computer a device of the restaurant, so that it can have a printer and take cards. Nobody waits for it: orders
 * and cash need none, and without a connection the next start makes up for it.
 */
export function registerDevice(branchCode: string): Promise<void> {
  making ??= make(branchCode).finally(() => {
    making = undefined;
  });
  return making;
}

let making: Promise<void> | undefined;

async function make(branchCode: string): Promise<void> {
  // a logout here leaves the device as it is, and another restaurant may have signed in since
  if (getStoredDeviceId() !== "" && isDeviceOf(getAllowedBranches())) return takeNameBack();
  try {
    const names = new Set((await getBranchDevicesForPicker()).map(({ name }) => textOf(name)));
    let name = "Register";
    for (let count = 2; names.has(name); count++) name = `Register ${count}`;
    await createDeviceForSetup({ type: "register", name, branchCode });
  } catch (error) {
    console.warn("[REGISTER] This computer is no device of the restaurant yet:", messageOf(error));
  }
}

/**
 * Another computer may work as this device by now, and have its tickets. Whoever logs out and in takes them back. At each start
 * the two would take them from each other.
 */
async function takeNameBack(): Promise<void> {
  if (!wasDevice(getStoredDeviceId())) return;
  const answer = await validateDevice(getStoredDeviceId());
  if (!answer.valid) return;
  await noteChosenHere(answer.device);
  forgetFormerDevice();
}
