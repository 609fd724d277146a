import { readJson, writeJson } from "../../base/store";
import { followBranchSettings } from "../cloud/branch-settings";
import { branchKey } from "../identity/branch-key";
import {
  normalizeServiceFeesListShape,
  readServiceFeesListFromBranchSettings,
  type ServiceFee,
} from "./rules/service-fees";

/** The fees of the branch, as this device last heard them. Other applications read both keys. */
const FEES = "ps:serviceFeesConfig";
const FIRST_FEE = "ps:serviceFeeConfig";

export function getServiceFees(): ServiceFee[] {
  const stored = (key: string) => readJson<unknown>(branchKey(key), (value) => value);
  return normalizeServiceFeesListShape(stored(FEES) ?? stored(FIRST_FEE));
}

/** `changed` hears when they are others than before. */
export function followServiceFees(branch: string, changed: () => void = () => {}): () => void {
  return followBranchSettings(branch, (settings) => {
    const before = JSON.stringify(getServiceFees());
    const fees = readServiceFeesListFromBranchSettings(settings);
    if (JSON.stringify(fees) === before) return;
    const { id, ...first } = fees[0]!;
    writeJson(branchKey(FEES), { fees });
    writeJson(branchKey(FIRST_FEE), first);
    changed();
  });
}
