import { readFlag, textOf, wordOf } from "../../../../base/text";
import type { QuickBehavior, QuickItem, QuickLevel } from "../menu-types";

/** From the categories down. Whatever stands in a quick menu has one of them. */
export const QUICK_LEVELS = ["category", "level1", "level2", "level3", "level4", "level5", "level6"] as const;

/** 0 for categories, -1 for what is no level. */
export function rankOf(level: unknown): number {
  return QUICK_LEVELS.indexOf(wordOf(level) as QuickLevel);
}

/** In our spelling: other programs write "Level2". Nothing for what is no level. */
export const levelOf = (stored: unknown): QuickLevel | undefined => QUICK_LEVELS[rankOf(stored)];

/** In one spelling: other programs write it in small letters, too. */
export const quickBehaviorOf = ({ behavior }: { behavior?: unknown }) =>
  textOf(behavior).toUpperCase() as QuickBehavior;

/** What a tap does. */
const TAPS: Record<QuickBehavior, "opens" | "sells" | "chooses"> = {
  "": "opens",
  OPEN_LEVEL: "opens",
  ADD_TO_CART: "opens",
  ADD_TO_CART_DIRECT: "sells",
  OPTIONAL: "chooses",
  OPTIONAL_WITH_LEVEL: "chooses",
  TOGGLE: "opens",
};

/** Whether a tap on the item sells it. Every other one only opens what belongs to it, and so does each category. */
export function isDirect(item: QuickItem): boolean {
  if (isAddOn(item) || rankOf(item.level) === 0) return false;
  return TAPS[quickBehaviorOf(item)] === "sells" || readFlag(item.directToCart);
}

/** Whether the item is chosen for a dish, like an option, and is none by itself. */
export function isAddOn(item: { behavior?: string }): boolean {
  return TAPS[quickBehaviorOf(item)] === "chooses";
}
