import { Timestamp } from "../local/database/types";
import { BRANCH } from "../local/demo/restaurant";
import { DAY, startOfDay } from "../src/base/time";
import { COPY_SIZE } from "../src/services/cloud/copy";
import { awaitTodaysOrders, leavePast } from "../tests/old-device";
import { openDemoTill, spreadOf } from "./page";

/**
 * A till that has worked for a year has today's orders on its board within 3 s, as a new one has; so has one whose copy of the
 * database will be emptied at its next start. After a month of 200 orders a day it keeps no more than after a week.
 */

const ROUNDS = 3;
const WEEK = 7;
const MONTH = 28;

/** By how much it is later than on this machine, for the cloud as for the till. */
let ahead = 0;
const now = () => Date.now() + ahead;
const till = await openDemoTill({ ordersToday: 200, now });
const { page, local } = till;
const board = `${local.address}/zuriz-ivere.html`;
const leave = () => page.goto(`${local.address}/favicon.svg`);

const times = async (prepare: () => Promise<unknown>) => {
  const all: number[] = [];
  while (all.length < ROUNDS) {
    await prepare();
    all.push(await start());
    // what it loads ahead would make the next start slower
    await page.waitForTimeout(4_000);
  }
  return spreadOf(all);
};
console.log(`today's orders on a new till: ${await times(leave)}`);
const leaveAlmostFull = () => leavePast(page, COPY_SIZE);
console.log(`today's orders on one just before it is emptied: ${await times(leaveAlmostFull)}`);
console.log(`today's orders on one with 5,000 old ones: ${await times(() => leavePast(page))}`);

await page.context().addInitScript(() => {
  const { now } = Date;
  Date.now = () => now() + Number(localStorage.ahead ?? 0);
});
const collection = `branches/${BRANCH}/orders`;
const from = Timestamp.fromMillis(startOfDay(Date.now()));
const orders = local.database.query({ collection, where: [["createdAt", ">=", from]] });
let most = 0;
for (let day = 1; day <= MONTH; day++) {
  await leave();
  ahead = day * DAY;
  await page.evaluate((ms) => localStorage.setItem("ahead", `${ms}`), ahead);
  const createdAt = Timestamp.fromMillis(now());
  await local.database.transaction((transaction) => {
    for (const { path, fields } of orders) transaction.set(`${path}_${day}`, { ...fields, createdAt });
  });
  await start();
  most = Math.max(most, await page.evaluate(measureStores));
  if (day === WEEK || day === MONTH) console.log(`kept in ${day} days: at most ${most.toFixed(1)} MB`);
}
await till.close();

async function start(): Promise<number> {
  const begin = performance.now();
  await page.goto(board, { waitUntil: "commit" });
  await awaitTodaysOrders(page);
  return performance.now() - begin;
}

/** Runs in the page: the small store, and the database's copy as the kit counts it. */
async function measureStores(): Promise<number> {
  const small = Object.entries(localStorage).reduce((sum, [key, text]) => sum + key.length + text.length, 0);
  const name = (await indexedDB.databases()).find((each) => each.name!.startsWith("firestore/"))!.name!;
  const answerOf = <Answer>(request: IDBRequest<Answer>) =>
    new Promise<Answer>((resolve) => request.addEventListener("success", () => resolve(request.result)));
  const copy = await answerOf(indexedDB.open(name));
  const size = copy.transaction("remoteDocumentGlobal").objectStore("remoteDocumentGlobal");
  const { byteSize } = await answerOf(size.get("remoteDocumentGlobalKey"));
  copy.close();
  return (small + byteSize) / 1_000_000;
}
