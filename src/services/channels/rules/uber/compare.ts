/*
 * Compares the menu a store has with the wanted one and plans what to send. Items are matched by
 * id and reduced to comparable fields, while groups, categories, menus and display options are
 * compared as one shape. Both sides pass through the same reductions, so differences in order or
 * number format that mean nothing cause no upload. An added or removed item or a differing shape
 * asks for the whole menu; otherwise the changed items are enough.
 */
import { readNumber } from "../../../../base/money";
import { idOrder, isRecord, recordOf, textOf } from "../../../../base/text";
import type { UberItem, UberMenuPayload } from "./types";

/** What is to be sent so that a store has the wanted menu. */
export interface UberMenuSyncPlan {
  /** Also filled when the whole menu has to be sent. */
  changedItemUpdates: { itemId: string; itemPayload: Omit<UberItem, "id"> }[];
  /**
   * Counts entries as listed, with those lacking an id, so the other counts need not add up to it.
   */
  desiredItemsCount: number;
  currentItemsCount: number;
  unchangedCount: number;
  addedItemCount: number;
  /**
   * Ids that the store has and the wanted menu lacks.
   */
  removedItemCount: number;
  /** Groups, categories or opening times differ. */
  structuralDiffDetected: boolean;
  /**
   * With A, B, C stored and A (new price), B, D wanted, one is added, one removed, one unchanged
   * and one changed: the addition alone already forces the full upload.
   */
  requiresFullUpload: boolean;
  hasChanges: boolean;
}

/** `currentMenu` is what the store has answered, whatever that is; an empty record for a new store. */
export function buildUberMenuSyncPlan({
  currentMenu,
  desiredMenu,
}: {
  currentMenu: unknown;
  desiredMenu: UberMenuPayload;
}): UberMenuSyncPlan {
  // An answer without a list of items counts as an empty store, so each wanted item with an id is
  // then an added one.
  const currentItems = listOf(recordOf(currentMenu).items);
  const desiredItems = listOf(desiredMenu.items) as unknown as UberItem[];
  const current = new Map(currentItems.map((item) => [textOf(item.id), item]));
  // Stored items without an id all land under the empty key; left there, they would count as one
  // removed item.
  current.delete("");
  const desired = new Set<string>();
  const changedItemUpdates: UberMenuSyncPlan["changedItemUpdates"] = [];
  let [unchangedCount, addedItemCount] = [0, 0];
  for (const item of desiredItems) {
    const itemId = textOf(item.id);
    if (itemId === "") continue;
    desired.add(itemId);
    const before = current.get(itemId);
    if (!before) addedItemCount++;
    else if (areUberItemsEquivalent(before, item)) unchangedCount++;
    else {
      // The id travels beside the payload, which holds the whole wanted item and not just the
      // fields that differ.
      const { id, ...itemPayload } = item;
      changedItemUpdates.push({ itemId, itemPayload });
    }
  }
  const removedItemCount = [...current.keys()].filter((id) => !desired.has(id)).length;
  // Items are not part of the shape, so a new price alone leaves this false.
  const structuralDiffDetected = !isSame(shapeOf(currentMenu), shapeOf(desiredMenu));
  const requiresFullUpload = addedItemCount > 0 || removedItemCount > 0 || structuralDiffDetected;
  return {
    changedItemUpdates,
    desiredItemsCount: desiredItems.length,
    currentItemsCount: currentItems.length,
    unchangedCount,
    addedItemCount,
    removedItemCount,
    structuralDiffDetected,
    requiresFullUpload,
    hasChanges: requiresFullUpload || changedItemUpdates.length > 0,
  };
}

/** Whatever else the store keeps of an item plays no part. */
function areUberItemsEquivalent(one: unknown, other: unknown): boolean {
  return isSame(comparableItem(recordOf(one)), comparableItem(recordOf(other)));
}

type Stored = Record<string, unknown>;

/** The fields of both stand in the same order. */
const isSame = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other);

const listOf = (value: unknown): Stored[] => (Array.isArray(value) ? value.map(recordOf) : []);
/**
 * Only the en_us text is compared; a change in another language goes unnoticed.
 */
const englishOf = (text: unknown) => textOf(recordOf(recordOf(text).translations).en_us);

/**
 * A field that is missing here can change without the item being sent, so whatever must reach the
 * store has to be listed.
 */
