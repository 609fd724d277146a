/*
 * Takes the same measurements on a small and on a large database, each new in a temporary folder,
 * and prints two blocks whose figures can be compared one by one. A round fills the database,
 * looks at the memory before any query has run, then reads, writes and at last lets 50 screens
 * listen. The listeners come last because they stay attached and would slow down the other writes.
 * The orders that are looked up or written are among the first 1,000, which exist in both sizes.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openDatabase } from "../local/database/database";
import { createListeners } from "../local/database/protocol/listen";
import { type Changes, type Database, type Query, SERVER_TIME, Timestamp } from "../local/database/types";
import { DAY } from "../src/base/time";

/** The document database with the orders of a week and of more than a year; nothing may grow with them. */

const ORDERS_A_DAY = 250;
const SCREENS = 50;
const ORDERS = "branches/A/orders";
/**
 * Midnight in UTC, not in local time.
 */
const today = Math.floor(Date.now() / DAY) * DAY;

/**
 * Today's orders as a screen asks for them in the protocol. There is no upper bound as in
 * `todaysOrders`, yet both find the same, since no order is later than today. Parent and
 * collection have to name the same place as `ORDERS`.
 */
const LISTEN = {
  database: "projects/bench/databases/(default)",
  addTarget: {
    targetId: 2,
    query: {
      parent: "projects/bench/databases/(default)/documents/branches/A",
      structuredQuery: {
        from: [{ collectionId: "orders" }],
        where: {
          fieldFilter: {
            field: { fieldPath: "createdAt" },
            op: "GREATER_THAN_OR_EQUAL",
            value: { timestampValue: new Date(today).toISOString() },
          },
        },
        orderBy: [{ field: { fieldPath: "createdAt" }, direction: "DESCENDING" }],
      },
    },
  },
};

for (const count of [1_000, 100_000]) {
  const folder = mkdtempSync(join(tmpdir(), "bench-"));
  const database = await openDatabase(folder);
  const filling = await milliseconds(() => fill(database, count));
  const held = memory();

  const orders = database.query(todaysOrders()).length;
  const reading = await average(20, () => void database.query(todaysOrders()));
  const finding = await average(200, (n) => void database.query(byClientId(n)));
  // One write after another, each waiting until the one before is stored.
  const writing = await average(300, (n) => write(database, n));
  // All 1,000 are begun before the first is awaited, as if they came from many screens. Orders 0
  // to 999 are there in the small round too.
  const together = await milliseconds(() => Promise.all(numbers(1_000).map((n) => write(database, n))));
  const following = await follow(database);

  console.log(`
  ${count.toLocaleString("en")} orders
    stored in batches            ${Math.round((count / filling) * 1_000).toLocaleString("en")} a second
    memory without the data file ${held} MB
    today's ${orders} orders read     ${reading.toFixed(1)} ms
    one order found by a field   ${finding.toFixed(2)} ms
    a write, until it is safe    ${writing.toFixed(2)} ms
    writes of many screens       ${Math.round((1_000 / together) * 1_000).toLocaleString("en")} a second
    ${SCREENS} screens open their board  ${following.opening.toFixed(0)} ms
    a change told to ${SCREENS} screens  ${following.telling.toFixed(2)} ms more than a write`);
  // Closed first, so that its files are no longer in use when the folder goes.
  await database.close();
  rmSync(folder, { recursive: true });
}

async function fill(database: Database, count: number): Promise<void> {
  // Stores whole batches of 500, so `count` has to be a multiple of that: 1,000 orders take two
  // transactions, 100,000 take 200.
  for (let done = 0; done < count; done += 500) {
    await database.transaction((transaction) => {
      for (const n of numbers(500)) transaction.set(`${ORDERS}/order-${done + n}`, order(done + n));
    });
  }
}

function write(database: Database, n: number): Promise<void> {
  // The server's time makes each write a real change, even for an order that is already paid, so
  // the listeners have something to tell every time.
  const change: Changes = { paymentStatus: "paid", updatedAt: SERVER_TIME };
  return database.transaction((transaction) => transaction.update(`${ORDERS}/order-${n}`, change));
}

