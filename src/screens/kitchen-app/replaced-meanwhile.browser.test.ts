import { doc, getDocs, setDoc, Timestamp } from "firebase/firestore";
import { expect, test, vi } from "vitest";
import { DAY, MINUTE } from "../../base/time";
import { branchCollection } from "../../services/cloud/branch";
import { signInForTest } from "../../services/cloud/test-cloud";
import { startKitchen } from "./kitchen";

test("an order that is split or merged while its ticket is asked for is cooked by its new bills alone", async () => {
  const { uid, branch, markOrder } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const put = (collection: "orders" | "settings", id: string, fields: object) =>
    setDoc(doc(branchCollection(collection), id), fields);
  await put("settings", "config", {
    kitchenPrintV2Printers: [{ id: "kitchen", name: "Kitchen", isMain: true, groupIds: ["__all__"] }],
  });
  const items = [{ lineId: "beer", name: "Beer", quantity: 1 }];
  const ago = (time: number) => Timestamp.fromMillis(Date.now() - time);
  // the kitchen's pages hear of it only after an outage
  const order = { createdAt: ago(MINUTE), isVisibleToKitchen: true, items };
  // The bill is written before the order points to it, because the kitchen reads the bill's times
  // as soon as it finds the order merged.
  const merge = (id: string, bill: string, more: object = {}) =>
    put("orders", bill, { ...order, ...more, mergedFrom: [id] }).then(() =>
      markOrder(id, { isMergedSource: true, mergedIntoOrderId: bill }),
    );
  const changes: Record<string, () => Promise<unknown>> = {
    split: () =>
      markOrder("split", { isSplitParent: true, splitInto: ["part"] }).then(() =>
        put("orders", "part", { ...order, parentOrderId: "split" }),
      ),
    merged: () => merge("merged", "bill"),
    // the kitchen has done with such a bill
    late: () => merge("late", "old bill", { createdAt: ago(DAY) }),
    // Created a day ago like "old bill", but due now. The later of the two times counts, so this
    // bill takes its order's place and "old bill" does not.
    lunch: () => merge("lunch", "due bill", { createdAt: ago(DAY), scheduledFor: Timestamp.now() }),
  };
  for (const id of Object.keys(changes)) await put("orders", id, order);
  // Kept from before the stub, which has to pass its requests on to the real one.
  const { fetch } = window;
  const changing = new Map<string, Promise<unknown>>();
  vi.stubGlobal("fetch", async (...request: Parameters<typeof fetch>) => {
    for (const [id, change] of Object.entries(changes)) {
      if (!`${request[1]?.body}`.includes(`printJobs/${id}_kitchen_1`)) continue;
      // One change for each order: a repeated request waits for the same promise and does not
      // split or merge again.
      if (!changing.has(id)) changing.set(id, change());
      await changing.get(id);
    }
    return fetch(...request);
  });
  await startKitchen(branch, () => {});
  const asked = async () => (await getDocs(branchCollection("printJobs"))).docs.map(({ id }) => id);
  // Only "late" keeps its own ticket, as its bill belongs to an earlier day. The other three are
  // cooked by "part", "bill" and "due bill".
  await expect
    .poll(asked)
    .toEqual(["bill_kitchen_1", "due bill_kitchen_1", "late_kitchen_1", "part_kitchen_1"]);
  vi.unstubAllGlobals();
});
