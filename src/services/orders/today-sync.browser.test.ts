/*
 * Plays late, lost and outdated answers of the cloud against the board of today's orders and
 * checks what stays on it. The first two tests hand copies straight to the sync's take, in a
 * chosen order, while the third writes to the test cloud and lets the sync fetch for itself. All
 * share one sign-in and so one branch, which is why each test has order ids of its own.
 */
import { disableNetwork, doc, setDoc, Timestamp } from "firebase/firestore";
import { beforeAll, expect, test, vi } from "vitest";
import { HOUR, MINUTE, SECOND, startOfDay } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { changeRecords, recordAt } from "../cloud/records";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { moneyOf } from "./rules/money/money";
import { TodayOrdersStore } from "./today";
import { TodayRequests } from "./today-requests";
import { TodayOrdersSync } from "./today-sync";

let context: SignedInForTest;
beforeAll(async () => {
  context = await signInForTest();
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
});

test("a live answer from before a payment comes late: nobody is asked for that money again, unless the cloud has lost it", async () => {
  const store = await TodayOrdersStore.open(context);
  const sync = new TodayOrdersSync(store);
  // Destructuring detaches the method from its object, so each call passes sync back in as this.
  const { take } = sync as unknown as { take(...news: unknown[]): Promise<number> };
  const createdAt = Timestamp.now();
  // The paid amount also sets the age: version(20) was changed 20 ms after version(0).
  const version = (amountPaid: number) => {
    const fields = { total: 20, amountPaid, updatedAt: createdAt.toMillis() + amountPaid };
    return { id: "guest", fields, data: () => ({ createdAt, ...fields }) };
  };
  const [unpaid, paid] = [version(0), version(20)];
  await setDoc(doc(branchCollection("orders"), "guest"), { createdAt, total: 20 });
  await context.markOrder("guest", paid.fields);
  await take.call(sync, [unpaid], "snapshot", "live");
  await take.call(sync, [paid], "missed");
  // the till has noted something of its own on the order
  await take.call(sync, [], "snapshot", "kept copies");
  const asked = vi.spyOn(TodayRequests.prototype, "readOnce");
  const due = () => moneyOf(store.find({ orderId: "guest" })!).due;
  await take.call(sync, [unpaid], "snapshot", "live");
  expect(due()).toBe(0);
  // The older copy makes the sync read the order anew. Waiting for that read shows that its
  // answer, with 20 paid, leaves nothing due either.
  await asked.mock.results[0]!.value;
  expect(due()).toBe(0);
  // an older copy of the data was put back
  await context.markOrder("guest", unpaid.fields);
  await take.call(sync, [paid], "missed");
  await take.call(sync, [unpaid], "snapshot", "live");
  // Now the cloud itself has nothing paid, so the new read makes the whole total due again: 20 is
  // 2000 cents. It ends some time later, hence the poll.
  await expect.poll(due).toBe(2000);
});

test("an older copy of the data is put back: each order that was changed since is named", async () => {
  const store = await TodayOrdersStore.open(context);
  const sync = new TodayOrdersSync(store);
  const { take } = sync as unknown as { take(...news: unknown[]): Promise<number> };
  const createdAt = Timestamp.now();
  const version = (id: string, minutes: number, fields: object) => {
    const updatedAt = createdAt.toMillis() + minutes * MINUTE;
    return { id, data: () => ({ createdAt, updatedAt, total: 20, ...fields }) };
  };
  const lost: unknown[] = [];
  addEventListener("ps:v2:today-sync", ({ detail }) => {
    if (detail.event === "changes_lost") lost.push([detail.payments, detail.changed]);
  });
  const newest = [
    version("paid", 1, { amountPaid: 20 }),
    version("larger", 1, { total: 25 }),
    version("voided", 1, { status: "cancelled" }),
    version("renamed", 1, { customerName: "Ann" }),
  ];
  await take.call(sync, newest, "snapshot", "live");
  const older = newest.map(({ id }) => version(id, 0, {}));
  await take.call(sync, older, "snapshot", "live");
  // Going back a minute costs "paid" its 20, "larger" its total of 25 and "voided" its
  // cancellation. "renamed" loses just a customer name and is in neither list.
  expect(lost).toEqual([[[{ orderId: "paid", cents: 2000 }], ["larger", "voided"]]]);
});

test("the board has a bill of yesterday with which today's order was merged, and what the live channel misses", async () => {
  const write = (id: string, createdAt: number, order: object) =>
    setDoc(doc(branchCollection("orders"), id), { createdAt: Timestamp.fromMillis(createdAt), ...order });
  // An hour before midnight lies outside a query that begins at midnight, so the link from "order"
  // has to lead to this bill.
  await write("bill", startOfDay(Date.now()) - HOUR, { mergedFrom: ["earlier", "order"], total: 20 });
  await write("order", Date.now(), { total: 5 });
  // none of its orders is here
  const week = { mergedFrom: ["monday", "today"], newestAt: Date.now() };
  await write("week", startOfDay(Date.now()) - HOUR, { ...week, total: 40 });
  await context.markOrder("order", { isMergedSource: true, mergedIntoOrderId: "bill" });
  const store = await TodayOrdersStore.open(context);
  // With the interval alone faked, the test decides when a minute is over, while Date and timeouts
  // run on.
  vi.useFakeTimers({ toFake: ["setInterval"] });
  const sync = new TodayOrdersSync(store);
  sync.start();
  await expect.poll(() => store.find({ orderId: "bill" })?.total).toBe(20);
  await expect.poll(() => store.find({ orderId: "week" })?.total).toBe(40);
  await write("week", startOfDay(Date.now()) - HOUR, { ...week, total: 45 });
  // no minute has to pass for it
  await expect.poll(() => store.find({ orderId: "week" })?.total).toBe(45);
  await disableNetwork(context.cloud.database);
  const bill = recordAt(`branches/${context.branch}/orders/bill`);
  // by the cloud's clock, which this till's is ahead of
  const updatedAt = new Date(Date.now() - 25 * SECOND);
  // askForNews reaches back 40 seconds before its last request, so a change stamped 25 seconds ago
  // is still found. Without that overlap it would lie before the range.
  await changeRecords(async (change) => change.update(bill, { total: 25, updatedAt }));
  vi.advanceTimersByTime(MINUTE);
  await expect.poll(() => store.find({ orderId: "bill" })?.total).toBe(25);
  // as at midnight
  const events: string[] = [];
  addEventListener("ps:v2:today-sync", ({ detail }) => events.push(detail.event));
  sync.follow();
  vi.advanceTimersByTime(MINUTE);
  // askForToday announces this after an answer of fewer than 100 orders; a full slice ends without
  // it.
  await expect.poll(() => events).toContain("up_to_date");
  sync.stop();
});
