/*
 * Reads and edits menu cards and sets the payment state of orders, each call checking its
 * arguments before it touches the cloud. Reading prefers the menu state already held and falls
 * back to the older document. Both writes run in a transaction that reads the document first, so
 * they build on what it holds at that moment. The menu functions take the branch from the device's
 * context, while an order is found by its id alone and then compared with the signed-in account.
 */
import { type DocumentData, doc, serverTimestamp, type Transaction } from "firebase/firestore";
import { readNumber } from "../../../base/money";
import { isRecord, recordOf, textOf, wordOf } from "../../../base/text";
import { changeTogether } from "../../cloud/branch";
import { getCloud } from "../../cloud/client";
import { isRefused } from "../../cloud/rules/refused";
import { getRestaurantContext } from "../../identity/context";
import { legacyMenuPathFor, readDocument } from "../documents";
import { getMenuState } from "../menus";
import { extractMenu } from "../rules/menu-bundle";
import type { MenuCard, MenuCategory, MenuData, MenuSubmenu } from "../rules/menu-types";

/**
 * The menu and the orders as the restaurant's older applications know them. They read the menu that this device has; they
 * change the one that the branch had before it had views, and mark the payment of orders that stand outside the branches.
 */

type Submenus = Record<string, MenuSubmenu>;

export async function getMenuItems(
  restaurantId: string,
): Promise<{ items: MenuCard[]; categories: MenuCategory[] }> {
  validateRestaurant(restaurantId);
  const { branch } = getRestaurantContext();
  const shown = getMenuState({ branch });
  // The older document is read only when there is no menu state for the branch; an empty state
  // still counts as one.
  const { kioskMenuData: main = {}, kioskSubmenus = {} } = shown ?? (await readOlderMenu(branch));
  return { items: itemsOf(main, kioskSubmenus), categories: main.categories ?? [] };
}

async function readOlderMenu(branch: string) {
  const menu = (await readDocument(legacyMenuPathFor(branch))).data();
  return extractMenu(menu ?? {});
}

/** Menus without a list of all cards have them in their submenus alone. */
function itemsOf({ cards }: MenuData, submenus: Submenus): MenuCard[] {
  // An empty list counts as a list too: the result is then empty, and the submenus are not
  // searched.
  if (Array.isArray(cards)) return cards;
  return Object.values(submenus).flatMap((submenu) => listOf(submenu?.cards).filter(isRecord));
}

const listOf = <Entry>(list: Entry[] | undefined): Entry[] => (Array.isArray(list) ? list : []);

const NUMBERS = ["basePrice", "displayOrder", "price", "receiptFontScale"];
/**
 * Other names are dropped without an error. "id" is not among them, and withChange relies on that:
 * it looks the card up by the same id after the change.
 */
const ALLOWED_MENU_UPDATE_FIELDS = new Set([
  ...["name", "title", "basePrice", "price", "description", "categoryId", "category", "displayOrder"],
  ...["isActive", "imageUrl", "options", "modifierGroups", "taxCategory", "tags", "locationId", "menuPath"],
  ...["behavior", "targetSubmenuId", "prep", "printToKitchen", "receiptFontScale", "position", "style"],
]);

/** Changes the card wherever it stands in the older menu, over what others have made of that menu meanwhile. */
export async function updateMenuItem(
  restaurantId: string,
  itemId: string,
  updates: Record<string, unknown>,
): Promise<{ item: MenuCard }> {
  validateRestaurant(restaurantId);
  const id = textOf(itemId);
  if (id === "") throw new Error("itemId is required");
  if (!isRecord(updates)) throw new Error("updates must be an object.");
  const changes = sanitizeMenuUpdates(updates);
  const { branch } = getRestaurantContext();
  const path = legacyMenuPathFor(branch);
  // Firestore can run this function again when the document changes meanwhile, so the menu is read
  // and patched inside it, and nothing from an earlier run is kept.
  const item = await changeTogether(async (transaction) => {
    const reference = doc(getCloud().database, path);
    const menu = withChange((await transaction.get(reference)).data() ?? {}, id, changes);
    const { kioskMenuData, kioskSubmenus } = menu;
    transaction.update(reference, { kioskMenuData, kioskSubmenus, updatedAt: serverTimestamp() });
    return menu.item;
  });
  return { item };
}

/**
 * Patches the card in the main list and in each submenu that holds it. With card "a" in the list
 * and in two submenus, three copies get the change. A menu without a main list gets one here,
 * gathered from its submenus.
 */
