/*
 * Puts the copied cards into the page on screen in a single menu edit, then says in a dialog how
 * it went. pasteCopied takes view, page and branch before its first wait, so the paste stays with
 * that page wherever the person goes meanwhile. The seed made for this paste becomes part of the
 * new ids: the edit looks for it to see whether the cards are there already, and coverOthers uses
 * it to tell the new cards from the old ones. A failure on the way to the saved edit is worded by
 * failureOf and leaves the copied cards where they are.
 */
import { firstText, messageOf, recordOf, textOf } from "../../../../base/text";
import { askBranchSettings } from "../../../../services/cloud/branch-settings";
import { getCloud } from "../../../../services/cloud/client";
import { isRefused } from "../../../../services/cloud/rules/refused";
import { listExtraPrinters } from "../../../../services/kitchen-print/extra-printers";
import { takeKitchenPrinters } from "../../../../services/kitchen-print/printers";
import { clearPastedCards, readCopiedCards } from "../../../../services/menu/copied-cards";
import { beginAgain, editMenu, isFirestoreDocSizeExceededError } from "../../../../services/menu/edit-menu";
import { getBranchSafe } from "../../../../services/menu/place";
import { beforePaste } from "../../../../services/menu/rules/cards/before-paste";
import type { CardCopy } from "../../../../services/menu/rules/cards/copied-record";
import { pasteCards } from "../../../../services/menu/rules/cards/copies";
import type { Menu } from "../../../../services/menu/rules/cards/join";
import { doOverlap, snapPosition } from "../../../../services/menu/rules/places/card-places";
import { positionOf } from "../../../../services/menu/rules/places/placement";
import { fnv1a32 } from "../../../../services/menu/rules/signature";
import { showMessage } from "../../../../ui/overlays/dialog";
import { shownPage } from "../../flow/flow";
import { takeMenu } from "../../menu/menu";
import { getState } from "../../state";
import { newIdsOf } from "../new-ids";
import { saysFailed } from "../save";

/** Copied cards go into the page on screen, whichever page, view or branch they come from. */
export async function pasteCopied(): Promise<void> {
  const { viewId, flow, menu } = getState();
  const page = shownPage(flow);
  const branch = getBranchSafe();
  // These two stand outside the try because the catch needs the source of the copy, and the check
  // for covered cards needs the seed.
  let copied: CardCopy | undefined;
  let seed = "";
  try {
    copied = await readCopiedCards();
    if (!copied) {
      await showMessage("❌ No cards in clipboard. Copy cards first.", "Paste");
      return;
    }
    const { from } = copied;
    // The printers are asked for only when the copy comes from another branch. Within one branch
    // the routes stay undefined and that wait is saved.
    const routes = from.branch === branch ? undefined : await routesOf(branch);
    const pasted = beforePaste(copied, { createdAt: new Date().toISOString(), routes });
    const { name, title } = (page === undefined ? undefined : menu?.pages[page]) ?? {};
    const place =
      page === undefined ? ("main" as const) : { submenuId: page, title: firstText(name, title, page) };
    // a copy is pasted once: where its answer got lost, or somebody has left the page, its ids say that it has arrived
    seed = `${copied.copiedAt || Date.now()}_${fnv1a32(JSON.stringify([branch, viewId, page]))}_`;
    // It works on the menu handed to it, not on the one on screen, so a run that is begun again
    // sees what has been stored by then.
    const change = (menu: Menu) => {
      const there = page === undefined ? menu.kioskMenuData.categories : menu.kioskSubmenus[page]?.cards;
      // Handing back the same menu means there is nothing to add. The underscore that closes the
      // seed keeps one hash from matching the beginning of a longer one.
      if (there?.some(({ id }) => textOf(id).includes(seed))) return menu;
      return pasteCards(menu, pasted, place, newIdsOf(seed));
    };
    // a submenu that somebody has just deleted is made anew
    await beginAgain(() => editMenu({ branch, viewId }, change, { to: "own" }));
  } catch (error) {
    console.warn("[PASTE] Error:", error);
    await showMessage(failureOf(error, { branch, viewId }, copied?.from), "Paste");
    return;
  }
  // This has to come before coverOthers, which looks for the pasted cards in the menu of the
  // screen state.
  takeMenu();
  // Reached only after the edit went through: a failed paste returns earlier, so the same copy can
  // be tried again.
  await clearPastedCards(copied);
  // Three cards with one submenu, pasted at the top level, read "3 category(ies) pasted (with 1
  // submenu(s) & their cards)".
  const { length } = copied.cards;
  const submenus = Object.keys(copied.submenus).length;
  const more = submenus > 0 ? ` (with ${submenus} submenu(s) & their cards)` : "";
  const done = `✅ ${length} ${page === undefined ? "category(ies)" : "card(s)"} pasted${more}.`;
  // Somebody may have changed the view during the waits. The state then holds another menu, so the
  // cards are compared only if the view is still the same.
  const isCovering = getState().viewId === viewId && coverOthers(page, seed);
  const hint = `They lie over cards that stood there. "Auto Layout" puts all of them side by side.`;
  await showMessage(isCovering ? `${done}\n\n${hint}` : done, "Paste");
}

