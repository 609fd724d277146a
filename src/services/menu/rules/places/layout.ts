import { type Does, doesOf } from "../cards/behavior";
import type { CardPosition, MenuCard, MenuCategory } from "../menu-types";
import { doOverlap, placeCard, STEP, sizeOfPosition, snapPosition } from "./card-places";
import { positionOf } from "./placement";

/**
 * Places for cards, where nobody wants to put them by hand. Notes lie across the page from its top, steps stand above each
 * other at the bottom right, and all others share the room between them. The same once more changes nothing.
 */

type Card = MenuCard | MenuCategory;
type Kind = "note" | "step" | "card";

const KINDS: Record<Does, Kind> = {
  sells: "card",
  opens: "card",
  "opens or picks": "card",
  "opens or sells": "card",
  "sells without a page": "card",
  leads: "card",
  step: "step",
  choice: "card",
  extra: "card",
  measures: "card",
  nothing: "note",
};

const NOTE = { width: 100, height: 10 };
const STEP_CARD = { width: 16, height: 10 };
/** Of the page's height, for all notes, and for all steps. */
const STACK = { least: 10, most: 40 };

const kindOf = (card: Card): Kind => KINDS[doesOf(card as MenuCard, "photo")];

/** Below that stands the way back from a submenu. */
export const END = 90;

export interface Layout {
  /** In the order of the cards that were given. */
  positions: CardPosition[];
  notes: number;
  steps: number;
}

/** `gap` is what lies between two cards, `end` how far down those reach that are neither notes nor steps. */
export function layOut(cards: readonly Card[], gap = 0, end = 100): Layout {
  const order = orderByPlace(cards);
  const [notes, steps, others] = (["note", "step", "card"] as const).map((kind) =>
    order.filter((at) => kindOf(cards[at]!) === kind),
  ) as [number[], number[], number[]];
  const positions: CardPosition[] = [];

  const heightOfNote = heightInStack(notes.length, gap, NOTE.height);
  notes.forEach((card, at) => {
    const top = at * (heightOfNote + gap);
    positions[card] = snapPosition({ left: 0, right: 0, top, bottom: 100 - top - heightOfNote });
  });

  const heightOfStep = heightInStack(steps.length, gap, STEP_CARD.height);
  // from below: who stood lowest stays so
  steps.sort((one, other) => topOf(cards[other]!) - topOf(cards[one]!));
  steps.forEach((card, at) => {
    const bottom = at * (heightOfStep + gap);
    const top = 100 - bottom - heightOfStep;
    positions[card] = snapPosition({ left: 100 - STEP_CARD.width, right: 0, top, bottom });
  });

  const from = notes.length * (heightOfNote + gap);
  const until = Math.min(end, 100 - steps.length * (heightOfStep + gap));
  const places = gridOf(others.length, gap, { from, until });
  others.forEach((card, at) => {
    positions[card] = places[at]!;
  });
  return { positions, notes: notes.length, steps: steps.length };
}

/**
 * Row by row, as people read them: what begins above the middle of a row's first card stands in it. Cards without a place come
 * first.
 */
export function orderByPlace(cards: readonly Card[]): number[] {
  const places = cards.map(positionOf);
  const placed = [...cards.keys()].filter((at) => places[at]);
  const rows: number[][] = [];
  for (const at of placed.sort((one, other) => places[one]!.top - places[other]!.top)) {
    const row = rows.at(-1);
    const { top, bottom } = places[row?.[0] ?? at]!;
    if (row && places[at]!.top < (top + 100 - bottom) / 2) row.push(at);
    else rows.push([at]);
  }
  const inRows = rows.flatMap((row) => row.sort((one, other) => places[one]!.left - places[other]!.left));
  return [...[...cards.keys()].filter((at) => !places[at]), ...inRows];
}

const topOf = (card: Card) => positionOf(card)?.top ?? 0;

function heightInStack(count: number, gap: number, full: number): number {
  const room = Math.max(STACK.least, Math.min(STACK.most, 100 - gap * (count - 1)));
  return Math.max(STEP, Math.min(full, room / count));
}

/** How wide cards are at most, and how many stand beside each other, by their number. */
function shapeOf(count: number): { width: number; columns: number } {
  if (count <= 2) return { width: 48, columns: 2 };
  if (count === 3) return { width: 34, columns: 3 };
  return count <= 8 ? { width: 24, columns: 4 } : { width: 16, columns: 6 };
}

interface Band {
  from: number;
  until: number;
}

