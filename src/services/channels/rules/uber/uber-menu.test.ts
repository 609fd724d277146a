/*
 * Runs the cases of a JSON file: each names a stored menu, has it built into a payload and lists
 * what should come out. The results are put into short readable strings, and only the fields that
 * a case writes down are compared. A case with a change builds the menu a second time and looks at
 * what a store holding the first one would be sent.
 */
import { expect, test } from "vitest";
import { joinMenu } from "../../../menu/rules/cards/join";
import type { MenuCard, MenuCategory, QuickCustomization, QuickItem } from "../../../menu/rules/menu-types";
import { buildUberMenuSyncPlan } from "./compare";
import { buildUberMenuPayloadFromViewState, type Unsaid } from "./from-cards";
import { buildM2UberMenuPayloadFromQuickData } from "./from-order-screen";
import type { UberItem, UberMenuPayload, UberText } from "./types";
import { cases, menus } from "./uber-menu-cases.json";

/** Quick records and cards as people see them: what has no title is called by its id. */
interface Stored {
  type?: string;
  categories?: MenuCategory[];
  tabs?: object;
  submenus?: Record<string, MenuCard[]>;
  items?: QuickItem[];
  groups?: QuickCustomization[];
}

/**
 * The fields from name to dish steer the run, apart from fails, which is dealt with first. The
 * others are expectations, and each needs an entry of the same name in found.
 */
interface Case {
  name: string;
  menu: keyof typeof menus;
  view?: string;
  required?: string[];
  from?: "order screen";
  /** For the restaurant's own page, in place of a platform. */
  isAsAtTill?: boolean;
  /**
   * By the id of a record: an object is laid over its fields, "last" moves it to the end of its
   * list, and null takes it out.
   */
  change?: Record<string, object | "last" | null>;
  dish?: string;
  there?: string[];
  ids?: string[];
  groups?: string[];
  categories?: string[];
  item?: UberItem;
  payload?: UberMenuPayload;
  unsaid?: string[];
  missing?: string[];
  unpriced?: string[];
  plain?: string[];
  fails?: string;
  sends?: string[] | string;
}

test.each(cases as Case[])("$name", (wanted) => {
  const stored = menus[wanted.menu] as unknown as Stored;
  if (wanted.fails) {
    // The text need only be a part of the error's message.
    expect(() => build(stored, wanted)).toThrow(wanted.fails);
    return;
  }
  const { payload, unsaid = [], missing, unpriced, plain } = build(stored, wanted);
  const isAsked = (item: UberItem) => wanted.dish === undefined || said(item.title) === wanted.dish;
  // Options carry overrides for their groups, so an item without them is taken for a dish.
  const dishes = payload.items.filter((item) => !item.quantity_info.overrides && isAsked(item));
  const groups = dishes.flatMap(({ modifier_group_ids }) => modifier_group_ids?.ids ?? []);
  // An option that stands in two of the groups is listed twice, and so is a group shared by two
  // dishes.
  const options = groups.flatMap((id) => optionsOf(payload, id).map((option) => option.id));
  const found = {
    there: dishes.map((dish) => describeDish(payload, dish)),
    ids: [...dishes.map(({ id }) => id), ...options],
    groups,
    categories: payload.categories.map(({ id, title, entities }) => {
      const names = entities.map((entity) => said(itemOf(payload, entity.id).title));
      return `${id}, ${said(title)}: ${names.join(", ")}`;
    }),
    item: dishes[0],
    payload,
    unsaid: unsaid
      .filter(({ dish }) => wanted.dish === undefined || dish === wanted.dish)
      .map(({ dish, what }) => `${dish}: ${what}`),
    missing,
    unpriced,
    plain,
    sends: wanted.change && sends(payload, build(changed(stored, wanted.change), wanted).payload),
  };
  // The rest pattern leaves just the expectations, so a new field that steers a case must be named
  // here too, or it would be compared as a result.
  const { name, menu, view, required, from, isAsAtTill, change, dish, ...expected } = wanted;
  const asked = Object.keys(expected) as (keyof typeof found)[];
  expect(Object.fromEntries(asked.map((field) => [field, found[field]]))).toEqual(expected);
});

