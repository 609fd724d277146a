/*
 * Turns stored menu cards and categories into the plain faces that a photo view draws, and settles
 * how large their text is. A page's size is worked out first and handed in as the fallback for
 * cards without their own. The card's behaviour picks its look, and the look decides what is read
 * from the flow: what a step still awaits, the counts of a choice's options, or the pick of an
 * item or extra. Stock is asked for through the menu, and each call builds a new face.
 */
import { firstText, textOf, wordOf } from "../../../base/text";
import { categoryNameOf, type Does, doesOf } from "../../../services/menu/rules/cards/behavior";
import { BLACK, WHITE } from "../../../services/menu/rules/cards/colours";
import type { MenuCard, MenuCategory, MenuData, MenuSubmenu } from "../../../services/menu/rules/menu-types";
import type { PhotoFace } from "../../../services/menu/views/photo-face";
import { amountOf, hasLevels, isSoldOut, levelsOf, nextStepOf } from "../flow/card";
import { awaitedBy, choiceOn, chosenOf, isOptionSoldOut, missingOf } from "../flow/choices";
import type { Flow, FlowMenu } from "../flow/flow";

/**
 * What a card shows. It follows from the menu and from what was chosen, and drawing changes neither. What is chosen shows the
 * price at which it was: the menu can have got another one since.
 */

export const USUAL_SIZE = 28;

/** In whole pixels from 8 to 72; nothing for what is no size. */
export function textSizeOf(stored: unknown): number | undefined {
  // Text such as "18" counts as a number. Null becomes 0 and undefined NaN, and both fail the test
  // below; 3 gives 8 and 100 gives 72.
  const size = Number(stored);
  return size > 0 ? Math.min(72, Math.max(8, Math.round(size))) : undefined;
}

export function sizeOfView({ standardCategoryFontSizePx, viewFontSizePx }: MenuData): number | undefined {
  // Only null or undefined lets the second name in: a stored 0 hides it and ends as no size.
  return textSizeOf(standardCategoryFontSizePx ?? viewFontSizePx);
}

export function sizeOfCategories(main: MenuData): number | undefined {
  return textSizeOf(main.standardCategoryFontSizePx ?? main.standardCategoryCardFontSizePx);
}

export function sizeOfPage(main: MenuData, page: MenuSubmenu | undefined): number {
  // Without a page it is the main menu, where the size for categories goes before that of the
  // view.
  if (!page) return sizeOfCategories(main) ?? sizeOfView(main) ?? USUAL_SIZE;
  const { textSizePx, menuFontSize, viewFontSize } = page;
  // The first name that is present decides. If it holds no size, the other two are skipped and the
  // main menu's view size follows.
  return textSizeOf(textSizePx ?? menuFontSize ?? viewFontSize) ?? sizeOfView(main) ?? USUAL_SIZE;
}

/** Older cards have the size of their text under another name. */
export type Styled = { style?: MenuCard["style"] & { fontSizePx?: number }; receiptFontScale?: number };

/** Nothing for a card without a size of its own. */
export function ownTextSize({ style }: Styled): number | undefined {
  return textSizeOf(style?.menuFontSizePx ?? style?.fontSizePx);
}

function styleOf(card: Styled, textSize: number) {
  const { style, receiptFontScale } = card;
  // A missing, zero or unreadable scale counts as 100. The limits below turn 20 into 0.5 and 400
  // into 3.
  const scale = Number(receiptFontScale ?? 100) || 100;
  return {
    textSize: ownTextSize(card) ?? textSize,
    textScale: Math.min(300, Math.max(50, scale)) / 100,
    colour: ownColour(style?.backgroundColor, WHITE),
    titleColour: ownColour(style?.titleColor, BLACK),
  };
}

/**
 * Undefined for an empty word or the usual colour, so a face names only a colour that differs.
 */
function ownColour(stored: unknown, usual: string): string | undefined {
  const colour = wordOf(stored);
  return colour === "" || colour === usual ? undefined : colour;
}

/**
 * One object shared by all faces without a position, so it must not be changed in place.
 */
const NOWHERE = { left: 0, top: 0, right: 0, bottom: 0 };

