/*
 * Runs the database on a real folder that is new for each test and removed after it. Queries are
 * checked in two ways: against answers worked out by hand, and against a plain filter and sort
 * over random documents. The other tests cover transactions, stored and sent values, a changed
 * list of indexes and damaged files. A test that closes the database to work on its files opens it
 * again into the shared variable, since the clean-up closes whatever is there.
 */
import { mkdtemp, readFile, rm, truncate, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openDatabase } from "./database";
import { documentText, readFields } from "./protocol/json";
import { compareDocuments, matches, readyQuery } from "./queries";
import { closeStore, openStore } from "./store/store";
import {
  type Changes,
  type Database,
  DELETE_FIELD,
  DocumentReference,
  GeoPoint,
  type Query,
  SERVER_TIME,
  Timestamp,
  type Value,
} from "./types";

let folder: string;
let database: Database;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "database-"));
  database = await openDatabase(folder);
});
afterEach(async () => {
  await database.close();
  await rm(folder, { recursive: true });
});

const ORDERS = "branches/A/orders";
/**
 * Counts minutes from a fixed moment, so that no result depends on the clock.
 */
const at = (minute: number) => Timestamp.fromMillis(1_700_000_000_000 + minute * 60_000);

test("finds what a query asks for, in its order", async () => {
  const orders: Record<string, Changes> = {
    a: { branch: "A", createdAt: at(1), total: 5, status: "new", tags: ["x", "y"], meta: { key: "k1" } },
    b: { branch: "A", createdAt: at(2), total: 7.5, status: "done", tags: ["y"] },
    c: { branch: "A", createdAt: at(3), total: "7", status: null, meta: { key: "k2" } },
    d: { branch: "B", createdAt: at(2), total: 5, status: "new", tags: [] },
    e: { branch: "A", total: -1, status: "new" },
  };
  await database.transaction((transaction) => {
    for (const [id, order] of Object.entries(orders)) transaction.set(`${ORDERS}/${id}`, order);
    // Three neighbours that no query on the orders may return: a collection below an order, a
    // branch whose name starts the same, and a collection of the same name at the root.
    transaction.set("branches/A/orders/a/notes/n", { branch: "A" });
    transaction.set("branches/AB/orders/z", { branch: "A", createdAt: at(2) });
    transaction.set("orders/z", { createdAt: at(2) });
  });
  // Joins the ids in the order of the result, so "dba" means d, then b, then a.
  const ids = (query: Omit<Query, "collection">) =>
    database
      .query({ collection: ORDERS, ...query })
      .map(({ path }) => path.slice(ORDERS.length + 1))
      .join("");
  const today: Query["where"] = [
    ["createdAt", ">=", at(1)],
    ["createdAt", "<=", at(2)],
  ];

  // Some rules behind the answers: a document without the ordered or compared field is left out,
  // so e is missing where createdAt counts. Ties go by path in the direction of the last order: b
  // and d share a time, and descending gives "cdba". Comparisons stay within one type, so total >
  // 0 skips the text "7", but sorting puts text above numbers. Null matches neither != nor not-in,
  // which leaves c out of both.
  const cases: [Omit<Query, "collection">, string][] = [
    [{}, "abcde"],
    [{ limit: 2 }, "ab"],
    [{ orderBy: [["createdAt", "desc"]] }, "cdba"],
    [{ orderBy: [["createdAt", "desc"]], limit: 3 }, "cdb"],
    [{ where: today }, "abd"],
    [{ where: today, orderBy: [["createdAt", "desc"]] }, "dba"],
    [{ where: [["branch", "==", "A"], ...today], orderBy: [["createdAt", "desc"]] }, "ba"],
    [
      {
        where: [
          ["status", "==", "new"],
          ["total", "==", 5],
        ],
      },
      "ad",
    ],
    [{ where: [["status", "==", null]] }, "c"],
    [{ where: [["status", "!=", "new"]] }, "b"],
    [{ where: [["status", "in", ["done", null]]] }, "b"],
    [{ where: [["status", "not-in", ["done"]]] }, "ade"],
    [{ where: [["total", ">", 0]] }, "adb"],
    [{ where: [["total", ">", ""]] }, "c"],
    [{ where: [["tags", "array-contains", "y"]] }, "ab"],
    [{ where: [["tags", "array-contains-any", ["x", "z"]]] }, "a"],
    [{ where: [["meta.key", "==", "k2"]] }, "c"],
    [{ orderBy: [["total", "desc"]] }, "cbdae"],
    [
      {
        orderBy: [
          ["status", "asc"],
          ["total", "desc"],
        ],
      },
      "cbdae",
    ],
  ];
  expect(cases.map(([query]) => ids(query))).toEqual(cases.map(([, expected]) => expected));
  expect(database.query({ collection: "orders", where: [["createdAt", "==", at(2)]] })).toHaveLength(1);
});

