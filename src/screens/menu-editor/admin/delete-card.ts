/*
 * Deletes one card or category after the person has agreed, and words what went wrong if the
 * removal fails. A category needs a staff PIN first, then both kinds need a confirmation, and
 * stopping at either leaves the menu as it was. The view is read once at the start, so the
 * warning, the removal and the signal all speak of the same one. After a successful removal
 * cardDeleted lets an open form of that card close.
 */
import { firstText, joinNames, messageOf } from "../../../base/text";
import { isRefused } from "../../../services/cloud/rules/refused";
import { isFirestoreDocSizeExceededError, MaybeSavedError } from "../../../services/menu/edit-menu";
import { newestMenu, removeCard } from "../../../services/menu/edits/card-entry";
import { nameOf, saysCategory } from "../../../services/menu/rules/cards/behavior";
import { leadsOf, NO_LEADS } from "../../../services/menu/rules/cards/doubles";
import { isCategoryLikeCard } from "../../../services/menu/rules/cards/join";
import { linkOf } from "../../../services/menu/rules/cards/links";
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
  // At the top level, where there is no page, every card needs the PIN. Inside a submenu only
  // those that saysCategory picks out do.
  if (page === undefined || saysCategory(card)) {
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
  // leftBy is asked after the PIN, so the warning rests on the menu as it is known by then.
  const message = `Delete this card?\n\n${called}${leftBy({ card, page }, viewId)}\n\nThis cannot be undone.`;
  if (!(await askConfirm({ title: "Delete?", message, confirmLabel: "Delete", dangerous: true }))) return;
  openCard(undefined);
  try {
    await removeCard({ page, id }, (take) => changeMenu(take, { viewId }));
    // Sent only once the removal has gone through. View, page and id all go along because isEdited
    // compares all three.
    cardDeleted.emit({ viewId, page, id });
  } catch (error) {
    console.error("[DELETE] Failed to delete card:", error);
    await showMessage(explain(error));
  }
}

/** The dishes of a category stay in the menu, where no guest gets to them. */
function leftBy({ card, page }: CardOnScreen, viewId: string): string {
  const menu = newestMenu(viewId);
  // Inside a submenu, a card that is not like a category leads to no dishes, so nothing is added
  // to the question.
  if (!menu || (page !== undefined && !isCategoryLikeCard(card))) return "";
  const submenu = linkOf(card, page === undefined);
  const names = (menu.kioskSubmenus[submenu]?.cards ?? []).map(nameOf);
  const { categories, cards } = leadsOf(menu).get(submenu) ?? NO_LEADS;
  // The card to be deleted is still in this menu and counts as a lead itself. With one category
  // and one card leading to the submenu the sum is 2, so a way remains and no warning is given.
  if (names.length === 0 || categories.length + cards.length > 1) return "";
  return `\n\nNobody can order these any more: ${joinNames(names)}. The list of submenus still has them.`;
}

function explain(error: unknown): string {
  if (isFirestoreDocSizeExceededError(error))
    return "❌ Cannot save: menu document is too large (>1MB). Please reduce cards/images or split this view.";
  if (isRefused(error))
    return "❌ Delete blocked by permissions.\n\nMake sure that this editor is not signed in with a kiosk account.";
  // Here the outcome is open, so the text must not claim a failure. The other errors are told with
  // their own message.
  return error instanceof MaybeSavedError
    ? "The cloud does not answer, so it is not known yet whether the card is gone. Delete it again if it is still there in a moment."
    : `❌ Failed to delete card.\n${messageOf(error)}`;
}
