/*
 * Runs the real Firestore client kit in a browser against the local database service and compares
 * what the screens see with what the database holds. A page with two screens, a till that writes
 * and a board that follows, is bundled once and served beside the database. Code given to evaluate
 * runs in that page, while the test itself changes the database directly or cuts the connection.
 * Each test has a folder, database and server of its own and closes them in the order tab, server,
 * database, folder.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { DocumentSnapshot } from "firebase/firestore";
import type { Browser } from "playwright";
import { build, type Rolldown } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { mayRead, mayWrite } from "../local/access/rules";
import { openDatabase } from "../local/database/database";
import { databaseService } from "../local/database/service";
import { type Database, Timestamp } from "../local/database/types";
import type { Service } from "../local/http";
import { startServer } from "../local/server/server";
import { createSwitches } from "../local/switches/switches";
import { openBrowser } from "./browser";
import type { Page } from "./database-page";

/**
 * Exists only in the browser, where the bundled script sets it as a global. Functions handed to
 * the tab may use it; the test's own code may not.
 */
declare const page: Page;

/**
 * The branch list is what the refusals rest on: she belongs to A, so her reads and writes in B
 * have to fail.
 */
const ANN = { uid: "ann", email: "ann@example.com", claims: {}, branches: ["A"] };

let browser: Browser;
let pages: Service;

beforeAll(async () => {
  const lib = {
    entry: join(import.meta.dirname, "database-page.ts"),
    formats: ["es" as const],
    fileName: "page",
  };
  // Nothing is written to disk: the build hands back one result per format, and the code of its
  // first chunk goes straight into the page.
  const built = await build({ configFile: false, logLevel: "error", build: { write: false, lib } });
  const script = (built as Rolldown.RolldownOutput[])[0]!.output[0].code;
  pages = {
    name: "pages",
    takes: () => true,
    answer: ({ response }) =>
      void response.setHeader("content-type", "text/html").end(`<script type="module">${script}</script>`),
  };
  browser = await openBrowser();
});
afterAll(() => browser.close());

/**
 * Port 0 lets the system choose a free one. A restart passes the earlier port, because the open
 * page goes on calling the address it was loaded from.
 */
async function serve(database: Database, port = 0) {
  const switches = createSwitches();
  const readToken = (token: string) => (token === "ann" ? ANN : undefined);
  const service = databaseService({ database, readToken, mayRead, mayWrite });
  // The switches wrap the database service alone, so a silent connection does not touch the
  // serving of the page.
  return { switches, ...(await startServer(port, [switches.wrap(service), pages])) };
}

