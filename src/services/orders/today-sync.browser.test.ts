import { doc, setDoc, Timestamp } from "firebase/firestore";
import { expect, test } from "vitest";
import { HOUR, startOfDay } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { signInForTest } from "../cloud/test-cloud";
import { TodayOrdersStore } from "./today";
import { TodayOrdersSync } from "./today-sync";

test("an order of today that was merged into a bill of yesterday still stands on the board, as that bill", async () => {
  const context = await signInForTest();
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const write = (id: string, createdAt: number, order: object) =>
    setDoc(doc(branchCollection("orders"), id), { createdAt: Timestamp.fromMillis(createdAt), ...order });
  await write("bill", startOfDay(Date.now()) - HOUR, { mergedFrom: ["earlier", "order"], total: 20 });
  await write("order", Date.now(), { isMergedSource: true, mergedIntoOrderId: "bill", total: 5 });
  const store = await TodayOrdersStore.open(context);
  const sync = new TodayOrdersSync(store);
  sync.start();
  await expect.poll(() => store.find({ orderId: "bill" })?.total).toBe(20);
  sync.stop();
});
