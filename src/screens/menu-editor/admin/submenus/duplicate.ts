import { messageOf } from "../../../../base/text";
import { editMenu } from "../../../../services/menu/edit-menu";
import {
  duplicateSubmenu,
  nameOfDuplicate,
  newSubmenuId,
} from "../../../../services/menu/rules/cards/copies";
import { showMessage } from "../../../../ui/overlays/dialog";
import { shownPage } from "../../flow/flow";
import { takeMenu } from "../../menu/menu";
import { getState } from "../../state";
import { forgetIdsFor, newIdsFor } from "../new-ids";
import { readMenu, saysFailed } from "../save";
import { jumpTo } from "./jump";

/** A second submenu like the one on screen, to change without a mark on the first. It opens, and Back leads to the first. */
export async function duplicateShown(): Promise<void> {
  const { viewId, flow } = getState();
  const from = shownPage(flow);
  if (from === undefined) return;
  try {
    const shown = await readMenu(viewId);
    const submenu = shown.kioskSubmenus[from];
    if (!submenu) {
      await showMessage(`❌ Submenu not found: ${from}`);
      return;
    }
    const name = nameOfDuplicate(submenu);
    const id = newSubmenuId(shown, name);
    const what = JSON.stringify([viewId, from, id]);
    await editMenu({ viewId }, (menu) => duplicateSubmenu(menu, from, id, newIdsFor(what)), {
      shown,
      to: "own",
    });
    forgetIdsFor(what);
    takeMenu();
    const now = getState();
    if (now.viewId === viewId && shownPage(now.flow) === from) jumpTo(id);
    const count = submenu.cards?.length ?? 0;
    await showMessage(`✅ Submenu duplicated: ${name}\n(${count} cards copied with new IDs)`);
  } catch (error) {
    console.warn("[DUPLICATE]", error);
    await showMessage(saysFailed(error, `❌ Failed to duplicate submenu: ${messageOf(error)}`));
  }
}
