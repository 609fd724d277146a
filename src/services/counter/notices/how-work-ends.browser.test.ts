import { doc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { announce } from "../../../base/announce";
import { SECOND } from "../../../base/time";
import { branchCollection } from "../../cloud/branch";
import { signInForTest } from "../../cloud/test-cloud";
import type { CloudOrderId } from "../../orders/rules/order-document";
import type { OrderRow } from "../../orders/rules/order-row";
import { TodayOrdersStore } from "../../orders/today";
import { enqueue, QUEUES } from "../../outbox/tasks";
import { showOrders } from "../orders";
import { tellHowWorkEnds } from "./how-work-ends";

test("a till hears what a guest has paid too much or too little, as another one was at his order, also when the cloud gives no answer right after the payment", async () => {
  const { uid, branch, setFaults, markOrder } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const orderId = "twice" as CloudOrderId;
  const payments = ["a", "b"].map((id) => ({ id, method: "cash", amount: 10 }));
  const paid = { orderNumber: "20260118-007", total: 10, paymentStatus: "paid", payments };
  const ofOtherTill = "told there" as CloudOrderId;
  await setDoc(doc(branchCollection("orders"), orderId), paid);
  await setDoc(doc(branchCollection("orders"), ofOtherTill), { ...paid, orderNumber: "20260118-008" });
  tellHowWorkEnds();
  const arrive = (order: CloudOrderId, id: string, partial = true) =>
    announce("zel:outbox", {
      outboxKey: QUEUES.payments,
      event: "task_success",
      task: {
        id: "cash_2",
        type: "updateOrderPayment",
        payload: { orderId: order, paymentDetails: { paymentId: id, partial } },
      },
      result: { orderId: order },
    } as unknown as WindowEventMap["zel:outbox"]["detail"]);
  // the second one was taken elsewhere, where somebody gives it back
  arrive(ofOtherTill, "a");
  // as after ten silent seconds
  await setFaults({ documents: [{ path: "branches/*/orders/*", refuse: "read" }] });
  arrive(orderId, "b");
  // its first question has failed by then
  await expect.poll(() => performance.getEntriesByType("resource").at(-1)?.name).toContain("batchGet");
  await setFaults({});
  const banner = () => document.querySelector(".warning-banner")?.textContent;
  await expect.poll(banner).toContain("#7: Overpaid $10.00");
  // for a part of it he takes a cake; what came late is from before he paid twice
  const store = await TodayOrdersStore.open({ uid, branch });
  showOrders(store);
  for (const [change, said] of [
    [{ total: 14, updatedAt: Date.now() + SECOND }, "$6.00"],
    [{ payments: [], updatedAt: 1 }, "$6.00"],
    [{ total: 20, updatedAt: Date.now() + 2 * SECOND }, undefined],
  ] as const) {
    store.upsertFromCloudList([{ ...paid, id: orderId, createdAt: Date.now(), ...change } as OrderRow]);
    await (said ? expect.poll(banner).toContain(said) : expect.poll(banner).toBeUndefined());
  }
  // a burger was put on an order while its guest counted his money; who has paid a part knows that the rest is due
  const [halved, grown] = ["halved", "grown"] as CloudOrderId[];
  const more = { ...paid, orderNumber: "20260118-009", total: 32.96, paymentStatus: "pending" };
  await setDoc(doc(branchCollection("orders"), halved!), { ...more, orderNumber: "20260118-010" });
  // the rest of one order is on its way by card; the other went onto a bill on which another guest owes something
  const [inTwoWays, merged] = ["in two ways", "merged"] as CloudOrderId[];
  await setDoc(doc(branchCollection("orders"), inTwoWays!), { ...more, orderNumber: "20260118-011" });
  const rest = { paymentType: "card", paymentStatus: "paid", paymentDetails: { paymentId: "c" } } as const;
  enqueue(QUEUES.payments, { type: "updateOrderPayment", payload: { orderId: inTwoWays!, ...rest } });
  await markOrder(merged!, { isMergedSource: true, mergedIntoOrderId: halved });
  for (const order of [inTwoWays, merged]) arrive(order!, "b", false);
  await setDoc(doc(branchCollection("orders"), grown!), more);
  arrive(halved!, "b");
  arrive(grown!, "b", false);
  await expect.poll(banner).toContain("#9: $12.96 is still due.");
  const settled = { ...more, total: 20, createdAt: Date.now(), updatedAt: Date.now() + 3 * SECOND };
  store.upsertFromCloudList([{ ...settled, id: grown } as OrderRow]);
  await expect.poll(banner).toBeUndefined();
});
