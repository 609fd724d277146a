import { messageOf } from "../../../../base/text";
import { beginAgain, editMenu, MaybeSavedError } from "../../../../services/menu/edit-menu";
import {
  duplicateSubmenu,
  nameOfDuplicate,
  newSubmenuId,
} from "../../../../services/menu/rules/cards/copies";
import type { Menu } from "../../../../services/menu/rules/cards/join";
import { showMessage } from "../../../../ui/overlays/dialog";
import { shownPage } from "../../flow/flow";
import { takeMenu } from "../../menu/menu";
import { getState } from "../../state";
import { forgetIdsFor, newIdsFor } from "../new-ids";
import { readMenu, saysFailed } from "../save";
import { jumpTo } from "./jump";

/** The ids of duplicates that may have been saved: the next try is for the same one. */
const unanswered = new Map<string, string>();

/** A second submenu like the one on screen, to change without a mark on the first. It opens, and Back leads to the first. */
export async function duplicateShown(): Promise<void> {
  const { viewId, flow } = getState();
  const from = shownPage(flow);
  if (from === undefined) return;
  const what = JSON.stringify([viewId, from]);
  try {
    const end: { made?: Duplicate } = {};
    // somebody else can have duplicated it at the same moment: this one gets the next id
    await beginAgain(async () => {
      const { left, made } = await duplicate(viewId, from, what);
      Object.assign(end, { made });
      return left;
    });
    const { made } = end;
    if (!made) return await showMessage(`❌ Submenu not found: ${from}`);
    takeMenu();
    const now = getState();
    if (now.viewId === viewId && shownPage(now.flow) === from) jumpTo(made.id);
    await showMessage(`✅ Submenu duplicated: ${made.name}\n(${made.cards} cards copied with new IDs)`);
  } catch (error) {
    console.warn("[DUPLICATE]", error);
    await showMessage(saysFailed(error, `❌ Failed to duplicate submenu: ${messageOf(error)}`));
  }
}

interface Duplicate {
  id: string;
  name: string;
  cards: number;
}

/** Makes none of a submenu that is gone. */
async function duplicate(
  viewId: string,
  from: string,
  what: string,
): Promise<{ left: string[]; made?: Duplicate }> {
  const shown = await readMenu(viewId);
  const submenu = shown.kioskSubmenus[from];
  if (!submenu) return { left: [] };
  const name = nameOfDuplicate(submenu);
  const id = unanswered.get(what) ?? newSubmenuId(shown, name);
  // a try that was given up has arrived
  const copy = (menu: Menu) =>
    menu.kioskSubmenus[id] ? menu : duplicateSubmenu(menu, from, id, newIdsFor(what));
  const left = await editMenu({ viewId }, copy, { shown, to: "own" }).catch((error) => {
    // it stays so however the next try fails
    if (error instanceof MaybeSavedError) unanswered.set(what, id);
    throw error;
  });
  unanswered.delete(what);
  forgetIdsFor(what);
  return { left, made: { id, name, cards: submenu.cards?.length ?? 0 } };
}
