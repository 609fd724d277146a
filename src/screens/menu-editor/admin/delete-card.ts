import { firstText, messageOf } from "../../../base/text";
import {
  isFirestoreDocSizeExceededError,
  isFirestorePermissionDeniedError,
  MaybeSavedError,
} from "../../../services/menu/edit-menu";
import { removeCard } from "../../../services/menu/edits/card-entry";
import type { MenuCard } from "../../../services/menu/rules/menu-types";
import { askConfirm, showMessage } from "../../../ui/overlays/dialog";
import { getState } from "../state";
import type { CardOnScreen } from "../tools";
import { cardDeleted } from "./forms/edited";
import { askAdminPin } from "./pin";
import { changeMenu } from "./save";
import { openCard } from "./state";

/** Takes away what is shown. The submenu of a category stays, and so does every way that leads there. */
export async function deleteCard({ card, page }: CardOnScreen): Promise<void> {
  const { viewId } = getState();
  const { id, title, name } = card as MenuCard;
  const called = firstText(title, name, id);
  if (page === undefined) {
    const approval = await askAdminPin({
      action: "deleteCategory",
      reason: `Delete category: ${called}`,
      texts: { message: "Enter your staff PIN to delete this category:" },
      refused: "❌ This PIN is not authorized to delete categories.",
      denied: "❌ Wrong PIN or no permission. Deletion canceled.",
      unasked: "❌ Could not verify PIN: ",
    });
    if (!approval) return;
  }
  const message = `Delete this card?\n\n${called}\n\nThis cannot be undone.`;
  if (!(await askConfirm({ title: "Delete?", message, confirmLabel: "Delete", dangerous: true }))) return;
  openCard(undefined);
  try {
    await removeCard({ page, id }, (take) => changeMenu(take, { viewId }));
    cardDeleted.emit({ viewId, page, id });
  } catch (error) {
    console.error("[DELETE] Failed to delete card:", error);
    await showMessage(explain(error));
  }
}

function explain(error: unknown): string {
  if (isFirestoreDocSizeExceededError(error))
    return "❌ Cannot save: menu document is too large (>1MB). Please reduce cards/images or split this view.";
  if (isFirestorePermissionDeniedError(error))
    return "❌ Delete blocked by permissions.\n\nMake sure that this editor is not signed in with a kiosk account.";
  return error instanceof MaybeSavedError
    ? "The cloud does not answer, so it is not known yet whether the card is gone. Delete it again if it is still there in a moment."
    : `❌ Failed to delete card.\n${messageOf(error)}`;
}