function withChange(menustate: DocumentData, id: string, changes: Partial<MenuCard>) {
  const { kioskMenuData: main = {}, kioskSubmenus = {} } = extractMenu(menustate);
  const patch = (cards: readonly MenuCard[]) => {
    const at = cards.findIndex((card) => textOf(card?.id) === id);
    // Copies the list instead of changing it; undefined tells the caller that the card is not in
    // it, so that submenu is passed on as it was.
    return at < 0 ? undefined : cards.with(at, { ...cards[at]!, ...changes });
  };
  const cards = patch(itemsOf(main, kioskSubmenus));
  const item = cards?.find((card) => textOf(card?.id) === id);
  if (!cards || !item) throw new Error("Menu item not found.");
  const submenus = Object.entries(kioskSubmenus).map(([name, submenu]) => {
    const changed = patch(listOf(submenu?.cards));
    return [name, changed ? { ...submenu, cards: changed } : submenu];
  });
  const changedSubmenus: Submenus = Object.fromEntries(submenus);
  return { item, kioskMenuData: { ...main, cards }, kioskSubmenus: changedSubmenus };
}

function sanitizeMenuUpdates(updates: Record<string, unknown>): Partial<MenuCard> {
  // Firestore refuses undefined as a field's value, so such entries go; null stays, and for a
  // field outside NUMBERS it is written as it is.
  const allowed = Object.entries(updates).filter(
    ([name, value]) => ALLOWED_MENU_UPDATE_FIELDS.has(name) && value !== undefined,
  );
  return Object.fromEntries(
    allowed.map(([name, value]) => {
      if (!NUMBERS.includes(name)) return [name, value];
      const number = readNumber(value);
      // Thrown before the transaction begins, so one bad number leaves the whole card unchanged.
      if (number === undefined) throw new Error(`${name} must be a number.`);
      return [name, number];
    }),
  );
}

const VALID_PAYMENT_STATUSES = ["pending", "paid", "void", "refunded"];

/** Of an order in the older collection, outside the branches. */
export async function updateOrderPayment(
  restaurantId: string,
  orderId: string,
  payment: { paymentStatus: string; paymentType?: string | undefined },
): Promise<{ success: true }> {
  validateRestaurant(restaurantId);
  const id = textOf(orderId);
  if (id === "") throw new Error("orderId is required");
  const paymentStatus = wordOf(payment.paymentStatus);
  if (paymentStatus === "") throw new Error("paymentStatus is required");
  if (!VALID_PAYMENT_STATUSES.includes(paymentStatus)) {
    throw new Error(`Invalid payment status "${paymentStatus}".`);
  }
  const { auth, database } = getCloud();
  // Shared by both ways of finding out: the comparison inside the transaction, and a refusal by
  // the cloud itself.
  const foreign = new Error("Cannot modify orders from another restaurant.");
  const change = async (transaction: Transaction) => {
    const reference = doc(database, "orders", id);
    const order = (await transaction.get(reference)).data();
    if (!order) throw new Error("Order not found.");
    // any account could name another one
    if ([restaurantId, order.restaurantId].some((owner) => owner !== auth.currentUser?.uid)) {
      // With nobody signed in the uid is undefined, which no checked restaurantId equals, so that
      // case ends here too.
      throw foreign;
    }
    // A payment type that is not given keeps the order's own, and an order without one gets null,
    // as Firestore takes no undefined. For an order with "card", a call with only "paid" leaves
    // "card" in place.
    transaction.update(reference, {
      paymentStatus,
      paymentType: payment.paymentType ?? recordOf(order).paymentType ?? null,
      paymentUpdatedBy: "kiosk-core-local",
      updatedAt: serverTimestamp(),
    });
  };
  // Only a refusal is reworded; other errors, such as "Order not found.", reach the caller as they
  // are.
  await changeTogether(change).catch((error) => {
    // the cloud shows nobody else's
    throw isRefused(error) ? foreign : error;
  });
  return { success: true };
}

/**
 * Takes unknown because callers outside TypeScript can pass anything. It checks the form alone;
 * whose id it is gets compared in updateOrderPayment.
 */
function validateRestaurant(restaurantId: unknown): void {
  if (typeof restaurantId !== "string" || restaurantId.trim() === "") {
    throw new Error("restaurantId is required and must be a string.");
  }
}
