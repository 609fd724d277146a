/*
 * Opens the form for a new card, a new category or a stored card, and saves what was typed. The
 * entry points differ in the starting entry they build; openForm does the rest through openEditor.
 * It keeps the typed form, its errors and any save without an answer in local variables, which the
 * callbacks share. On Save, check runs first and may replace the form, then save sends it. An
 * error thrown by save keeps the form open with its text.
 */
import { timedId } from "../../../../base/ids";
import { extraPrinters } from "../../../../services/kitchen-print/extra-printers";
import { editMenu } from "../../../../services/menu/edit-menu";
import { newestMenu, saveCard, withPictureOf } from "../../../../services/menu/edits/card-entry";
import { type CardEntry, kindOf } from "../../../../services/menu/rules/cards/save-card";
import { newSubmenuOf, targetsOf, withSubmenuName } from "../../../../services/menu/rules/cards/targets";
import {
  type CardErrors,
  type CardForm,
  cardFormOf,
  checkCard,
  newCardForm,
} from "../../../../services/menu/rules/editing/card-form";
import type { QuickLevel } from "../../../../services/menu/rules/menu-types";
import { cardFormFields } from "../../../../services/menu/views/card-form/fields";
import { askToLeaveUnanswered } from "../../../../services/menu/views/card-form/unanswered";
import { showToast } from "../../../../ui/overlays/toast";
import type { CardOnScreen } from "../../menu/tools";
import { getState } from "../../state";
import { openEditor } from "./editor";
import { hasMenu, openPath } from "./menu";
import { knownRoutes, pickRoutes } from "./routes";
import { isOnlySold, ONLY_SOLD, openSubmenus, saysNoCard, storedCardOf } from "./stored-cards";

/** The form of a card, in a menu that is made of cards. It is the menu editor's, with the kitchen's texts and printers. */

/** Among the cards of a level. */
export function addCardOn(level: QuickLevel): void {
  if (level === "category") addCategory();
  else addCard(level);
}

/** In the submenu that is open. */
export function addCard(level?: QuickLevel): void {
  // The innermost open submenu takes the new card. Without one, the message depends on whether
  // something is open that is only sold, or no suitable place is open at all.
  const page = openSubmenus(level).at(-1);
  if (page === undefined && openPath().length > 0 && isOnlySold()) showToast(ONLY_SOLD, "error");
  else if (page === undefined)
    showToast("Open a category first, or a dish with a submenu: the new card belongs to it.");
  else openForm({ page, id: timedId("card"), madeAt: Date.now(), form: newCardForm("card") });
}

export function addCategory(): void {
  // No open path or a single open category is fine; from the second step on, a category is
  // refused.
  if (openPath().length > 1) {
    showToast("❌ Categories can only be added in Main Menu!\nPlease go to Main Menu first.", "error");
    return;
  }
  openForm({ page: undefined, id: timedId("cat"), madeAt: Date.now(), form: newCardForm("category") });
}

export function editCard(shown: CardOnScreen): void {
  const stored = storedCardOf(shown);
  if (!stored) {
    showToast(saysNoCard(), "error");
    return;
  }
  const { page, id, card } = stored;
  const form = cardFormOf(card, kindOf({ page }));
  // The same form object goes in twice: as the start of typing, and under opened as the state to
  // compare with when checking.
  openForm({ page, id, madeAt: Date.now(), form, opened: { card, form } });
}

function openForm(start: CardEntry): void {
  if (!hasMenu()) return;
  const { viewId } = getState();
  const kind = kindOf(start);
  const thing = kind === "category" ? "Category" : "Card";
  const current = start.opened?.form.target ?? "";
  let { form } = start;
  let errors: CardErrors = {};
  // The entry whose save got no answer. While it is set, the form counts as changed, leaving asks
  // a different question, and the next save hands it to saveCard.
  let sent: CardEntry | undefined;
  // Makes a new object on each edit, which isChanged relies on: it compares identity, so a letter
  // typed and deleted again still counts as a change. Old errors vanish until the next check.
  const set = (patch: Partial<CardForm>) => {
    form = { ...form, ...patch };
    errors = {};
    editor.redraw();
  };

  const editor = openEditor({
    name: "addCard",
    prefix: "card",
    size: "large",
    title: () => (start.opened ? "Edit Card" : kind === "category" ? "Add Category" : "Add Item"),
    saveLabel: () => "Save",
    done: () =>
      `✅ ${thing} ${start.opened ? "updated" : "added"} ${kind === "category" ? `to view: ${viewId}` : "to submenu!"}`,
    failed: "",
    refused: { action: "save_card", where: "menustate" },
    isChanged: () => form !== start.form || sent !== undefined,
    askToLeave: () => (sent ? askToLeaveUnanswered() : undefined),
    check() {
      // The submenu's name is settled against the newest menu before checking, so the checks see
      // the form as it would be saved.
      const named = withSubmenuName(newestMenu(viewId), start, form);
      errors = checkCard(named, kind, start.opened?.form);
      const isSound = Object.keys(errors).length === 0;
      // a second try has the same submenu, whatever others open by then
      if (isSound) form = named;
      return isSound;
    },
    // Returning means saved. Both other ends throw, because openEditor closes the form on a return
    // and shows the message of an error. Since failed is empty, these sentences appear without
    // anything in front.
    async save() {
      const entry = { ...start, form: await withPictureOf(form) };
      const saving = await saveCard({ viewId, entry, sent, edit: (change) => editMenu({ viewId }, change) });
      if (saving.end === "saved") return;
      if (saving.end === "refused") throw new Error(`❌ ${saving.says}`);
      // Has to be kept before the throw, or the next press of Save would know nothing of the first
      // try.
      sent = saving.sent;
      throw new Error(
        "Not known yet whether this was saved: the cloud does not answer. Press Save again in a moment. Nothing is saved twice.",
      );
    },
    content: () => {
      // Read at each drawing, so the targets follow changes that arrive while the form is open.
      // Without a menu there are none to offer.
      const menu = newestMenu(viewId);
      const targets = menu ? targetsOf(menu, current) : [];
      return cardFormFields({
        form,
        kind,
        errors,
        targets,
        newSubmenu: newSubmenuOf(menu, start, form),
        set,
        printers: (chosen, onChange) => extraPrinters(knownRoutes(), chosen, onChange),
        kitchen: { pickRoutes },
      });
    },
  });
  document.getElementById("addTitle")?.focus();
}
