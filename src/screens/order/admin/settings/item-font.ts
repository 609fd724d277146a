/*
 * Writes one font size and weight onto each card of the current menu, whichever of the two kinds
 * it is. Menus of cards go through editMenu with a function that rebuilds categories and submenus;
 * others go through editQuickMenu. The device's own default is changed after the edit has gone
 * through, and the same count feeds the message.
 */
import { messageOf } from "../../../../base/text";
import { editMenu, MaybeSavedError } from "../../../../services/menu/edit-menu";
import { editQuickMenu } from "../../../../services/menu/edits/quick-records";
import { SAVED_LATER } from "../../../../services/menu/edits/unsent";
import { isCardView } from "../../../../services/menu/place";
import type { Menu } from "../../../../services/menu/rules/cards/join";
import { showToast } from "../../../../ui/overlays/toast";
import { type ItemFont, keepItemFont } from "../../menu/item-font";
import { getState, redraw } from "../../state";

/** Gives all cards of this menu one size and weight, and new ones on this device the same. */
export async function changeItemFont({ size, weight }: Required<ItemFont>): Promise<void> {
  const { viewId } = getState();
  const all = { globalItemFontSize: size, globalItemFontWeight: weight };
  let count = 0;
  // Copies the cards instead of changing them, overwriting a size or weight that a card had of its
  // own, and adds their number to count.
  const changed = <Card extends object>(cards: readonly Card[]) => {
    count += cards.length;
    return cards.map((card) => ({ ...card, fontSize: size, fontWeight: weight }));
  };
  const ofCards = (menu: Menu): Menu => {
    // Starts from zero on each run: if the edit is applied twice to a menu of 40 cards, the
    // message still says 40 and not 80.
    count = 0;
    const { categories = [], ...main } = menu.kioskMenuData;
    const submenus = Object.entries(menu.kioskSubmenus);
    return {
      ...menu,
      kioskMenuData: { ...main, ...all, categories: changed(categories) },
      kioskSubmenus: Object.fromEntries(
        submenus.map(([id, submenu]) => [id, { ...submenu, cards: changed(submenu.cards ?? []) }]),
      ),
    };
  };
  try {
    let isSaved = true;
    if (isCardView(viewId)) {
      // What comes back is a list of what could not be applied; if it is not empty, the throw
      // leads to the error toast and skips keepItemFont.
      const left = await editMenu({ viewId }, ofCards, { stamp: all });
      if (left.length > 0) throw new Error("Somebody has changed this menu meanwhile. Try again.");
    } else {
      const edit = editQuickMenu({ viewId }, (menu) => ({ ...menu, items: changed(menu.items) }));
      isSaved = (await edit) === "saved";
    }
    // Also reached when the save is still waiting to be sent, so this device uses the new font in
    // that case too.
    keepItemFont({ size, weight });
    redraw();
    const done = `✅ Updated font size ${size}px + weight ${weight} for ${count} items.`;
    showToast(isSaved ? done : SAVED_LATER, isSaved ? "success" : "warning", { ttlMs: 2_800 });
  } catch (error) {
    // Here it is open whether the change was stored, so the text is a warning that suggests
    // applying it again rather than a report of failure.
    const isUnknown = error instanceof MaybeSavedError;
    const text = isUnknown
      ? `${error.message} Apply it again in a moment.`
      : `❌ Failed to update font sizes/weights: ${messageOf(error)}`;
    showToast(text, isUnknown ? "warning" : "error", { ttlMs: 6_500 });
  }
}
