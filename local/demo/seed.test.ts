/*
 * Seeds a database in a temporary folder once and checks what came out: that a second seeding
 * gives the same orders, that the sums of the orders agree, and that ids which are referred to
 * exist. The database and the sorted orders are shared by the tests, which only read them. The
 * second seeding gets a database of its own beside the first.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { toCents } from "../../src/base/money";
import { byName, type Fields, joinMenu } from "../../src/services/menu/rules/cards/join";
import type { QuickCustomization, QuickItem } from "../../src/services/menu/rules/menu-types";
import type { OrderDoc, OrderItem, StoredPathEntry } from "../../src/services/orders/rules/order-document";
import { openDatabase } from "../database/database";
import type { Database } from "../database/types";
import type { Ticket } from "./orders/ticket";
import { seedDemo } from "./seed";

/**
 * Months count from zero, so 2 is March. The order numbers expected below begin with this day, so
 * they change with it.
 */
const NOW = new Date(2026, 2, 10, 18, 30).getTime();
const branch = "branches/ZEL_MAIN";
let folder: string;
let database: Database;
let orders: Ticket[];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "demo-"));
  database = await openDatabase(join(folder, "one"));
  await seedDemo({ database, now: NOW });
  orders = readOrders(database);
});
// The database is closed before the folder that holds its files is removed.
afterAll(async () => {
  await database.close();
  await rm(folder, { recursive: true });
});

/**
 * The id is the last part of the path and is set after the fields, so it wins over a stored field
 * of that name. The default database is looked up at each call, after beforeAll has opened it.
 */
function read<Content>(collection: string, from = database): (Content & { id: string })[] {
  return from.query({ collection: `${branch}/${collection}` }).map(({ path, fields }) => ({
    ...(fields as Content),
    id: path.slice(path.lastIndexOf("/") + 1),
  }));
}
/**
 * Sorted by number because the ids are random: two databases can be compared entry by entry only
 * in an order that both share.
 */
const readOrders = (from: Database) =>
  read<OrderDoc>("orders", from).sort((one, other) =>
    String(one.orderNumber).localeCompare(String(other.orderNumber)),
  ) as Ticket[];

test("the same restaurant comes out every time", async () => {
  const other = await openDatabase(join(folder, "other"));
  await seedDemo({ database: other, now: NOW });
  expect(withoutChance(readOrders(other))).toEqual(withoutChance(orders));
  await other.close();
});

/** The cloud gives orders and lines random ids; here they go by the order's number. */
function withoutChance(all: Ticket[]): unknown {
  // Built from the same list that is rewritten, so each database's ids are replaced by its own
  // order numbers.
  const numbers = new Map(all.map(({ id, orderNumber }) => [id as string, String(orderNumber)]));
  const text = JSON.stringify(all).replace(/line_[0-9a-f-]{36}/g, "line");
  // Links between orders are replaced as well and so are still compared. Another run of twenty
  // such characters stays as it is.
  return JSON.parse(text.replace(/[a-z0-9]{20}/g, (id) => numbers.get(id) ?? id));
}

test("every order adds up, but for those that the check of the orders is to find", () => {
  expect(orders.length).toBeGreaterThan(700);
  // Sums are compared in cents, since fractions such as 0.1 + 0.2 do not come out exact.
  const wrong = orders.filter((order) => {
    const { subtotal = 0, discountAmount = 0, tax = 0, total = 0, serviceFeesTotal = 0 } = order;
    const lines = (order.items ?? []).reduce(
      (sum, item) => sum + (item.voided ? 0 : toCents(item.totalPrice ?? 0)),
      0,
    );
    // With a subtotal of 20, a discount of 2, tax of 1.44 and fees of 0.50, the total has to be
    // 19.94.
    const due = subtotal - discountAmount + tax + serviceFeesTotal;
    const isSettled = toCents(order.amountPaid ?? 0) === toCents(total);
    // The signs of subtotal and lines are ignored, so -12 agrees with lines worth 12. An order
    // with a total above zero has to be marked paid exactly when the amount paid equals the total.
    return (
      Math.abs(toCents(subtotal)) !== Math.abs(lines) ||
      toCents(due) !== toCents(total) ||
      (total > 0 && (order.paymentStatus === "paid") !== isSettled)
    );
  });
  const numbers = wrong.map(({ orderNumber }) => orderNumber);
  expect(numbers).toEqual(["20260310-002", "20260310-005", "20260310-009", "20260310-012"]);
});

test("everything that is named exists", () => {
  const items = read<QuickItem>("views/main/menu/menustate/m2QuickItems");
  const groups = read<QuickCustomization>("views/main/menu/menustate/m2QuickCustomizations");
  const documents = read<Fields>("views/kiosk/menu").map(({ id, ...fields }) => ({ id, fields }));
  const cardMenu = joinMenu(byName(documents));
  const submenus = Object.values(cardMenu.kioskSubmenus);
  const cards = submenus.flatMap((submenu) => submenu.cards ?? []);
  // Holds the ids in the forms in which order lines store them: an option counts together with its
  // group or choice, as in "group:option", not by its own id alone.
  const known = new Set([
    "__note__",
    ...Object.keys(cardMenu.kioskSubmenus),
    ...[...items, ...cards, ...orders, ...read("devices"), ...read("views")].map(({ id }) => id),
    ...groups.flatMap(({ id, options = [] }) =>
      options.flatMap((option) => [`${id}:${option.id}`, `default_off_${id}__${option.id}`]),
    ),
    ...cards.flatMap(({ id, choiceKey, options }) => [
      `default_off_${id}`,
      ...(options ?? []).map((option) => `choice:${choiceKey}:${option.id}`),
    ]),
  ]);
  // Gathers the references from the menu and the orders. Fields left out are dropped at the end,
  // but a null would stay and be reported as unknown.
  const named = [
    ...[...items, ...groups].flatMap(({ parentIds = [] }) => parentIds),
    ...[...cards, ...(cardMenu.kioskMenuData.categories ?? [])].flatMap(({ submenuId }) => submenuId ?? []),
    ...orders.flatMap(({ items: lines = [], ...order }) => [
      ...lines.flatMap(({ itemId, path = [] }: OrderItem) => [
        itemId,
        ...path.map((entry) => (entry as StoredPathEntry).id),
      ]),
      ...[order.deviceId, order.viewId, order.orderId, order.parentOrderId, order.mergedIntoOrderId],
      ...[order.splitInto, order.mergedFrom, order.refundTicketIds].flat(),
    ]),
  ].filter((id) => id !== undefined);
  // Without this, a collection that is read under a wrong path would give an empty list, and the
  // next check would pass.
  expect(named.length).toBeGreaterThan(5_000);
  expect(named.filter((id) => !known.has(id))).toEqual([]);
});