/** Equal cards on even percents, up to twice as high as wide. */
function gridOf(count: number, gap: number, band: Band): CardPosition[] {
  const [from, until] = [Math.min(98, evenUp(band.from)), evenDown(band.until)];
  const shape = shapeOf(count);
  const sizeWith = (columns: number) => {
    const rows = Math.ceil(count / columns);
    const width = evenDown(Math.min(shape.width, (100 - gap * (columns - 1)) / columns));
    return {
      columns,
      width,
      height: evenDown(Math.min(2 * width, (until - from - gap * (rows - 1)) / rows)),
    };
  };
  let size = sizeWith(shape.columns);
  while (size.height < size.width / 2 && size.columns < count) size = sizeWith(size.columns + 1);
  const { columns, width, height } = size;
  // what is left of the width lies on both sides; cards without room for their height need all of it
  const rows = Math.ceil(count / columns);
  const [freeX, freeY] = [100 - columns * (width + gap) + gap, until - from - rows * (height + gap) + gap];
  const margin = height > STEP ? wholeSteps(freeX / 2) : 0;
  // as much lies above, unless notes do
  const start = from > 0 ? from : Math.max(0, Math.min(margin, evenUp(freeY / 2)));
  return Array.from({ length: count }, (_, at) => {
    const left = margin + (at % columns) * (width + gap);
    const top = start + Math.floor(at / columns) * (height + gap);
    return snapPosition({ left, right: 100 - left - width, top, bottom: 100 - top - height });
  });
}

const wholeSteps = (percent: number) => Math.floor(percent / STEP) * STEP;
const evenDown = (percent: number) => Math.max(STEP, wholeSteps(percent));
const evenUp = (percent: number) => Math.ceil(percent / STEP) * STEP;

const GAP = 2;
/** Where a new card counts as standing while a full page is laid out. */
const LAST = { left: 98, right: 0, top: 98, bottom: 0 };

/**
 * The page's cards and a new one. It comes after the last, else where there is room, and is as large as most of its kind there.
 * Only on a full page others move. `end` is how far down cards reach that are no steps.
 */
export function withNewCard<Entry extends Card>(cards: readonly Entry[], card: Entry, end = 100): Entry[] {
  const taken = cards.flatMap((other) => positionOf(other) ?? []);
  const isStep = kindOf(card) === "step";
  const belowEnd = (gap: number) =>
    isStep || end === 100 ? [] : [{ left: 0, right: 0, top: end + gap, bottom: 0 }];
  // as those beside which it is to stand
  const beside = orderByPlace(cards)
    .filter((at) => kindOf(cards[at]!) === "card")
    .flatMap((at) => positionOf(cards[at]!) ?? []);
  const margin = isStep || beside.length === 0 ? 0 : wholeSteps(Math.min(...beside.map(({ left }) => left)));
  const last = isStep ? undefined : beside.at(-1);
  for (const after of last ? [last, undefined] : [undefined]) {
    for (const size of sizesFor(cards, card)) {
      for (const gap of [GAP, 0]) {
        const place = freePlace([...taken, ...belowEnd(gap)], size, {
          gap,
          isFromEnd: isStep,
          margin,
          after,
        });
        if (place) return [...cards, placeCard(card, place)];
      }
    }
  }
  const all = [...cards, placeCard(card, LAST)];
  const { positions } = layOut(all, GAP, end);
  return all.map((other, at) => placeCard(other, positions[at]!));
}

interface Size {
  width: number;
  height: number;
}

/** That of most, and the smallest. On a page without such cards the size that the first one gets. */
function sizesFor(cards: readonly Card[], card: Card): Size[] {
  const counts = new Map<string, { size: Size; count: number }>();
  for (const other of cards) {
    const position = kindOf(other) === kindOf(card) ? positionOf(other) : undefined;
    const size = position && sizeOfPosition(position);
    if (!size) continue;
    const key = `${size.widthPct} ${size.heightPct}`;
    const { count = 0 } = counts.get(key) ?? {};
    counts.set(key, { size: { width: size.widthPct, height: size.heightPct }, count: count + 1 });
  }
  const found = [...counts.values()];
  if (found.length === 0) {
    const { left, right, top, bottom } = layOut([card], GAP).positions[0]!;
    return [{ width: 100 - left - right, height: 100 - top - bottom }];
  }
  const most = found.reduce((one, other) => (other.count > one.count ? other : one));
  const area = ({ size }: (typeof found)[0]) => size.width * size.height;
  const least = found.reduce((one, other) => (area(other) < area(one) ? other : one));
  return [most.size, least.size];
}

interface Search {
  gap: number;
  /** From the bottom right. */
  isFromEnd: boolean;
  /** How far from the side the rows begin. */
  margin: number;
  /** Only in its row behind it, or in later rows. */
  after?: CardPosition | undefined;
}

/** Row by row from the top left, or from the bottom right. */
function freePlace(
  taken: readonly CardPosition[],
  { width, height }: Size,
  { gap, isFromEnd, margin, after }: Search,
): CardPosition | undefined {
  const [freeX, freeY] = [100 - width, 100 - height];
  const { top: row, left: behind, bottom } = after ?? { top: -1, left: 0, bottom: 100 };
  for (let y = after ? row : 0; y <= freeY; y += STEP) {
    if (after && y > row && y < 100 - bottom) continue;
    for (let x = y === row ? behind : margin; x <= freeX; x += STEP) {
      const [left, top] = isFromEnd ? [freeX - x, freeY - y] : [x, y];
      const place = { left, right: freeX - left, top, bottom: freeY - top };
      if (!taken.some((other) => doOverlap(place, other, gap))) return place;
    }
  }
  return margin > 0 ? freePlace(taken, { width, height }, { gap, isFromEnd, margin: 0, after }) : undefined;
}