test.each(["", "?longPolling"])(
  "screens write, read and follow orders through the client kit %s",
  async (transport) => {
    const folder = await mkdtemp(join(tmpdir(), "database-"));
    const database = await openDatabase(folder);
    // more than one answer holds
    await database.transaction((transaction) => {
      // An é takes two bytes in UTF-8, so this makes 500 documents of about 10 kB, some 5 MB in
      // all.
      for (let id = 0; id < 500; id++) transaction.set(`branches/A/menu/${id}`, { text: "é".repeat(5_000) });
    });
    let server = await serve(database);
    const tab = await browser.newPage();
    await tab.goto(server.address + transport);

    const answers = await tab.evaluate(async () => {
      const { kit, till } = page;
      const orders = kit.collection(till, "branches/A/orders");
      const one = kit.doc(orders, "one");
      await kit.setDoc(one, {
        branch: "A",
        createdAt: 1,
        total: 5,
        at: kit.serverTimestamp(),
        list: ["a"],
        meta: { x: 1, y: 2 },
      });
      // A merge goes into nested maps: meta.x turns from 1 to 3 while meta.y stays, and total
      // grows from 5 to 5.5.
      await kit.setDoc(one, { meta: { x: 3 }, total: kit.increment(0.5) }, { merge: true });
      // Dots in a key lead into maps: meta.y is removed and odd is created with näme inside. The
      // union adds just "b", since "a" is there already.
      await kit.updateDoc(one, {
        "meta.y": kit.deleteField(),
        list: kit.arrayUnion("a", "b"),
        "odd.näme": null,
      });
      const batch = kit.writeBatch(till);
      batch.set(kit.doc(orders, "two"), { branch: "A", createdAt: 2, total: 1 });
      // A batch is written whole or not at all. Updating a missing document fails it, so order
      // "two" must not appear either.
      batch.update(kit.doc(orders, "missing"), { total: 1 });
      // The error is caught here but awaited at the end, so the later writes are sent without
      // waiting for this refusal.
      const failed = batch.commit().catch(({ code }) => code);
      const refused = kit.setDoc(kit.doc(till, "branches/B/orders/x"), {}).catch(({ code }) => code);
      await kit.setDoc(kit.doc(orders, "three"), { branch: "A", createdAt: 3, total: 3 });
      const counter = kit.doc(till, "branches/A/orderSequences/sequence");
      const takeNumber = () =>
        kit.runTransaction(till, async (transaction) => {
          // Three of these run at once on one counter that does not exist yet. The kit repeats a
          // transaction whose document changed meanwhile, so 1001, 1002 and 1003 come out with no
          // number given twice.
          const next = ((await transaction.get(counter)).data()?.current ?? 1000) + 1;
          transaction.set(counter, { current: next }, { merge: true });
          return next;
        });
      return {
        one: (await kit.getDocFromServer(one)).get("list"),
        menu: (await kit.getDocsFromServer(kit.collection(till, "branches/A/menu"))).size,
        failed: await failed,
        refused: await refused,
        unread: await kit
          .getDocsFromServer(kit.collection(till, "branches/B/orders"))
          .catch(({ code }) => code),
        numbers: (await Promise.all([takeNumber(), takeNumber(), takeNumber()])).sort(),
        count: (await kit.getCountFromServer(kit.query(orders, kit.where("total", ">", 4)))).data().count,
      };
    });
    expect(answers).toEqual({
      one: ["a", "b"],
      menu: 500,
      failed: "not-found",
      refused: "permission-denied",
      unread: "permission-denied",
      numbers: [1001, 1002, 1003],
      count: 1,
    });
    expect(database.get("branches/A/orders/one")?.fields).toEqual({
      branch: "A",
      createdAt: 1,
      total: 5.5,
      at: expect.any(Timestamp),
      list: ["a", "b"],
      meta: { x: 3 },
      odd: { näme: null },
    });

    // Newest first: "three" was created at 3 and "one" at 1. "two" is missing because its batch
    // failed.
    await tab.waitForFunction(() => String(page.shown()) === "three,one");
    let last = "three";
    for (const lost of ["offline", "silent", "restarted"] as const) {
      // Emptied in place, since the listener goes on pushing into this same array.
      await tab.evaluate(() => page.heard.splice(0));
      if (lost === "offline") await tab.evaluate(() => page.kit.disableNetwork(page.board));
      else if (lost === "silent") server.switches.set({ connection: "silent" });
      else await server.close();
      // While the board hears nothing, one order is added, one changed and one deleted, so
      // catching up has to bring all three kinds of news.
      await database.transaction((transaction) => {
        transaction.set(`branches/A/orders/${lost}`, { branch: "A", createdAt: 4, total: 4 });
        transaction.update("branches/A/orders/one", { total: lost });
        transaction.delete(`branches/A/orders/${last}`);
      });
      // the till takes an order meanwhile
      await tab.evaluate((id) => {
        const order = page.kit.doc(page.till, "branches/A/orders", `till-${id}`);
        // Not awaited: the promise settles only when the server has confirmed the write, and in
        // two of the rounds it cannot be reached yet.
        void page.kit.setDoc(order, { branch: "A", createdAt: 0, total: 0 });
      }, lost);
      if (lost === "offline") await tab.evaluate(() => page.kit.enableNetwork(page.board));
      else if (lost === "silent") server.switches.set({});
      else server = await serve(database, server.port);
      // the kit would try by itself after some seconds; the browser tells it when a network is back
      if (lost === "restarted") await tab.evaluate(() => window.dispatchEvent(new Event("online")));

      await tab.waitForFunction(
        ([added, removed]) => page.shown().includes(added!) && !page.shown().includes(removed!),
        [`till-${lost}`, last],
      );
      const heard = await tab.evaluate(() => page.heard);
      // Exactly these four, sorted because their order may differ. An order that did not change
      // must not be told again. The first round removes "three" with total 3, the later ones an
      // order of the round before, with total 4.
      expect(heard.sort()).toEqual(
        [
          `added ${lost} 4`,
          `added till-${lost} 0`,
          `modified one ${lost}`,
          `removed ${last} ${last === "three" ? 3 : 4}`,
        ].sort(),
      );
      last = lost;
    }

    await tab.waitForFunction(() => String(page.first()) === "restarted");
    // Leaving branch A takes the order out of both queries. The limited one has to fill its place
    // with the next newest: "one" at 1, ahead of the till's orders at 0.
    await database.transaction((transaction) =>
      transaction.update("branches/A/orders/restarted", { branch: "B" }),
    );
    await tab.waitForFunction(() => String(page.first()) === "one" && !page.shown().includes("restarted"));
    await tab.close();
    await server.close();
    await database.close();
    await rm(folder, { recursive: true });
  },
);

test("full documents that waited for the network arrive, and one saved again as it was holds nothing up", async () => {
  const folder = await mkdtemp(join(tmpdir(), "database-"));
  const database = await openDatabase(folder);
  const server = await serve(database);
  const tab = await browser.newPage();
  await tab.goto(server.address);
  // just below the largest document; short fields grow most on their way
  const dish = { name: "Tomato soup", price: 5, isShown: true, printer: "kitchen" };
  const isPending = await tab.evaluate(
    async (fields) => {
      const { kit, till } = page;
      await kit.disableNetwork(till);
      const documents = Array.from({ length: 6 }, (_, at) => kit.doc(till, `branches/A/orders/${at}`));
      // Without a network these promises stay open, so the writes pile up in the kit and set off
      // together once it is enabled.
      for (const each of documents) void kit.setDoc(each, fields);
      await kit.enableNetwork(till);
      await kit.waitForPendingWrites(till);
      const news: boolean[] = [];
      // Without metadata changes the listener would stay quiet when a write is merely confirmed,
      // and the last entry could not turn false.
      kit.onSnapshot(documents[0]!, { includeMetadataChanges: true }, ({ metadata }: DocumentSnapshot) => {
        news.push(metadata.hasPendingWrites);
      });
      await kit.getDocFromServer(documents[0]!);
      // The same fields once more: the document's content does not change, yet the kit still has
      // to learn that its write is through. The read after it gives that news time to arrive.
      await kit.setDoc(documents[0]!, fields);
      await kit.getDocFromServer(documents[0]!);
      return news.at(-1);
    },
    { branch: "A", dishes: Array(18_000).fill(dish) },
  );
  expect(isPending).toBe(false);
  expect(database.query({ collection: "branches/A/orders" })).toHaveLength(6);
  await tab.close();
  await server.close();
  await database.close();
  await rm(folder, { recursive: true });
});
