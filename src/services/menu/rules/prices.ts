import { parseMoney } from "../../../base/money";
import { textOf } from "../../../base/text";
import { type OrderLine, type PathEntry, priceOfParts } from "../../orders/rules/items/line";
import type { MenuCard, MenuCategory, MenuState } from "./menu-types";

/** The menu's price of an item, a card or a choice; nothing when the menu does not have it. */
export type FindPrice = (id: string) => number | undefined;

/** All cards of a menu document. */
export function listCards(menu: MenuState): (MenuCard | MenuCategory)[] {
  const submenus = [menu.submenus2, menu.kioskSubmenus, menu.submenus].flatMap((all) =>
    Object.values(all ?? {}),
  );
  const { cards = menu.cards ?? [], categories = [] } = menu.kioskMenuData ?? menu.menuData ?? {};
  return [...submenus.flatMap((submenu) => submenu.cards ?? []), ...cards, ...categories];
}

/** A dish without a price is free; one whose price cannot be read has none here, so that the line's own counts. */
export function readMenuPrice(stored: unknown): number | undefined {
  return parseMoney(stored) ?? (textOf(stored) === "" ? 0 : undefined);
}

/** The prices of cards and of their choices, by the ids that orders name them with. The first of an id counts. */
export function listPrices(cards: (MenuCard | MenuCategory)[]): Map<string, number> {
  const prices = new Map<string, number>();
  const add = (id: string, stored: unknown) => {
    const price = readMenuPrice(stored);
    if (price !== undefined && !prices.has(id)) prices.set(id, price);
  };
  for (const card of cards) {
    add(card.id, card.price);
    if (!("choiceKey" in card)) continue;
    card.options?.forEach((option, index) => {
      add(`choice:${card.choiceKey}:${option.id || option.label || `opt_${index}`}`, option.price);
    });
  }
  return prices;
}

/**
 * The line at the menu's prices. Its own count for notes, for options and for what the menu no longer has.
 */
export function priceLine(line: OrderLine, findPrice: FindPrice): OrderLine {
  if (line.isNote) return { ...line, unitPrice: Math.max(0, line.basePrice) };
  const basePrice = findPrice(line.itemId) ?? line.basePrice;
  const path = line.path.map((entry) => ({ ...entry, price: priceOfEntry(entry, findPrice) }));
  const priced = { ...line, basePrice, path };
  return { ...priced, unitPrice: priceOfParts(priced) };
}

function priceOfEntry({ id, label, price, count }: PathEntry, findPrice: FindPrice): number {
  if (price !== 0 || !id.startsWith("choice:")) return price;
  // the menu editor leaves the prices of choices to the menu; older lines say how many only in the label: "Large x2"
  return (findPrice(id) ?? 0) * Math.max(count, Number(/ x(\d+)$/.exec(label)?.[1] ?? 1));
}
