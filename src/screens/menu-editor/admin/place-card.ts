import { withCard, withCategory } from "../../../services/menu/rules/cards/parts";
import type { CardPosition, MenuCard, MenuCategory } from "../../../services/menu/rules/menu-types";
import { placeCard } from "../../../services/menu/rules/places/card-places";
import { textSizeOf } from "../cards/face";
import type { CardOnScreen } from "../tools";
import { changeMenu, tellSaving } from "./save";

const CATEGORY = { behavior: "CATEGORY", isCategory: true, type: "category" } as const;

/** Older cards have the size of their text under another name. */
type Styled = { style?: MenuCard["style"] & { fontSizePx?: number } };

/** Puts a card where somebody wants it, with the size of its text if there is a new one. */
export function saveCardPosition(
  { card, page }: CardOnScreen,
  position: CardPosition,
  menuFontSizePx?: number,
): Promise<boolean> {
  const place = <Entry extends MenuCard | MenuCategory>(entry: Entry | undefined) => {
    if (!entry) return undefined;
    const placed = placeCard(entry, position) as Entry & Styled;
    const { fontSizePx, ...style } = placed.style ?? {};
    const size = menuFontSizePx ?? textSizeOf(style.menuFontSizePx ?? fontSizePx);
    return size === undefined ? placed : { ...placed, style: { ...style, menuFontSizePx: size } };
  };
  const saving = changeMenu(
    (menu) => {
      if (page !== undefined) return withCard(menu, page, card.id, place);
      return withCategory(menu, card.id, (category) => category && { ...place(category)!, ...CATEGORY });
    },
    { to: "own" },
  );
  return tellSaving(saving);
}
