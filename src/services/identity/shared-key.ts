import { onStoreChange, readText, remove, writeText } from "../../base/store";
import { findRestaurantContext, isStoredBranch } from "./context";

const followed = new Set<string>();

/**
 * Where the device keeps something of its branch that other applications of the restaurant read and write as well: its fees,
 * printers, tax rate and views. They know one name for all branches, so what holds stands there, too, for as long as the
 * device is in this branch.
 */
export function sharedKey(name: string, branch = findRestaurantContext()?.branch): string {
  if (branch === undefined) return `${name}:local`;
  const key = `${name}:${branch}`;
  if (!followed.has(key) && isStoredBranch(branch)) {
    followed.add(key);
    follow(name, key, branch);
  }
  return key;
}

function follow(name: string, key: string, branch: string): void {
  /** Whose value stands under the plain name. Nothing is known of what an older version has left. */
  const owner = `ps:branchOf:${name}`;
  const show = (value: string | undefined) => {
    // on a full device none rather than an old one, which would come back as somebody else's change
    if (value === undefined || writeText(name, value) !== "stored") remove(name);
  };
  const told = readText(name);
  if (told !== undefined && [undefined, branch].includes(readText(owner))) writeText(key, told);
  writeText(owner, branch);
  show(readText(key));
  onStoreChange(name, (change) => {
    if (readText(owner) !== branch) return;
    if (change.key === key && !change.foreign) show(change.value);
    if (change.key !== name || !change.foreign) return;
    // as it is now: windows that answer each other's older news would never end
    const newest = readText(name);
    if (newest !== undefined) writeText(key, newest);
  });
}
