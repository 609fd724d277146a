import type { CustomizationRules, QuickItem, QuickLevel } from "../menu-types";
import {
  choicesOf,
  isOptionOut,
  type QuickChoice,
  type QuickMenu,
  type QuickPicks,
  stockOf,
} from "./quick-choices";
import { levelsOf, type QuickGroup } from "./quick-tree";

/** What is still to be chosen, and beside which levels that is said. */
export interface MissingChoice {
  levels: QuickLevel[];
  text: string;
}

/** Holds up no tap: the line is in the cart, and the order waits until all of it is said. */
export function findMissing(
  menu: QuickMenu,
  picks: QuickPicks,
  requiredLevels: readonly string[],
): MissingChoice[] {
  const standing = levelsOf(menu, picks.path);
  const isLeft = (item: QuickItem) => !menu.isSoldOut(stockOf(item));
  const levels = standing
    .filter(({ level, items }) => level !== "level1" && requiredLevels.includes(level) && items.some(isLeft))
    .filter(({ items }) => !items.some(({ id }) => picks.path.includes(id)))
    .map(({ level }) => level);
  const broken = standing.flatMap(({ level, groups }) =>
    groups.flatMap((group): MissingChoice | [] => {
      const text = brokenRule(menu, group, choicesOf(picks, group.id));
      return text === undefined ? [] : { levels: [level], text };
    }),
  );
  return levels.length > 0 ? [{ levels, text: `Required: ${levels.join(", ")}` }, ...broken] : broken;
}

function brokenRule(menu: QuickMenu, group: QuickGroup, choices: readonly QuickChoice[]): string | undefined {
  const { title, options, rules } = group;
  const { maxOptions, maxQuantity, allowMultiple } = rules;
  if (maxOptions > 0 && choices.length > maxOptions) {
    return `Please select up to ${maxOptions} option(s) for: ${title}`;
  }
  const most = choices.find(({ count }) => count > (allowMultiple ? maxQuantity : 1));
  if (most && !allowMultiple) return `Each option can only be selected once for: ${title}`;
  if (most) return `Max quantity per option is ${maxQuantity} for: ${title}`;
  const left = options.filter((option) => !isOptionOut(menu, group, option)).length;
  const least = reachableLeast(rules, left);
  const total = choices.reduce((sum, { count }) => sum + count, 0);
  return total < least ? leastText(least, title) : undefined;
}

/** A minimum asks for no more than there is: else the dish could not be sold. */
export function reachableLeast(
  { minNumber, maxOptions, maxQuantity, allowMultiple }: CustomizationRules,
  optionsLeft: number,
): number {
  const reachable = Math.min(optionsLeft, maxOptions || optionsLeft) * (allowMultiple ? maxQuantity : 1);
  return Math.min(minNumber, reachable);
}

export function leastText(least: number, title: string): string {
  return `Please select at least ${least} option(s) for: ${title}`;
}

/** For who ends an order by this button while a dish is open that is not in the cart yet. */
export function leftOutText(dish: string, button: string): string {
  return `${dish} is not in the cart. Choose how it comes, or tap "${button}" again to leave it out.`;
}
