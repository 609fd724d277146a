import type { QuickItem, QuickLevel } from "../menu-types";
import { isAddOn, isDirect, levelOf, QUICK_LEVELS, rankOf } from "../quick/quick-levels";
import { parentsOf, titleOf } from "../quick/quick-tree";

/** Where something new belongs in a quick menu: what forms, an import and copies share. */

export interface MenuPlace {
  level: QuickLevel;
  /** The level of its parents. */
  attach: QuickLevel | null;
  /** The level whose opened card makes it show. */
  reveal: QuickLevel | null;
  parents: readonly string[];
}

/** By the colour that the level's area has while a menu is arranged. */
export const LEVEL_LABELS: Record<QuickLevel, string> = {
  category: "Category (Yellow)",
  level1: "Level 1 (Blue)",
  level2: "Level 2 (Green)",
  level3: "Level 3 (Red)",
  level4: "Level 4 (Purple)",
  level5: "Level 5 (Orange)",
  level6: "Level 6 (Teal)",
};

/** Where a parent stands unless somebody says otherwise. */
export function naturalParent(level: QuickLevel): QuickLevel | null {
  const rank = rankOf(level);
  return rank > 0 && rank < 5 ? QUICK_LEVELS[rank - 1]! : null;
}

export const levelsAbove = (level: QuickLevel): readonly QuickLevel[] =>
  QUICK_LEVELS.slice(0, Math.max(0, rankOf(level)));

/** On another level with other parents; what still fits stays. */
export function withLevel(place: Omit<MenuPlace, "parents">, level: QuickLevel): MenuPlace {
  const above = levelsAbove(level);
  const fitting = (...wanted: (QuickLevel | null)[]) =>
    wanted.find((one) => one && above.includes(one)) ?? above.at(-1) ?? null;
  const natural = naturalParent(level);
  return {
    level,
    attach: fitting(place.attach, natural),
    reveal: fitting(place.reveal, natural),
    parents: [],
  };
}

/** A record's own place, with what older ones leave out. */
export function placeOfRecord(
  record: Pick<QuickItem, "level" | "parentLevel" | "revealOnLevel" | "parentId" | "parentIds">,
): MenuPlace {
  const level = levelOf(record.level) ?? record.level;
  const attach = levelOf(record.parentLevel) ?? null;
  const place = withLevel({ attach, reveal: levelOf(record.revealOnLevel) ?? attach, level }, level);
  const parents = parentsOf(record).filter(Boolean);
  return level === "category" ? place : { ...place, parents };
}

/** As the record says it. */
export function placeFields({ level, attach, reveal, parents }: MenuPlace) {
  const isCategory = level === "category";
  return {
    level,
    parentId: (!isCategory && parents[0]) || null,
    parentIds: isCategory ? [] : [...parents],
    parentLevel: isCategory ? null : attach,
    revealOnLevel: isCategory ? null : reveal,
  };
}

/** On this level, below the deepest card that is open above it. */
export function placeBelow(path: readonly QuickItem[], level: QuickLevel): MenuPlace {
  const parent = path.findLast((item) => rankOf(item.level) < rankOf(level));
  const place = withLevel({ level, attach: levelOf(parent?.level) ?? null, reveal: null }, level);
  return parent ? { ...place, parents: [parent.id] } : place;
}

/** Each place that what is open on the screen offers, from the top down. */
export function openPlaces(path: readonly QuickItem[]): { label: string; place: MenuPlace }[] {
  const below = path.flatMap((item) => {
    const level = QUICK_LEVELS[rankOf(item.level) + 1];
    if (!level) return [];
    const label = `${rankOf(item.level) === 0 ? "In" : "Below"} ${titleOf(item)}`;
    return [{ label, place: placeBelow([item], level) }];
  });
  return [{ label: "New category", place: placeBelow([], "category") }, ...below];
}

/**
 * The same for options. They stand on the third level: there they show whether a dish has sizes on the second or not, and go
 * on doing so when it gets some.
 */
export function openGroupPlaces(path: readonly QuickItem[]): { label: string; place: MenuPlace }[] {
  return path
    .filter(({ level }) => rankOf(level) < 3)
    .map((item) => {
      const label = rankOf(item.level) === 0 ? `For all of ${titleOf(item)}` : `For ${titleOf(item)}`;
      return { label, place: placeBelow([item], "level3") };
    });
}

/**
 * What a tap does, by one rule for forms, imports, copies and repairs: what is sold by a tap stays so, add-ons stay add-ons,
 * all else follows its level.
 */
export function behaviorOf(item: QuickItem): Required<Pick<QuickItem, "behavior" | "directToCart">> {
  const rank = rankOf(item.level);
  if (isAddOn(item) && rank > 0) return { behavior: item.behavior!, directToCart: false };
  if (isDirect(item)) return { behavior: "ADD_TO_CART_DIRECT", directToCart: true };
  const behavior = rank === 0 ? "" : rank < 6 ? "OPEN_LEVEL" : "ADD_TO_CART";
  return { behavior, directToCart: false };
}
