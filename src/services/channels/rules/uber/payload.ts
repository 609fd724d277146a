import type { Cents } from "../../../../base/money";
import { toCents } from "../../../../base/money";
import { fnv1a32 } from "../../../menu/rules/signature";
import type { StockedThing } from "../../../menu/rules/stock/out-of-stock";
import type { KitchenTexts } from "../../../orders/rules/items/kitchen-texts";
import type {
  UberCategory,
  UberEntity,
  UberItem,
  UberMenuPayload,
  UberModifierGroup,
  UberQuantity,
  UberText,
} from "./types";

/**
 * Puts a menu together in the platform's form. An unchanged menu has to come out the same to the letter: the store knows its
 * dishes by these ids, and whatever differs is sent again.
 */
export interface Draft {
  items: UberItem[];
  groups: UberModifierGroup[];
  categories: UberCategory[];
  /** An item and a group may share an id. */
  taken: Record<IdPrefix, Set<string>>;
  /** By the item's id. */
  known: Map<string, KnownItem>;
}

/** What an item is at the till, which the platform's form has no place for: by what it runs out, and what the kitchen reads. */
export interface KnownItem extends KitchenTexts, StockedThing {
  tab?: StockedThing;
  /** The choice that it is an option of. Sold out as a whole, it is not asked for. */
  choice?: StockedThing;
  /** The till has it on from the start. So the kitchen hears that a guest does not want it; the label can be empty. */
  usual?: { label: string; printToKitchen: string };
}

type IdPrefix = "item" | "mod" | "cat";

export function startDraft(): Draft {
  return {
    items: [],
    groups: [],
    categories: [],
    taken: { item: new Set(), mod: new Set(), cat: new Set() },
    known: new Map(),
  };
}

/** Of a text in other letters nothing would be left: its id is made from the whole of it. */
export function normalizeUberEntityId(text: string, prefix = "id"): string {
  const id = text
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, "_")
    .replace(/^_+|_+$/g, "")
    .slice(0, 80);
  return /[a-z0-9]/.test(id) ? id : `${prefix}_${fnv1a32(text.trim())}`;
}

export function takeId({ taken }: Draft, prefix: IdPrefix, seed: string): string {
  const base = seed === "" ? prefix : normalizeUberEntityId(seed, prefix);
  let id = base;
  for (let next = 2; taken[prefix].has(id); next++) id = `${base}_${next}`;
  taken[prefix].add(id);
  return id;
}

/** Nothing costs less than nothing there. */
export function toUberMinorPrice(price: number): Cents {
  return Math.max(0, toCents(price));
}

export interface ItemDraft {
  /** Its id is made of it. */
  seed: string;
  title: string;
  /** In cents. */
  price: Cents;
  pickupPrice?: Cents;
  description?: string;
  imageUrl?: string;
  /** Where it comes from. */
  source: string;
  known?: KnownItem;
}

/** Nothing without a title. */
export function addItem(
  draft: Draft,
  { seed, title, price, pickupPrice, description = "", imageUrl = "", source, known }: ItemDraft,
  quantity_info: UberItem["quantity_info"] = {},
): UberItem | undefined {
  if (title.trim() === "") return undefined;
  const item: UberItem = {
    id: takeId(draft, "item", seed),
    title: textIn(title, 120),
    price_info: { price, ...(pickupPrice !== undefined && { in_store_price: pickupPrice }) },
    external_data: (source || seed).slice(0, 1024),
    ...(description.trim() !== "" && { description: textIn(description, 500) }),
    ...(imageUrl.trim() !== "" && { image_url: imageUrl.trim().slice(0, 2048) }),
    quantity_info,
  };
  draft.items.push(item);
  if (known) draft.known.set(item.id, known);
  return item;
}

export interface GroupDraft {
  seed: string;
  title: string;
  source: string;
  options: readonly ItemDraft[];
  /** How many portions a guest takes in all. */
  least: number;
  most: number;
  /** How many different ones; nothing where the form is not told. */
  mostKinds?: number;
  /** How often one of them. */
  mostOfOne: number;
}

/** The options become items, each of which says how often it may be taken here. Answers the group's id. */
export function addGroup(draft: Draft, group: GroupDraft): string | undefined {
  const options = group.options.filter(({ title }) => title.trim() !== "");
  const count = options.length;
  if (count === 0) return undefined;
  const id = takeId(draft, "mod", group.seed);
  const { mostOfOne } = group;
  // more than all options together allow could never be chosen, and nobody could order the dish
  const least = count === 1 ? group.least : Math.min(group.least, count * mostOfOne);
  const leastOfOne = count === 1 && least > 1 ? least : 0;
  const override: UberQuantity = {
    ...(leastOfOne > 0 && { min_permitted: leastOfOne }),
    max_permitted: Math.max(mostOfOne, leastOfOne),
  };
  const overrides = [{ context_type: "MODIFIER_GROUP" as const, context_value: id, quantity: override }];
  const quantity: UberQuantity = {
    min_permitted: least,
    max_permitted: Math.max(1, least, group.most),
  };
  if (least > 0) {
    const leastKinds = leastOfOne > 0 ? 1 : Math.min(least, count);
    quantity.min_permitted_unique = leastKinds;
    if (group.mostKinds !== undefined) {
      quantity.max_permitted_unique = Math.min(Math.max(group.mostKinds, leastKinds), count);
    }
  }
  const items = options.map((option) => addItem(draft, option, { overrides })!);
  draft.groups.push({
    id,
    title: textIn(normalizeUberCustomizationLabel(group.title), 120),
    external_data: (group.source || group.seed).slice(0, 1024),
    quantity_info: { quantity },
    modifier_options: items.map(entityOf),
  });
  return id;
}

export function entityOf({ id }: { id: string }): UberEntity {
  return { type: "ITEM", id };
}

export function textIn(text: string, longest = Infinity): UberText {
  return { translations: { en_us: text.trim().slice(0, longest) } };
}

/** Where a record comes from: what there is to say, in one text. */
export function packExternalData(...parts: string[]): string {
  return parts
    .map((part) => part.trim())
    .filter((part) => part !== "")
    .join(" | ")
    .slice(0, 1024);
}

/** Older menus have the word for a choice in another spelling. */
function normalizeUberCustomizationLabel(title: string): string {
  if (title.trim() === "") return "cuztization";
  return title.trim().replace(/cuztimization/gi, (word) => {
    if (word === word.toUpperCase()) return "CUZTIZATION";
    return word.startsWith("C") ? "Cuztization" : "cuztization";
  });
}

export const SUNDAY_FIRST = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"];

/** The draft as a store takes it: one menu, open the whole week. */
export function finishDraft(
  { items, groups, categories }: Draft,
  { viewId, name, days }: { viewId: string; name: string; days: readonly string[] },
): UberMenuPayload {
  const view = viewId.trim() || "main";
  const time_periods = [{ start_time: "00:00", end_time: "23:59" }];
  return {
    items,
    modifier_groups: groups,
    categories,
    menus: [
      {
        id: normalizeUberEntityId(`menu_${view}`, "menu"),
        title: textIn(`${name} ${view}`),
        service_availability: days.map((day_of_week) => ({ day_of_week, time_periods })),
        category_ids: categories.map(({ id }) => id),
      },
    ],
    display_options: {},
  };
}