export function categoryFace(menu: FlowMenu, category: MenuCategory, textSize: number): PhotoFace {
  const { id, position = NOWHERE, description, imageUrl } = category;
  const title = categoryNameOf(category);
  return {
    id,
    look: "dish",
    title,
    position,
    price: amountOf(category as MenuCard),
    description: textOf(description),
    imageUrl: textOf(imageUrl),
    ...styleOf(category as Styled, textSize),
    isSoldOut: menu.isSoldOut({ kind: "category", id, title }),
  };
}

interface Shown {
  menu: FlowMenu;
  flow: Flow;
  page: string;
  textSize: number;
  isAdminMode: boolean;
}

/**
 * As a Record over Does, it fails to compile when a new behaviour has no look.
 */
const LOOKS: Record<Does, PhotoFace["look"]> = {
  sells: "dish",
  "sells without a page": "dish",
  opens: "dish",
  "opens or picks": "dish",
  "opens or sells": "dish",
  leads: "dish",
  step: "step",
  nothing: "note",
  choice: "choice",
  extra: "extra",
  measures: "extra",
};

export function cardFace(shown: Shown, card: MenuCard): PhotoFace {
  const { menu, page, textSize, isAdminMode } = shown;
  // who arranges the menu sees it as it begins
  const flow = isAdminMode ? { ...shown.flow, picks: [] } : shown.flow;
  const { id, position = NOWHERE } = card;
  // The look also decides about the picture: only "dish" and "extra" keep theirs.
  const look = LOOKS[doesOf(card, "photo")];
  const title = firstText(card.title, card.name, card.label);
  const face: PhotoFace = {
    id,
    look,
    title,
    position,
    price: amountOf(card),
    description: textOf(card.description),
    imageUrl: look === "dish" || look === "extra" ? textOf(card.imageUrl) : "",
    ...styleOf(card, textSize),
  };
  // Leaves before stock and picks are asked, so a note carries neither.
  if (look === "note") return face;
  if (look === "step") {
    // Nothing is awaited in Admin Mode. Otherwise the titles of the open choices are joined, and
    // an empty list becomes undefined.
    const awaited = isAdminMode ? [] : awaitedBy(menu, flow, page, card);
    const usual = nextStepOf(card) === "finishes" ? "Add to Cart" : "Next";
    const toDo = awaited.map((choice) => firstText(choice.title, choice.name, choice.choiceKey)).join(", ");
    return { ...face, title: title || usual, toDo: toDo || undefined };
  }
  const isOut = isSoldOut(menu, card);
  // In Admin Mode a sold-out card is marked but not treated as gone.
  const isGone = !isAdminMode && isOut;
  const choice = choiceOn(page, card);
  if (choice) {
    const chosen = new Map(chosenOf(menu, flow, choice).map(({ entry }) => [entry.id, entry]));
    // A choice that is sold out asks for nothing, as nobody could fulfil it.
    const missing = isAdminMode || isOut ? 0 : missingOf(menu, flow, choice);
    return {
      ...face,
      isSoldOut: isOut,
      toDo: missing > 0 ? `Choose ${missing}` : undefined,
      options: choice.options.map((option) => {
        // The price of a chosen entry covers its whole count: 1.50 for 3 shows 0.50. An option not
        // chosen has count 0 and is divided by 1 instead.
        const { price, count } = chosen.get(option.entry.id) ?? { price: option.price, count: 0 };
        return {
          id: option.id,
          label: option.label,
          price: price / (count || 1),
          count: isGone ? 0 : count,
          repeats: choice.rules.allowMultiple,
          isSoldOut: !isAdminMode && isOptionSoldOut(menu, option),
        };
      }),
    };
  }
  const kind = look === "extra" ? "extra" : "item";
  // Kind, page and card must all match, so the same card on another page does not look chosen.
  const pick = flow.picks.find((one) => one.kind === kind && one.page === page && one.card === id);
  const common = { isSoldOut: isOut, canHaveLevels: hasLevels(card) };
  // What has sold out since it was picked looks unchosen, though its pick stays in the flow.
  if (!pick || isGone) return { ...face, ...common, isChosen: false, levels: [] };
  const { price } = pick.entry;
  // Only the picked level takes the price from the pick; the others keep the menu's.
  const levels = levelsOf(card).map((level) =>
    level.id === pick.level ? { ...level, price, isChosen: true } : { ...level, isChosen: false },
  );
  // The price has to come after the spread face, which holds the menu's.
  return { ...face, ...common, price, isChosen: true, levels };
}
