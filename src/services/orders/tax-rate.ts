import { readNumber } from "../../base/money";
import { readText, writeText } from "../../base/store";
import { followBranchSettings } from "../cloud/branch-settings";
import { readTaxRate } from "./rules/totals";

/** The branch's tax rate in percent, for orders that have none of their own. */

/** As the branch last had it, for all screens of the device. */
const STORED = "taxRatePercent";

let current: number | undefined;

export function getTaxRate(): number {
  return current ?? readTaxRate(readText(STORED));
}

export function followTaxRate(branch: string): () => void {
  return followBranchSettings(branch, ({ taxRate }) => {
    // a branch that has never set a rate has the default, whatever the device was told elsewhere
    current = readTaxRate(taxRate);
    if (readNumber(taxRate) !== undefined) writeText(STORED, String(current));
  });
}
