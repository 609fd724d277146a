import { askToReplace } from "../../../../services/channels/selling-views";
import { fetchQuickMenu } from "../../../../services/menu/choose-view";
import { placeOf } from "../../../../services/menu/place";
import { addView } from "../../../../services/menu/views";
import { askNewView } from "../../../../services/menu/views/new-view";
import { showToast } from "../../../../ui/overlays/toast";
import { adminModeEnded } from "../state";
import { beginView, loadViews } from "./selector";

/** A new view begins with an empty menu. It is arranged from then on, while the counter keeps what it sells. */
export async function addNewView(): Promise<void> {
  const view = await askNewView({
    title: "Add View",
    nameLabel: "Enter view name:",
    hasDescription: true,
    async save(view, options) {
      const added = await addView({ ...view, systemType: "m2" }, options);
      // else whoever goes on at once would fill the menu that is still on screen
      if (added.kind === "added") await fetchQuickMenu(placeOf({ viewId: added.id })).catch(() => undefined);
      return added;
    },
    askReplace: (id) =>
      askToReplace(
        placeOf({ viewId: id }),
        "Do you want to overwrite it?",
        "Its menu stays. Its layout, its stars, its hours and its settings for guests go.",
      ),
    failed: "❌ Failed to add view: ",
    ended: adminModeEnded,
  });
  if (!view) return;
  beginView(view.id);
  showToast(`✅ View "${view.name}" created. ID: ${view.id}`, "success", { ttlMs: 5_200 });
  await loadViews();
}
