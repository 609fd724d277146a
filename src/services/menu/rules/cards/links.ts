import { firstText, textOf } from "../../../../base/text";
import type { MenuCard, MenuCategory, Submenu1Tab } from "../menu-types";
import { namedPageOf } from "./behavior";
import { isCategoryLikeCard } from "./join";

/** Cards and categories name the submenu that they open in any of four fields. */

type Entry = MenuCard | MenuCategory;

const LINKS = ["targetSubmenuId", "submenuId", "openSubmenuId", "targetSubmenu"] as const;

type Links = Partial<Record<(typeof LINKS)[number], string | null>>;

/** The tabs of a category in their order, by their ids. Most categories have none. */
export function tabsOf(category: { submenu1Ids?: unknown; submenu1IDs?: unknown }): string[] {
  const named = category.submenu1Ids ?? category.submenu1IDs;
  return Array.isArray(named) ? named.map(textOf).filter(Boolean) : [];
}

/** The id of the submenu that a category's tab opens; empty when it opens none. */
export const pageOfTab = (tab?: Submenu1Tab) => firstText(tab?.targetSubmenu2Id, tab?.targetSubmenuId);

/** The id of the submenu that it opens; empty when it opens none. */
export function linkOf(entry: Entry, isCategory = isCategoryLikeCard(entry)): string {
  if (!isCategory) return namedPageOf(entry);
  const { targetSubmenuId, submenuId, openSubmenuId, targetSubmenu } = entry;
  return firstText(submenuId, targetSubmenuId, openSubmenuId, targetSubmenu) || linkOfId(entry.id);
}

/** What a category opens that names nothing: "cat_soups" and "soups" open "sub_soups". */
export function linkOfId(id: unknown): string {
  const name = textOf(id).replace("cat_", "sub_");
  return name === "" || name.startsWith("sub_") ? name : `sub_${name}`;
}

/** The entry as it opens this submenu, or none. */
export function withLink<Kind extends Entry>(entry: Kind, id: string | null): Kind {
  const { targetSubmenu, ...others } = entry;
  return { ...others, targetSubmenuId: id, submenuId: id, openSubmenuId: id } as Kind;
}

/** The entry with each link to a submenu that has a new id led there. What else it names stays. */
export function relink<Kind extends Entry>(
  entry: Kind,
  ids: ReadonlyMap<string, string>,
  isCategory = isCategoryLikeCard(entry),
): Kind {
  const links: Links = entry;
  const changed: Links = {};
  for (const name of LINKS) {
    const id = ids.get(textOf(links[name]));
    if (id !== undefined) changed[name] = id;
  }
  const followed = isCategory && LINKS.every((name) => textOf(links[name]) === "") ? linkOfId(entry.id) : "";
  const next = ids.get(followed);
  if (next !== undefined) changed.submenuId = next;
  return Object.keys(changed).length > 0 ? { ...entry, ...changed } : entry;
}
