import { type DocumentData, doc, serverTimestamp, setDoc, updateDoc } from "firebase/firestore";
import { timedId } from "../../base/ids";
import { textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { branchCollection } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { readPastCopy } from "../cloud/follow";
import { isRefused } from "../cloud/rules/refused";
import { getAllowedBranches, getRestaurantContext } from "../identity/context";
import { findBranchCode } from "../identity/rules/restaurant-record";
import { printProfileOf } from "./binding";
import { isDeviceActive } from "./rules/device-types";

/** A device of a branch: its document, its id, and the branch that holds it. */
export interface DeviceRecord extends DocumentData {
  id: string;
  branchCode: string;
}

/**
 * The device, from whichever of the account's branches has it. Fails when none has it and one could not be asked: the
 * device may stand there.
 */
export async function getDeviceDocument(
  deviceId: string,
  branches = getAllowedBranches(),
): Promise<DeviceRecord | undefined> {
  const failures: unknown[] = [];
  for (const branch of branches) {
    try {
      // the kit's copy can be a moment old, and nobody would ask again whether the device was retired
      const device = await readPastCopy(deviceRef(branch, deviceId));
      if (device.exists()) return { ...device.data(), id: device.id, branchCode: branch };
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length > 0) throw failures.find((error) => !isRefused(error)) ?? failures[0];
  return undefined;
}

type DeviceValidationResult = { valid: true; device: DeviceRecord } | { valid: false; reason: InvalidDevice };

type InvalidDevice =
  "no-device-id" | "device-not-found" | "device-inactive" | "device-refused" | "validation-error";

export async function validateDevice(deviceId: string, branches?: string[]): Promise<DeviceValidationResult> {
  if (deviceId === "") return { valid: false, reason: "no-device-id" };
  try {
    const device = await withLimit(getDeviceDocument(deviceId, branches), 10 * SECOND);
    if (!device) return { valid: false, reason: "device-not-found" };
    return isDeviceActive(device) ? { valid: true, device } : { valid: false, reason: "device-inactive" };
  } catch (error) {
    console.error("[DEVICE] Validation error:", error);
    return { valid: false, reason: isRefused(error) ? "device-refused" : "validation-error" };
  }
}

/**
 * The devices of these branches, without those that are retired. A branch that refuses adds nothing, unless all
 * do. Asks the cloud itself: the copy on this device would say "none" when it merely knows none.
 */
export async function getBranchDevicesForPicker(branches = getAllowedBranches()): Promise<DeviceRecord[]> {
  // a plain request: somebody waits for the list, and with a slow cloud the live channel takes several times as long
  const { readRecords } = await import("../cloud/records");
  const answers = await Promise.allSettled(
    branches.map(async (branchCode) => {
      const devices = await readRecords(branchCollection("devices", branchCode).path, 1_000);
      return devices.map(({ id, fields }) => ({ ...fields, id, branchCode }));
    }),
  );
  const failures = answers.flatMap((answer) => (answer.status === "rejected" ? [answer.reason] : []));
  const failure =
    failures.find((error) => !isRefused(error)) ?? (failures.length === answers.length && failures[0]);
  if (failure) throw failure;
  return answers.flatMap((answer) =>
    answer.status === "fulfilled" ? answer.value.filter(isDeviceActive) : [],
  );
}

interface NewDevice {
  /** Made before the first try: a second one then makes no second device. */
  deviceId: string;
  type: string;
  branchCode: string;
  name?: string;
  pin?: string;
  stripeReaderId?: string;
  stripeLocationId?: string;
  m2ReaderHint?: string;
  printSinkDeviceId?: string;
  printProfileId?: string;
  kioskExitPassword?: string;
  /** The browser that it was made for. */
  chosenBy?: string;
}

export function newDeviceId(): string {
  return timedId("device", Date.now(), 7);
}

/** Ends once the cloud has the device, which without a connection is when the connection is back. */
export async function createDevice({ deviceId, type, ...details }: NewDevice): Promise<DeviceRecord> {
  if (type === "" || details.branchCode === "") throw new Error("type and branchCode are required");
  const branchCode = assertBranchMatchesContext(details.branchCode, "createDevice");
  const kioskExitPassword = textOf(details.kioskExitPassword);
  if (kioskExitPassword !== "" && kioskExitPassword.length < 4) {
    throw new Error("kioskExitPassword must be at least 4 characters");
  }
  const { name, pin, stripeReaderId, stripeLocationId, m2ReaderHint, printSinkDeviceId, chosenBy } = details;
  const optional = {
    name,
    pin,
    stripeReaderId,
    stripeLocationId,
    m2ReaderHint,
    printSinkDeviceId,
    kioskExitPassword,
    chosenBy,
    printProfileId: printProfileOf(details.printProfileId),
  };
  const device = {
    deviceId,
    type,
    branchCode,
    active: true,
    ...Object.fromEntries(
      Object.entries(optional).flatMap(([field, value]) => (textOf(value) ? [[field, textOf(value)]] : [])),
    ),
  };
  const times = {
    createdAt: serverTimestamp(),
    updatedAt: serverTimestamp(),
    // somebody works there: the next computer that is set up must not take it for one that is free
    ...(chosenBy && { runtimeLastSeenAt: serverTimestamp() }),
  };
  await setDoc(deviceRef(branchCode, deviceId), { ...device, ...times }, { merge: true });
  return { ...device, id: deviceId };
}

/** Only of a device that exists: writing to a deleted one would bring it back, as one that counts. */
export async function updateDevice(deviceId: string, patch: DocumentData): Promise<void> {
  const wanted = textOf(patch.branchCode) || getRestaurantContext().branch;
  const branchCode = assertBranchMatchesContext(wanted, "updateDevice");
  await updateDoc(deviceRef(branchCode, deviceId), { ...patch, branchCode, updatedAt: serverTimestamp() });
}

/** Other applications find devices outside their branches. There a document has to name whose it is. */
export async function updateOlderCopy(deviceId: string, fields: DocumentData): Promise<void> {
  const { uid: restaurantUid, branch: branchCode } = getRestaurantContext();
  const owner = { branchCode, deviceId, restaurantUid, updatedAt: serverTimestamp() };
  await setDoc(doc(getCloud().database, "devices", deviceId), { ...fields, ...owner }, { merge: true });
}

function deviceRef(branch: string, deviceId: string) {
  return doc(branchCollection("devices", branch), deviceId);
}

/** Answers the branch as the cloud's paths have it; fails for one that is not the account's. */
function assertBranchMatchesContext(target: string, operation: string): string {
  const branch = findBranchCode(getAllowedBranches(), target);
  if (branch === undefined) throw new Error(`Blocked cross-branch ${operation}.`);
  return branch;
}
