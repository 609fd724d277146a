/*
 * Moves the submenus kept inside a view's menu document into documents of their own, once somebody
 * has seen the counts and agreed. The counts serve the texts and the check for nothing to do;
 * moveSubmenusOut() is given the place alone. Every way out ends in a message, except a declined
 * question.
 */
import { messageOf, recordOf } from "../../../../base/text";
import { moveSubmenusOut } from "../../../../services/menu/edit-menu";
import { readMenuDocuments } from "../../../../services/menu/menus";
import { getBranchSafe } from "../../../../services/menu/place";
import { askConfirm, showMessage } from "../../../../ui/overlays/dialog";
import { takeMenu } from "../../menu/menu";
import { getState } from "../../state";
import { saysFailed } from "../save";

/** At a technician's console, for a view whose menu document has grown too large for the cloud. */
export async function migrateSubmenusToSeparateDocs(): Promise<void> {
  const place = { branch: getBranchSafe(), viewId: getState().viewId };
  try {
    const { menustate } = await readMenuDocuments(place);
    if (!menustate) return await showMessage("❌ No menustate doc.");
    // The second field name counts only where the first is null or missing: an empty kioskSubmenus
    // gives 0, even if submenus has entries.
    const count = Object.keys(recordOf(menustate.kioskSubmenus ?? menustate.submenus)).length;
    const { cards } = recordOf(menustate.kioskMenuData ?? menustate.menuData);
    const listed = Array.isArray(cards) ? cards.length : 0;
    // Either kind is enough to go on: 0 submenus and 12 listed cards still lead to the question.
    if (count + listed === 0) return await showMessage("ℹ️ Nothing to compact.");
    const message = [
      `- inline submenus in doc: ${count}`,
      `- cards array items: ${listed}`,
      "\nThis will:",
      "1) move inline submenus to menu/sub__* docs",
      "2) clear inline submenu maps from menustate",
      "3) clear kioskMenuData.cards",
    ].join("\n");
    if (!(await askConfirm({ title: "Compact menustate now?", message, confirmLabel: "Compact" }))) return;
    await showMessage(await moveOut(place, count));
  } catch (error) {
    console.warn("[MIGRATE] Error:", error);
    await showMessage(saysFailed(error, `❌ Migration failed: ${messageOf(error)}`));
  }
}

async function moveOut(place: { branch: string; viewId: string }, count: number): Promise<string> {
  const hasMoved = await moveSubmenusOut(place);
  // Taken over whatever the answer was, as the blocked case too reports fields that were cleared.
  takeMenu();
  if (hasMoved) return `✅ Compaction complete.\nMoved ${count} submenu(s) to overflow docs.`;
  return "⚠️ Submenu migration to overflow docs is blocked by Firestore permissions.\nApplied safe compaction only (cleared duplicated/heavy fields).\nMoved before block: 0.";
}
