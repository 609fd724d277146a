import { textOf } from "../../../base/text";

/** `restaurants/{uid}`: what belongs to a sign-in. Only the cloud writes it. */
export interface RestaurantRecord extends BranchList {
  /** "manager" for a sign-in that opens several restaurants; anything else is an owner. */
  accountType?: unknown;
  managerRestaurants?: unknown;
  /** The branches that the cloud has opened for a manager's session. */
  activeSessionBranchCodes?: unknown;
  name?: unknown;
  restaurantName?: unknown;
  address?: unknown;
  restaurantAddress?: unknown;
  phone?: unknown;
  restaurantPhone?: unknown;
}

/** One of a manager's restaurants. */
export interface ManagerRestaurantEntry extends BranchList {
  uid?: unknown;
  name?: unknown;
  email?: unknown;
}

interface BranchList {
  /** The main branch. */
  branchCode?: unknown;
  branchCodes?: unknown;
}

/** All its branches as they are written, the main one first. */
export function branchCodesOf({ branchCode, branchCodes }: BranchList): string[] {
  return distinctTexts([branchCode, ...listOf(branchCodes)]);
}

export function distinctTexts(values: readonly unknown[]): string[] {
  return [...new Set(values.map(textOf).filter((text) => text !== ""))];
}

/** Older records hold the codes as one text with commas. */
function listOf(codes: unknown): unknown[] {
  if (Array.isArray(codes)) return codes;
  return typeof codes === "string" ? codes.split(",") : [];
}

/** Codes are compared so, and kept as they are written: "main branch" means MAIN_BRANCH. */
function normalizeBranchCode(code: unknown): string {
  return textOf(code).toUpperCase().replace(/\s+/g, "_");
}

/** The code as the list writes it, which is how the cloud's paths need it. */
export function findBranchCode(codes: readonly string[], wanted: unknown): string | undefined {
  const code = normalizeBranchCode(wanted);
  return code === "" ? undefined : codes.find((known) => normalizeBranchCode(known) === code);
}

export function isManagerRestaurantData(record: RestaurantRecord | undefined): boolean {
  return textOf(record?.accountType) === "manager";
}

export function getManagerRestaurantsList(record: RestaurantRecord | undefined): ManagerRestaurantEntry[] {
  return Array.isArray(record?.managerRestaurants) ? record.managerRestaurants : [];
}

/** The restaurant that a sign-in works for: its own, or the one that a manager has chosen. */
export function restaurantOf(
  record: RestaurantRecord,
  chosenRestaurant: string,
): RestaurantRecord | ManagerRestaurantEntry | undefined {
  if (!isManagerRestaurantData(record)) return record;
  return getManagerRestaurantsList(record).find(
    ({ uid }) => chosenRestaurant !== "" && textOf(uid) === chosenRestaurant,
  );
}
