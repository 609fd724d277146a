import { getStoredDeviceId } from "./binding";
import { type DeviceRecord, validateDevice } from "./registry";

export type DeviceCheckResult =
  | { kind: "ready"; device: DeviceRecord }
  /** The cloud could not be asked: the device goes on as what it was. */
  | { kind: "unconfirmed" }
  | { kind: "needsSetup" };

/**
 * Whether this installation is bound to a device that the account still has. Of a manager's a refusal says nothing: another
 * window may just have opened another restaurant, and all share the sign-in.
 */
export async function checkDeviceSetup(branches: string[], isManager = false): Promise<DeviceCheckResult> {
  const answer = await validateDevice(getStoredDeviceId(), branches);
  if (answer.valid) return { kind: "ready", device: answer.device };
  const isUnknown = answer.reason === "validation-error" || (isManager && answer.reason === "device-refused");
  return { kind: isUnknown ? "unconfirmed" : "needsSetup" };
}
