/*
 * Plays the platform's side of a store: its menu, single items and holiday hours. Each call reads
 * the store's id, settles the caller's branch and refuses a store of another branch. Calls that
 * change something go through openStore, which also gives an unowned store to the branch. Only
 * then do they write, partly through the store functions, which rely on the document that
 * openStore made.
 */
import { isRecord, recordOf, textOf } from "../../../src/base/text";
import type { UberItem, UberMenuPayload } from "../../../src/services/channels/rules/uber/types";
import type { Fields, Value } from "../../database/types";
import { type CallableFunctions, type FunctionContext, Refusal } from "../types";
import { channelBranchOf, newRequestId, platformRefusal } from "./caller";
import { readStore, readStoreMenu, replaceStoreItem, replaceStoreMenu, storePath } from "./stores";

/** The platform's side of a restaurant's store. Any id is one; who uses it first has it. */
export const uberFunctions: CallableFunctions = {
  // Reading gives nobody the store. An id that is not in use yet has no owner, passes the check
  // and is answered without a menu.
  uberGetMenu(data, context) {
    const storeId = readStoreId(data);
    const store = readStore(context.database, storeId);
    refuseOthers(store?.branch, channelBranchOf(data, context), context);
    return { menu: store && readStoreMenu(context.database, store), requestId: newRequestId() };
  },

  // The payload is checked before the store is opened, so a refused menu does not make the branch
  // the owner of an unused id.
  async uberUploadMenu(data, context) {
    const payload = readPayload(data.menuPayload);
    const storeId = await openStore(data, context);
    await replaceStoreMenu(context.database, storeId, { payload, now: context.now() });
    return { status: 200, requestId: newRequestId() };
  },

  // The item that was sent takes the place of the whole stored one: fields that it leaves out are
  // gone, not kept.
  async uberUpdateMenuItem(data, context) {
    const storeId = await openStore(data, context);
    const id = textOf(data.itemId);
    const item = { id, ...recordOf(data.itemPayload) };
    if (!(await replaceStoreItem(context.database, storeId, { item, now: context.now() }))) {
      throw platformRefusal(`The menu of this store has no item "${id}".`, 404);
    }
    return { requestId: newRequestId() };
  },

  async uberUpdateHolidayHours(data, context) {
    const { holidayHours } = data;
    // Only the form of the dates is checked: 2027-1-1 is refused. An empty record passes, since
    // there is no date in it to fail.
    if (
      !isRecord(holidayHours) ||
      !Object.keys(holidayHours).every((date) => /^\d{4}-\d\d-\d\d$/.test(date))
    ) {
      throw platformRefusal("Holiday hours are given by date, such as 2027-01-01.", 400);
    }
    const storeId = await openStore(data, context);
    await context.database.transaction((transaction) => {
      transaction.update(storePath(storeId), { holidayHours: holidayHours as Fields });
    });
    return { status: 200, requestId: newRequestId() };
  },
};

/**
 * An empty id would name no document below the collection of stores, so it is refused before any
 * path is built.
 */
function readStoreId({ storeId }: { storeId?: Value }): string {
  const id = textOf(storeId);
  if (id === "") throw new Refusal("invalid-argument", "Enter the store's id first.");
  return id;
}

/** The store that is to be changed: from now on the branch's own, if it was nobody's. */
async function openStore(data: Fields, context: FunctionContext): Promise<string> {
  const storeId = readStoreId(data);
  const branch = channelBranchOf(data, context);
  // Looking for the owner and becoming the owner happen in one transaction. If two branches send
  // the same new id at once, one gets it and the other is refused.
  await context.database.transaction((transaction) => {
    const store = readStore(transaction, storeId);
    refuseOthers(store?.branch, branch, context);
    if (!store) transaction.set(storePath(storeId), { storeId, branch });
  });
  return storeId;
}

function refuseOthers(owner: string | undefined, branch: string, { caller }: FunctionContext): void {
  if (owner === undefined || owner === branch) return;
  // The owner's branch is named only to a caller who may use that branch too. Others learn just
  // that the store is taken.
  const whose = caller.branches.includes(owner) ? `your branch ${owner}` : "another restaurant";
  throw platformRefusal(`This store belongs to ${whose}. Check the store's id.`, 403);
}

/** A menu that refers to what it does not have is refused as a whole: guests would meet half a dish. */
function readPayload(sent: unknown): UberMenuPayload {
  const { items, modifier_groups, categories, menus, display_options } = recordOf(sent);
  const lists = [items, modifier_groups, categories, menus];
  // All four lists must be there, but each may be empty. An entry without an id is refused, as its
  // document is named by it.
  if (
    !lists.every((list) => Array.isArray(list) && list.every((entry) => textOf(recordOf(entry).id) !== ""))
  ) {
    throw platformRefusal("A menu has items, modifier_groups, categories and menus, each with an id.", 400);
  }
  const payload = { items, modifier_groups, categories, menus } as UberMenuPayload;
  // Menus have no set of their own, because no other list refers to them.
  const known = [payload.items, payload.modifier_groups, payload.categories].map(
    (list) => new Set(list.map(({ id }) => id)),
  );
  const [itemIds, groupIds, categoryIds] = known as [Set<string>, Set<string>, Set<string>];
  const linksOf = ({ modifier_group_ids }: UberItem) => modifier_group_ids?.ids ?? [];
  // Collects every reference without a target: items to groups, groups to items, categories to
  // items, menus to categories. If a category lists a and b and only a is an item, b is missing.
  const missing = [
    ...payload.items.flatMap(linksOf).filter((id) => !groupIds.has(id)),
    ...payload.modifier_groups
      .flatMap((group) => group.modifier_options)
      .flatMap(({ id }) => (itemIds.has(id) ? [] : id)),
    ...payload.categories
      .flatMap(({ entities }) => entities)
      .flatMap(({ id }) => (itemIds.has(id) ? [] : id)),
    ...payload.menus.flatMap(({ category_ids }) => category_ids).filter((id) => !categoryIds.has(id)),
  ];
  // One missing id is enough to refuse. The message names the first, in the order in which the
  // lists were searched.
  if (missing.length > 0)
    throw platformRefusal(`The menu refers to "${missing[0]}", which it does not have.`, 400);
  return { ...payload, display_options: recordOf(display_options) };
}
