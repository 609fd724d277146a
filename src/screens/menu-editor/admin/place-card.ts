import { CATEGORY } from "../../../services/menu/rules/cards/join";
import type { CardPosition } from "../../../services/menu/rules/menu-types";
import { placeCard } from "../../../services/menu/rules/places/card-places";
import { normalizeEntityPlacement } from "../../../services/menu/rules/places/placement";
import { ownTextSize, type Styled } from "../cards/face";
import type { CardOnScreen } from "../tools";
import { changeCard, tellSaving } from "./save";

/** Puts a card where somebody wants it, with the size of its text if there is a new one. Without a place it stays where it is. */
export function saveCardPosition(
  { card: { id }, page }: CardOnScreen,
  position: CardPosition | undefined,
  menuFontSizePx?: number,
): Promise<boolean> {
  const saving = changeCard(
    { page, id },
    (card) => {
      const place = position ?? normalizeEntityPlacement(card, "position").position ?? {};
      const placed = placeCard(page === undefined ? { ...card, ...CATEGORY } : card, place);
      const { fontSizePx, ...style } = (placed as Styled).style ?? {};
      const size = menuFontSizePx ?? ownTextSize(placed as Styled);
      return size === undefined ? placed : { ...placed, style: { ...style, menuFontSizePx: size } };
    },
    { to: "own" },
  );
  return tellSaving(saving);
}
