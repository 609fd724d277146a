import { parseMoney, roundToCents } from "../../../base/money";
import { textOf, wordOf } from "../../../base/text";
import { isNoteItem } from "../../orders/rules/items/notes";
import type { CloudOrderItem, CloudPathEntry } from "../../orders/rules/order-document";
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

/** The prices of cards and of their choices, by the ids that orders name them with. The first of an id counts. */
export function listPrices(cards: (MenuCard | MenuCategory)[]): Map<string, number> {
  const prices = new Map<string, number>();
  const add = (id: string, price: unknown) => prices.has(id) || prices.set(id, parseMoney(price) ?? 0);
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
 * What one unit of an ordered item costs: the menu's price and the prices of its path. The sender's own price
 * counts for notes and for what the menu no longer has.
 */
export function priceItem(
  item: CloudOrderItem,
  findPrice: FindPrice,
): { basePrice: number; pathPrices: number } {
  if (isNoteItem(item.itemId)) return { basePrice: roundToCents(item.price), pathPrices: 0 };
  const prices = item.path.map((entry) => (isItemItself(entry, item) ? 0 : priceOfEntry(entry, findPrice)));
  return {
    basePrice: roundToCents(findPrice(item.itemId) ?? item.price),
    pathPrices: roundToCents(prices.reduce((sum, price) => sum + price, 0)),
  };
}

/** Saved lines name their own item in the path too: it would be charged twice. */
function isItemItself(entry: CloudPathEntry | string, { itemId, name }: CloudOrderItem): boolean {
  if (typeof entry === "string" || textOf(entry.id) !== itemId) return false;
  const [label, title] = [entry.label, name].map(wordOf);
  return label === "" || title === "" || label === title;
}

function priceOfEntry(entry: CloudPathEntry | string, findPrice: FindPrice): number {
  if (typeof entry === "string") return 0;
  if (entry.price !== 0 || !entry.id?.startsWith("choice:")) return entry.price;
  // the menu editor leaves the prices of choices to the menu, and says how many in the label: "Large x2"
  return (findPrice(entry.id) ?? 0) * Number(/ x(\d+)$/.exec(entry.label)?.[1] ?? 1);
}
