/*
 * Keeps one standard card size for each page and applies it to single cards, and changes the text
 * size of categories. A standard is taken from a card's position or parsed from typed text, and
 * both ways end in `saveStandard`, which writes it into the main menu's data or into the submenu.
 * `useStandard` reads it back from the menu in the state and hands it to `saveCardPosition`. A
 * `page` of undefined means the main menu throughout, and only there does a text size go along.
 */
import { messageOf } from "../../../base/text";
import type { CardSize } from "../../../services/menu/rules/menu-types";
import {
  cardSizeText,
  parseCardSize,
  readCardSize,
  sizeOfPosition,
  withSize,
} from "../../../services/menu/rules/places/card-places";
import { positionOf } from "../../../services/menu/rules/places/placement";
import { askText, showMessage } from "../../../ui/overlays/dialog";
import { ownTextSize, type Styled, sizeOfCategories, sizeOfPage, textSizeOf } from "../cards/face";
import { getState } from "../state";
import type { CardOnScreen } from "../tools";
import { saveCardPosition } from "./place-card";
import { changeMenu, changeSubmenu, saysFailed } from "./save";

/** One size for all cards of a page: it is taken from one of them, or typed, and given to others. */

const NO_SIZE = '❌ No standard size saved yet. Use "Set Std" on any card first.';

const nameOfPage = ({ page }: CardOnScreen) => (page === undefined ? "main menu" : "submenu");

/** Of a category. One without a size of its own can be written smaller than others, as its name has to fit. */
function textSizeOn({ card }: CardOnScreen): number {
  // The id is put into a selector, so it has to be escaped: a quote in it would otherwise make
  // `querySelector` throw.
  const title = document.querySelector<HTMLElement>(
    `#menuContainer [data-card-id="${CSS.escape(card.id)}"] .photo-title`,
  );
  // The category's own size comes first, then the one its title on screen carries in `data-size`,
  // and the size for the whole page only when neither is there.
  return (
    ownTextSize(card as Styled) ??
    textSizeOf(title?.dataset.size) ??
    sizeOfPage(getState().menu?.main ?? {}, undefined)
  );
}

function standardOf({ page }: CardOnScreen): CardSize | undefined {
  const { menu } = getState();
  return readCardSize(
    page === undefined ? menu?.main.standardCategoryCardSize : menu?.pages[page]?.standardCardSize,
  );
}

/** Nobody waits for it: the next tap goes on from there. */
export function changeTextSize(card: CardOnScreen, by: number): unknown {
  if (!positionOf(card.card)) return showMessage("❌ Could not read this category position.");
  // The sum is kept at 1 or more: with a size of 2 and a step of -5, `Math.max` passes on 1, not
  // -3. No position is handed over, only the text size.
  void saveCardPosition(card, undefined, textSizeOf(Math.max(1, textSizeOn(card) + by)));
  return undefined;
}

export async function setStandard(card: CardOnScreen): Promise<void> {
  const position = positionOf(card.card);
  const size = position && sizeOfPosition(position);
  if (!size) return showMessage("❌ Could not read current card size.");
  // Only a category brings its text size into the standard. For a card of a submenu `font` stays
  // undefined, and the message leaves it out.
  const font = card.page === undefined ? textSizeOn(card) : undefined;
  if (!(await saveStandard(card, size, font))) return;
  await showMessage(
    `✅ ${nameOfPage(card)} standard saved: ${sizeText(size)}${font === undefined ? "" : `, font ${font}px`}`,
  );
}

export async function typeStandard(card: CardOnScreen): Promise<void> {
  const position = positionOf(card.card);
  // The field starts with the standard that is saved, else with this card's own size, else with
  // the 20%*35% of the example.
  const proposed = standardOf(card) ?? (position && sizeOfPosition(position));
  const entry = await askText({
    title: "Std %",
    message: "Enter standard size as width%*height% (example: 20%*35%).\nValues are snapped to 2% steps.",
    value: proposed ? cardSizeText(proposed) : "20%*35%",
  });
  if (entry === undefined) return;
  const size = parseCardSize(entry);
  if (!size) return showMessage("❌ Invalid format. Use width*height like 20%*35% (range 2-98).");
  if (await saveStandard(card, size)) {
    await showMessage(`✅ ${nameOfPage(card)} standard saved manually: ${sizeText(size)}`);
  }
}

export function useStandard(card: CardOnScreen): unknown {
  const size = standardOf(card);
  if (!size) return showMessage(NO_SIZE);
  const position = positionOf(card.card);
  if (!position) return showMessage("❌ Could not read this card position.");
  // A category gets the common text size of the categories together with the card size; a card of
  // a submenu gets the card size alone.
  const font = card.page === undefined ? sizeOfCategories(getState().menu?.main ?? {}) : undefined;
  void saveCardPosition(card, withSize(position, size), font);
  return undefined;
}

const sizeText = ({ widthPct, heightPct }: CardSize) => `${widthPct}% x ${heightPct}%`;

async function saveStandard({ page }: CardOnScreen, size: CardSize, font?: number): Promise<boolean> {
  try {
    // Without a font the key is left out altogether, not set to undefined: spread over the stored
    // data, an undefined would wipe the text size that an earlier `setStandard` saved.
    const sizes = {
      standardCategoryCardSize: size,
      ...(font !== undefined && { standardCategoryFontSizePx: font }),
    };
    const left = await (page === undefined
      ? changeMenu((menu) => ({ ...menu, kioskMenuData: { ...menu.kioskMenuData, ...sizes } }))
      : changeSubmenu(page, (submenu) => ({ ...submenu, standardCardSize: size })));
    // `changeSubmenu` does not throw for a deleted submenu but returns its id. Thrown here, it
    // ends in the same message as a failed save, and the callers, who get false, add nothing to
    // it.
    if (left.length > 0) throw new Error("The submenu is gone.");
    return true;
  } catch (error) {
    console.warn(page === undefined ? "[MAIN]" : "[SUBMENU]", error);
    const what = page === undefined ? "category standard size" : "standard card size";
    await showMessage(saysFailed(error, `❌ Failed to save ${what}.\n${messageOf(error)}`));
    return false;
  }
}
