/*
 * Links a branch to its OrderOut account and matches the account's menu items to the branch's
 * cards. The account document holds the salted hash of the key and the item ids of the last sync;
 * the branch's settings hold the chosen place, menu and view. Listing and syncing go through
 * openAccount, so they need a key in the request or one stored earlier. Syncing also needs
 * orderOutMenuId and thirdPartyViewId in the settings, and pairs items with cards by their exact
 * names.
 */
import { readFlag, recordOf, textOf } from "../../../src/base/text";
import { branchSettingsPath } from "../../../src/services/cloud/rules/branch-settings";
import { byName, joinMenu } from "../../../src/services/menu/rules/cards/join";
import { listCards } from "../../../src/services/menu/rules/prices";
import { hashSecret, LONGEST_SECRET, makeSalt, ORDER_OUT_ACCOUNTS } from "../../auth/secrets";
import { type Fields, type Reader, SERVER_TIME } from "../../database/types";
import { ORDER_OUT_MENUS, ORDER_OUT_PLACES } from "../../demo/order-out";
import { type CallableFunctions, type FunctionContext, Refusal } from "../types";
import { channelBranchOf, platformRefusal } from "./caller";

/**
 * One document a branch, shared by the key and the sync. Both write with merge, as each owns other
 * fields of it.
 */
const accountPath = (branch: string) => `${ORDER_OUT_ACCOUNTS}/${branch}`;

/** Whoever has a key has the account of the demo's restaurant there. A key of fewer signs is not one of theirs. */
const SHORTEST_KEY = 8;

/** OrderOut brings the orders of many platforms. The key of its account is never told again. */
export const orderOutFunctions: CallableFunctions = {
  // Only reads. Without a stored hash the answer is the flag alone, so no place or address is told
  // before a key is there.
  getOrderOutSetupStatus(data, context) {
    const branch = channelBranchOf(data, context);
    const account = context.database.get(accountPath(branch))?.fields;
    if (!account?.hash) return { apiKeyConfigured: false };
    const settings = context.database.get(branchSettingsPath(branch))?.fields ?? {};
    // An id that fits no place falls back to the first one. Id and address are then taken from the
    // same place and cannot disagree.
    const chosen = ORDER_OUT_PLACES.find(({ id }) => id === settings.orderOutPosRestaurantId);
    const { id, address } = chosen ?? ORDER_OUT_PLACES[0]!;
    return {
      apiKeyConfigured: true,
      posRestaurants: ORDER_OUT_PLACES,
      posRestaurantId: id,
      deliveryRestaurantAddress: address,
      ...(readFlag(settings.onlineOrderDeliveryEnabled) && { deliveryAddressBias: { addressLine: address } }),
    };
  },

  // The key is checked before the costly hashing, and the hash is ready before the transaction
  // begins. Only salt and hash are stored, so nothing here can give the key back later; a new key
  // gets a new salt.
  async setOrderOutApiKeySecure(data, context) {
    const branch = channelBranchOf(data, context);
    const key = readKey(data.apiKey);
    const salt = makeSalt();
    const hash = await hashSecret(key, salt);
    await context.database.transaction((transaction) =>
      transaction.merge(accountPath(branch), { salt, hash }),
    );
    return {};
  },

  // Lists the menus, but also writes: the first place becomes the branch's orderOutRestaurantId
  // each time this is called.
  async orderOutListMenus(data, context) {
    const branch = openAccount(data, context);
    await context.database.transaction((transaction) => {
      const { id } = ORDER_OUT_PLACES[0]!;
      transaction.merge(branchSettingsPath(branch), { orderOutRestaurantId: id, updatedAt: SERVER_TIME });
    });
    return {
      menus: ORDER_OUT_MENUS.map(({ id, name, description, items }) => {
        // Different categories in the order in which items first name them. Items in Pizza,
        // Drinks, Pizza give a categoryCount of 2 and the sample Pizza, Drinks.
        const categories = [...new Set(items.map(({ category }) => category))];
        return {
          id,
          name,
          description,
          channels: ["Uber Eats", "DoorDash"],
          menuTitles: [name],
          itemCount: items.length,
          categoryCount: categories.length,
          categorySample: categories.slice(0, 3),
        };
      }),
    };
  },

  // Settings, cards and the earlier ids are read in the same transaction that writes the new ones,
  // so the counts in the answer belong to what is stored.
  orderOutSyncMenuIds(data, context) {
    const branch = openAccount(data, context);
    return context.database.transaction((transaction) => {
      const settings = transaction.get(branchSettingsPath(branch))?.fields ?? {};
      const menu = ORDER_OUT_MENUS.find(({ id }) => id === settings.orderOutMenuId);
      if (!menu) throw platformRefusal("This account has no such menu. Load the menus and choose one.", 404);
      const viewId = textOf(settings.thirdPartyViewId);
      // The view's id becomes a segment of a collection path in namesOf. A slash would add
      // segments and lead to another place in the database.
      if (viewId === "" || viewId.includes("/"))
        throw new Refusal("invalid-argument", "Please select a view first.");

      // Each name with its different card ids, in the order of namesOf. Cola with c1, Cola with c2
      // and again Cola with c1 give Cola the list c1, c2: the repeated card counts once.
      const cards = new Map<string, string[]>();
      for (const { name, id } of namesOf(transaction, branch, viewId)) {
        cards.set(name, [...new Set([...(cards.get(name) ?? []), id])]);
      }
      // Card ids by item id, as the last sync of this same menu left them. They must be read
      // before the merge below, or nothing would ever count as updated.
      const known = recordOf(recordOf(transaction.get(accountPath(branch))?.fields.externalData)[menu.id]);
      // The first card of a name wins, and an item without a card is left out. If a was stored
      // with c1, and now a finds c1 and b finds c2, then matchedCount is 2, updatedCount 1 and
      // unchangedCount 1.
      const found = menu.items.flatMap((item) => {
        const [cardId] = cards.get(item.name) ?? [];
        return cardId === undefined ? [] : { id: item.id, cardId, isNew: known[item.id] !== cardId };
      });
      // Uses the same names as the search above, so matchedCount and unmatchedCount add up to
      // totalOrderOutItems.
      const unmatched = menu.items.filter(({ name }) => !cards.has(name));
      const external = Object.fromEntries(found.map(({ id, cardId }) => [id, cardId]));
      transaction.merge(accountPath(branch), { externalData: { [menu.id]: external } });
      transaction.merge(branchSettingsPath(branch), { orderOutIdsLastSyncAt: SERVER_TIME });
      return {
        totalOrderOutItems: menu.items.length,
        matchedCount: found.length,
        updatedCount: found.filter(({ isNew }) => isNew).length,
        unchangedCount: found.filter(({ isNew }) => !isNew).length,
        unmatchedCount: unmatched.length,
        unmatchedSample: unmatched.slice(0, 20).map(({ name, category }) => ({ name, category })),
        duplicateNameSamples: menu.items.flatMap(({ name }) =>
          (cards.get(name)?.length ?? 0) > 1 ? name : [],
        ),
      };
    });
  },
};

