import { doc, serverTimestamp, setDoc } from "firebase/firestore";
import { readText, remove, writeText } from "../../base/store";
import { firstText, textOf } from "../../base/text";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { readPastCopy } from "../cloud/follow";
import { findRestaurantContext } from "../identity/context";
import { isWebWithoutDevice } from "../platform/place";
import { getStoredDeviceId } from "./binding";
import { updateDevice } from "./registry";

/** Whose settings this installation has: its own, unless a technician has lent it those of another device. */
const LENT = "ps:settingsProfileDeviceId";

/** Empty on an installation that is no device. */
export function getSettingsDeviceId(): string {
  const asked = textOf(new URLSearchParams(location.search).get("settingsDeviceId"));
  if (/^(self|local|clear)$/i.test(asked)) remove(LENT);
  else if (isDeviceId(asked)) writeText(LENT, asked);
  const lent = getLentDeviceId();
  return firstText(lent, getStoredDeviceId(), isWebWithoutDevice() ? webDeviceId() : "");
}

export function getLentDeviceId(): string {
  const lent = textOf(readText(LENT));
  return isDeviceId(lent) ? lent : "";
}

/** Part of the sign-out: it is a device of the account that leaves. */
export function forgetLentDevice(): void {
  remove(LENT);
}

/** It names a document, and must not lead to another place. */
const isDeviceId = (id: string) => id !== "" && !/\/|^\.{1,2}$|^—$/.test(id);

/** Somebody's own browser has settings too, one for all of a branch. */
function webDeviceId(): string {
  const branch = (findRestaurantContext()?.branch ?? "")
    .replace(/[^a-z\d_-]+/gi, "_")
    .replace(/^_+|_+$/g, "");
  return `web_${branch.toLowerCase() || "panel"}`;
}

/** As the cloud itself has it, whatever the device's copy says; empty when it has none. */
export async function readSettingsDevice(id = getSettingsDeviceId()): Promise<Record<string, unknown>> {
  if (id === "") return {};
  return (await awaitAnswer(readPastCopy(doc(branchCollection("devices"), id)))).data() ?? {};
}

/** Ends when the cloud has it. */
export async function writeSettingsDevice(fields: Record<string, unknown>): Promise<void> {
  const id = getSettingsDeviceId();
  if (id === "") return;
  const isOfBrowser = id === webDeviceId() && isWebWithoutDevice();
  if (!isOfBrowser) return updateDevice(id, fields);
  // nobody sets it up as a device, and it must not stand in their list
  const document = { ...fields, active: false, updatedAt: serverTimestamp() };
  await setDoc(doc(branchCollection("devices"), id), document, { merge: true });
}