function build(
  { type, categories, tabs, submenus = {}, items = [], groups = [] }: Stored,
  { view = "main", required, from, isAsAtTill }: Case,
): { payload: UberMenuPayload; unsaid?: Unsaid[] } & Pick<Case, "missing" | "unpriced" | "plain"> {
  // The id is only a fallback: a title in the record wins, even if it is null.
  const titled = <Made extends { id: string; title?: string | null }>(made: Made) => ({
    title: made.id,
    ...made,
  });
  const quick = { viewId: view, items: items.map(titled), groups };
  // This way takes quick records alone; the cards, the system type and the required levels of a
  // case play no part in it.
  if (from) return buildM2UberMenuPayloadFromQuickData(quick);
  const pages = Object.entries(submenus).map(([id, cards]) => [id, { id, cards: cards.map(titled) }]);
  const menustate = {
    kioskMenuData: { categories },
    submenus1: tabs,
    kioskSubmenus: Object.fromEntries(pages),
  };
  const menu = joinMenu({ menustate });
  const about = { systemType: type, requiredLevels: required, isAsAtTill };
  return buildUberMenuPayloadFromViewState({ ...quick, ...about, menu });
}

const said = ({ translations }: UberText) => translations.en_us;
/**
 * An id that leads to no item gives undefined despite the assertion, and the test then fails as
 * soon as a field of it is read.
 */
const itemOf = ({ items }: UberMenuPayload, id: string) => items.find((item) => item.id === id)!;
const groupOf = ({ modifier_groups }: UberMenuPayload, id: string) =>
  modifier_groups.find((group) => group.id === id)!;
const optionsOf = (payload: UberMenuPayload, group: string) =>
  groupOf(payload, group).modifier_options.map(({ id }) => itemOf(payload, id));

/** "8.00 Burger | Patty 1-1: Beef, Veggie 1.00" */
function describeDish(payload: UberMenuPayload, dish: UberItem): string {
  const groups = dish.modifier_group_ids?.ids.map((id) => {
    const { title, quantity_info } = groupOf(payload, id);
    const { min_permitted, max_permitted, min_permitted_unique, max_permitted_unique } =
      quantity_info.quantity;
    const limits = `${min_permitted}-${max_permitted}`;
    const kinds = `${min_permitted_unique}-${max_permitted_unique ?? "any"}`;
    // Limits on kinds are shown only where they differ from those on portions: 0-3 portions of at
    // most 2 kinds read "0-3 of 0-2", and without an upper limit "0-3 of 0-any".
    const says = min_permitted_unique === undefined || kinds === limits ? "" : ` of ${kinds}`;
    const options = optionsOf(payload, id).map((option) => {
      const price = option.price_info.price;
      // Only the first override is read, and a limit of 1 is left unsaid. An option at 100 cents
      // that may be taken twice reads "Veggie 1.00 x2".
      const most = option.quantity_info.overrides?.[0]?.quantity.max_permitted ?? 1;
      return `${said(option.title)}${price > 0 ? ` ${(price / 100).toFixed(2)}` : ""}${most > 1 ? ` x${most}` : ""}`;
    });
    return `${said(title)} ${limits}${says}: ${options.join(", ")}`;
  });
  return [`${(dish.price_info.price / 100).toFixed(2)} ${said(dish.title)}`, ...(groups ?? [])].join(" | ");
}

/** What a store that has the first menu is sent for the second. */
function sends(currentMenu: UberMenuPayload, desiredMenu: UberMenuPayload): string[] | string {
  const plan = buildUberMenuSyncPlan({ currentMenu, desiredMenu });
  const { addedItemCount, removedItemCount, changedItemUpdates, requiresFullUpload } = plan;
  // An empty list means that the store is sent nothing.
  if (!requiresFullUpload) return changedItemUpdates.map(({ itemId }) => itemId);
  return `everything: ${addedItemCount} new, ${removedItemCount} gone, ${changedItemUpdates.length} changed`;
}

/** The menu with some of its records changed, taken away or moved to the end, wherever they stand. */
function changed(value: unknown, changes: NonNullable<Case["change"]>): Stored {
  // Builds new lists and objects all the way down, since the stored menus are shared by the cases
  // and must stay as they are.
  const change = (part: unknown): unknown => {
    if (Array.isArray(part)) {
      const last = part.filter((entry) => changes[entry?.id] === "last");
      // Records are moved or taken out only where they stand in a list; null and plain values in
      // it have no id and stay.
      const others = part.filter((entry) => changes[entry?.id] !== null && !last.includes(entry));
      return [...others, ...last].map(change);
    }
    if (typeof part !== "object" || part === null) return part;
    const fields = Object.entries(part).map(([name, each]) => [name, change(each)]);
    const own = changes[(part as { id: string }).id];
    // The record's fields are walked first and the change is laid over them, so what a change
    // brings in is not searched again. For "last" and null nothing is spread.
    return { ...Object.fromEntries(fields), ...(typeof own === "object" && own) };
  };
  return change(value) as Stored;
}