/** Where a dish can be printed there: one that has lost its station would never be made. */
async function routesOf(branch: string): Promise<string[]> {
  // The order counts: the list below is asked for without naming a branch, so the settings of this
  // one must be handed over first.
  takeKitchenPrinters(await askBranchSettings(branch));
  return listExtraPrinters([]).map(({ id }) => id);
}

/** Pasted where they were copied, they can look as if nothing had happened, and hide what stood there. */
function coverOthers(page: string | undefined, seed: string): boolean {
  const { menu } = getState();
  const cards = (page === undefined ? menu?.main.categories : menu?.pages[page]?.cards) ?? [];
  // Splits the cards by the seed in their ids. Cards without a position drop out, and the rest are
  // snapped before they are compared.
  const places = (arePasted: boolean) =>
    cards
      .filter(({ id }) => textOf(id).includes(seed) === arePasted)
      .flatMap((card) => positionOf(card) ?? [])
      .map(snapPosition);
  // Pasted cards are held against those that stood there, not against each other, so a copy whose
  // own cards overlap gives no hint by itself.
  const others = places(false);
  return places(true).some((place) => others.some((other) => doOverlap(place, other)));
}

type From = CardCopy["from"];

function failureOf(error: unknown, target: From, source: From | undefined): string {
  if (isFirestoreDocSizeExceededError(error)) {
    return "❌ Paste failed: Paste stopped in add-only mode: menustate reached 1MB and auto-compaction is disabled (no delete/cleanup). Paste fewer items.";
  }
  // Whatever is neither too large nor refused gets the general wording. The long report below is
  // for refused writes alone.
  if (!isRefused(error)) return saysFailed(error, `❌ Paste failed: ${messageOf(error)}`);
  const say = ({ branch, viewId }: From) => [branch, viewId].filter(Boolean).join(" / ");
  // The source is undefined when reading the copied cards failed, and its branch can be empty.
  // Neither case counts as a paste across branches.
  const isOther = source && source.branch !== "" && source.branch !== target.branch;
  return [
    "❌ Paste blocked by permissions. No changes were saved to Firestore.",
    `\nFirestore error: ${textOf(recordOf(error).code).toLowerCase()} - ${messageOf(error)}`,
    ...(isOther ? ["\nDetected cross-branch paste.", `Source: ${say(source)}`] : [""]),
    `Target: ${say(target)}`,
    `Firestore path: branches/${target.branch}/views/${target.viewId}/menu/menustate`,
    `Auth UID: ${getCloud().auth.currentUser?.uid ?? "none"}`,
    "\nCheck browser console (F12) for detailed [PASTE DEBUG] logs.",
  ].join("\n");
}
