import { html } from "lit-html";
import { messageOf } from "../../../../base/text";
import { addView } from "../../../../services/menu/views";
import { button } from "../../../../ui/controls/button";
import { form, textField } from "../../../../ui/controls/field";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { adminModeEnded } from "../state";
import { chooseView, loadViews } from "./selector";

/** A new view begins with an empty menu, and is the one that is arranged from then on. */
export function addNewView(): void {
  let [name, description, error] = ["", "", ""];
  let busy = false;
  const close = () => {
    unlisten();
    modal.close();
  };
  const unlisten = adminModeEnded.listen(close);
  const set = (change: () => void) => {
    change();
    error = "";
    modal.redraw();
  };
  const save = async () => {
    if (busy) return;
    error = name.trim() === "" ? "Enter a name." : "";
    busy = error === "";
    modal.redraw();
    if (!busy) return;
    try {
      const id = await add({ name: name.trim(), description });
      if (id !== undefined) {
        close();
        showToast(`✅ View "${name.trim()}" created. ID: ${id}`, "success", { ttlMs: 5_200 });
        await loadViews();
        await chooseView(id);
      }
    } catch (failure) {
      error = `❌ Failed to add view: ${messageOf(failure)}`;
    }
    busy = false;
    modal.redraw();
  };
  const modal = openModal({
    title: "Add View",
    onDismiss: () => busy || close(),
    ignoreTapBeside: true,
    ignoreEscape: true,
    content: () =>
      form(
        save,
        html`${textField({ name: "newViewName", label: "Enter view name:", value: name, error, onInput: (value) => set(() => (name = value)) })}
        ${textField({ name: "newViewDescription", label: "Enter view description (optional):", value: description, onInput: (value) => set(() => (description = value)) })}
        <div class="ui-modal-actions">
          ${button({ label: "Cancel", onTap: close })} ${button({ label: "Add View", look: "main", busy })}
        </div>`,
      ),
  });
}

/** Nothing when somebody would rather keep the one that has this name. */
async function add(view: { name: string; description: string }): Promise<string | undefined> {
  const added = await addView({ ...view, systemType: "m2" });
  if (added.kind === "added") return added.id;
  const isMeant = await askConfirm({
    title: "Add View",
    message: `View "${added.id}" already exists.\nDo you want to overwrite it?\n\nIts dishes stay.`,
    confirmLabel: "Overwrite",
    dangerous: true,
  });
  return isMeant ? (await addView({ ...view, systemType: "m2" }, { mayReplace: true })).id : undefined;
}
