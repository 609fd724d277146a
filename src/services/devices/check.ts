import { getStoredDeviceId } from "./binding";
import { type DeviceRecord, validateDevice } from "./registry";

export type DeviceCheckResult =
  | { kind: "ready"; device: DeviceRecord }
  /** The cloud could not be asked: the device goes on as what it was. */
  | { kind: "unconfirmed" }
  | { kind: "needsSetup" };

/** Whether this installation is bound to a device that the account still has. */
export async function checkDeviceSetup(branches: string[]): Promise<DeviceCheckResult> {
  const answer = await validateDevice(getStoredDeviceId(), branches);
  if (answer.valid) return { kind: "ready", device: answer.device };
  return { kind: answer.reason === "validation-error" ? "unconfirmed" : "needsSetup" };
}
