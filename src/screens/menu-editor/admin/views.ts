/*
 * Adds, copies and renames views by way of dialogs. For a new or copied view the dialog receives
 * the writing as a callback and gives back the view, or undefined, which ends the matter without a
 * message. Then open() reloads the list and chooses the view before success is told. Renaming
 * keeps the id, so there only the list is loaded again.
 */
import { messageOf } from "../../../base/text";
import { askToReplace } from "../../../services/channels/selling-views";
import { getBranchSafe } from "../../../services/menu/place";
import { addView, cloneView, formatViewOptionLabel, renameView } from "../../../services/menu/views";
import { askNewView } from "../../../services/menu/views/new-view";
import { askText, showMessage } from "../../../ui/overlays/dialog";
import { loadViews } from "../menu/view";
import { getState } from "../state";
import { adminModeEnded } from "./state";
import { chooseView } from "./view-list";

/** Views that are made, named and copied. The new one is on screen afterwards, and here alone. */

export async function addNewView(): Promise<void> {
  const view = await askNewView({
    title: "Add View",
    nameLabel: "Enter view name:",
    hasDescription: true,
    // The system type stands after the spread, so it wins over one that the dialog's view might
    // carry.
    save: (view, options) => addView({ ...view, systemType: "new_panel" }, options),
    askReplace: (id) =>
      askToReplace(
        { branch: getBranchSafe(), viewId: id },
        "Do you want to overwrite it?",
        "Its menu stays. Its hours and its settings for guests go.",
      ),
    failed: "❌ Failed to add view: ",
    ended: adminModeEnded,
  });
  if (!view) return;
  await open(view.id);
  await showMessage(`✅ View "${view.name}" created successfully!\nID: ${view.id}`, "Add View");
}

export async function cloneCurrentView(): Promise<void> {
  const { viewId, views = [] } = getState();
  if (viewId === "") return showMessage("Please select a view first.");
  const source = views.find(({ id }) => id === viewId);
  const label = source ? formatViewOptionLabel(source) : viewId;
  const view = await askNewView({
    title: "Clone View",
    nameLabel: `Clone "${label}" — enter new view name:`,
    // The source is the view that was chosen when the dialog opened, even if another one is chosen
    // meanwhile. Only the name comes from the dialog.
    save: ({ name }, options) => cloneView({ branch: getBranchSafe(), viewId }, name, options),
    // This id is that of the view to be overwritten, while viewId above is the one copied from.
    askReplace: (id) =>
      askToReplace(
        { branch: getBranchSafe(), viewId: id },
        "Overwrite it?",
        `All that is on its menu goes, and a copy of "${label}" takes its place.`,
      ),
    failed: "❌ Failed to clone: ",
    ended: adminModeEnded,
  });
  if (!view) return;
  await open(view.id);
  await showMessage(`✅ View "${view.name}" cloned from "${label}"!\nID: ${view.id}`, "Clone View");
}

export async function renameCurrentView(): Promise<void> {
  const { viewId, views = [] } = getState();
  if (viewId === "") return showMessage("Please select a view first.");
  // A view that is not in the list, or a list not loaded yet, leaves the id to stand in for the
  // name.
  const before = views.find(({ id }) => id === viewId)?.name ?? viewId;
  const name = await askText({
    title: "Rename View",
    message: `Rename view "${before}"\n\nID stays: ${viewId}\n\nEnter new display name:`,
    value: before,
    emptyText: "❌ Name cannot be empty.",
    // Gives back a text if the renaming failed and nothing if it went through, so an error does
    // not leave this function as an exception.
    async work(name) {
      try {
        await renameView({ branch: getBranchSafe(), viewId }, name);
      } catch (error) {
        return `❌ Failed to rename view: ${messageOf(error)}`;
      }
    },
  });
  if (name === undefined) return;
  await loadViews();
  await showMessage(`✅ View name updated.\n\nNew Name: ${name}\nID: ${viewId}`, "Rename View");
}

/**
 * The list is loaded first, so that the new view can appear there under its name when it is
 * chosen. chooseView() also closes any card that is open for editing.
 */
async function open(viewId: string): Promise<void> {
  await loadViews();
  chooseView(viewId);
}
