/*
 * Asks whether the menu of the view on screen is to be published, has it published and tells how
 * that ended. Branch and view are read before the question, so what it names is what gets
 * published, even if the screen changes while the dialog stands. Whether the view is a card view
 * decides the wording, the function called and the action named when a refusal is explained.
 */
import { messageOf } from "../../../../base/text";
import { isRefused } from "../../../../services/cloud/rules/refused";
import { findRestaurantContext } from "../../../../services/identity/context";
import { NOT_ALLOWED } from "../../../../services/menu/edits/unsent";
import { isCardView } from "../../../../services/menu/place";
import { publishCardMenu, publishQuickMenu } from "../../../../services/menu/publish";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import { getState } from "../../state";
import { explainRefusal } from "../forms/refusal";

/** Tells all devices of the branch that this menu is the one to sell from. */
export async function publishMenu(): Promise<void> {
  const { viewId } = getState();
  const { branch } = findRestaurantContext() ?? {};
  // Without a restaurant context branch is undefined, so that case stops here too, before anybody
  // is asked.
  if (!branch || !viewId) {
    showToast("❌ Missing menu context (branch/view)", "error");
    return;
  }
  const isQuick = !isCardView(viewId);
  const place = `Branch: ${branch}\nView: ${viewId}\n\nThis will update menu/meta.publishedAt (server time).`;
  const question = isQuick
    ? `Publish QUICK menu now?\n\n${place}\nIt will NOT write kioskMenuData/kioskSubmenus.`
    : `Publish menu now?\n\n${place}`;
  const isMeant = await askConfirm({
    title: "Publish",
    message: question,
    confirmLabel: "Publish",
  });
  if (!isMeant) return;
  try {
    await (isQuick ? publishQuickMenu : publishCardMenu)({ branch, viewId });
    showToast(isQuick ? "✅ Published quick menu!" : "✅ Published!", "success", { ttlMs: 2_600 });
  } catch (error) {
    console.warn("[PUBLISH]", error);
    // Only a refusal gets the fixed wording; other errors speak for themselves.
    const reason = isRefused(error) ? NOT_ALLOWED : messageOf(error);
    showToast(`❌ Publish failed: ${reason}`, "error", { ttlMs: 6_500 });
    explainRefusal(error, { action: isQuick ? "publish_quick_menu_meta" : "publish_menu", branch, viewId });
  }
}
