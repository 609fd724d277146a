import { readText, writeText } from "../../base/store";
import { followBranchSettings } from "../cloud/branch-settings";
import { branchKey } from "../identity/branch-key";
import { readTaxRate } from "./rules/totals";

/** The branch's tax rate in percent, for orders that have none of their own. */

/** As the branch last had it, for all screens of the device. */
const STORED = "taxRatePercent";

let current: number | undefined;

export function getTaxRate(): number {
  return current ?? readTaxRate(readText(branchKey(STORED)));
}

export function followTaxRate(branch: string): () => void {
  return followBranchSettings(branch, ({ taxRate }) => {
    current = readTaxRate(taxRate);
    writeText(branchKey(STORED), String(current));
  });
}
