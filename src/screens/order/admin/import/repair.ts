/*
 * Runs a repair over the quick items of the current view and then lists the items that still have
 * no path to them. After the confirmation it counts what needs repair, hands withRepairs to the
 * menu edit and reports the outcome. The list of lost items follows whether the edit succeeded or
 * failed, but not after a cancelled question or for a menu without items.
 */
import { joinNames, messageOf } from "../../../../base/text";
import { editQuickMenu } from "../../../../services/menu/edits/quick-records";
import { SAVED_LATER } from "../../../../services/menu/edits/unsent";
import { pathTo } from "../../../../services/menu/rules/editing/find-item";
import { countRepairs, withRepairs } from "../../../../services/menu/rules/editing/repair";
import { titleOf } from "../../../../services/menu/rules/quick/quick-tree";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import { getQuickMenu } from "../../quick/menu";
import { getState } from "../../state";
import { currentRecords } from "../forms/menu";
import { explainRefusal } from "../forms/refusal";

const QUESTION = `This resets behavior for ALL m2 quick items in the current Branch/View:
- category => (blank)
- levels 1..5 => OPEN_LEVEL
- level6 => ADD_TO_CART
- "Add Direct To Cart" => ADD_TO_CART_DIRECT: what is sold by a tap stays so

This saves to Firebase and refreshes local cache.`;

/** Mends dishes that open nothing any more, and names those that no tap leads to. */
export async function fixHiddenItems(): Promise<void> {
  const { viewId } = getState();
  const title = "Fix hidden items for this m2 view?";
  if (!(await askConfirm({ title, message: QUESTION, confirmLabel: "Fix" }))) return;
  // Read after the dialog is answered, so the count rests on the records as they are at that
  // moment and not on those from before the question.
  const records = currentRecords();
  if (records.items.length === 0) {
    showToast("No quick items found to update.");
    return;
  }
  // Counted before the edit, because afterwards the records may already be repaired and the count
  // would come out too low. A count of 0 does not skip the edit; it only changes the success
  // message.
  const count = countRepairs(records);
  try {
    const end = await editQuickMenu({ viewId }, withRepairs);
    const done =
      count === 0
        ? "✅ Already fixed (no changes needed)."
        : `✅ Fix Hidden Items done. Updated ${count} items. (source=cloud)`;
    showToast(end === "saved" ? done : SAVED_LATER, end === "saved" ? "success" : "warning", {
      ttlMs: 5_200,
    });
  } catch (error) {
    const about = { action: "fix_hidden_items", where: "m2QuickItems", count, source: "cloud" };
    // If explainRefusal has no text for this error, the optional call passes undefined on and the
    // toast below falls back to the general failure message.
    const refused = explainRefusal(error, about)?.replace("Cloud save denied", "Cloud write denied");
    showToast(refused ?? `❌ Failed: ${messageOf(error)}`, "error", { ttlMs: -1 });
  }
  tellOfLost();
}

/** Only somebody who knows the menu can say where they belong. */
function tellOfLost(): void {
  // Without a menu no path can be looked up, so the list stays empty and nothing is said, instead
  // of each item being reported as lost.
  const menu = getQuickMenu();
  const lost = menu
    ? currentRecords()
        .items.filter((item) => !pathTo(menu, item))
        .map(titleOf)
    : [];
  if (lost.length === 0) return;
  const text = `No tap leads to: ${joinNames(lost, 5)}. Open them by "Find Item" and choose a parent.`;
  showToast(text, "warning", { ttlMs: -1 });
}
