import { findMarkAround } from "../../base/marks-around";
import { onStoreChange, readJson, readText, remove, writeJson, writeText } from "../../base/store";
import { asRecord, textOf } from "../../base/text";
import { distinctTexts, findBranchCode, type RestaurantRecord } from "./rules/restaurant-record";

/** Emptying the browser's data would take unsent orders along, so nobody is asked to. */
export const STORAGE_FULL = "This device's storage is full. Please contact support.";

/** For whom the device works: the restaurant account and the active branch. */
export interface RestaurantContext {
  uid: string;
  branch: string;
}

/** The same with what is known of the account. */
export interface Account extends RestaurantContext {
  /** The branches that it may use on this device. */
  branchCodes: string[];
  record: RestaurantRecord;
  /** The one of a manager's restaurants that is chosen along with it; without it the chosen one stays. */
  restaurant?: string;
}

const UID = "restaurantUid";
const BRANCH = "restaurantBranch";
const BRANCH_CODES = "restaurantBranchCodes";
const RECORD = "restaurantRecord";
const CHOSEN_RESTAURANT = "managerSelectedRestaurantUid";
const SIGNED_OUT = "signedOut";
const CHOSEN_BRANCH = "chosenBranch";

/** The branch of a tab that takes orders; beside it another one may take them for another branch. */
const TAB_BRANCH = "ordersBranch";

/**
 * Of a screen that signs in by itself. It works for one account and branch, whatever another window stores
 * meanwhile. The screens in its frames work there, too; all others go by what is stored.
 */
let own: Account | undefined;

/** Another branch of the account, where this page alone works. The device stays in its own. */
let visited: string | undefined;

/** Fails when nobody has signed in on this device, or no branch is known. */
export function getRestaurantContext(): RestaurantContext {
  const uid = own?.uid || readText(UID) || "";
  const branch = visited ?? findHomeBranch();
  if (uid === "") throw new Error("No authenticated restaurant context");
  if (branch === undefined) throw new Error("No restaurant branch context");
  return { uid, branch };
}

/** Where the device stands, and its printers and its card reader with it. */
export function findHomeBranch(): string | undefined {
  return own?.branch || findMarkAround("branch") || textOf(readText(BRANCH)) || undefined;
}

/**
 * From now on this page works in that branch, for one of its orders or for what waits to be sent there. Nothing of it is
 * stored. Answers false, and changes nothing, when the account may not use the branch.
 */
export function visitBranch(code: string): boolean {
  const branch = findBranchCode(getAllowedBranches(), code);
  if (branch !== undefined) visited = branch === findHomeBranch() ? undefined : branch;
  return branch !== undefined;
}

/** Which one that is; nothing on a page that works where its device stands. */
export const findVisitedBranch = (): string | undefined => visited;

/** The account has lost it. */
export const isVisitOver = (): boolean => visited !== undefined && !getAllowedBranches().includes(visited);

/** The same, or nothing. */
export function findRestaurantContext(): RestaurantContext | undefined {
  try {
    return getRestaurantContext();
  } catch {
    return undefined;
  }
}

/** For frames that were opened ahead: calls once somebody has signed in around them. */
export function onceContextKnown(listener: (context: RestaurantContext) => void): void {
  const context = findRestaurantContext();
  if (context) {
    listener(context);
    return;
  }
  const end = onStoreChange(BRANCH, () => {
    end();
    onceContextKnown(listener);
  });
}

/** Everything that the device knows of the account it works for, with the cloud or without. */
export function findAccount(): Account | undefined {
  const context = own ?? findRestaurantContext();
  if (!context) return undefined;
  return {
    branchCodes: readJson(BRANCH_CODES, readList) ?? [],
    record: readJson(RECORD, asRecord) ?? {},
    ...context,
  };
}

/** The branches that the account may use on this device, the active one first. */
export function getAllowedBranches(): string[] {
  const account = findAccount();
  return account ? distinctTexts([account.branch, ...account.branchCodes]) : [];
}

/** The same, and those of the restaurant for which the device still works while this page sets it up for another one. */
export function getDeviceBranches(): string[] {
  const stored = [textOf(readText(BRANCH)), ...(readJson(BRANCH_CODES, readList) ?? [])];
  return distinctTexts([...getAllowedBranches(), ...stored]);
}

