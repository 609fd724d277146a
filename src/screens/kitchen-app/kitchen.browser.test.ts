/*
 * Runs startKitchen against a test branch in the cloud and judges it by the print jobs that it
 * writes. Settings, devices and orders are put in place first, with each order standing for a case
 * of its own. The ids in printJobs are then compared with a full list, so a ticket too many fails
 * just as one too few does. The later steps build on the earlier ones: two tickets vanish from the
 * cloud, a new order comes in, and at last the day changes.
 */
import { deleteDoc, doc, getDocs, setDoc, Timestamp } from "firebase/firestore";
import { expect, test, vi } from "vitest";
import { noteClockSlowBy } from "../../base/clock";
import { DAY, HOUR, MINUTE } from "../../base/time";
import { branchCollection } from "../../services/cloud/branch";
import { signInForTest } from "../../services/cloud/test-cloud";
import { startKitchen } from "./kitchen";

test("a station that no till prints keeps no other one waiting, and an order for later is cooked in time", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const put = (path: string, fields: object) => {
    // The first part names the collection and the rest leads to the document:
    // "devices/till/state/panelPrintV2" lies below the device "till".
    const [collection, ...rest] = path.split("/") as ["orders", string];
    return setDoc(doc(branchCollection(collection), ...rest), fields);
  };
  const kitchen = { id: "kitchen", name: "Kitchen", isMain: true, groupIds: ["__all__"] };
  await put("settings/config", {
    kitchenPrintV2Printers: [
      { id: "bar", name: "Bar", groupIds: ["bar"] },
      kitchen,
      { id: "fryer", name: "Fryer", groupIds: ["fryer"] },
    ],
  });
  await put("devices/screen", { type: "kitchen" });
  await put("devices/till", { type: "register" });
  // Bar is left out here, so its tickets are written for any till and the page has to report the
  // station.
  const bindings = ["kitchen", "fryer"].map((printerId) => ({ printerId }));
  await put("devices/till/state/panelPrintV2", { version: 1, bindings });
  const order = (id: string, age: number, more: object = {}) =>
    put(`orders/${id}`, {
      createdAt: Timestamp.fromMillis(Date.now() - age),
      isVisibleToKitchen: true,
      items: [{ lineId: id, name: "Beer", quantity: 1, extraPrinterRoutes: ["bar"] }],
      ...more,
    });
  await order("now", 1);
  // as other programs write it
  await order("earlier", 2, { mergedFrom: null });
  // Due in 120 minutes with 180 to cook, it should have been begun an hour ago: it gets its
  // tickets although it was ordered before today.
  await order("yesterday", DAY + MINUTE, { scheduledFor: Date.now() + 2 * HOUR, kitchenLeadTimeMin: 180 });
  // cooked by mistake when it was ordered, and then put off
  await order("put off", 3 * DAY, { scheduledFor: Date.now() });
  // Both jobs are three days old, further back than followDay looks. The page has to read them by
  // their order before it can ask for number 3.
  for (const [number, type] of [undefined, "cancel_after_kitchen"].entries()) {
    await put(`printJobs/put off_kitchen_${number + 1}`, {
      status: "done",
      orderId: "put off",
      kv2PrinterId: "kitchen",
      requestedAt: Timestamp.fromMillis(Date.now() - 3 * DAY + number),
      orderPayload: { ...(type && { type }), items: [{ lineId: "put off", name: "Beer", quantity: 1 }] },
    });
  }
  // somebody has deleted its first ticket, and nobody can tell what that said
  await order("lost", 3, { items: [{ name: "Rings", quantity: 1, extraPrinterRoutes: ["fryer"] }] });
  await put("printJobs/lost_kitchen_2", {
    status: "done",
    orderId: "lost",
    kv2PrinterId: "kitchen",
    requestedAt: Timestamp.now(),
    orderPayload: { items: [] },
  });
  // Cooking begins in 10 minutes, 20 less 10, so no list below has a ticket of it.
  await order("tonight", DAY, { scheduledFor: Date.now() + 20 * MINUTE, kitchenLeadTimeMin: 10 });

  // Has to come before startKitchen, which sets its interval at once. Timeouts stay real, as the
  // page's own delays need them.
  vi.useFakeTimers({ toFake: ["setInterval"] });
  const state = await startKitchen(branch, () => {});
  const asked = async () => (await getDocs(branchCollection("printJobs"))).docs.map(({ id }) => id);
  const putOff = [1, 2, 3].map((number) => `put off_kitchen_${number}`);
  const lost = ["lost_fryer_1", "lost_kitchen_2"];
  const forAnyTill = ["earlier", "lost", "now", "put off", "yesterday"].map((id) => `${id}_bar_1`);
  await expect
    .poll(asked)
    .toEqual(
      ["earlier_kitchen_1", ...forAnyTill, ...lost, "now_kitchen_1", ...putOff, "yesterday_kitchen_1"].sort(),
    );
  await expect
    .poll(() => state.trouble)
    .toBe(
      'Kitchen lacks a ticket of #lost: print it below. Bar has not got its ticket: No counter prints "Bar". Tick it in Settings, Printer Setup.',
    );

  // an older copy of the data is put back, without what was asked for since: nobody cooks it twice
  for (const [id, news] of Object.entries({
    now_kitchen_1: { status: "done" },
    // the till that had begun with it has told after an outage that there was no paper
    earlier_kitchen_1: { status: "error", cameOut: true },
  })) {
    const job = doc(branchCollection("printJobs"), id);
    await setDoc(job, news, { merge: true });
    // followDay keeps a vanished ticket only if it has seen it done, so the deletion has to wait
    // for this.
    await expect.poll(() => state.jobs.find((each) => each.id === id)).toMatchObject(news);
    await deleteDoc(job);
  }
  // Makes the page look once more: the two deleted tickets must still be missing when those of
  // this order are there.
  await order("later", 0);
  await expect
    .poll(asked)
    .toEqual(
      [...forAnyTill, "later_bar_1", "later_kitchen_1", ...lost, ...putOff, "yesterday_kitchen_1"].sort(),
    );

  const orders = () => state.orders?.map(({ id }) => id);
  expect(orders()).toContain("now");
  noteClockSlowBy(DAY);
  // The interval of 30 seconds fires within this minute, finds another day and follows the orders
  // from its beginning on.
  vi.advanceTimersByTime(MINUTE);
  // the page stays open, and the next day is one of its own
  await expect.poll(orders).not.toContain("now");
});
