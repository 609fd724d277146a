import { readText, remove, writeText } from "../../base/store";
import { findRestaurantContext, isStoredBranch } from "./context";

/**
 * Where the device keeps something of the branch that it works for: its carts, its order numbers, what it has printed.
 * Whoever logs in to another branch finds nothing of the former one there.
 */
export function branchKey(key: string, branch = findRestaurantContext()?.branch): string {
  if (branch === undefined) return `${key}:local`;
  const own = `${key}:${branch}`;
  return isStoredBranch(branch) ? takeOver(key, own) : own;
}

/** Older versions and other applications keep one for all branches. It belongs to the one that the device is in. */
function takeOver(older: string, key: string): string {
  const value = readText(older);
  if (value === undefined) return key;
  // a full device has no room for both
  remove(older);
  if (writeText(key, value) === "stored") return key;
  writeText(older, value);
  return older;
}
