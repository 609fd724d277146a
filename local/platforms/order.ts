import { randomText } from "../../src/base/ids";
import type { Cents } from "../../src/base/money";
import { isRecord, recordOf, textOf } from "../../src/base/text";
import type { KnownItem } from "../../src/services/channels/rules/uber/payload";
import type {
  UberItem,
  UberMenuPayload,
  UberModifierGroup,
} from "../../src/services/channels/rules/uber/types";
import { OFF, withCount } from "../../src/services/menu/rules/quick/quick-entries";
import { type KitchenTexts, readKitchenTexts } from "../../src/services/orders/rules/items/kitchen-texts";
import type { CloudOrderItem, PlaceOrderResponse } from "../../src/services/orders/rules/order-document";
import type { Database, Reader } from "../database/types";
import { idempotencyPath } from "../functions/orders/store";

const isKey = (key: string) => /^[a-f\d]{32}$/.test(key);

/** A guest's page names its order by a key of its own, so that one which is sent again is made once. */
export function keyOf({ key }: Record<string, unknown>): string {
  return isKey(textOf(key)) ? textOf(key) : randomText(16);
}

interface Channel {
  branch: string;
  /** Begins the order's id, as in `online_<key>`. */
  channel: string;
}

/** What became of an order whose answer got lost, perhaps before its guest changed it: whoever sends it again has that one. */
export function findMade(
  reader: Reader,
  { branch, channel }: Channel,
  { key, before }: Record<string, unknown>,
): { key: string; answer: PlaceOrderResponse } | undefined {
  for (const each of [...keysIn([key]), ...keysIn(before)]) {
    const made = reader.get(idempotencyPath(branch, `${channel}_${each}`))?.fields;
    if (made) return { key: textOf(made.key) || each, answer: made.answer as unknown as PlaceOrderResponse };
  }
  return undefined;
}

/**
 * What was sent before its guest changed it may still be on its way. It then finds the order that was made in its place, and
 * nobody cooks both.
 */
export function noteReplaced(
  database: Database,
  { branch, channel }: Channel,
  { before }: Record<string, unknown>,
  key: string,
): Promise<void> {
  const pathOf = (each: string) => idempotencyPath(branch, `${channel}_${each}`);
  return database.transaction((transaction) => {
    const made = transaction.get(pathOf(key))!.fields;
    // one that has arrived meanwhile is an order of its own, and its money finds it by this
    for (const path of keysIn(before).map(pathOf)) {
      if (!transaction.get(path)) transaction.set(path, { ...made, key });
    }
  });
}

const keysIn = (sent: unknown) => (Array.isArray(sent) ? sent.slice(0, 20) : []).map(textOf).filter(isKey);

interface PlatformOrder {
  items: CloudOrderItem[];
  /** Dishes and choices, without tax. */
  cents: Cents;
}

interface Seller {
  /** Begins the ids of what was ordered: "uber". */
  channel: string;
  /** What the restaurant's own menu says of it, for its kitchen. */
  knownOf: (item: UberItem) => KnownItem | undefined;
}

/**
 * What a guest has put together, as a line an ordered dish with its options by group: the platform lets nobody order less
 * or more than the menu permits, and its prices are those of the menu that it has. Fails with a sentence for the guest.
 */