/** What it costs that many screens follow today's orders. */
async function follow(database: Database): Promise<{ opening: number; telling: number }> {
  // The same 100 writes as below, but with nobody listening; the difference is the cost of
  // telling. Orders 0 to 99 are all of today, so every write concerns every screen.
  const alone = await average(100, (n) => write(database, n));
  // Everything may be read and written, so the figures hold no work of real access rules.
  const listen = createListeners(database, { mayRead: () => true, mayWrite: () => true });
  let heard = 0;
  const fail = (error: unknown) => {
    throw error;
  };
  const till = { uid: "till", email: "", claims: {}, branches: [] };
  const screens = numbers(SCREENS).map(() => listen({ send: () => heard++, fail }, () => till));
  const opening = await milliseconds(() => {
    for (const screen of screens) void screen.receive(LISTEN);
  });
  // Forgets the answers to the opening, so that only messages about the writes are counted.
  heard = 0;
  const followed = await average(100, (n) => write(database, n));
  // Each write has to reach each screen exactly once, 5,000 messages in all; otherwise the time
  // would stand for less or more work than it says.
  if (heard !== 100 * SCREENS) throw new Error(`${heard} messages were heard instead of ${100 * SCREENS}.`);
  return { opening, telling: followed - alone };
}

function todaysOrders(): Query {
  return {
    collection: ORDERS,
    where: [
      ["createdAt", ">=", Timestamp.fromMillis(today)],
      ["createdAt", "<=", Timestamp.fromMillis(today + DAY - 1)],
    ],
    orderBy: [["createdAt", "desc"]],
  };
}

function byClientId(n: number): Query {
  return { collection: ORDERS, where: [["clientOrderId", "==", `loc_${n}`]], limit: 1 };
}

/** The newest come first, so that today's are the same however many are stored. */
function order(n: number): Changes {
  // 250 orders a day, 200 seconds apart. Order 251 is from yesterday, 200 seconds after midnight;
  // the last of a day comes at 13:50. So 1,000 orders fill four days and 100,000 fill 400.
  const createdAt = today - Math.floor(n / ORDERS_A_DAY) * DAY + (n % ORDERS_A_DAY) * 200_000;
  return {
    branch: "A",
    clientOrderId: `loc_${n}`,
    orderNumber: `${new Date(createdAt).toISOString().slice(0, 10).replaceAll("-", "")}-${n % ORDERS_A_DAY}`,
    displayNumber: String(n % ORDERS_A_DAY),
    customerPhone: `+1555${String(n % 5_000).padStart(7, "0")}`,
    customerPhoneNormalized: `+1555${String(n % 5_000).padStart(7, "0")}`,
    customerName: "Ann",
    orderType: "walkin",
    orderStatus: "NEW",
    paymentStatus: "pending",
    paymentType: "pay_later",
    subtotal: 46.73,
    tax: 3.27,
    total: 50,
    createdAt: Timestamp.fromMillis(createdAt),
    updatedAt: Timestamp.fromMillis(createdAt),
    items: numbers(5).map((line) => ({
      lineId: `line-${n}-${line}`,
      itemId: `itm_${line}`,
      name: "Chicken plate with rice",
      quantity: 1,
      totalPrice: 9.35,
      path: [
        { id: "sauce", label: "Garlic sauce", price: 0.5, fontScale: 100, isDefault: false },
        { id: "side", label: "No onion", price: 0, fontScale: 100, isDefault: false },
      ],
    })),
    payments: [],
  };
}

function numbers(count: number): number[] {
  return Array.from({ length: count }, (_, n) => n);
}

async function milliseconds(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function average(times: number, work: (n: number) => unknown): Promise<number> {
  const all = await milliseconds(async () => {
    // Strictly one after another, so the result is the time of a single call and not of calls that
    // overlap.
    for (const n of numbers(times)) await work(n);
  });
  return all / times;
}

/** In megabytes. Linux tells the program's own memory from the files that are mapped into it. */
function memory(): number {
  // Node has this function only when started with `--expose-gc`; without it, garbage still counts
  // as memory.
  globalThis.gc?.();
  // Only Linux has this file; elsewhere reading it throws. The figure in it is in kilobytes: 51200
  // gives 50.
  const own = /RssAnon:\s+(\d+)/.exec(readFileSync("/proc/self/status", "utf8"))?.[1];
  return Math.round(Number(own) / 1_024);
}