function comparableItem(item: Stored): object {
  const prices = recordOf(item.price_info);
  return {
    title: englishOf(item.title),
    description: englishOf(item.description),
    price: wholeOf(prices.price),
    pickupPrice: wholeOf(prices.in_store_price),
    picture: textOf(item.image_url),
    source: textOf(item.external_data),
    groups: idsOf(recordOf(item.modifier_group_ids).ids),
    ...comparableQuantity(item.quantity_info),
  };
}

/**
 * Null keeps "no number" apart from a price of 0; fractions are cut downwards, so 1250.7 equals
 * 1250.
 */
const wholeOf = (value: unknown) => {
  const number = readNumber(value);
  return number === undefined ? null : Math.floor(number);
};

/** Their order says nothing. */
function idsOf(ids: unknown): string[] {
  const texts = (Array.isArray(ids) ? ids : []).map(textOf);
  // Empty ids go, duplicates stay: "b", "", "a" becomes "a", "b".
  return texts.filter((id) => id !== "").sort();
}

/**
 * This order is also the order of fields in the compared result.
 */
const BOUNDS = ["min_permitted", "max_permitted", "min_permitted_unique", "max_permitted_unique"];

function comparableQuantity(stored: unknown): { quantity: object; overrides: object[] } {
  const { quantity, overrides } = recordOf(stored);
  // Type and value together identify an override; those with either one empty are dropped below,
  // and the rest are sorted by this key.
  const compared = listOf(overrides).map((override) => ({
    key: `${textOf(override.context_type)}:${textOf(override.context_value)}`,
    quantity: boundsOf(override.quantity),
  }));
  return {
    quantity: boundsOf(quantity),
    overrides: inOrder(
      compared.filter(({ key }) => !key.startsWith(":") && !key.endsWith(":")),
      ({ key }) => key,
    ),
  };
}

function boundsOf(quantity: unknown): object {
  const stored = recordOf(quantity);
  // Bounds without a number are left out, so missing and null are the same, while 0 stays a bound.
  // A minimum of -1 and a maximum of 3.9 become 0 and 3.
  const known = BOUNDS.map((bound): [string, number | null] => [bound, wholeOf(stored[bound])]);
  return Object.fromEntries(
    known.flatMap(([bound, count]) => (count === null ? [] : [[bound, Math.max(0, count)]])),
  );
}

/**
 * Records are sorted by id, so their order in the answer does not matter. The entities of a
 * category and the category ids of a menu keep theirs: moving a dish within its category is a
 * structural difference. Groups are compared without their quantity overrides.
 */
function shapeOf(menu: unknown): object {
  const { modifier_groups, categories, menus, display_options } = recordOf(menu);
  const byId = (records: { id: string }[]) => inOrder(records, ({ id }) => id);
  return {
    groups: byId(
      listOf(modifier_groups).map((group) => ({
        id: textOf(group.id),
        title: englishOf(group.title),
        source: textOf(group.external_data),
        quantity: comparableQuantity(group.quantity_info).quantity,
        options: idsOf(listOf(group.modifier_options).map(({ id }) => id)),
      })),
    ),
    categories: byId(
      listOf(categories).map((category) => ({
        id: textOf(category.id),
        title: englishOf(category.title),
        entities: listOf(category.entities).map(({ type, id }) => [textOf(type), textOf(id)]),
      })),
    ),
    menus: byId(
      listOf(menus).map((entry) => ({
        id: textOf(entry.id),
        title: englishOf(entry.title),
        categories: Array.isArray(entry.category_ids) ? entry.category_ids.map(textOf) : [],
        days: inOrder(
          listOf(entry.service_availability).map(({ day_of_week, time_periods }) => ({
            day: textOf(day_of_week),
            periods: listOf(time_periods).map((period) => [
              textOf(period.start_time),
              textOf(period.end_time),
            ]),
          })),
          ({ day }) => day,
        ),
      })),
    ),
    display: sorted(recordOf(display_options)),
  };
}

function inOrder<Made>(records: readonly Made[], keyOf: (record: Made) => string): Made[] {
  // Sorts a copy, so the caller's list stays as it was; records with equal keys keep their order.
  return [...records].sort((one, other) => idOrder(keyOf(one), keyOf(other)));
}

/** The same with the fields of each record in one order. */
function sorted(value: unknown): unknown {
  // Lists keep their order and only field names are sorted: {b: 1, a: [2, 1]} becomes {a: [2, 1],
  // b: 1}. Without this, the same display options in another field order would force a full
  // upload.
  if (Array.isArray(value)) return value.map(sorted);
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    inOrder(Object.entries(value), ([name]) => name).map(([name, each]) => [name, sorted(each)]),
  );
}
