import { doc, setDoc, Timestamp } from "firebase/firestore";
import { expect, test } from "vitest";
import { MINUTE } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { signInForTest } from "../cloud/test-cloud";
import { ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { takeKitchenPrinters } from "../kitchen-print/printers";
import { TodayOrdersStore } from "../orders/today";
import { showOrders } from "./orders";
import { watchKitchen } from "./silent-kitchen";

test("when the kitchen's screen goes off, the counter says which orders and changes nobody has asked for", async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  takeKitchenPrinters({ kitchenPrintV2Printers: [{ id: "kitchen", isMain: true, groupIds: ["__all__"] }] });
  const ago = (minutes: number) => Timestamp.fromMillis(Date.now() - minutes * MINUTE);
  const order = (displayNumber: string, minutes: number, more = {}) => ({
    id: `K${displayNumber}`,
    displayNumber,
    createdAt: ago(minutes),
    isVisibleToKitchen: true,
    items: [soup(1)],
    ...more,
  });
  const soup = (quantity: number) => ({ lineId: "soup", name: "Soup", quantity });
  const store = await TodayOrdersStore.open({ uid, branch });
  const later = { scheduledFor: Date.now() + 60 * MINUTE };
  const changed = { items: [soup(2)], editedAt: ago(7) };
  store.upsertFromCloudList([
    ...[order("1", 20), order("2", 8), order("3", 1), order("4", 8, later)],
    ...[order("5", 30, changed), order("6", 30, { customerName: "Ann", editedAt: ago(7) })],
    order("6-A", 8, { parentOrderId: "K6" }),
  ]);
  showOrders(store);
  const askFor = (id: string, minutes: number, more = {}) =>
    setDoc(doc(branchCollection("printJobs"), id), {
      requestedAt: ago(minutes),
      requestedByDeviceId: "screen",
      printEngine: "kv2",
      ...more,
    });
  const missing = new Map<string, string>();
  ticketTroubles.listen((trouble) => {
    if (trouble.sentence === undefined) missing.delete(trouble.jobId);
    else missing.set(trouble.jobId, trouble.order);
  });

  const look = watchKitchen();
  const lookAgain = async () => {
    await look();
    return [...missing.values()];
  };
  expect(await lookAgain()).toEqual([]);
  await askFor("K1_kitchen_1", 19);
  const ticket = { kv2PrinterId: "kitchen", orderPayload: { items: [soup(1)] } };
  for (const orderId of ["K5", "K6"]) await askFor(`${orderId}_kitchen_1`, 29, { orderId, ...ticket });
  await askFor("receipt", 0, { printEngine: "", requestedByMode: "panel" });
  await askFor("again", 0, { requestedByDeviceId: null });
  expect((await lookAgain()).sort()).toEqual(["2", "5"]);
  // it is known to be off by now
  expect((await lookAgain()).sort()).toEqual(["2", "3", "5"]);
  await askFor("K2_kitchen_1", 0);
  expect(await lookAgain()).toEqual([]);
});
