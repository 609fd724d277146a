import { textOf } from "../../base/text";
import { askBranchSettings } from "../cloud/branch-settings";
import type { Place } from "../menu/place";

/** The settings that name the view from which guests order, and where they do. */
const PLACES = {
  kioskViewId: "kiosks",
  onlineOrderViewId: "online ordering",
  thirdPartyViewId: "delivery platforms",
};

/** The question before a view gives way to a new one: guests may be ordering from it. */
export async function askToReplace(
  { branch, viewId }: Place,
  question: string,
  effect: string,
): Promise<string> {
  const sellers = await readSellersOf(branch, viewId);
  const sold = sellers.length > 0 ? `\n\n⚠️ Guests order from it now: ${sellers.join(", ")}.` : "";
  return `View with ID "${viewId}" already exists.\n${question}\n\n${effect}${sold}`;
}

/** Who sells from a view of the branch, for who is about to change it: "kiosks", "online ordering". */
async function readSellersOf(branch: string, viewId: string): Promise<string[]> {
  const settings = await askBranchSettings(branch);
  return Object.entries(PLACES)
    .filter(([field]) => textOf(settings[field]) === viewId)
    .map(([, place]) => place);
}
