import { parseMoney } from "../../../base/money";
import { isRecord, textOf } from "../../../base/text";
import { type OrderLine, type PathEntry, priceOfParts } from "../../orders/rules/items/line";
import type { ChannelPrices, MenuCard, MenuCategory, MenuState } from "./menu-types";
import { namesOf } from "./quick/quick-tree";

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

/** As it is stored. Older menus have it under other names; one of 0 is a price, too. */
export function storedPriceOf({ price, basePrice, cloudPrice, totalPrice }: Priced): unknown {
  return price ?? basePrice ?? cloudPrice ?? totalPrice;
}

type Priced = { price?: unknown } & Omit<ChannelPrices, "price">;

/** What a card or an item costs here; nothing when nobody can read it: then it cannot be sold. */
export function priceOf(entry: Priced): number | undefined {
  return readMenuPrice(storedPriceOf(entry));
}

/** For who taps such a dish. */
export const noPriceText = (name: string) =>
  `"${name}" cannot be sold: its price is no number. Correct it in the menu.`;

/** The prices of cards and of their choices, by the ids that orders name them with. The first of an id counts. */
export function listPrices(cards: (MenuCard | MenuCategory)[]): Map<string, number> {
  const prices = new Map<string, number>();
  const add = (id: string, price: number | undefined) => {
    if (price !== undefined && !prices.has(id)) prices.set(id, price);
  };
  for (const card of cards) {
    add(card.id, priceOf(card));
    if (!("choiceKey" in card)) continue;
    const options = card.options ?? [];
    for (const [at, name] of namesOf(options).entries())
      add(`choice:${card.choiceKey}:${name}`, readMenuPrice(options[at]!.price));
  }
  return prices;
}

/**
 * The line at the menu's prices. Its own count for notes, for options and for what the menu no longer has.
 */
export function priceLine(line: OrderLine, findPrice: FindPrice): OrderLine {
  if (line.isNote) return { ...line, unitPrice: Math.max(0, line.basePrice) };
  const basePrice = findPrice(line.itemId) ?? line.basePrice;
  const told = [line.stored?.path].flat().filter(isRecord);
  const path = line.path.map((entry) => {
    const isPriced = told.some(({ id, count }) => id === entry.id && count !== undefined);
    return isPriced ? entry : { ...entry, price: priceOfEntry(entry, findPrice) };
  });
  const priced = { ...line, basePrice, path };
  return { ...priced, unitPrice: priceOfParts(priced) };
}

/** Of older lines, which note no counts: these leave the prices of choices to the menu, and say "Large x2" in the label. */
function priceOfEntry({ id, label, price, count }: PathEntry, findPrice: FindPrice): number {
  if (price !== 0 || !id.startsWith("choice:")) return price;
  const said = / x(\d+)$/.exec(label)?.[1];
  return (findPrice(id) ?? 0) * Math.max(count, Number(said ?? 1));
}
