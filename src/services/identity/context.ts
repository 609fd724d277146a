import { readText } from "../../base/store";

/** For whom the device works: the restaurant account and the active branch. */
export interface RestaurantContext {
  uid: string;
  branch: string;
}

const UID = "restaurantUid";
const BRANCH = "restaurantBranch";
const DEVICE = "deviceId";

/** Fails when nobody has signed in on this device, or no branch is known. */
export function getRestaurantContext(): RestaurantContext {
  const uid = readText(UID) ?? "";
  const branch = (readText(BRANCH) ?? "").trim();
  if (uid === "") throw new Error("No authenticated restaurant context");
  if (branch === "") throw new Error("No restaurant branch context");
  return { uid, branch };
}

/** The same, or nothing. */
export function findRestaurantContext(): RestaurantContext | undefined {
  try {
    return getRestaurantContext();
  } catch {
    return undefined;
  }
}

/** This device's id in the branch's device registry; empty before the device is set up. */
export function getStoredDeviceId(): string {
  return (readText(DEVICE) ?? "").trim();
}
