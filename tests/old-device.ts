import type { Page } from "playwright";
import { DAY } from "../src/base/time";

/** What somebody took at an old device last week, and set there, while the line was cut. */
export const LEFT = { clientOrderId: "loc_last_week", tipPercents: [12, 15, 20] };

const UNSENT = "zel:outbox:placeOrder:v1:last_week";

/** Gives a counter of the demo restaurant the past of one that has worked for a year, and answers once its board is up to date. */
export async function growOld(page: Page): Promise<void> {
  const board = page.url();
  await leavePast(page);
  await page.goto(board);
  // sooner than it would have read its old orders
  await awaitTodaysOrders(page, 15_000);
  // no journey has to tell this order from its own
  await page.waitForFunction((key) => !(key in localStorage), UNSENT);
}

/**
 * The records are put where the programs of that year have left them: to sell for a year would take a test as long as a day.
 * The database's copy gets no larger than `mostBytes`. Afterwards the page is at none of the system's screens, as before a start.
 */
export async function leavePast(page: Page, mostBytes = Number.POSITIVE_INFINITY): Promise<void> {
  await page.goto(new URL("/favicon.svg", page.url()).href);
  await page.evaluate(fillStores, { ...LEFT, unsent: UNSENT, day: DAY, mostBytes });
}

/** Until then the board says that orders may be missing. */
export async function awaitTodaysOrders(page: Page, timeout?: number): Promise<void> {
  await page.locator(".orders-counter:not(:has(+ .orders-partial))").waitFor({ timeout });
}

/** Runs in the page, which knows nothing of this file. */
async function fillStores({
  clientOrderId,
  tipPercents,
  unsent,
  day,
  mostBytes,
}: typeof LEFT & { unsent: string; day: number; mostBytes: number }): Promise<void> {
  const { restaurantUid: uid, restaurantBranch: branch } = localStorage;
  const answerOf = <Answer>(request: IDBRequest<Answer>) =>
    new Promise<Answer>((resolve, reject) => {
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });
  const encode = (path: string) => `${path.split("/").join("\u0001\u0001")}\u0001\u0001`;
  const copies = (await indexedDB.databases()).find(({ name }) => name!.startsWith("firestore/"))!;
  const copy = await answerOf(indexedDB.open(copies.name!));
  const transaction = copy.transaction([...copy.objectStoreNames], "readwrite");
  const store = (name: string) => transaction.objectStore(name);

  // the orders of the last weeks in the database's copy: as many as the kit keeps by itself
  const documents = await answerOf(store("remoteDocumentsV14").getAll());
  const order = documents.find(({ collectionGroup, document }) => document && collectionGroup === "orders");
  const size = store("remoteDocumentGlobal");
  const { byteSize } = await answerOf(size.get("remoteDocumentGlobalKey"));
  const bytesOfOrder = JSON.stringify(order).length;
  const orders = Math.min(5_000, Math.floor((mostBytes - byteSize) / bytesOfOrder));
  const collection = `branches/${branch}/orders`;
  for (let n = 0; n < orders; n++) {
    const takenAt = Date.now() - day * (1 + n / 250);
    const [documentId, time] = [`old_${n}`, { timestampValue: new Date(takenAt).toISOString() }];
    const fields = { ...order.document.fields, createdAt: time, updatedAt: time };
    const name = order.document.name.replace(order.documentId, documentId);
    const document = { ...order.document, name, fields };
    const readTime = [Math.floor(takenAt / 1_000), 0];
    store("remoteDocumentsV14").put({ ...order, documentId, readTime, document });
    const path = encode(`${collection}/${documentId}`);
    store("targetDocuments").put({ targetId: 0, path, sequenceNumber: 1 });
  }
  size.put({ byteSize: byteSize + orders * bytesOfOrder }, "remoteDocumentGlobalKey");

  // a setting that was typed while the line was cut
  const config = `branches/${branch}/settings/config`;
  const database = order.document.name.split("/branches/")[0];
  const values = tipPercents.map((percent) => ({ integerValue: `${percent}` }));
  const update = { name: `${database}/${config}`, fields: { kioskTipPercents: { arrayValue: { values } } } };
  const mutation = {
    update,
    updateMask: { fieldPaths: ["kioskTipPercents"] },
    currentDocument: { exists: true },
  };
  const batch = { userId: uid, localWriteTimeMs: Date.now() - day, baseMutations: [], mutations: [mutation] };
  const batchId = await answerOf(store("mutations").add(batch));
  store("documentMutations").put({}, [uid, encode(config), batchId]);
  store("mutationQueues").put({ userId: uid, lastAcknowledgedBatchId: -1, lastStreamToken: "" });
  await new Promise((resolve) => transaction.addEventListener("complete", resolve));
  copy.close();

  // the kit notes each day's queries, and older programs kept copies of the newest orders
  for (let n = 0; n < 1_800; n++) {
    const state = { state: "current", updateTimeMs: Date.now() - day };
    localStorage[`firestore_targets_${copies.name!.slice(0, -4)}_${1_000 + n}`] = JSON.stringify(state);
  }
  for (let n = 0; n < 48; n++)
    localStorage[`ps:paymentLocalSnapshot:v1:${n}`] = JSON.stringify({ v: 1, items: order.document.fields });

  const takenAt = new Date(Date.now() - 6 * day).toISOString();
  const cartItems = [{ itemId: "soup", name: "Soup", quantity: 1, price: 5 }];
  const metadata = { customerName: "Vera", localTotals: { subtotal: 5, tax: 0.4, total: 5.4 } };
  const task = {
    ...{ id: "last_week", type: "placeOrder", uid, branch, createdAt: takenAt, updatedAt: takenAt },
    ...{ attempts: 3, refusals: 0, nextAttemptAt: 0, lastError: null },
    payload: { clientOrderId, cartItems, metadata },
  };
  localStorage[unsent] = JSON.stringify(task);
}
