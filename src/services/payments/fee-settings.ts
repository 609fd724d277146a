import { readJson, readText, writeJson } from "../../base/store";
import { type BranchSettings, changeBranchSettings, followBranchSettings } from "../cloud/branch-settings";
import { sharedKey } from "../identity/shared-key";
import {
  normalizeServiceFeeConfigShape,
  normalizeServiceFeesListShape,
  readServiceFeesListFromBranchSettings,
  type ServiceFee,
} from "./rules/service-fees";

/** The fees of the branch, as this device last heard them. Other applications read both keys. */
const FEES = "ps:serviceFeesConfig";
const FIRST_FEE = "ps:serviceFeeConfig";

export function getServiceFees(): ServiceFee[] {
  const stored = (key: string) => readJson<unknown>(sharedKey(key), (value) => value);
  return normalizeServiceFeesListShape(stored(FEES) ?? stored(FIRST_FEE));
}

/** `changed` hears the cloud's first answer, and from then on each time when they are others than before. */
export function followServiceFees(branch: string, changed: (isFirstNews: boolean) => void): () => void {
  let isHeard = false;
  const take = (settings: BranchSettings) => {
    const isFirstNews = !isHeard;
    isHeard = true;
    const before = JSON.stringify(getServiceFees());
    const fees = readServiceFeesListFromBranchSettings(settings);
    const isNew = JSON.stringify(fees) !== before;
    // also when nobody has set any: until they are stored, each start would ask anew
    if (isNew || isFirstNews) keepServiceFees(fees);
    if (isNew || isFirstNews) changed(isFirstNews);
  };
  return followBranchSettings(branch, take, { isNew: readText(sharedKey(FIRST_FEE)) === undefined });
}

function keepServiceFees(fees: ServiceFee[]): void {
  const { id, ...first } = fees[0]!;
  writeJson(sharedKey(FEES), { fees });
  writeJson(sharedKey(FIRST_FEE), first);
}

/**
 * Changes one fee of the branch among those that it has now, as somebody else may be changing the others. This device
 * charges it once the branch has it. Answers all fees as they were saved.
 */
export async function changeServiceFee(
  branch: string,
  slot: number,
  change: Partial<ServiceFee>,
): Promise<ServiceFee[]> {
  let fees: ServiceFee[] = [];
  await changeBranchSettings(branch, (settings) => {
    fees = readServiceFeesListFromBranchSettings(settings).map((fee, index) =>
      index === slot ? normalizeServiceFeeConfigShape({ ...fee, ...change }, fee) : fee,
    );
    return feeFields(fees);
  });
  keepServiceFees(fees);
  return fees;
}

/** The fees as the branch's settings hold them: other applications know only the first one, in fields of its own. */
export function feeFields(fees: ServiceFee[]): Record<string, unknown> {
  const { id, ...first } = fees[0]!;
  const flat = Object.entries(first).map(([field, value]) => [
    `serviceFee${field.charAt(0).toUpperCase()}${field.slice(1)}`,
    value,
  ]);
  return { serviceFees: fees, ...Object.fromEntries(flat) };
}
