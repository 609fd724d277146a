import { naturalOrder, wordOf } from "../../../../base/text";
import { type CardForm, NEW_SUBMENU } from "../editing/card-form";
import type { CardHome } from "../menu-types";
import { categoryNameOf, doesOf, nameOf } from "./behavior";
import { nameOfSubmenu, submenusOf } from "./doubles";
import type { Menu } from "./join";
import { linkOf } from "./links";
import { submenuNamed } from "./save-card";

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

/** What a form says of the submenu that is to be made. */
export interface NewSubmenu {
  /** Its name, unless somebody types another. */
  proposed: string;
  /** Who opens the submenu that has the typed name already; empty for nobody. */
  usedBy: string;
}

/**
 * A new submenu is called like what opens it. Where another card opens one of that name, the page comes before it: two combos
 * with a "Next" each would have the same sides.
 */
export function newSubmenuOf(
  menu: Menu | undefined,
  home: CardHome,
  { title, newSubmenu }: Pick<CardForm, "title" | "newSubmenu">,
): NewSubmenu {
  const name = title.trim();
  if (!menu) return { proposed: name, usedBy: "" };
  const page = home.page === undefined ? undefined : menu.kioskSubmenus[home.page];
  const longer = page ? `${nameOfSubmenu(page)}, ${name}` : name;
  let proposed = name;
  for (let next = 1; userOf(menu, home, proposed) !== ""; next++) {
    proposed = next === 1 ? longer : `${longer} ${next}`;
  }
  return { proposed, usedBy: userOf(menu, home, newSubmenu) };
}

/** What else opens the submenu of this name. A step belongs to the dish whose page it stands on. */
function userOf(menu: Menu, home: CardHome, name: string): string {
  const { id } = submenuNamed(menu, name, 0, home.page);
  const isOther = (page: string | undefined, card: { id: string }) =>
    page !== id && (page !== home.page || card.id !== home.id);
  const category = menu.kioskMenuData.categories?.find(
    (each) => linkOf(each, true) === id && isOther(undefined, each),
  );
  if (category) return categoryNameOf(category);
  for (const page of submenusOf(menu)) {
    const card = page.cards?.find((each) => linkOf(each) === id && isOther(page.id, each));
    if (card) return doesOf(card, "photo") === "step" ? nameOfSubmenu(page) : nameOf(card);
  }
  return "";
}

/** The form as it is saved: what nobody has named is called as it proposes. */
export function withSubmenuName(menu: Menu | undefined, home: CardHome, form: CardForm): CardForm {
  return { ...form, newSubmenu: form.newSubmenu.trim() || newSubmenuOf(menu, home, form).proposed };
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
