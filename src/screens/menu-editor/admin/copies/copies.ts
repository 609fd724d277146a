/*
 * Keeps which cards are ticked on the page on screen and whether copy mode is on, and turns the
 * ticked ones into a stored copy. The box on a card only changes the ticks. The same button first
 * switches the mode on and at the next press reads the menu, gathers the chosen cards with their
 * submenus and stores them. Ticks and mode end together, after a successful copy or when admin
 * mode ends.
 */
import { messageOf } from "../../../../base/text";
import {
  copiedCardsChanged,
  countCopiedCards,
  keepCopiedCards,
} from "../../../../services/menu/copied-cards";
import { getBranchSafe } from "../../../../services/menu/place";
import { copyCards } from "../../../../services/menu/rules/cards/copies";
import { linkOf } from "../../../../services/menu/rules/cards/links";
import { tick } from "../../../../ui/controls/choices";
import { showMessage } from "../../../../ui/overlays/dialog";
import { shownPage } from "../../flow/flow";
import { getState, redraw } from "../../state";
import type { CardOnScreen } from "../../tools";
import { readMenu } from "../save";
import { adminModeEnded } from "../state";
import "./copies.css";

/** Any number of cards, copied with all that they open. A box on each ticks it. */

let isCopying = false;
/** In the order of the page, and gone with it. */
let ticked: { place: string; ids: readonly string[] } = { place: "", ids: [] };

adminModeEnded.listen(() => endCopying());
// another window can have copied or pasted them
copiedCardsChanged.listen(redraw);

function placeOnScreen(): string {
  const { viewId, flow } = getState();
  // On the main menu the page is undefined, which JSON writes as null: `["a",null]` differs from
  // `["a","p1"]`.
  return JSON.stringify([viewId, shownPage(flow)]);
}

/**
 * Ticks made at another place count as none, so nothing has to clear them when the page changes.
 */
const tickedHere = () => (ticked.place === placeOnScreen() ? ticked.ids : []);

function setCopying(next: boolean): void {
  isCopying = next;
  document.body.classList.toggle("copy-mode", next);
  redraw();
}

function endCopying(): void {
  // Emptied before the redraw in `setCopying`, which would otherwise still draw the boxes ticked.
  ticked = { place: "", ids: [] };
  setCopying(false);
}

function tickCard({ card: { id } }: CardOnScreen): void {
  const ids = tickedHere();
  // With a and b ticked, a tap on a leaves b; another tap puts a behind it.
  const next = ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];
  ticked = { place: placeOnScreen(), ids: next };
  redraw();
}

export const copyBox = {
  className: "card-select-checkbox",
  label: "Copy",
  title: "Select for copy",
  sign: tick,
  isFor: () => true,
  isOn: ({ card }: CardOnScreen) => tickedHere().includes(card.id),
  onTap: tickCard,
};

/** Then a card has its box also where there is no room beside its other buttons. */
export const isCopyMode = () => isCopying;

export const copyLabel = () => (isCopying ? "Done Copy" : "Copy");

export function pasteLabel(): string {
  const count = countCopiedCards();
  return count > 0 ? `Paste (${count})` : "Paste";
}

export async function copyTicked(): Promise<void> {
  // The first press copies nothing, and ticks made before it stay.
  if (!isCopying) {
    setCopying(true);
    return;
  }
  const ids = tickedHere();
  if (ids.length === 0) {
    await showMessage("❌ No cards selected. Check the boxes on the cards you want to copy.", "Copy");
    return;
  }
  const { viewId, flow } = getState();
  const page = shownPage(flow);
  let failed = "❌ Copy failed: ";
  try {
    const menu = await readMenu(viewId);
    const all = page === undefined ? menu.kioskMenuData.categories : menu.kioskSubmenus[page]?.cards;
    // Follows the order of the menu, not of the ticks, and drops cards deleted since they were
    // ticked.
    const chosen = (all ?? []).filter(({ id }) => ids.includes(id));
    if (chosen.length === 0) {
      await showMessage("❌ Could not read card data for selected cards.", "Copy");
      return;
    }
    const { cards, submenus } = copyCards(menu, chosen);
    // Only a card whose submenu was copied along gets its link written out as `submenuId`.
    const linked = cards.map((card) =>
      submenus[linkOf(card)] ? { ...card, submenuId: linkOf(card) } : card,
    );
    failed = "❌ Copy failed to save: ";
    await keepCopiedCards(
      { cards: linked, submenus, copiedAt: Date.now() },
      {
        sourceBranch: getBranchSafe(),
        sourceViewId: viewId,
        sourceNavigation: page === undefined ? "main" : "submenu",
        sourceSubmenuId: page ?? "",
      },
    );
    // Reached only once the copy is stored: after a failure the ticks remain for another try.
    endCopying();
    const count = Object.keys(submenus).length;
    const more = count > 0 ? ` (with ${count} submenu(s))` : "";
    await showMessage(`✅ ${cards.length} card(s) copied${more}.`, "Copy");
  } catch (error) {
    console.warn("[COPY]", error);
    await showMessage(failed + messageOf(error), "Copy");
  }
}