export function readPlatformOrder(
  menu: UberMenuPayload,
  sent: unknown,
  { channel, knownOf }: Seller,
): PlatformOrder {
  const kitchenOf = (item: UberItem): KitchenTexts => readKitchenTexts({ ...knownOf(item) });
  const items = new Map(menu.items.map((item) => [item.id, item]));
  const groups = new Map(menu.modifier_groups.map((group) => [group.id, group]));
  const lines = (Array.isArray(sent) ? sent : []).filter(isRecord);
  if (lines.length === 0) throw new Error("Choose something to eat first.");
  let cents = 0;
  const ordered = lines.map((line): CloudOrderItem => {
    const dish = items.get(textOf(line.id));
    if (!dish) throw new Error("This dish is not on the menu any more.");
    const quantity = countOf(line.quantity);
    if (quantity === 0) throw new Error(`${said(dish)}: order between 1 and 99.`);
    const asked = dish.modifier_group_ids?.ids ?? [];
    const options = recordOf(line.options);
    const isOffered = (id: string) => {
      const offered = asked.includes(id) ? groups.get(id)!.modifier_options.map((option) => option.id) : [];
      return Object.keys(recordOf(options[id])).every((chosen) => offered.includes(chosen));
    };
    // left out in silence, it would be missed at the table
    if (!Object.keys(options).every(isOffered)) {
      throw new Error(`${said(dish)}: a choice of yours is not on the menu any more. Open this page again.`);
    }
    const chosen = asked.flatMap((id) => {
      const group = groups.get(id)!;
      const { title, modifier_options, quantity_info } = group;
      const counts = recordOf(options[id]);
      const taken = modifier_options.flatMap((option) => {
        const count = countOf(counts[option.id]);
        return count > 0 ? { item: items.get(option.id)!, group, count } : [];
      });
      const portions = taken.reduce((sum, { count }) => sum + count, 0);
      const { quantity: limits } = quantity_info;
      const kinds = taken.length;
      const isPermitted =
        isWithin(portions, limits.min_permitted, limits.max_permitted) &&
        isWithin(kinds, limits.min_permitted_unique, limits.max_permitted_unique) &&
        taken.every(({ item, count }) => {
          const own = item.quantity_info.overrides?.find(({ context_value }) => context_value === id);
          return isWithin(count, own?.quantity.min_permitted, own?.quantity.max_permitted);
        });
      if (!isPermitted)
        throw new Error(`${said(dish)}: check what you chose for "${title.translations.en_us}".`);
      return taken;
    });
    const entryOf = ({ item, group, count }: (typeof chosen)[number]) => {
      const price = priceOf(item) / 100;
      const one = { id: `${channel}:${item.id}`, label: labelOf(item, group), price, count: 1 };
      return { fontScale: 100, isDefault: false, ...withCount({ ...one, ...kitchenOf(item) }, { count }) };
    };
    // the kitchen puts on what it always does unless it is told not to
    const wanted = new Set(chosen.map(({ item, group }) => (isMeasured(group) ? group.id : item.id)));
    const leftOut = asked.flatMap((id) => {
      const group = groups.get(id)!;
      return group.modifier_options.flatMap((option) => {
        const { usual } = knownOf(items.get(option.id)!) ?? {};
        if (!usual?.label || wanted.has(isMeasured(group) ? id : option.id)) return [];
        const entry = { id: `${OFF}${channel}:${option.id}`, price: 0, count: 1 };
        return { fontScale: 100, isDefault: false, ...entry, ...usual };
      });
    });
    const each = chosen.reduce((sum, { item, count }) => sum + priceOf(item) * count, priceOf(dish));
    cents += each * quantity;
    return {
      // no menu here knows these ids, so the order keeps the prices that the guest was told
      itemId: `${channel}:${dish.id}`,
      name: said(dish),
      item: said(dish),
      price: priceOf(dish) / 100,
      quantity,
      optionalItems: [],
      parts: [],
      modifiers: [],
      choices: {},
      ...kitchenOf(dish),
      path: [...chosen.map(entryOf), ...leftOut],
    };
  });
  return { items: ordered, cents };
}

const said = ({ title }: Pick<UberItem, "title">) => title.translations.en_us;

/** An extra in three measures. */
const isMeasured = ({ external_data }: UberModifierGroup) =>
  external_data.endsWith("group:optional_with_level");

/** "Extra bacon (Light)": by itself the measure says nothing to a cook. */
const labelOf = (item: UberItem, group: UberModifierGroup) =>
  isMeasured(group) ? `${said(group)} (${said(item)})` : said(item);

const priceOf = ({ price_info }: UberItem) => price_info.price;

function countOf(value: unknown): number {
  return typeof value === "number" && Number.isInteger(value) && value >= 0 && value < 100 ? value : 0;
}

const isWithin = (count: number, least = 0, most = Infinity) => count >= least && count <= most;
