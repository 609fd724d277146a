import { isLikelyTransientNetworkError } from "../cloud/rules/connection";
import { DEVICE_ID, getStoredDeviceId } from "../devices/binding";
import { checkDeviceSetup, type DeviceCheckResult } from "../devices/check";
import type { DeviceRecord } from "../devices/registry";
import { type Account, findAccount, getChosenRestaurant } from "../identity/context";
import {
  distinctTexts,
  isManagerRestaurantData,
  type RestaurantRecord,
} from "../identity/rules/restaurant-record";
import { recoverText } from "../outbox/journal";
import { accountOf, knownBranchOf, loadRestaurantRecord } from "./account";
import { ensureManagerSession, openRestaurant } from "./manager-session";

/** What a screen needs of the device that it runs on: to be registered in the branch, or nothing. */
export type DeviceNeed = "registered" | "none";

/** What has to happen for an account that is signed in. */
export type NextStep =
  /** `isConfirmed` is false when the cloud could not be asked for all of it. */
  | { kind: "work"; account: Account; device?: DeviceRecord; isConfirmed: boolean }
  | { kind: "setUpDevice"; account: Account }
  | { kind: "chooseRestaurant"; record: RestaurantRecord }
  | { kind: "chooseBranch"; account: Account }
  | { kind: "failed"; error: unknown };

/** What has to happen to work for another of the manager's restaurants. */
export async function findStepInto(
  restaurant: string,
  uid: string,
  need: DeviceNeed,
  takesOrders: boolean,
): Promise<NextStep> {
  try {
    const record = await loadRestaurantRecord(uid);
    const account = accountOf(uid, record, restaurant);
    if (!account) return { kind: "chooseRestaurant", record };
    // what was asked before the choice may have opened the former one again since, which this sign-in's token does not say
    await openRestaurant(restaurant);
    await ensureManagerSession(restaurant, account.branchCodes);
    const chosen = { ...account, restaurant };
    return need === "none" ? stepIntoBranch(chosen, takesOrders) : { kind: "setUpDevice", account: chosen };
  } catch (error) {
    return { kind: "failed", error };
  }
}

/** Only asks and stores nothing: meanwhile somebody else may have signed in. */
export async function findNextStep(uid: string, need: DeviceNeed, takesOrders: boolean): Promise<NextStep> {
  const known = findAccount();
  // side by side with the record, which seldom has other branches than before
  const isKnown = known?.uid === uid && !isManagerRestaurantData(known.record);
  const early = isKnown && need === "registered" ? checkDeviceIn(known) : undefined;
  let account: Account | undefined;
  let isConfirmed = true;
  // one who works here, and still is one
  let isManager = false;
  try {
    const record = await loadRestaurantRecord(uid);
    account = accountOf(uid, record);
    if (!account) return { kind: "chooseRestaurant", record };
    isManager = known?.uid === uid && isManagerRestaurantData(record);
  } catch (error) {
    if (known?.uid !== uid) return { kind: "failed", error };
    console.warn("[AUTH] Using cached auth context (session preserved):", error);
    account = known;
    isConfirmed = !isLikelyTransientNetworkError(error);
  }

  if (isManagerRestaurantData(account.record)) {
    try {
      await ensureManagerSession(getChosenRestaurant(), account.branchCodes);
    } catch (error) {
      console.error("[AUTH] Manager session scope sync failed:", error);
      if (!isLikelyTransientNetworkError(error)) return { kind: "chooseRestaurant", record: account.record };
      isConfirmed = false;
    }
  }

  if (need === "none") return stepIntoBranch(account, takesOrders, isConfirmed);
  const isSame = String(branchesToSearch(account)) === String(known && branchesToSearch(known));
  const check = await ((isSame && early) || checkDeviceIn(account, isManager));
  if (check.kind === "needsSetup") return { kind: "setUpDevice", account };
  if (check.kind === "unconfirmed") return { kind: "work", account, isConfirmed: false };
  const { device } = check;
  return { kind: "work", account: { ...account, branch: device.branchCode }, device, isConfirmed };
}

function stepIntoBranch(account: Account, takesOrders: boolean, isConfirmed = true): NextStep {
  const branch = knownBranchOf(account, takesOrders);
  if (branch === undefined) return { kind: "chooseBranch", account };
  return { kind: "work", account: { ...account, branch }, isConfirmed };
}

const branchesToSearch = ({ branch, branchCodes }: Account) => distinctTexts([branch, ...branchCodes]);

async function checkDeviceIn(account: Account, isManager = false): Promise<DeviceCheckResult> {
  if (getStoredDeviceId() === "") await recoverText(DEVICE_ID).catch(() => {});
  return checkDeviceSetup(branchesToSearch(account), isManager);
}
