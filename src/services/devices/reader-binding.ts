import { deleteField, doc, getDoc, getDocs, limit, query, where } from "firebase/firestore";
import { firstText } from "../../base/text";
import { awaitWrite, branchCollection } from "../cloud/branch";
import { readBranchSettings } from "../cloud/branch-settings";
import { askForDocument } from "../cloud/follow";
import {
  getStoredDeviceId,
  keepReaderBinding,
  type ReaderFields,
  readReaderFields,
  setReaderFields,
} from "./binding";
import { updateDevice, updateOlderCopy } from "./registry";

/**
 * Learns what has changed since the device was set up. The reader connects only with the place where the card processor has
 * it: one that the device lacks is that of another device of the branch, else the branch's own.
 */
export async function refreshReaderBinding(branch: string): Promise<void> {
  const own = await readOwnBinding(branch);
  if (firstText(own.stripeLocationId) !== "") return;
  const devices = branchCollection("devices", branch);
  const { docs } = await getDocs(query(devices, where("stripeLocationId", ">", ""), limit(1)));
  const { stripeLocationId, terminalLocationId, defaultStripeLocationId } = docs[0]
    ? docs[0].data()
    : await readBranchSettings(branch);
  const place = firstText(stripeLocationId, terminalLocationId, defaultStripeLocationId);
  keepReaderBinding({ stripeLocationId: place });
}

/** What is set for this very device. Its store keeps what the cloud does not say. */
export async function readOwnBinding(branch: string): Promise<Record<string, unknown>> {
  const device = doc(branchCollection("devices", branch), getStoredDeviceId());
  const own = (await askForDocument(device, getDoc)).data() ?? {};
  keepReaderBinding({ ...own, m2ReaderHint: firstText(own.m2ReaderHint, own.stripeReaderId) });
  return own;
}

/** Binds this device to another reader. What is not named stays, whoever has set it. */
export async function saveReaderBinding(typed: Partial<ReaderFields>): Promise<void> {
  const deviceId = getStoredDeviceId();
  const { stripeReaderId, m2ReaderHint } = readReaderFields();
  // most hints are a copy of the reader's id, by which it would be found again
  const isCopied = typed.stripeReaderId !== undefined && m2ReaderHint === stripeReaderId;
  const changed = { ...(isCopied && { m2ReaderHint: typed.stripeReaderId }), ...typed };
  const fields = Object.fromEntries(
    Object.entries(changed).map(([field, value]) => [field, value || deleteField()]),
  );
  await awaitWrite(updateDevice(deviceId, fields));
  setReaderFields(changed);
  updateOlderCopy(deviceId, fields).catch((error) =>
    console.warn("[DEVICE] The older copy of the device keeps its reader:", error),
  );
}
