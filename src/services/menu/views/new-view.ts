/*
 * Opens a modal form for a name, and where asked a description, and hands them to the caller's
 * `save`. When that finds another view in the way, a second question decides whether it runs again
 * with leave to replace. The promise settles through `close`: with the id and the trimmed name
 * once it is saved, with undefined on leaving. A failure keeps the form open and its text in the
 * error.
 */
import { html, nothing } from "lit-html";
import type { Signal } from "../../../base/signal";
import { messageOf } from "../../../base/text";
import { button } from "../../../ui/controls/button";
import { form, textField } from "../../../ui/controls/field";
import { askConfirm } from "../../../ui/overlays/dialog";
import { openModal } from "../../../ui/overlays/modal";
import { UNHEARD } from "../../cloud/branch";
import { NO_ANSWER } from "../../cloud/client";
import { MAYBE_SAVED } from "../edit-menu";
import type { AddedView } from "../views";

interface NewViewForm {
  title: string;
  /** Above the field for the name. */
  nameLabel: string;
  hasDescription?: boolean;
  save(
    view: { name: string; description: string },
    options: { mayReplace: boolean; madeAt: number },
  ): Promise<AddedView>;
  /** Asked before another view gives way to the new one. */
  askReplace(id: string): string | Promise<string>;
  /** Begins the sentence that says why it was not saved. */
  failed: string;
  /** The form goes with it. */
  ended: Signal<void>;
}

/** Asks for a new view and saves it. Answers nothing when somebody would rather have none. */
export function askNewView(question: NewViewForm): Promise<{ id: string; name: string } | undefined> {
  const { title, nameLabel, hasDescription = false, failed, ended } = question;
  // Taken once as the form opens, so a second press and the overwriting save both carry the same
  // time as the first attempt.
  const madeAt = Date.now();
  return new Promise((resolve) => {
    let [name, description, error] = ["", "", ""];
    let busy = false;
    const close = (view?: { id: string; name: string }) => {
      unlisten();
      modal.close();
      resolve(view);
    };
    // The owner's end closes the form even during a save, while Cancel and dismissal wait until
    // `busy` is off.
    const unlisten = ended.listen(() => close());
    const set = (change: () => void) => {
      change();
      error = "";
      modal.redraw();
    };
    const save = async () => {
      if (busy) return;
      error = name.trim() === "" ? "Enter a name." : "";
      // A name of blanks trims to nothing: `busy` stays off, the redraw shows the error, and the
      // check below stops before anything is sent.
      busy = error === "";
      modal.redraw();
      if (!busy) return;
      const view = { name: name.trim(), description };
      try {
        const id = await saveAfterAsking(question, view, madeAt);
        if (id !== undefined) close({ id, name: view.name });
      } catch (failure) {
        const says = messageOf(failure);
        // Without an answer the view may exist already, so the text asks for another press instead
        // of calling it failed.
        error = [NO_ANSWER, UNHEARD].some((text) => says.endsWith(text))
          ? `${MAYBE_SAVED} Press "${title}" again in a moment.`
          : `${failed}${says}`;
      }
      // Reached as well when overwriting was declined: the form stays open with what was typed,
      // ready for another name.
      busy = false;
      modal.redraw();
    };
    const modal = openModal({
      title,
      onDismiss: () => busy || close(),
      ignoreTapBeside: true,
      ignoreEscape: true,
      content: () =>
        form(
          save,
          html`${textField({ name: "newViewName", label: nameLabel, value: name, error, onInput: (value) => set(() => (name = value)) })}
          ${hasDescription ? textField({ name: "newViewDescription", label: "Enter view description (optional):", value: description, onInput: (value) => set(() => (description = value)) }) : nothing}
          <div class="ui-modal-actions">
            ${button({ label: "Cancel", onTap: () => busy || close() })} ${button({ label: title, look: "main", busy })}
          </div>`,
        ),
    });
    document.getElementById("newViewName")?.focus();
  });
}

async function saveAfterAsking(
  { title, save, askReplace }: NewViewForm,
  view: { name: string; description: string },
  madeAt: number,
): Promise<string | undefined> {
  const added = await save(view, { mayReplace: false, madeAt });
  if (added.kind === "added") return added.id;
  const message = await askReplace(added.id);
  const isMeant = await askConfirm({ title, message, confirmLabel: "Overwrite", dangerous: true });
  return isMeant ? (await save(view, { mayReplace: true, madeAt })).id : undefined;
}
