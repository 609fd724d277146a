import { disableNetwork, doc, setDoc, Timestamp } from "firebase/firestore";
import { expect, test, vi } from "vitest";
import { HOUR, MINUTE, SECOND, startOfDay } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { changeRecords, recordAt } from "../cloud/records";
import { signInForTest } from "../cloud/test-cloud";
import { TodayOrdersStore } from "./today";
import { TodayOrdersSync } from "./today-sync";

test("the board has a bill of yesterday with which today's order was merged, and what the live channel misses", async () => {
  const context = await signInForTest();
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const write = (id: string, createdAt: number, order: object) =>
    setDoc(doc(branchCollection("orders"), id), { createdAt: Timestamp.fromMillis(createdAt), ...order });
  await write("bill", startOfDay(Date.now()) - HOUR, { mergedFrom: ["earlier", "order"], total: 20 });
  await write("order", Date.now(), { total: 5 });
  await context.markOrder("order", { isMergedSource: true, mergedIntoOrderId: "bill" });
  const store = await TodayOrdersStore.open(context);
  vi.useFakeTimers({ toFake: ["setInterval"] });
  const sync = new TodayOrdersSync(store);
  sync.start();
  await expect.poll(() => store.find({ orderId: "bill" })?.total).toBe(20);
  await disableNetwork(context.cloud.database);
  const bill = recordAt(`branches/${context.branch}/orders/bill`);
  // by the cloud's clock, which this till's is ahead of
  const updatedAt = new Date(Date.now() - 25 * SECOND);
  await changeRecords(async (change) => change.update(bill, { total: 25, updatedAt }));
  vi.advanceTimersByTime(MINUTE);
  await expect.poll(() => store.find({ orderId: "bill" })?.total).toBe(25);
  // as at midnight
  const events: string[] = [];
  addEventListener("ps:v2:today-sync", ({ detail }) => events.push(detail.event));
  sync.follow();
  vi.advanceTimersByTime(MINUTE);
  await expect.poll(() => events).toContain("up_to_date");
  sync.stop();
});
