import { readNumber } from "../../base/money";
import { readText, writeText } from "../../base/store";
import { followDocument } from "../cloud/follow";
import { readTaxRate } from "./rules/totals";

/** The branch's tax rate in percent, for orders that have none of their own. */

/** As the branch last had it, for all screens of the device. */
const STORED = "taxRatePercent";

let current: number | undefined;

export function getTaxRate(): number {
  return current ?? readTaxRate(readText(STORED));
}

export function followTaxRate(branch: string): () => void {
  return followDocument(
    `branches/${branch}/settings/config`,
    (settings) => {
      const stored: unknown = settings.data()?.taxRate;
      // a branch that has never set a rate has the default, whatever the device was told elsewhere
      current = readTaxRate(stored);
      if (readNumber(stored) !== undefined) writeText(STORED, String(current));
    },
    (error) => console.warn("[TAX] The branch's tax rate cannot be followed:", error),
  );
}