/**
 * Takes lengths from SHORTEST_KEY to LONGEST_SECRET, both included: seven signs are refused, eight
 * pass. Throws instead of returning an empty key, so callers need no check of their own.
 */
function readKey(sent: unknown): string {
  const key = textOf(sent);
  if (key.length >= SHORTEST_KEY && key.length <= LONGEST_SECRET) return key;
  throw platformRefusal("This API key is not valid.", 401);
}

/** With the key that was sent, else with the stored one. */
function openAccount(data: Fields, context: FunctionContext): string {
  // The branch is settled first, since the account is looked up by it. An empty key in the request
  // counts as none, and then a stored hash is required.
  const branch = channelBranchOf(data, context);
  const account = context.database.get(accountPath(branch))?.fields;
  if (textOf(data.apiKey) !== "") readKey(data.apiKey);
  else if (!account?.hash)
    throw platformRefusal("There is no API key yet. Enter the one of your account.", 401);
  return branch;
}

/** Everything that the view sells, by its name, the first first. */
function namesOf(reader: Reader, branch: string, viewId: string): { name: string; id: string }[] {
  // The order of the result matters: orderOutSyncMenuIds takes the first id of a name. Quick items
  // come before the cards of the menu, so they win when both have the same name.
  const collection = `branches/${branch}/views/${viewId}/menu`;
  const documents = reader
    .query({ collection })
    .map(({ path, fields }) => ({ id: path.split("/").at(-1)!, fields }));
  const quick = reader
    .query({ collection: `${collection}/menustate/m2QuickItems` })
    .map(({ fields }) => fields);
  const sold = [...quick, ...listCards(joinMenu(byName(documents)))].map(recordOf);
  return sold.flatMap((card) => {
    // The title goes before the name. A card that lacks both, or has no id, is dropped, as it
    // could not be matched.
    const [name, id] = [textOf(card.title) || textOf(card.name), textOf(card.id)];
    return name === "" || id === "" ? [] : { name, id };
  });
}
