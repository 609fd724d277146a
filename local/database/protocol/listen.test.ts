import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openDatabase } from "../database";
import type { Database } from "../types";
import { createListeners } from "./listen";

const NAME = "projects/p/databases/(default)";
const till = { uid: "till", email: "", claims: {}, branches: ["A"] };

let folder: string;
let database: Database;
let listen: ReturnType<typeof createListeners>;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "listen-"));
  database = await openDatabase(folder);
  listen = createListeners(database, { mayRead: () => true, mayWrite: () => true });
});
afterEach(async () => {
  await database.close();
  await rm(folder, { recursive: true });
});

/** A screen that follows the orders whose status is as asked for. */
function follow(op: string, hear?: () => never) {
  const heard: string[] = [];
  const send = (texts: string[]) => void heard.push(...texts);
  const screen = listen(
    {
      send: (texts) => (heard.length > 0 && hear ? hear() : send(texts)),
      fail: (error) => send([`failed: ${error}`]),
    },
    () => till,
  );
  const where = { fieldFilter: { field: { fieldPath: "status" }, op, value: { stringValue: "new" } } };
  const query = {
    parent: `${NAME}/documents/branches/A`,
    structuredQuery: { from: [{ collectionId: "orders" }], where },
  };
  void screen.receive({ database: NAME, addTarget: { targetId: 2, query } });
  return heard;
}

const takeOrder = (id: string) =>
  database.transaction((transaction) => transaction.set(`branches/A/orders/${id}`, { status: "new" }));

test("no screen keeps the others from hearing of a new order", async () => {
  const odd = ["IN", "NOT_IN", "ARRAY_CONTAINS_ANY"].map((op) => follow(op));
  const broken = follow("EQUAL", () => {
    throw new Error("out of order");
  });
  const sound = follow("EQUAL");
  await takeOrder("1");
  for (const heard of odd) expect(heard.join()).toContain("needs a list");
  expect(broken.at(-1)).toBe("failed: Error: out of order");
  expect(sound.join()).toContain("orders/1");
});
