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
    save: (view, options) => addView({ ...view, systemType: "m2" }, options),
    askReplace: (id) => `View "${id}" already exists.\nDo you want to overwrite it?\n\nIts dishes stay.`,
    failed: "❌ Failed to add view: ",
    ended: adminModeEnded,
  });
  if (!view) return;
  showToast(`✅ View "${view.name}" created. ID: ${view.id}`, "success", { ttlMs: 5_200 });
  await loadViews();
  await beginView(view.id);
}
