import { wordOf } from "../../../base/text";
import { withCount } from "../../../services/menu/rules/quick/quick-entries";
import { orderedPartsOf } from "../../../services/menu/rules/stock/ordered";
import { readKitchenTexts } from "../../../services/orders/rules/items/kitchen-texts";
import {
  newLineId,
  type OrderLine,
  type PathEntry,
  priceOfParts,
  withoutCount,
} from "../../../services/orders/rules/items/line";
import { isSoldOut } from "./card";
import { choicesOnWay, chosenOf } from "./choices";
import { cardsOn, type Flow, type FlowMenu, type Pick } from "./flow";

/** The line that a dish makes; nothing while neither an item nor an extra is picked. */
export function lineOf(menu: FlowMenu, flow: Flow): OrderLine | undefined {
  const there = flow.picks.filter((pick) => pick.kind === "item" || !isGone(menu, pick));
  const parts = there.filter(({ kind }) => kind === "item" || kind === "extra");
  const dish = parts.find(({ kind }) => kind === "item") ?? parts[0];
  if (!dish) return undefined;
  const choices = choicesIn(menu, flow);
  const told = choices.filter(({ entry }) => !entry.isDefault);
  const entries = [
    ...parts.filter((part) => part !== dish).map(({ entry }) => entry),
    ...choices.map(({ entry }) => entry),
    ...there.filter(({ kind }) => kind === "off").map(({ entry }) => entry),
  ];
  const { id, label, price } = dish.entry;
  const line: OrderLine = {
    lineId: newLineId(),
    itemId: id,
    name: label,
    quantity: 1,
    voided: false,
    isNote: false,
    basePrice: price,
    unitPrice: 0,
    note: "",
    notePrice: 0,
    refunds: [],
    path: joinEqual(entries),
    ...(told.length > 0 && { choices: byKey(told) }),
    ...readKitchenTexts({ ...dish.entry }),
  };
  return { ...line, unitPrice: priceOfParts(line) };
}

/** What a line in the cart is made of and cannot be had any more. */
export function soldOutOf(menu: FlowMenu, line: OrderLine): string[] {
  const cards = new Map(
    Object.keys(menu.pages).flatMap((page) => cardsOn(menu, page).map((card) => [card.id, card])),
  );
  return orderedPartsOf(line).flatMap(({ id, thing }) => {
    // the title of an extra has its measure behind it, and by titles other menus mark what is out
    const card = cards.get(id);
    return (card ? isSoldOut(menu, card) : menu.isSoldOut(thing)) ? thing.title : [];
  });
}

/** What the line leaves out, as it can be had no more. */
export function goneParts(menu: FlowMenu, flow: Flow): string[] {
  const chosen = choicesOnWay(menu, flow).flatMap((choice) => chosenOf(menu, flow, choice));
  const gone = flow.picks.filter((pick) =>
    pick.kind === "choice" ? !chosen.includes(pick) : pick.kind === "extra" && isGone(menu, pick),
  );
  return gone.map(({ entry }) => entry.label);
}

/** An extra that is sold out does not count, on or off. */
export function isGone(menu: FlowMenu, { page, card: id }: Pick): boolean {
  const card = cardsOn(menu, page).find((other) => other.id === id);
  return card !== undefined && isSoldOut(menu, card);
}

/**
 * In the order of pages and cards. What the menu gives by itself is told neither guests nor the kitchen, unless it costs
 * something. It is on the line all the same: a drink may have a printer of its own, at the bar.
 */
function choicesIn(menu: FlowMenu, flow: Flow): Pick[] {
  const usual = new Set<Pick>();
  const all = choicesOnWay(menu, flow).flatMap((choice) => {
    const chosen = chosenOf(menu, flow, choice);
    const { count, isDefault, price } = chosen[0]?.entry ?? {};
    if (chosen.length === 1 && count === 1 && isDefault && price === 0) usual.add(chosen[0]!);
    return chosen;
  });
  return [...new Set(all)].map((pick) => {
    const { isDefault, ...entry } = pick.entry;
    return usual.has(pick) ? pick : { ...pick, entry };
  });
}

function byKey(choices: readonly Pick[]): Record<string, { id: string; label: string }[]> {
  const entriesOf = (key: string) =>
    choices.filter(({ card }) => card === key).map(({ entry: { id, label } }) => ({ id, label }));
  return Object.fromEntries(choices.map(({ card }) => [card, entriesOf(card)]));
}

/**
 * A line shows each text once, so what comes again in the same words is counted: "Egg (x2)". A default is not told, and
 * takes nothing that was chosen along.
 */
function joinEqual(entries: readonly PathEntry[]): PathEntry[] {
  const joined = new Map<string, PathEntry>();
  for (const entry of entries) {
    const { label, printToKitchen = "", count, isDefault = false } = entry;
    const texts = [label, printToKitchen].map((text) => wordOf(withoutCount(text, count)));
    const words = JSON.stringify([isDefault, ...texts]);
    const before = joined.get(words);
    const all = before && {
      ...withCount(before, { count: before.count + count }),
      price: before.price + entry.price,
    };
    joined.set(words, all ?? entry);
  }
  return [...joined.values()];
}
