/*
 * Deletes a submenu after asking, and asks a second time when categories or cards still lead to
 * it. Each round reads the stored menu anew, and that same menu is passed to `changeMenu` as
 * `shown`, so the save knows what the answer was about. If the submenu could not go because it has
 * changed meanwhile, the loop begins again with fresh numbers. A refusal by the user and a failure
 * both return undefined.
 */
import { messageOf } from "../../../../base/text";
import { isRefused } from "../../../../services/cloud/rules/refused";
import { leadsOf, NO_LEADS } from "../../../../services/menu/rules/cards/doubles";
import { withSubmenu } from "../../../../services/menu/rules/cards/parts";
import { askConfirm, showMessage } from "../../../../ui/overlays/dialog";
import { goToMainMenu } from "../../cards/tap";
import { shownPage } from "../../flow/flow";
import { getState } from "../../state";
import { changeMenu, readMenu, saysFailed } from "../save";

/** Answers whether it is gone, and whether it was the one on screen. Nothing when it is still there. */
export async function deleteSubmenu(id: string, name: string): Promise<"deleted" | "shown" | undefined> {
  const { viewId } = getState();
  try {
    for (;;) {
      const shown = await readMenu(viewId);
      const cards = shown.kioskSubmenus[id]?.cards ?? [];
      const { categories, cards: leading } = leadsOf(shown).get(id) ?? NO_LEADS;
      const title = "Delete submenu?";
      const gone = cards.length > 0 ? `\nIts ${cards.length} card(s) go with it.` : "";
      const message = `${name}\nID: ${id}\n${gone}\nThis cannot be undone.`;
      if (!(await askConfirm({ title, message, confirmLabel: "Delete", dangerous: true }))) return undefined;
      if (categories.length + leading.length > 0) {
        // Cards come before categories among the examples: with two cards and five categories,
        // both cards and the first category are named.
        const examples = [...leading, ...categories].slice(0, 3).join(", ");
        const message = `Categories referencing it: ${categories.length}\nCards referencing it: ${leading.length}\nExamples: ${examples}\n\nThey stay, and will open nothing.\nDelete anyway?`;
        const title = "⚠️ This submenu is still referenced.";
        if (!(await askConfirm({ title, message, confirmLabel: "Delete", dangerous: true })))
          return undefined;
      }
      // Read only after the questions, as the page can change while they are open, and before
      // `goToMainMenu`, after which it could no longer be told.
      const isShown = shownPage(getState().flow) === id;
      // its page must not be on screen when it goes
      if (isShown) goToMainMenu();
      const left = await changeMenu((menu) => withSubmenu(menu, id, () => undefined), { viewId, shown });
      // An empty list means that nothing was left undone. Otherwise the next round asks again: if
      // the question spoke of 3 cards and somebody added one, it now speaks of 4.
      if (left.length === 0) {
        await showMessage(`✅ Deleted submenu: ${name}`);
        return isShown ? "shown" : "deleted";
      }
      await showMessage("Somebody has just put a card into this submenu. Look at it before it goes.");
    }
  } catch (error) {
    console.warn("[SUBMENU LIST]", error);
    await showMessage(
      isRefused(error)
        ? "❌ Delete blocked by permissions for overflow submenu doc."
        : saysFailed(error, `❌ Failed to delete submenu.\n${messageOf(error)}`),
    );
    return undefined;
  }
}