/**
 * 240 characters, so that two texts differ only after a long common start. An index that keeps
 * just the beginning of a text could not tell them apart.
 */
const LONG = "the same long beginning ".repeat(10);

test.each([1, 2, 3])("an indexed query equals reading everything, seed %i", async (seed) => {
  let state = seed;
  const randomInt = (end: number) => {
    // The same seed gives the same run, so a failure can be repeated. The product stays far below
    // 2 ** 53 and is therefore exact. A seed of 0 would stay 0 for ever.
    state = (state * 16_807) % 2_147_483_647;
    return state % end;
  };
  // All the values are worked out before one is picked, so unused ones draw random numbers too.
  // Reordering or adding calls changes everything a seed produces after them.
  const one = <T>(...values: T[]): T => values[randomInt(values.length)]!;
  const someTime = () => one(at(randomInt(20)), at(randomInt(20)), null);
  const someText = () => one<Value>("", "a", "B", "é", "\uffff", "😀", `${LONG}a`, `${LONG}b`, 7, -0, true);
  for (let step = 0; step < 40; step++) {
    await database.transaction((transaction) => {
      for (let write = 0; write < 10; write++) {
        // 400 writes share 80 ids, so most of them meet a document that is there already and has
        // index entries to replace.
        const path = `${ORDERS}/${randomInt(80)}`;
        // a text can be cut in the middle of an emoji
        const orderNumber = one(someText(), someText(), "\ud83d");
        const order: Changes = { branch: one("A", "B"), createdAt: someTime(), orderNumber };
        // About every third order lacks a field, since a missing field must also be missing from
        // the index.
        if (one(1, 2, 3) === 1) delete order[one<string>("branch", "createdAt", "orderNumber")];
        if (one(1, 2, 3) === 1) transaction.delete(path);
        else one(transaction.set, transaction.merge)(path, order);
      }
    });
    const everything = database.query({ collection: ORDERS });
    const field = one("createdAt", "orderNumber");
    const value = () => (field === "createdAt" ? someTime() : someText());
    const query: Query = {
      collection: ORDERS,
      where: [
        ...one<NonNullable<Query["where"]>>([], [["branch", "==", "A"]]),
        ...one<NonNullable<Query["where"]>>(
          [],
          [[field, "==", value()]],
          [
            [field, ">=", value()],
            [field, one("<", "<="), value()],
          ],
        ),
      ],
      orderBy: one(undefined, [[field, "asc"]], [[field, "desc"]]),
    };
    // The expected answer uses the same matches and compareDocuments as its measure, so this test
    // proves that the index agrees with them. What the operators mean is settled by the table in
    // the test before.
    const ready = readyQuery(query);
    const expected = everything
      .filter((document) => matches(ready, document))
      .sort((a, b) => compareDocuments(ready, a, b));
    expect(database.query(query), JSON.stringify(query)).toEqual(expected);
    expect(database.count(query), JSON.stringify(query)).toBe(expected.length);
  }
});

