import { parseMoney } from "../../../../base/money";
import { isRecord, textOf } from "../../../../base/text";
import type { ChannelPrices, QuickBehavior, QuickItem, QuickLevel } from "../menu-types";
import type { QuickRecords } from "../quick/quick-changes";
import { QUICK_LEVELS, rankOf } from "../quick/quick-levels";
import { behaviorOf, naturalParent, placeFields } from "./places";

/** Takes the dishes of a menu file. What is not fit for a menu is left out with its reason, and all else comes in. */

type Fields = Record<string, unknown>;

export type ReadEntry = { record: QuickItem } | { reason: string };

/** The entries of a file: a list, or a record with one named `items`. */
export function readImportFile(text: string): unknown[] {
  let content: unknown;
  try {
    content = JSON.parse(text.trim());
  } catch {
    // told below
  }
  if (!content) throw new Error("❌ Invalid JSON (failed to parse).");
  const entries = isRecord(content) ? content.items : content;
  if (!Array.isArray(entries)) {
    throw new Error('❌ Invalid import format.\nExpected: JSON array, or { "items": [...] }');
  }
  return entries;
}

const isText = (value: unknown) => typeof value === "string";
const isNumber = (value: unknown) => typeof value === "number" && Number.isFinite(value);
const isFlag = (value: unknown) => typeof value === "boolean" || isText(value) || isNumber(value);

const CHANNEL_PRICES: readonly (keyof ChannelPrices)[] = [
  ...(["basePrice", "cloudPrice", "totalPrice"] as const),
  ...(["deliveryPrice", "priceDelivery", "uberDeliveryPrice", "delivery_price"] as const),
  ...(["pickupPrice", "pricePickup", "uberPickupPrice", "pickup_price"] as const),
  ...(["inStorePrice", "in_store_price"] as const),
];

/** What else a dish can have. Anything beside it would only make the menu larger, or be refused by the cloud. */
const OTHERS: Partial<Record<keyof QuickItem, (value: unknown) => boolean>> = {
  ...Object.fromEntries(CHANNEL_PRICES.map((name) => [name, isNumber])),
  directToCart: isFlag,
  // a measure without a price of its own has none
  levels: (value) => isRecord(value) && Object.values(value).every((one) => one === null || isFlag(one)),
  default: isFlag,
  defaultOffLabel: isText,
  defaultOffPrintToKitchen: isText,
  extraPrinterRoutes: (value) => Array.isArray(value) && value.every(isText),
  receiptFontScale: isNumber,
  description: isText,
  imageUrl: isText,
  cellNumber: isNumber,
  fontWeight: isNumber,
  createdAt: isNumber,
};

function normalizeQuickImportEntry(entry: unknown): ReadEntry {
  if (!isRecord(entry)) return { reason: "not_object" };
  const id = textOf(entry.id);
  if (id === "") return { reason: "missing_id" };
  // the cloud takes it for a way to another document, or keeps it for itself
  if (id.includes("/") || /^(\.\.?|__.*__)$/.test(id)) return { reason: "invalid_id" };
  const level = textOf(entry.level) as QuickLevel;
  if (!QUICK_LEVELS.includes(level)) return { reason: `invalid_level:${level || "empty"}` };
  const name = textOf(entry.name ? entry.name : entry.title);
  if (name === "") return { reason: "missing_name" };
  const price = entry.price ? parseMoney(entry.price) : 0;
  if (price === undefined || price < 0) return { reason: "invalid_price" };
  const place = placeOfEntry(entry, level);
  // named as empty, nothing has to stand above it
  const needsParent = entry.parentLevel === undefined ? place.attach : textOf(entry.parentLevel);
  if (level !== "category" && needsParent && place.parents.length === 0)
    return { reason: "missing_parentIds" };
  const others = Object.entries(OTHERS).filter(([field, fits]) => fits(entry[field]));
  const record: QuickItem = {
    ...Object.fromEntries(others.map(([field]) => [field, entry[field]])),
    ...(isNumber(Number(entry.fontSize ?? Number.NaN)) && { fontSize: Number(entry.fontSize) }),
    id,
    name,
    title: textOf(entry.title) || name,
    ...(isSaid(entry.price) && { price }),
    ...placeFields({ ...place, level }),
    ...Object.fromEntries(
      TEXTS.filter((field) => isSaid(entry[field])).map((field) => [field, plainText(entry[field])]),
    ),
  };
  // such as a pasted picture: the cloud takes no larger document
  if (JSON.stringify(record).length > LARGEST) return { reason: "too_large" };
  const named = textOf(entry.behavior);
  return {
    record: level === "category" || named === "" ? record : { ...record, behavior: named as QuickBehavior },
  };
}

