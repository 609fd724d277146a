/*
 * Runs the layout functions on cards built from compact number lists. The cases from the JSON file
 * compare the places of changed cards, and two broader tests check what must hold for many page
 * sizes: reading order while cards are added, and no overlap after a full layout. `cardOf` and
 * `placeOf` convert between the two notations, so expected values can be written as left, top,
 * width and height.
 */
import { expect, test } from "vitest";
import type { CardPosition, MenuCard } from "../menu-types";
import { layOut, withNewCard } from "./layout";
import cases from "./layout-cases.json";

/**
 * Left, top, width and height in percent; null is a card that has no place yet.
 */
type Place = number[] | null;

interface Case {
  name: string;
  page: string | Record<string, Place>;
  /** A new card. */
  new?: string;
  /** The gap with which all are laid out. */
  layOut?: number;
  saves: Record<string, number[]>;
}

const pages: Record<string, Record<string, Place>> = cases.pages;

/**
 * The start of the id picks the behavior, so a case chooses what a card is by its name alone.
 */
function cardOf(id: string, place: Place = null): MenuCard {
  const behavior = id.startsWith("note") ? "NOTE" : id.startsWith("next") ? "NEXT" : "ADD_TO_CART";
  const [left = 0, top = 0, width = 0, height = 0] = place ?? [];
  const position = { left, top, right: 100 - left - width, bottom: 100 - top - height };
  // Without a place the key is left out entirely, so the layout meets a card that was never
  // placed.
  return { id, behavior, ...(place && { position }) };
}

const placeOf = ({ left, top, right, bottom }: CardPosition) => [
  left,
  top,
  100 - left - right,
  100 - top - bottom,
];

test.each(cases.places as unknown as Case[])("$name", (given) => {
  const page = typeof given.page === "string" ? pages[given.page]! : given.page;
  const before = Object.entries(page).map(([id, place]) => cardOf(id, place));
  const after = given.new ? withNewCard(before, cardOf(given.new)) : laidOut(before, given.layOut);
  // Compares by object identity: `withNewCard` hands back untouched cards as the same objects, so
  // only the new card counts unless the page was full. `laidOut` copies each card, so there all of
  // them count.
  const moved = after.filter((card) => !before.includes(card));
  expect(Object.fromEntries(moved.map((card) => [card.id, placeOf(card.position!)]))).toEqual(given.saves);
});

function laidOut(cards: MenuCard[], gap = 0): MenuCard[] {
  const { positions } = layOut(cards, gap);
  // `positions` follows the order of the given cards, not the order in which they are read, so the
  // index fits.
  return cards.map((card, at) => ({ ...card, position: positions[at]! }));
}

test.each([100, 90])("dishes added one after the other are read in that order, down to %i %%", (end) => {
  const order = Array.from({ length: 20 }, (_, at) => `dish ${at}`);
  let cards: MenuCard[] = [];
  order.forEach((id, at) => {
    cards = withNewCard(cards, cardOf(id), end);
    const rows = [...cards].sort((one, other) => {
      const [a, b] = [one.position!, other.position!];
      return a.top - b.top || a.left - b.left;
    });
    // Checked after each card, since a full page is laid out anew on the way and that must not mix
    // up the order either.
    expect(rows.map((card) => card.id)).toEqual(order.slice(0, at + 1));
  });
});

test("cards stand on the page beside each other, however many there are, and once more changes nothing", () => {
  for (const gap of [0, 2]) {
    for (let count = 1; count <= 45; count++) {
      const ids = Array.from(
        { length: count },
        (_, at) => `${at % 9 === 4 ? "note" : at % 7 === 3 ? "next" : "card"}${at}`,
      );
      const cards = laidOut(
        ids.map((id) => cardOf(id)),
        gap,
      );
      const places = cards.map((card) => placeOf(card.position!));
      places.forEach(([left = 0, top = 0, width = 0, height = 0], at) => {
        // 2 is the smallest step of the grid; crowded cards shrink to it but never to nothing.
        expect(Math.min(width, height), `${count} cards, ${gap}: ${ids[at]}`).toBeGreaterThanOrEqual(2);
        // Looking only at later cards tests each pair once. The comparisons are strict, so cards
        // that merely touch do not overlap.
        const covered = places.slice(at + 1).filter(([x = 0, y = 0, w = 0, h = 0]) => {
          return x < left + width && left < x + w && y < top + height && top < y + h;
        });
        expect(covered, `${count} cards, ${gap}: ${ids[at]}`).toEqual([]);
      });
      // The second run takes its order from the places of the first, so this fails if rows are
      // read back differently from how they were laid.
      expect(laidOut(cards, gap)).toEqual(cards);
    }
  }
});
