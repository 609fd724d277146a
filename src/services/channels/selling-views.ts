import { textOf } from "../../base/text";
import { askBranchSettings } from "../cloud/branch-settings";

/** The settings that name the view from which guests order, and where they do. */
const PLACES = {
  kioskViewId: "kiosks",
  onlineOrderViewId: "online ordering",
  thirdPartyViewId: "delivery platforms",
};

/** Who sells from a view of the branch, for who is about to change it: "kiosks", "online ordering". */
export async function readSellersOf(branch: string, viewId: string): Promise<string[]> {
  const settings = await askBranchSettings(branch);
  return Object.entries(PLACES)
    .filter(([field]) => textOf(settings[field]) === viewId)
    .map(([, place]) => place);
}
