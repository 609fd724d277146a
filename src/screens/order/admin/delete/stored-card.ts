import { messageOf, textOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { editMenu, MaybeSavedError } from "../../../../services/menu/edit-menu";
import { emptyList } from "../../../../services/menu/rules/cards/changes";
import { withCard, withCategory } from "../../../../services/menu/rules/cards/parts";
import type { MenuCard } from "../../../../services/menu/rules/menu-types";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import type { CardOnScreen } from "../../menu/tools";
import { getState } from "../../state";
import { storedCardOf } from "../forms/stored-cards";

const SLOW_AFTER = 1 * SECOND;

/** Takes a card out of a menu that is made of cards, or one option out of a choice. What it opens stays in the menu. */
export async function deleteStoredCard(shown: CardOnScreen): Promise<void> {
  const { viewId } = getState();
  const stored = storedCardOf(shown);
  if (!stored) {
    showToast("❌ This card is deleted in the menu editor.", "error");
    return;
  }
  const { page, id } = stored;
  const { options } = stored.card as MenuCard;
  const isOption = shown.group !== undefined && (options?.length ?? 0) > 1;
  const message = isOption
    ? `Delete option "${shown.title}"?`
    : `Delete this item?\n\n${shown.title}\n\nThis cannot be undone.`;
  if (!(await askConfirm({ title: "Delete?", message, confirmLabel: "Delete", dangerous: true }))) return;
  const change = (card: MenuCard | undefined) =>
    card && isOption
      ? {
          ...card,
          options: card.options?.filter((option) => (textOf(option.id) || option.label) !== shown.id) ?? null,
        }
      : undefined;
  let closeSlow = () => {};
  // the card stays until the cloud has answered
  const slow = setTimeout(() => {
    closeSlow = showToast(`Deleting "${shown.title}"…`, "info", { ttlMs: -1 });
  }, SLOW_AFTER);
  try {
    await editMenu({ viewId }, (menu) =>
      page === undefined
        ? withCategory(emptyList(menu), id, () => undefined)
        : withCard(menu, page, id, change),
    );
  } catch (error) {
    console.warn("[DELETE]", error);
    if (error instanceof MaybeSavedError) {
      const text = `The cloud does not answer, so it is not known yet whether "${shown.title}" is gone. Delete it again if it is still there in a moment.`;
      showToast(text, "warning", { ttlMs: 9_000 });
    } else showToast(`❌ Failed to delete: ${messageOf(error)}`, "error", { ttlMs: 6_500 });
  } finally {
    clearTimeout(slow);
    closeSlow();
  }
}
