/*
 * Runs the kitchen page against the test cloud while an order is split under its hands. The
 * stubbed `fetch` holds back the request that would store the whole order's ticket until the split
 * is written, so the two meet in the same order on each run.
 */
import { doc, getDocs, setDoc, Timestamp } from "firebase/firestore";
import { expect, test, vi } from "vitest";
import { branchCollection } from "../../services/cloud/branch";
import { signInForTest } from "../../services/cloud/test-cloud";
import { startKitchen } from "./kitchen";

test("an order that is split while its ticket is asked for is cooked by its new tickets alone", async () => {
  const { uid, branch, markOrder } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const put = (collection: "orders" | "settings", id: string, fields: object) =>
    setDoc(doc(branchCollection(collection), id), fields);
  await put("settings", "config", {
    kitchenPrintV2Printers: [{ id: "kitchen", name: "Kitchen", isMain: true, groupIds: ["__all__"] }],
  });
  const items = [{ lineId: "beer", name: "Beer", quantity: 1 }];
  const order = { createdAt: Timestamp.now(), isVisibleToKitchen: true, items };
  await put("orders", "whole", order);
  const { fetch } = window;
  let splitting: Promise<unknown> | undefined;
  vi.stubGlobal("fetch", async (...request: Parameters<typeof fetch>) => {
    if (`${request[1]?.body}`.includes("printJobs/whole_kitchen_1")) {
      // `??=` starts the split once; a repeated request for that ticket waits for the same
      // promise. The parent is marked before its part is written, and then the held request goes
      // out.
      splitting ??= markOrder("whole", { isSplitParent: true, splitInto: ["part"] }).then(() =>
        put("orders", "part", { ...order, parentOrderId: "whole" }),
      );
      await splitting;
    }
    return fetch(...request);
  });
  await startKitchen(branch, () => {});
  const asked = async () => (await getDocs(branchCollection("printJobs"))).docs.map(({ id }) => id);
  await expect.poll(asked).toEqual(["part_kitchen_1"]);
  vi.unstubAllGlobals();
});