/** From now on this screen works for the account, and so does every screen that it opens. */
export function setAccount(account: Account): void {
  const stored = [writeText(UID, account.uid), writeText(BRANCH, account.branch)];
  if (account.restaurant) stored.push(writeText(CHOSEN_RESTAURANT, account.restaurant));
  // screens in its frames would go on for somebody else
  if (stored.some((answer) => answer !== "stored")) throw new Error(STORAGE_FULL);
  // a full device can work without what is new in these
  writeJson(BRANCH_CODES, account.branchCodes);
  writeJson(RECORD, account.record);
  remove(SIGNED_OUT);
  own = account;
  document.documentElement.dataset.branch = account.branch;
}

/**
 * This page alone works for the account: the device is being set up for it. What is stored stays as it was until
 * `setActiveBranch`, so that a power cut meanwhile leaves a device that works.
 */
export function prepareAccount(account: Account): void {
  own = account;
}

/**
 * The sign-in has ended. What is stored waits for the account's next one, and no screen starts with it until then.
 * Answers whether the device could note that.
 */
export function noteSignedOut(): boolean {
  own = undefined;
  return !findRestaurantContext() || writeText(SIGNED_OUT, "1") === "stored";
}

export function isSignedOut(): boolean {
  return readText(SIGNED_OUT) !== undefined;
}

/** Whether another window has taken the account of this screen off the device. */
export function isForgotten(): boolean {
  return own !== undefined && readText(UID) === undefined;
}

/** Moves the device to another branch of its account. */
export function setActiveBranch(code: string): void {
  const account = findAccount();
  const branch = findBranchCode(getAllowedBranches(), code);
  if (!account || branch === undefined) throw new Error(`This account may not use the branch ${code}.`);
  setAccount({ ...account, branch });
}

/**
 * Somebody has said for which branch this computer takes orders, or into which one a tab of it looks. The active branch
 * alone can be the account's first one, which nobody has chosen.
 */
export function noteChosenBranch(branch: string, takesOrders: boolean): void {
  if (takesOrders) writeText(CHOSEN_BRANCH, branch);
  sessionStorage.setItem(takesOrders ? TAB_BRANCH : CHOSEN_BRANCH, branch);
}

/** The first that is one of the account's counts. A tab's own holds in the windows that are opened from it, too. */
export function getChosenBranches(takesOrders: boolean): string[] {
  const ofComputer = textOf(readText(CHOSEN_BRANCH));
  // a logout in another window has ended it
  const ofTab = ofComputer && textOf(sessionStorage.getItem(TAB_BRANCH));
  return [ofTab, ofComputer, takesOrders ? "" : textOf(sessionStorage.getItem(CHOSEN_BRANCH))];
}

/** Which of a manager's restaurants this device works for; empty when none is chosen, and for an owner. */
export function getChosenRestaurant(): string {
  return textOf(readText(CHOSEN_RESTAURANT));
}

export function saveChosenRestaurant(uid: string): void {
  writeText(CHOSEN_RESTAURANT, uid);
}

export function forgetChosenRestaurant(): void {
  remove(CHOSEN_RESTAURANT);
}

export const isStoredBranch = (branch: string) => textOf(readText(BRANCH)) === branch;

/** Hears when another window of the device goes over to another restaurant. */
export function onRestaurantChosenElsewhere(listener: () => void): void {
  onStoreChange(CHOSEN_RESTAURANT, ({ foreign, value }) => {
    if (foreign && value) listener();
  });
}

/** Whether the device still holds what belongs to somebody else. */
export function isStoredForOther(uid: string): boolean {
  return ![undefined, "", uid].includes(readText(UID));
}

export function forgetAccount(): void {
  own = undefined;
  for (const key of [UID, BRANCH, BRANCH_CODES, RECORD, SIGNED_OUT, CHOSEN_BRANCH]) remove(key);
  for (const key of [CHOSEN_BRANCH, TAB_BRANCH]) sessionStorage.removeItem(key);
}

function readList(value: unknown): string[] | undefined {
  return Array.isArray(value) ? distinctTexts(value) : undefined;
}
