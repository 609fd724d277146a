import { readNumber } from "../../../../base/money";
import { isRecord } from "../../../../base/text";
import type { CardPosition, CardSize, MenuCard, MenuCategory } from "../menu-types";

/** Cards that somebody lays out by hand stand on even percents, and so do their sizes. */

export const STEP = 2;

/** A half goes up: 33 becomes 34. Nothing for what is no number. */
export function snapPercent(value: unknown, least = 0, most = 100): number | undefined {
  const percent = readNumber(value);
  if (percent === undefined) return undefined;
  return Math.min(most, Math.max(least, Math.round(percent / STEP) * STEP));
}

/** What is no number counts as 0. */
export function snapPosition({ left, right, top, bottom }: Partial<CardPosition>): CardPosition {
  const [l = 0, r = 0, t = 0, b = 0] = [left, right, top, bottom].map((edge) => snapPercent(edge));
  return { left: l, right: r, top: t, bottom: b };
}

type Entry = MenuCard | MenuCategory;
type Older = {
  positionPct?: unknown;
  widthPct?: unknown;
  heightPct?: unknown;
  style?: Record<string, unknown>;
};

/** The card at this place, without the forms in which older menus kept one. */
export function placeCard<Card extends Entry>(card: Card, position: Partial<CardPosition>): Card {
  const { positionPct, widthPct, heightPct, ...others } = card as Card & Older;
  const placed = { ...others, position: snapPosition(position) };
  if (!isRecord(others.style)) return placed as unknown as Card;
  const { width, height, widthPct: _, heightPct: __, ...style } = others.style;
  return { ...placed, style } as unknown as Card;
}

/** Whether less than `gap` lies between two cards. */
export function doOverlap(one: CardPosition, other: CardPosition, gap = 0): boolean {
  const limit = 100 + gap;
  const beside = one.left + other.right >= limit || one.right + other.left >= limit;
  return !beside && one.top + other.bottom < limit && one.bottom + other.top < limit;
}

/** As a page keeps the size of its cards; nothing for what is no size. */
export function readCardSize(stored: unknown): CardSize | undefined {
  if (!isRecord(stored)) return undefined;
  const widthPct = snapPercent(stored.widthPct ?? stored.width ?? stored.w, STEP, 98);
  const heightPct = snapPercent(stored.heightPct ?? stored.height ?? stored.h, STEP, 98);
  return widthPct === undefined || heightPct === undefined ? undefined : { widthPct, heightPct };
}

/** "20%*35%", "20 x 35". */
export function parseCardSize(text: string): CardSize | undefined {
  const [, width, height] =
    /^(\d+(?:\.\d+)?)%?\*(\d+(?:\.\d+)?)%?$/.exec(text.replace(/\s/g, "").replace(/[x×]/gi, "*")) ?? [];
  return readCardSize({ width, height });
}

export const cardSizeText = ({ widthPct, heightPct }: CardSize) => `${widthPct}%*${heightPct}%`;

export function sizeOfPosition({ left, right, top, bottom }: CardPosition): CardSize | undefined {
  const [width, height] = [100 - left - right, 100 - top - bottom];
  return width > 0 && height > 0 ? readCardSize({ width, height }) : undefined;
}

/** The corner at the top left stays, unless the card would stand out at the right or below. */
export function withSize(position: CardPosition, { widthPct, heightPct }: CardSize): CardPosition {
  const { left: wantedLeft, top: wantedTop } = snapPosition(position);
  const left = Math.min(wantedLeft, 100 - widthPct);
  const top = Math.min(wantedTop, 100 - heightPct);
  return { left, top, right: 100 - left - widthPct, bottom: 100 - top - heightPct };
}
