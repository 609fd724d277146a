import { randomBytes } from "node:crypto";
import { textOf } from "../../src/base/text";
import { DEVICE_SECRETS } from "../auth/secrets";
import type { Reader } from "../database/types";
import { branchOf } from "./caller";
import { type CallableFunction, Refusal } from "./types";

/**
 * The secret by which the card functions know a device. The same one again for a device that has it, so that a
 * second screen of the device does not cut off the first; a new one when asked to rotate.
 */
export const generateDeviceSecret: CallableFunction<"generateDeviceSecret"> = async (data, context) => {
  const deviceId = textOf(data.deviceId);
  const branch = branchOf(data, context);
  const { database } = context;
  if (deviceId === "" || deviceId.includes("/") || !database.get(`branches/${branch}/devices/${deviceId}`)) {
    throw new Refusal("not-found", "This device is not registered. Please set it up again.");
  }
  const deviceSecret = await database.transaction((transaction) => {
    const stored = deviceSecretOf(transaction, branch, deviceId);
    if (stored !== undefined && data.rotate !== true) return stored;
    const secret = randomBytes(32).toString("base64url");
    transaction.set(`${DEVICE_SECRETS}/${branch}:${deviceId}`, { secret });
    return secret;
  });
  return { deviceSecret };
};

/** Nothing before the device has asked for one. */
export function deviceSecretOf(database: Reader, branch: string, deviceId: string): string | undefined {
  return textOf(database.get(`${DEVICE_SECRETS}/${branch}:${deviceId}`)?.fields.secret) || undefined;
}
