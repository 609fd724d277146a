/*
 * Keeps the platform's stores, each as one document that names the collection where its current
 * menu lies. A new menu is written beside the old one in batches, then the store's document is
 * switched to it, and only then is the old one deleted. Readers follow that name and so meet one
 * whole menu. Replacing a menu or an item needs a store document that already exists.
 */
import { randomText } from "../../../src/base/ids";
import { readNumber } from "../../../src/base/money";
import { recordOf, textOf } from "../../../src/base/text";
import type { HolidayHours, UberMenuPayload } from "../../../src/services/channels/rules/uber/types";
import { PLATFORM_STORES } from "../../auth/secrets";
import type { Database, Fields, Reader } from "../../database/types";

/** A restaurant's page at the platform. Its menu stands in a document an item, group or category: it may be very large. */
interface PlatformStore {
  storeId: string;
  /** The branch that was the first to use it. */
  branch: string;
  /** Names the documents of its menu; empty before the first one. */
  menu: string;
  /**
   * When a menu or an item was last written; 0 before that. New holiday hours do not move it.
   */
  changedAt: number;
  holidayHours: HolidayHours;
}

/**
 * These names are keys of the payload and also prefixes of document ids, so renaming one would
 * hide entries that are already stored.
 */
const LISTS = ["items", "modifier_groups", "categories", "menus"] as const;

/** In one transaction, so that other requests get their turn in between. */
const BATCH = 500;

/**
 * Encoding keeps any id in one segment of the path: "a/b" becomes "a%2Fb".
 */
export const storePath = (storeId: string) => `${PLATFORM_STORES}/${encodeURIComponent(storeId)}`;

export function readStore(reader: Reader, storeId: string): PlatformStore | undefined {
  const fields = reader.get(storePath(storeId))?.fields;
  return fields && toStore(fields);
}

export function listStores(reader: Reader): PlatformStore[] {
  return reader.query({ collection: PLATFORM_STORES }).map(({ fields }) => toStore(fields));
}

/**
 * A store that was just opened has only storeId and branch. The other fields get their empty
 * values here.
 */
function toStore({ storeId, branch, menu, changedAt, holidayHours }: Fields): PlatformStore {
  return {
    storeId: textOf(storeId),
    branch: textOf(branch),
    menu: textOf(menu),
    changedAt: readNumber(changedAt) ?? 0,
    holidayHours: recordOf(holidayHours) as unknown as HolidayHours,
  };
}

/**
 * The list's name in front keeps equal ids of different lists apart, such as items:12 and
 * categories:12.
 */
const entryPath = (store: PlatformStore, list: string, id: string) =>
  `${storePath(store.storeId)}/${store.menu}/${list}:${encodeURIComponent(id)}`;

/** As it was sent, to the letter. */
export function readStoreMenu(reader: Reader, store: PlatformStore): UberMenuPayload | undefined {
  // No menu yet is not the same as an empty menu, which would come back with empty lists.
  if (store.menu === "") return undefined;
  // The place of each entry is stored with it, because the ids of the documents say nothing about
  // the order in which they were sent.
  const entries = reader
    .query({ collection: `${storePath(store.storeId)}/${store.menu}` })
    .map(({ fields }) => ({
      list: textOf(fields.list),
      at: readNumber(fields.at) ?? 0,
      text: textOf(fields.text),
    }))
    .sort((one, other) => one.at - other.at);
  const listed = (name: string) =>
    entries.filter(({ list }) => list === name).map(({ text }) => JSON.parse(text) as unknown);
  const lists = LISTS.map((name) => [name, listed(name)]);
  // The display options are stored as a list of one, so the first entry is taken out again.
  return { ...Object.fromEntries(lists), display_options: listed("display_options")[0] ?? {} };
}

/** Guests have the old menu until the whole new one is there. */
export async function replaceStoreMenu(
  database: Database,
  storeId: string,
  { payload, now }: { payload: UberMenuPayload; now: number },
): Promise<void> {
  // A random name for each upload keeps its documents apart from those of the menu that guests
  // still read.
  const next = { ...readStore(database, storeId)!, menu: `menu_${randomText(12)}` };
  const entries = [
    ...LISTS.flatMap((list) =>
      payload[list].map((entry) => ({ list: list as string, id: entry.id, entry: entry as object })),
    ),
    { list: "display_options", id: "all", entry: payload.display_options },
  ];
  // 1,200 entries take three transactions, starting at 0, 500 and 1,000; the last one writes 200.
  for (let at = 0; at < entries.length; at += BATCH) {
    await database.transaction((transaction) => {
      for (const [index, { list, id, entry }] of entries.slice(at, at + BATCH).entries()) {
        // The index starts again in each batch, so the batch's start is added: index 3 of the
        // second batch is stored as 503.
        transaction.set(entryPath(next, list, id), { list, at: at + index, text: JSON.stringify(entry) });
      }
    });
  }
  // Reads the store again, as another upload may have finished since the start. What is deleted
  // below is thus the menu that this write really replaced.
  const before = await database.transaction((transaction) => {
    const store = readStore(transaction, storeId)!;
    transaction.merge(storePath(storeId), { menu: next.menu, changedAt: now });
    return store;
  });
  if (before.menu === "") return;
  const left = database.query({ collection: `${storePath(storeId)}/${before.menu}` });
  for (let at = 0; at < left.length; at += BATCH) {
    await database.transaction((transaction) => {
      for (const { path } of left.slice(at, at + BATCH)) transaction.delete(path);
    });
  }
}

/** Answers whether the store has the item. */
export function replaceStoreItem(
  database: Database,
  storeId: string,
  { item, now }: { item: { id: string }; now: number },
): Promise<boolean> {
  return database.transaction((transaction) => {
    const path = entryPath(readStore(transaction, storeId)!, "items", item.id);
    if (!transaction.get(path)) return false;
    // Only the text changes. List and position stay, so the item keeps its place in the menu.
    transaction.merge(path, { text: JSON.stringify(item) });
    transaction.merge(storePath(storeId), { changedAt: now });
    return true;
  });
}
