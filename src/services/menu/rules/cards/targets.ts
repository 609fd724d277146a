import { naturalOrder, wordOf } from "../../../../base/text";
import { NEW_SUBMENU } from "../editing/card-form";
import { nameOfSubmenu, submenusOf } from "./doubles";
import type { Menu } from "./join";

/** The submenus that a card can open, as people choose them. */

interface Target {
  /** The submenu's id. */
  value: string;
  label: string;
}

const byName = (menu: Menu): Target[] =>
  submenusOf(menu)
    .map((submenu) => ({ value: submenu.id, label: nameOfSubmenu(submenu) }))
    .sort((one, other) => naturalOrder(one.label, other.label));

const folded = (label: string) => label.replace(/\s+/g, " ");

/**
 * For a list: of equal names one, and first that which the card opens now, also when the view does not have it.
 */
export function targetsOf(menu: Menu, current: string): Target[] {
  const isOpen = ({ value }: Target) => value === current;
  const all = byName(menu);
  const names = new Set<string>();
  const submenus = [...all.filter(isOpen), ...all.filter((target) => !isOpen(target))].filter(({ label }) => {
    const name = folded(label).toLowerCase();
    return !names.has(name) && names.add(name);
  });
  const isGone = current !== "" && current !== NEW_SUBMENU && !all.some(isOpen);
  return [
    { value: "", label: "None" },
    ...submenus,
    ...(isGone ? [{ value: current, label: `(Current) ${current}` }] : []),
    { value: NEW_SUBMENU, label: "+ Create new submenu" },
  ];
}

export interface TypedTarget extends Target {
  /** Tells it from others of its name: "Drinks (2)". */
  shown: string;
}

/** For a field in which a name is typed: all of them, as an earlier one of the same name may be meant. */
export function typedTargetsOf(menu: Menu): TypedTarget[] {
  const counts = new Map<string, number>();
  return byName(menu).map(({ value, label }) => {
    const name = folded(label);
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return { value, label, shown: count > 1 ? `${name} (${count})` : name };
  });
}

/** The id that somebody means by this text, empty for none. Nothing as long as no submenu is called so. */
export function readTarget(targets: readonly TypedTarget[], typed: string): string | undefined {
  const word = wordOf(typed);
  const named = targets.findLast(({ label, shown }) => word === wordOf(shown) || word === wordOf(label));
  return named?.value ?? (word === "" || word === "none" ? "" : undefined);
}
