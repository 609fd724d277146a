/*
 * Runs the listeners on a real database in a temporary folder, with the real access rules. A test
 * plays one or more screens through follow(), which asks for a query and returns the list of texts
 * that the screen hears, then commits changes and searches that list. The database and its
 * listeners are shared variables, since some tests close the database and open it again. Whatever
 * these hold at the end is closed and deleted, so a test must leave an open database and its
 * folder behind.
 */
import { cp, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HOUR } from "../../../src/base/time";
import { decidesAccess, mayRead, mayWrite } from "../../access/rules";
import { openDatabase } from "../database";
import type { Database } from "../types";
import { compareTimes } from "../values";
import { createListeners } from "./listen";

const NAME = "projects/p/databases/(default)";
const till = { uid: "till", email: "", claims: {}, branches: ["A"] };

let folder: string;
let database: Database;
let listen: ReturnType<typeof createListeners>;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "listen-"));
  database = await openDatabase(folder);
  listen = createListeners(database, { mayRead, mayWrite, decidesAccess });
});
afterEach(async () => {
  await database.close();
  await rm(folder, { recursive: true });
});

interface Odd {
  /** What the screen does with news. */
  hear?: () => never;
  /**
   * Asked when the query is added, and again after a commit that decides access.
   */
  findCaller?: () => typeof till;
  /** What it was told last. */
  resumeToken?: string;
}

/** A screen that follows the orders whose status is as asked for. */
function follow(op: string, { hear, findCaller = () => till, resumeToken }: Odd = {}) {
  // Returned at once but filled further by later commits. The first answer is already in it, as no
  // step of adding this target waits.
  const heard: string[] = [];
  const send = (texts: string[]) => void heard.push(...texts);
  const screen = listen(
    {
      // The first answer gets through even to a screen that throws. Thrown there, the error would
      // leave receive() and break off follow() itself; on later news the listeners catch it.
      send: (texts) => (heard.length > 0 && hear ? hear() : send(texts)),
      fail: (error) => send([`failed: ${error}`]),
    },
    findCaller,
  );
  const where = { fieldFilter: { field: { fieldPath: "status" }, op, value: { stringValue: "new" } } };
  const query = {
    parent: `${NAME}/documents/branches/A`,
    structuredQuery: { from: [{ collectionId: "orders" }], where },
  };
  void screen.receive({ database: NAME, addTarget: { targetId: 2, query, resumeToken } });
  return heard;
}

const takeOrder = (id: string) =>
  database.transaction((transaction) => transaction.set(`branches/A/orders/${id}`, { status: "new" }));

test("no screen keeps the others from hearing of a new order", async () => {
  // These operators get the text "new" where they need a list.
  const odd = ["IN", "NOT_IN", "ARRAY_CONTAINS_ANY"].map((op) => follow(op));
  const hear = () => {
    throw new Error("out of order");
  };
  // Opened before the sound screen, and so told first: its error must not end the round before the
  // other has its turn.
  const broken = follow("EQUAL", { hear });
  const sound = follow("EQUAL");
  await takeOrder("1");
  for (const heard of odd) expect(heard.join()).toContain("needs a list");
  expect(broken.at(-1)).toBe("failed: Error: out of order");
  expect(sound.join()).toContain("orders/1");
});

test("whoever is taken off a restaurant hears nothing more of it", async () => {
  let branches = ["A"];
  const heard = follow("EQUAL", { findCaller: () => ({ ...till, branches }) });
  // The listeners do not notice this by themselves. The commit below makes them ask findCaller
  // again.
  branches = ["B"];
  await database.transaction((transaction) => transaction.set("restaurants/till", { branchCode: "B" }));
  expect(heard.at(-1)).toMatch(/"REMOVE".*"PERMISSION_DENIED"/);
  await takeOrder("1");
  // No order existed when the query began, so a mention could only have come after the removal.
  expect(heard.join()).not.toContain("orders/1");
});

test("a screen takes an older copy that was put back, though its own documents are newer", async () => {
  const copy = `${folder}-copy`;
  const goOn = async (from: string) => {
    database = await openDatabase(from);
    // Listeners belong to one database and one run, so they are made anew. Tokens from before then
    // count as those of an older run.
    listen = createListeners(database, { mayRead, mayWrite, decidesAccess });
  };
  const versionIn = (heard: string) => /"updateTime":"(.+?)"/.exec(heard)![1]!;
  await takeOrder("1");
  await database.close();
  await cp(folder, copy, { recursive: true });
  await goOn(folder);
  // Comes after the copy was made: only the original knows of the payment, and the screen below
  // sees it with a newer updateTime.
  await database.transaction((transaction) => transaction.merge("branches/A/orders/1", { paid: true }));
  const before = follow("EQUAL").join();
  await database.close();
  await rm(folder, { recursive: true });
  // From here on the copy is the folder that gets cleaned up.
  folder = copy;
  await goOn(folder);
  const [, resumeToken] = /"resumeToken":"(.+?)"/.exec(before)!;
  const checkNews = () => {
    const heard = follow("EQUAL", { resumeToken }).join();
    expect(heard).not.toContain("paid");
    // The order without the payment must carry a later time than the one with it, or the client
    // would keep what it has.
    expect(versionIn(heard) > versionIn(before)).toBe(true);
  };
  checkNews();
  // Moves the copy's last change past the one in the token. After the next start the token no
  // longer gives the older copy away, so the stored note has to.
  await takeOrder("2");
  await database.close();
  await goOn(folder);
  // another screen was off until now
  checkNews();
});

test("screens that stay open hear of orders also after a power cut that has set the clock back", async () => {
  await takeOrder("1");
  const told = database.moment();
  await database.close();
  // The argument still reads the real clock, as a fresh spy calls through until it gets its value.
  // The false time holds while the database opens and gives its next moment.
  vi.spyOn(Date, "now").mockReturnValue(Date.now() - HOUR);
  database = await openDatabase(folder);
  const next = database.moment();
  vi.restoreAllMocks();
  expect(compareTimes(next, told)).toBeGreaterThan(0);
});

test("windows that share a device's copy miss no order of a query that came second", async () => {
  await takeOrder("1");
  const timeOf = (heard: string[]) => JSON.parse(heard.at(-1)!).targetChange.readTime as string;
  // Both screens ask before either text is read, with no commit between them. The time of the last
  // change would be equal for both, so each snapshot needs a later moment of its own.
  const [first, second] = [follow("EQUAL"), follow("EQUAL")].map(timeOf);
  expect(second! > first!).toBe(true);
});
