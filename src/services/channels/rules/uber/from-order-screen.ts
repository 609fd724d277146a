import { firstText, textOf } from "../../../../base/text";
import { normalizeCustomizationRules } from "../../../menu/rules/customization-rules";
import type { QuickCustomization, QuickItem } from "../../../menu/rules/menu-types";
import { readMenuPrice } from "../../../menu/rules/prices";
import { isAddOn, isDirect, rankOf } from "../../../menu/rules/quick/quick-levels";
import { fieldOf } from "./pages";
import {
  addItem,
  entityOf,
  finishDraft,
  SUNDAY_FIRST,
  startDraft,
  takeId,
  textIn,
  toUberMinorPrice,
} from "./payload";
import { inIdOrder, isLeftBehind, parentsOf } from "./quick-records";
import type { UberCategory, UberItem, UberMenuPayload } from "./types";

/** Quick records of a view, as the cloud has them. */
export interface QuickData {
  viewId: string;
  items: readonly QuickItem[];
  groups: readonly QuickCustomization[];
}

/**
 * The order screen's own translation: the dishes of level 1 with the groups that belong to them, which they share. Stores
 * that were filled by it know other ids than those of the menu editor's. `missing` are the dishes that it leaves out, as
 * their sizes have the price, `unpriced` those that nobody has given a price or a size, `plain` those that it offers without
 * what can be picked below them.
 */
export function buildM2UberMenuPayloadFromQuickData({ viewId, items: stored, groups }: QuickData): {
  payload: UberMenuPayload;
  missing: string[];
  unpriced: string[];
  plain: string[];
} {
  const draft = startDraft();
  const unreadable = new Set<string>();
  const priceOf = (price: unknown, name: string) => {
    const read = readMenuPrice(price);
    if (read === undefined) unreadable.add(name);
    return toUberMinorPrice(read ?? 0);
  };
  const items = inIdOrder(stored);
  const known = new Map(items.map((item) => [textOf(item.id), item]));
  const parents = new Set(items.flatMap(parentsOf));
  const haveSizes = new Set(items.filter((item) => !isAddOn(item)).flatMap(parentsOf));
  const made = inIdOrder(groups).flatMap((group) => {
    const sourceId = textOf(group.id);
    const options = (Array.isArray(group.options) ? group.options : []).flatMap((option, index) => {
      const label = option ? fieldOf(option, "label", "title") : "";
      return label === ""
        ? []
        : { id: textOf(option.id) || `${sourceId}_${index + 1}`, label, price: option.price };
    });
    if (options.length === 0) return [];
    const id = takeId(draft, "mod", `mod_${sourceId}`);
    const title = textOf(group.title) || "Customization";
    const { minNumber, maxQuantity, maxOptions, allowMultiple } = normalizeCustomizationRules(group.rules);
    const mostOfOne = allowMultiple ? maxQuantity : 1;
    const least = Math.min(minNumber, options.length * mostOfOne);
    const override = { context_type: "MODIFIER_GROUP" as const, context_value: id };
    const quantity = { min_permitted: least, max_permitted: Math.max(least, maxOptions || options.length) };
    const entities = options.map((option) => {
      const seed = `${id}_${option.id}`;
      const price = priceOf(option.price, title);
      const overrides = [{ ...override, quantity: { max_permitted: mostOfOne } }];
      return entityOf(addItem(draft, { seed, title: option.label, price, source: seed }, { overrides })!);
    });
    draft.groups.push({
      id,
      title: textIn(title, 120),
      quantity_info: { quantity },
      modifier_options: entities,
      external_data: `m2_customization:${sourceId}`.slice(0, 1024),
    });
    return { id, parentIds: parentsOf(group) };
  });

  const hasCategories = items.some(({ level }) => rankOf(level) === 0);
  const offered = items.filter((item) => !(hasCategories && isLeftBehind(item, known)));
  const ofFirstLevel = offered.filter(({ level }) => rankOf(level) === 1);
  const candidates =
    ofFirstLevel.length > 0 ? ofFirstLevel : offered.filter(({ level }) => rankOf(level) !== 0);
  const categories = new Map<string, UberItem[]>();
  const missing: string[] = [];
  const unpriced: string[] = [];
  const plain: string[] = [];
  for (const dish of candidates) {
    const id = textOf(dish.id);
    const title = firstText(dish.title, dish.name);
    if (title === "") continue;
    // a free dish is sold by a tap; what only opens has its price below it, or was not given one yet
    if (!isDirect(dish) && (readMenuPrice(dish.price) ?? 1) <= 0) {
      (haveSizes.has(id) ? missing : unpriced).push(title);
      continue;
    }
    if (parents.has(id)) plain.push(title);
    const price = priceOf(dish.price, title);
    const { description, imageUrl } = dish;
    const item = addItem(draft, {
      seed: id,
      title,
      price,
      source: id,
      description: textOf(description),
      imageUrl: textOf(imageUrl),
    })!;
    const around = idsAbove(known, dish);
    const ids = made
      .filter(({ parentIds }) => parentIds.length === 0 || parentIds.some((parent) => around.has(parent)))
      .map((group) => group.id);
    if (ids.length > 0) item.modifier_group_ids = { ids };
    const category = categoryOf(known, dish);
    categories.set(category, [...(categories.get(category) ?? []), item]);
  }
  if (unreadable.size > 0) throw new Error(`Unreadable price: ${[...unreadable].join(", ")}`);
  if (categories.size === 0) {
    throw new Error("Unable to build Uber payload: missing categories/items from m2QuickItems.");
  }
  draft.categories = [...categories].map(([id, dishes]): UberCategory => {
    const { title, name } = known.get(id) ?? { title: "Uncategorized" };
    return {
      id: takeId(draft, "cat", `cat_${id}`),
      title: textIn(firstText(title, name, id), 120),
      entities: dishes.map(entityOf),
    };
  });
  const [sunday, ...days] = SUNDAY_FIRST;
  const payload = finishDraft(draft, { viewId, name: "M2", days: [...days, sunday!] });
  return { payload, missing, unpriced, plain };
}

const NO_CATEGORY = "__uncategorized__";

/** The item and all that stands above it, going up by the first parent. */
function idsAbove(known: ReadonlyMap<string, QuickItem>, dish: QuickItem): Set<string> {
  const ids = new Set([textOf(dish.id)]);
  let entry: QuickItem | undefined = dish;
  while (entry) {
    const parents = parentsOf(entry);
    const [first = ""] = parents;
    const isKnown = ids.has(first);
    for (const id of parents) ids.add(id);
    entry = isKnown ? undefined : known.get(first);
  }
  return ids;
}

/** The nearest category above the item. */
function categoryOf(known: ReadonlyMap<string, QuickItem>, dish: QuickItem): string {
  const ids = new Set(parentsOf(dish));
  for (const id of ids) {
    const item = known.get(id);
    if (item && rankOf(item.level) === 0) return id;
    for (const parent of item ? parentsOf(item) : []) ids.add(parent);
  }
  return NO_CATEGORY;
}