const LARGEST = 1_000_000;

const TEXTS = ["prep", "printToKitchen", "printToKitchenSecondLanguage"] as const;
/** Of a dish of which nobody has said more. */
const NOTHING_SAID = { price: 0, prep: "", printToKitchen: "", printToKitchenSecondLanguage: "" };

const isSaid = (value: unknown) => value !== undefined && value !== null;
const plainText = (value: unknown) => (value ? String(value) : "");

function placeOfEntry(entry: Fields, level: QuickLevel) {
  const listed = Array.isArray(entry.parentIds) ? entry.parentIds.map(textOf).filter(Boolean) : [];
  const parents = listed.length > 0 ? listed : [textOf(entry.parentId)].filter(Boolean);
  const natural = naturalParent(level);
  const levelOf = (value: unknown) => (textOf(value) || null) as QuickLevel | null;
  const parentLevel = levelOf(entry.parentLevel) ?? natural;
  const reveal = "revealOnLevel" in entry ? levelOf(entry.revealOnLevel) : (natural ?? parentLevel);
  return { attach: parentLevel, reveal, parents };
}

/** What makes a dish sell, and what took somebody an evening: only a file that names them takes them away. */
const RARELY_IN_FILES = ["updatedAt", "behavior", "directToCart", "imageUrl", "extraPrinterRoutes"] as const;

function pick(item: QuickItem, names: readonly (keyof QuickItem)[]): Partial<QuickItem> {
  return Object.fromEntries(names.flatMap((name) => (item[name] === undefined ? [] : [[name, item[name]]])));
}

/** A dish that is sold by a tap stays so, unless the file says otherwise. */
const tapOf = (item: QuickItem, { directToCart }: QuickItem) =>
  behaviorOf(directToCart === undefined ? item : { ...item, behavior: "" });

export interface Import {
  records: QuickItem[];
  skipped: { at: number; reason: string }[];
}

export function takeEntries(entries: readonly unknown[]): Import {
  const records = new Map<string, QuickItem>();
  const skipped: Import["skipped"] = [];
  for (const [at, entry] of entries.entries()) {
    const taken = normalizeQuickImportEntry(entry);
    if ("reason" in taken) skipped.push({ at, reason: taken.reason });
    // a second dish would take the place of the first without a word
    else if (records.has(taken.record.id)) skipped.push({ at, reason: "duplicate_id" });
    else records.set(taken.record.id, taken.record);
  }
  return { records: [...records.values()], skipped };
}

/**
 * The menu with these records in it, by their ids: a file that comes in twice changes nothing. Categories are last, so a new
 * menu shows when it is whole.
 */
export function withImport(
  menu: QuickRecords,
  records: readonly QuickItem[],
  { replaces, now }: { replaces: boolean; now: number },
): QuickRecords {
  const items = new Map(menu.items.map((item) => [item.id, item]));
  for (const [at, record] of records.entries()) {
    const before = items.get(record.id);
    const kept = replaces ? before && pick(before, RARELY_IN_FILES) : before;
    // screens show new dishes in the order in which they were made
    const createdAt = record.createdAt ?? before?.createdAt ?? now + at;
    const item = { ...NOTHING_SAID, ...kept, ...record, createdAt };
    items.set(record.id, record.behavior === undefined ? { ...item, ...tapOf(item, record) } : item);
  }
  const isCategory = ({ level }: QuickItem) => rankOf(level) === 0;
  const all = [...items.values()];
  return { ...menu, items: [...all.filter((one) => !isCategory(one)), ...all.filter(isCategory)] };
}
