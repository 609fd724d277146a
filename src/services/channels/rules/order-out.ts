/*
 * Turns OrderOut menu records into short option labels and multi-line detail texts, and evens out
 * its lists of unmatched dishes. Missing or odd values become empty text, which is then dropped or
 * replaced by a fallback, so incomplete answers still give readable output. The functions keep no
 * state, and the option label shares the shortening helper.
 */
import { readNumber } from "../../../base/money";
import { asRecord, firstText, naturalOrder, recordOf, textOf } from "../../../base/text";
import type { OrderOutMenu } from "../../cloud/rules/channel-functions";

/** How OrderOut's menus and what it made of ours are told. */

export function truncateOrderOutMenuText(value: unknown, longest = 72): string {
  const text = textOf(value);
  // The ellipsis counts towards the limit: with 72, a text of 73 characters keeps its first 71 and
  // ends at exactly 72.
  return text.length > longest ? `${text.slice(0, longest - 1)}…` : text;
}

export function formatOrderOutMenuOptionText({ id, label, name, description }: OrderOutMenu): string {
  const title = firstText(label, name);
  const key = textOf(id);
  // With both parts this gives "Lunch [12]", with one of them just that part, with neither "Menu".
  const text = title !== "" && key !== "" ? `${title} [${key}]` : title || key || "Menu";
  const about = truncateOrderOutMenuText(description, 56);
  return about === "" ? text : `${text} — ${about}`;
}

/** Several lines. */
export function buildOrderOutMenuDetailText(menu: OrderOutMenu | undefined, menuId = ""): string {
  // An id passed in wins over the menu's own, so there is something to show even before the menu
  // is loaded.
  const id = menuId.trim() || textOf(menu?.id);
  if (id === "") return "";
  if (!menu) return `Menu ID: ${id} (load menus for item/category counts)`;
  const { name, label, description, summary } = menu;
  const listed = (list: unknown) => (Array.isArray(list) ? list.map(textOf).join(", ") : "");
  const [titles, samples, channels] = [menu.menuTitles, menu.categorySample, menu.channels].map(listed);
  // Counts that are zero, negative or unreadable vanish, as flatMap drops the empty list.
  const counts = [
    [menu.itemCount, "items"],
    [menu.categoryCount, "categories"],
    [menu.modifierGroupCount, "modifier groups"],
  ].flatMap(([count, what]) => ((readNumber(count) ?? 0) > 0 ? `${count} ${what}` : []));
  const isBare = !menu.itemCount && !summary;
  return [
    `Menu ID: ${id}`,
    name && name !== label ? `Title: ${name}` : "",
    description ? `Description: ${description}` : "",
    titles ? `Schedule name(s): ${titles}` : "",
    counts.join(" · "),
    samples ? `Sample categories: ${samples}` : "",
    channels
      ? `Channel/source: ${channels}`
      : isBare
        ? "No extra metadata in list response — pick by ID or open OrderOut dashboard menu editor URL."
        : "",
    textOf(summary),
  ]
    .filter((line) => line !== "")
    .join("\n");
}

interface UnmatchedDish {
  name: string;
  category: string;
}

/** Each name once, by category. */
export function normalizeOrderOutUnmatchedEntries(list: unknown, byCategory: unknown): UnmatchedDish[] {
  const categories = asRecord(byCategory);
  const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
  // A record by category takes the place of the flat list entirely, even when it is empty.
  const entries = categories
    ? Object.keys(categories)
        .sort(naturalOrder)
        .flatMap((category) => listOf(categories[category]).map((name) => ({ name, category })))
    : listOf(list).map((entry) => {
        const { name, title, category, categoryName } = recordOf(entry);
        return typeof entry === "string"
          ? { name: entry, category: "" }
          : { name: firstText(name, title), category: firstText(category, categoryName) };
      });
  const found = new Map<string, UnmatchedDish>();
  for (const entry of entries) {
    const name = textOf(entry.name);
    // The first entry of a name decides its category. Under categories that is the first in
    // natural order, as the keys were sorted before.
    if (name !== "" && !found.has(name)) {
      found.set(name, { name, category: textOf(entry.category) || "Uncategorized" });
    }
  }
  const dishes = [...found.values()];
  // Already in category order; within a category the names stay as they came.
  if (categories) return dishes;
  return dishes.sort(
    (one, other) => naturalOrder(one.category, other.category) || naturalOrder(one.name, other.name),
  );
}
