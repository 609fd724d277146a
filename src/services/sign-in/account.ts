import { doc } from "firebase/firestore";
import { textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { getCloud } from "../cloud/client";
import { askForDocumentSoon } from "../cloud/follow";
import { getDeviceBranch } from "../devices/binding";
import { type Account, findAccount, getChosenBranches, getChosenRestaurant } from "../identity/context";
import {
  branchCodesOf,
  findBranchCode,
  isManagerRestaurantData,
  type RestaurantRecord,
  restaurantOf,
} from "../identity/rules/restaurant-record";
import { NO_BRANCH, NO_RECORD } from "./failures";

/** What the cloud knows of an account. */

export async function loadRestaurantRecord(uid: string): Promise<RestaurantRecord> {
  // a connection that fell silent a moment ago would keep the kit waiting for minutes
  const reading = askForDocumentSoon(doc(getCloud().database, "restaurants", uid));
  const record = await withLimit(reading, 10 * SECOND);
  if (!record.exists()) throw new Error(NO_RECORD);
  return record.data();
}

/**
 * The account as this device works for it: in the branch it was in, as long as that is one of the account's.
 * Nothing for a manager who has to choose a restaurant first.
 */
export function accountOf(
  uid: string,
  record: RestaurantRecord,
  restaurant = getChosenRestaurant(),
): Account | undefined {
  if (!isManagerRestaurantData(record) && textOf(record.branchCode) === "") throw new Error(NO_BRANCH);
  const branchCodes = branchCodesOf(restaurantOf(record, restaurant) ?? {});
  const before = findAccount();
  const branch = before?.uid === uid ? findBranchCode(branchCodes, before.branch) : undefined;
  const main = branch ?? branchCodes[0];
  return main === undefined ? undefined : { uid, branch: main, branchCodes, record };
}

/**
 * The branch for which a screen without a device works: that of the device there, else the one that was chosen. Nothing when
 * nobody has said.
 */
export function knownBranchOf({ branch, branchCodes }: Account, takesOrders: boolean): string | undefined {
  // a full device may have kept none of them, and there would be nothing to choose from
  if (branchCodes.length < 2) return branchCodes[0] ?? branch;
  const said = [getDeviceBranch(), ...getChosenBranches(takesOrders)];
  return said.map((branch) => findBranchCode(branchCodes, branch)).find(Boolean);
}
