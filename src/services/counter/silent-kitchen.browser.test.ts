/*
 * Checks when a counter reports that the kitchen lacks an order, and when it takes the report
 * back. Orders go straight into the store, print jobs and devices into the test cloud; each look
 * compares them and emits troubles, which openCounter gathers into a list of order numbers. The
 * tests share one store, one branch and the printers that the first test sets, so they run in
 * order and drop orders that would disturb the next one. The last test needs two windows that
 * share what they follow.
 */
import { deleteDoc, doc, setDoc, Timestamp } from "firebase/firestore";
import { beforeAll, expect, onTestFinished, test } from "vitest";
import { announce } from "../../base/announce";
import { currentTime, noteClockSlowBy } from "../../base/clock";
import { DAY, MINUTE } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { openOtherWindow, type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { takeKitchenPrinters } from "../kitchen-print/printers";
import type { BillSource } from "../orders/rules/billing/bill";
import { mergeOrders } from "../orders/rules/billing/merge";
import { noShowFields } from "../orders/rules/no-show";
import { TodayOrdersStore } from "../orders/today";
import { showOrders } from "./orders";
import { watchKitchen } from "./silent-kitchen";

let own: SignedInForTest;
let store: TodayOrdersStore;

beforeAll(async () => {
  own = await signInForTest();
  const { uid, branch } = own;
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  store = await TodayOrdersStore.open({ uid, branch });
  showOrders(store);
});

const ago = (minutes: number) => Timestamp.fromMillis(currentTime() - minutes * MINUTE);
const soup = (quantity: number) => ({ lineId: "soup", name: "Soup", quantity });
const order = (displayNumber: string, minutes: number, more = {}) => ({
  id: `K${displayNumber}`,
  displayNumber,
  createdAt: ago(minutes),
  isVisibleToKitchen: true,
  items: [soup(1)],
  ...more,
});
/**
 * Without an orderId in `more` the job is only a sign that the kitchen is on: readJobsOf finds
 * jobs by that field, so it counts as no order's ticket.
 */
const askFor = (id: string, minutes: number, more = {}) =>
  setDoc(doc(branchCollection("printJobs"), id), {
    requestedAt: ago(minutes),
    printEngine: "kv2",
    ...more,
  });

/** A counter that is opened now: the orders of which it says that the kitchen lacks them. */
function openCounter(): () => Promise<string[]> {
  const missing = new Map<string, string>();
  // A trouble is emitted once and taken back by its jobId without a sentence, so the listener has
  // to be there before the first look.
  ticketTroubles.listen((trouble) => {
    if (trouble.sentence === undefined) missing.delete(trouble.jobId);
    else missing.set(trouble.jobId, trouble.order);
  });
  // Each watch starts with nothing told and nothing heard. Calling the same `look` again keeps
  // that memory, opening another counter does not.
  const look = watchKitchen();
  return async () => {
    await look();
    return [...missing.values()].sort();
  };
}

test("where nobody has asked for a ticket today, the counter says so unless the kitchen prints by itself", async () => {
  store.upsertFromCloudList([order("0", 8)]);
  expect(await openCounter()(), "no kitchen printers").toEqual([]);
  takeKitchenPrinters({ kitchenPrintV2Printers: [{ id: "kitchen", isMain: true, groupIds: ["__all__"] }] });
  expect(await openCounter()(), "no screen").toEqual(["0"]);
  const screen = doc(branchCollection("devices"), "screen");
  // No job exists yet, so a screen seen a minute ago counts as one that prints by itself, and the
  // last sign becomes now.
  await setDoc(screen, { type: "kitchen", runtimeLastSeenAt: ago(1) });
  expect(await openCounter()(), "a screen that prints by itself").toEqual([]);
  await setDoc(screen, { type: "kitchen", runtimeLastSeenAt: ago(20) });
  // A day is beyond the 12 hours in which a ticket vouches for today's, but within the 7 days that
  // show a screen which asks for tickets.
  await askFor("yesterday", DAY / MINUTE);
  expect(await openCounter()(), "a screen that is off since yesterday").toEqual(["0"]);
  await setDoc(screen, { type: "kitchen", runtimeLastSeenAt: ago(1) });
  expect(await openCounter()(), "nobody needs a ticket from a counter any more").toEqual([]);
  const till = doc(branchCollection("devices"), "till");
  await setDoc(till, { type: "register" });
  // The only binding for the station is disabled, so the screen's being on no longer helps: the
  // last sign stays yesterday's, and the order of 8 minutes ago is news again.
  const bindings = [{ printerId: "kitchen", enabled: false }];
  await setDoc(doc(till, "state", "panelPrintV2"), { version: 1, bindings });
  let said = "";
  ticketTroubles.listen(({ sentence = "" }) => {
    said = sentence;
  });
  expect(await openCounter()(), "no counter prints for it").toEqual(["0"]);
  expect(said).toContain("No counter prints");
  // Left in place, this till would have later tests blame the counters instead of a screen that is
  // off.
  await deleteDoc(till);
  store.dropDeleted("K0");
});

test("when the kitchen's screen goes off, the counter says which orders and changes nobody has asked for", async () => {
  const later = { scheduledFor: Date.now() + 60 * MINUTE };
  const changed = { items: [soup(2)], editedAt: ago(7) };
  const renamed = order("6", 30, { customerName: "Ann", editedAt: ago(7) });
  // This is the last sign of the kitchen: news up to 19 minutes ago counts as asked for, and later
  // news has to be looked into.
  await askFor("K1_kitchen_1", 19);
  const ticket = { kv2PrinterId: "kitchen", orderPayload: { items: [soup(1)] } };
  for (const orderId of ["K5", "K6"]) await askFor(`${orderId}_kitchen_1`, 29, { orderId, ...ticket });
  // The newest job of all, but not of the kv2 engine. If it counted as a sign, nothing below would
  // be reported.
  await askFor("receipt", 0, { printEngine: "", requestedByMode: "panel" });

  store.upsertFromCloudList([renamed]);
  const look = openCounter();
  expect(await look()).toEqual([]);
  await own.setFaults({ connection: "silent" });
  // The first look found that the new name needs no ticket and settled the order, so this one gets
  // by without an answer from the cloud.
  expect(await look(), "the cloud is asked once about a guest's name").toEqual([]);
  await own.setFaults({});

  // Against the sign of 19 minutes ago, order 1 was asked for, 3 is within the 3 minutes of grace
  // and 4 is not due. Order 7 counts from when it was sent, not from yesterday, and 1+9 is as old
  // as order 1 but has the news of 9.
  store.upsertFromCloudList([
    ...[order("1", 20), order("2", 8), order("3", 1), order("4", 8, later), order("5", 30, changed)],
    order("6-A", 8, { parentOrderId: "K6" }),
    order("7", DAY / MINUTE, { sentToKitchenAt: ago(8) }),
    order("9", 8, { isMergedSource: true, mergedIntoOrderId: "K1+9" }),
    order("1+9", 20, { mergedFrom: ["K1", "K9"] }),
  ]);
  expect(await look()).toEqual(["1+9", "2", "5 (changed)", "7"]);
  // as at midnight
  store.dropDeleted("K7");
  // it is known to be off by now
  expect(await look()).toEqual(["1+9", "2", "3", "5 (changed)", "7"]);
  // One ticket asked for now vouches for all earlier news, not just for order 2, so every report
  // is taken back.
  await askFor("K2_kitchen_1", 0);
  expect(await look()).toEqual([]);
  // it follows no order of yesterday
  await askFor("K8_kitchen_1", DAY / MINUTE, { orderId: "K8", ...ticket });
  // Made yesterday and changed today, it is followed by no screen, so neither the grace nor the
  // fresh sign of the kitchen holds it back.
  store.upsertFromCloudList([order("8", DAY / MINUTE, { ...changed, editedAt: ago(0) })]);
  expect(await look(), "the cooks are told by somebody, and at once").toEqual(["8"]);
  announce("ps:v2:today-sync", { branchCode: own.branch, event: "orders_lost", orderIds: ["K8"] });
  expect(await look(), "an older copy of the data was put back").toEqual([]);
  // Which orders were lost is remembered by each watch alone; the next test's counter would report
  // this one again.
  store.dropDeleted("K8");
});

test("when a bill for the week is voided, the cooks are told of today's lunch on it", async () => {
  const ticket = { kv2PrinterId: "kitchen", orderPayload: { items: [soup(1)] } };
  const bill = async (number: string, newest: number) => {
    const days = [order(`${number}1`, (5 * DAY) / MINUTE), order(`${number}2`, newest)];
    // Both days need a ticket of their own: for an order of another day without any, the kitchen
    // is taken to print by itself.
    for (const [at, { id }] of days.entries())
      await askFor(`${id}_kitchen_1`, [(5 * DAY) / MINUTE, newest][at]!, { orderId: id, ...ticket });
    return { ...mergeOrders(days as unknown as BillSource[]), id: `K${number}`, displayNumber: number };
  };
  const bills = [await bill("30", 20), await bill("40", (4 * DAY) / MINUTE)];
  const look = openCounter();
  store.upsertFromCloudList(bills);
  expect(await look()).toEqual([]);
  // Both bills date from 5 days ago and change now. Only bill 30 has an order of today on it, from
  // 20 minutes ago; the newest on bill 40 is 4 days old.
  store.upsertFromCloudList(
    bills.map((each) => ({ ...each, ...noShowFields(ago(0)), updatedAt: Date.now() })),
  );
  expect(await look(), "what was eaten days ago is no news").toEqual(["30"]);
});

test("what is added after midnight to an order of the evening is the kitchen's own business, as its ticket comes out", async () => {
  onTestFinished(() => noteClockSlowBy(0));
  // Sets the clock to 00:41 of the coming night, before any stamp is made: 281 minutes earlier is
  // then 20:00 of the evening, and the first ticket follows at 20:01.
  noteClockSlowBy(new Date().setHours(24, 41, 0, 0) - Date.now());
  const ticket = { kv2PrinterId: "kitchen", orderPayload: { items: [soup(1)] } };
  await askFor("K20_kitchen_1", 280, { orderId: "K20", ...ticket });
  const look = openCounter();
  // The edit is 0 minutes old, so the counter still waits for the screen. Were the order taken for
  // one of another day, it would be reported at once.
  store.upsertFromCloudList([order("20", 281, { items: [soup(2)], editedAt: ago(0) })]);
  expect(await look()).toEqual([]);
});

test("a counter that looks for signs of the kitchen prints also the ticket that comes in the same moment", async () => {
  const first = await openOtherWindow(
    own.branch,
    `kit.onSnapshot(kit.doc(database, branch, "printJobs/any"), () => say("follows"));`,
  );
  await expect.poll(() => first.length).toBeGreaterThan(0);
  // On a message this window holds back what the other one tells it of the targets known by then,
  // waits until the new ticket is in the cache, and only then looks for signs of the kitchen. The
  // order of 8 minutes ago is there to make that look read the tickets. The held events follow
  // afterwards, and the list of open jobs must still get the ticket.
  const counter = await openOtherWindow(
    own.branch,
    `
    import { followOpenJobs } from "/src/services/kitchen-print/jobs/open-jobs.ts";
    import { takeKitchenPrinters } from "/src/services/kitchen-print/printers.ts";
    import { TodayOrdersStore } from "/src/services/orders/today.ts";
    import { showOrders } from "/src/services/counter/orders.ts";
    import { watchKitchen } from "/src/services/counter/silent-kitchen.ts";
    // what the first window tells this one of the tickets comes late
    const late = [];
    let known = [];
    addEventListener("storage", (event) => {
      if (!known.includes(event.key)) return;
      event.stopImmediatePropagation();
      late.push(event);
    });
    const store = await TodayOrdersStore.open({ uid: "${own.uid}", branch: "${own.branch}" });
    showOrders(store);
    const createdAt = Date.now() - 8 * 60_000;
    const items = [{ lineId: "soup", name: "Soup", quantity: 1 }];
    store.upsertFromCloudList([{ id: "K9", createdAt, isVisibleToKitchen: true, items }]);
    takeKitchenPrinters({ kitchenPrintV2Printers: [{ id: "kitchen", isMain: true, groupIds: ["__all__"] }] });
    followOpenJobs((open) => say(open.map(({ id }) => id).join()));
    onmessage = async () => {
      known = Object.keys(localStorage).filter((key) => key.startsWith("firestore_targets"));
      say("ready");
      while (!(await kit.getDocFromCache(kit.doc(database, branch, "printJobs/now")).catch(() => undefined)));
      await watchKitchen()();
      known = [];
      for (const { key, newValue, storageArea } of late)
        dispatchEvent(new StorageEvent("storage", { key, newValue, storageArea }));
    };
  `,
  );
  await expect.poll(() => counter.filter((said) => said === "").length).toBeGreaterThan(1);
  (document.querySelector("iframe:last-of-type") as HTMLIFrameElement).contentWindow!.postMessage(
    "look",
    "*",
  );
  // Only now are the keys to hold back known; a ticket written earlier could slip through before
  // that.
  await expect.poll(() => counter).toContain("ready");
  await askFor("now", 0, { status: "pending" });
  // The last list has to be exactly this ticket; an empty one would mean that the look had
  // swallowed it.
  await expect.poll(() => counter.at(-1), { timeout: 25_000 }).toBe("now");
});
