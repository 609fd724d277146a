/*
 * Deletes from a menu whose cards are stored as such, by way of removeCard and editMenu instead of
 * quick records. The stored card is looked up first, then it is settled whether one option or the
 * whole card goes, and the question is worded to match. Nothing is sent before the question is
 * answered and the option rules agree. A failure with a known reason and an answer that never came
 * get different messages.
 */
import { firstText, messageOf } from "../../../../base/text";
import { SECOND } from "../../../../base/time";
import { tellIfSlow } from "../../../../base/wait";
import { editMenu, MaybeSavedError } from "../../../../services/menu/edit-menu";
import { removeCard } from "../../../../services/menu/edits/card-entry";
import type { MenuCard } from "../../../../services/menu/rules/menu-types";
import { askConfirm } from "../../../../ui/overlays/dialog";
import { showToast } from "../../../../ui/overlays/toast";
import type { CardOnScreen } from "../../menu/tools";
import { getQuickMenu } from "../../quick/menu";
import { getState } from "../../state";
import { saysNoCard, storedCardOf } from "../forms/stored-cards";
import { sharedBy } from "./card";
import { isEnough } from "./least";

const SLOW_AFTER = 1 * SECOND;

/** Takes a card out of a menu that is made of cards, or one option out of a choice. What it opens stays in the menu. */
export async function deleteStoredCard(shown: CardOnScreen): Promise<void> {
  const { viewId } = getState();
  const stored = storedCardOf(shown);
  if (!stored) {
    showToast(saysNoCard(), "error");
    return;
  }
  const { title, name, options, rules } = stored.card as MenuCard;
  // Three options leave 2, so one option is removed. A single option leaves 0 and a card without
  // options gives -1: in both cases the whole card goes, and the question says so.
  const left = (options?.length ?? 0) - 1;
  const isOption = shown.group !== undefined && left > 0;
  // one card can stand for several measures, and below many dishes
  const menu = getQuickMenu();
  // The parents come from the quick menu, looked up as a dish first and then as a choice, under
  // the group's id if the card has one.
  const others = sharedBy(menu?.items.get(shown.id) ?? menu?.choices.get(shown.group ?? shown.id));
  const message = isOption
    ? `Delete option "${shown.title}"?${others}`
    : `Delete this item?\n\n${firstText(title, name, shown.title)}${others}\n\nThis cannot be undone.`;
  if (!(await askConfirm({ title: "Delete?", message, confirmLabel: "Delete", dangerous: true }))) return;
  // isEnough shows its own message, so a plain return is enough here.
  if (isOption && !isEnough(firstText(title, name, shown.title), rules, left)) return;
  // Does nothing until the slow notice is shown, so the finally block can call it after a quick
  // answer too.
  let closeSlow = () => {};
  try {
    const removing = removeCard(
      stored,
      (take) => editMenu({ viewId }, take),
      isOption ? shown.id : undefined,
    );
    // the card stays until the cloud has answered
    await tellIfSlow(removing, SLOW_AFTER, () => {
      closeSlow = showToast(`Deleting "${shown.title}"…`, "info", { ttlMs: -1 });
    });
  } catch (error) {
    console.warn("[DELETE]", error);
    // Has to be told apart from other errors: the card may be gone already, so the text must not
    // claim that deleting failed.
    if (error instanceof MaybeSavedError) {
      const text = `The cloud does not answer, so it is not known yet whether "${shown.title}" is gone. Delete it again if it is still there in a moment.`;
      showToast(text, "warning", { ttlMs: 9_000 });
    } else showToast(`❌ Failed to delete: ${messageOf(error)}`, "error", { ttlMs: 6_500 });
  } finally {
    closeSlow();
  }
}