test("a transaction is carried out whole or not at all", async () => {
  const heard: string[] = [];
  // Each commit is heard as one text, its paths joined by commas, which also shows what was
  // committed together.
  database.onCommit((changes) => heard.push(changes.map(({ path }) => path).join()));
  // The three transactions start without waiting for each other, so the failing one sits between
  // two that must come through whole.
  const first = database.transaction((transaction) => {
    transaction.set("a/1", { count: 1, time: SERVER_TIME, deep: { kept: 1, gone: 2 } });
    transaction.set("a/2", {});
  });
  const failed = database.transaction((transaction) => {
    transaction.delete("a/1");
    transaction.set("a/3", { neverSeenBefore: true });
    transaction.update("a/4", {});
  });
  const last = database.transaction((transaction) => {
    // An open field leaves the stored value alone, so kept stays 1. Inside the new list there is
    // nothing to keep, and the field is just left out.
    const leftOpen = undefined as unknown as number;
    transaction.merge("a/1", { deep: { gone: DELETE_FIELD, kept: leftOpen }, more: [{ kept: 1, leftOpen }] });
    // The query sees a/1 and a/2 and gives 2. It would give 3 if a/3 had survived the failed
    // transaction.
    transaction.update("a/1", { "deep.new": { x: 1 }, count: transaction.query({ collection: "a" }).length });
  });
  await expect(failed).rejects.toThrow("There is no document a/4 to update.");
  await Promise.all([first, last]);

  // nobody else has to start anew for it
  await database.transaction((transaction) => transaction.merge("a/1", { deep: { kept: 1 }, count: 2 }));

  const { fields, updateTime } = database.get("a/1")!;
  expect(fields).toStrictEqual({
    count: 2,
    time: expect.any(Timestamp),
    deep: { kept: 1, new: { x: 1 } },
    more: [{ kept: 1 }],
  });
  expect(updateTime).toEqual(database.time());
  // Neither the failed transaction nor the last merge, which changes no value, is announced.
  expect(heard).toEqual(["a/1,a/2", "a/1"]);
});

test("every kind of value comes back as it was, from the disk and over the wire", async () => {
  // Chosen for their edges: whole numbers beyond 2 ** 53, times before 1970, a zero character in a
  // text, a field name with dots and backticks, and one that every plain object inherits.
  const values = {
    numbers: [0, -1, 2 ** 53 - 1, 2 ** 60, 0.1, Number.NaN, Number.POSITIVE_INFINITY],
    times: [new Timestamp(1_700_000_000, 123_456_000), new Timestamp(-2, 999_999_000), new Timestamp(0, 0)],
    others: [null, true, "", "😀 \u0000", new DocumentReference("a/b"), new GeoPoint(1.5, -2)],
    bytes: new Uint8Array([0, 255]),
    record: { "with dots.and `ticks`": {}, constructor: [] },
  };
  await database.transaction((transaction) => transaction.set("a/b", values));
  const stored = database.get("a/b")!;
  // The store gives bytes back as a Buffer, so the expected bytes are turned into one.
  expect(stored.fields).toEqual({ ...values, bytes: Buffer.from(values.bytes) });
  expect(readFields("root", JSON.parse(documentText("root", stored)))).toEqual(values);
});

test("a new index also finds what was stored before it", async () => {
  await database.transaction((transaction) => transaction.set(`${ORDERS}/a`, { orderNumber: "7" }));
  await database.close();
  const store = await openStore(folder);
  // Leaves the folder as if its indexes had been made from another list: no entries, and a record
  // that names a different field. Opening it has to build the entries anew from the documents.
  await store.entries.clearAsync();
  await store.about.put("indexes", { "orders(oldField)": 1 });
  await closeStore(store);

  database = await openDatabase(folder);
  expect(database.query({ collection: ORDERS, where: [["orderNumber", "==", "7"]] })).toHaveLength(1);
});

test.each([
  ["cut off", (file: string) => truncate(file, 40_000)],
  ["overwritten", (file: string) => writeFile(file, "x".repeat(50_000), { flag: "r+" })],
  ["emptied", (file: string) => truncate(file, 0)],
])("a data file that was %s is reported and left alone", async (_, damage) => {
  // Enough orders to make the file longer than the part that is cut off or overwritten.
  await database.transaction((transaction) => {
    for (let id = 0; id < 500; id++) transaction.set(`${ORDERS}/${id}`, { orderNumber: String(id) });
  });
  await database.close();
  const file = join(folder, "data.mdb");
  const sound = await readFile(file);
  await damage(file);
  // Taken after the damage and compared after the refused opening, so even a well-meant repair
  // would fail the test.
  const damaged = await readFile(file);
  await expect(openDatabase(folder)).rejects.toThrow(/data file is (damaged|gone)/);
  expect(damaged.equals(await readFile(file))).toBe(true);

  // With the sound bytes back the folder opens with all its orders, which shows that the refusal
  // left nothing behind.
  await writeFile(file, sound);
  database = await openDatabase(folder);
  expect(database.query({ collection: ORDERS })).toHaveLength(500);
});
