import { parseMoney } from "../../base/money";
import { createSignal } from "../../base/signal";
import { readText, writeText } from "../../base/store";
import { changeBranchSettings, followBranchSettings } from "../cloud/branch-settings";
import { getRestaurantContext } from "../identity/context";
import { sharedKey } from "../identity/shared-key";
import { readTaxRate } from "./rules/totals";

/** The branch's tax rate in percent, for orders that have none of their own. */

/** The rate as the branch last had it, for all screens of the device. */
const STORED = "taxRatePercent";

/** Fires when another rate holds. An order that is open costs something else then. */
export const taxRateChanged = createSignal();

let current: number | undefined;
let isMissing = false;

export function getTaxRate(): number {
  return current ?? readTaxRate(readText(sharedKey(STORED)));
}

/** The branch has told that nobody has ever set one. The usual rate holds until somebody does. */
export const isTaxRateMissing = (): boolean => isMissing;

export function followTaxRate(branch: string): () => void {
  return followBranchSettings(
    branch,
    ({ taxRate }) => take(readTaxRate(taxRate), parseMoney(taxRate) === undefined),
    { isNew: readText(sharedKey(STORED)) === undefined },
  );
}

/**
 * Sets the rate for all devices of the branch. Here it holds once the branch has it, and not when that fails: the cloud would
 * charge another tax than this device. A rate that waited for the connection would undo one that was chosen elsewhere since.
 */
export async function saveTaxRate(rate: number): Promise<void> {
  await changeBranchSettings(getRestaurantContext().branch, () => ({ taxRate: rate }));
  take(rate);
}

function take(rate: number, isUnset = false): void {
  writeText(sharedKey(STORED), String(rate));
  if (rate === current && isUnset === isMissing) return;
  current = rate;
  isMissing = isUnset;
  taxRateChanged.emit();
}
