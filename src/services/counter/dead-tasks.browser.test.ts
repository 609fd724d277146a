/*
 * Follows refused payments from the queue through their reports to the end of those whose order is
 * gone. One order is only voided, the other really deleted, and the cloud refuses every payment
 * for either. So both ways out of the dead letters show side by side: the task that stays, and the
 * tasks that are removed once they are reported.
 */
import { getDocs } from "firebase/firestore";
import { expect, test } from "vitest";
import { branchCollection } from "../cloud/branch";
import { callFunction } from "../cloud/client";
import { signInForTest } from "../cloud/test-cloud";
import type { CloudOrderId, PaymentDetails } from "../orders/rules/order-document";
import { enqueue, listDeadLetters, QUEUES } from "../outbox/tasks";
import { getPaymentOutbox } from "../payments/send-payment";
import { followDeadTasks } from "./dead-tasks";

test("a refused payment is reported, and goes only when its order is deleted", async () => {
  const { uid, branch, bossPin, markOrder, setFaults } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const voided = { orderNumber: "20260118-001", total: 10, noshow: true, status: "cancelled" };
  for (const id of ["voided", "deleted"]) await markOrder(id, voided);
  const deleted = "deleted" as CloudOrderId;
  await callFunction("deleteOrderByPin", { orderId: deleted, branchCode: branch, pin: bossPin });
  await setFaults({ calls: [{ name: "updateOrderPayment", refuse: "This payment was taken back." }] });
  // It listens before the payments are queued: a task given up earlier would be seen at its first
  // look or at the next one, up to 30 seconds later.
  followDeadTasks();
  const pay = (orderId: string, paymentId: string, details: PaymentDetails) => {
    const paymentDetails = { paymentId, amountReceived: 10, ...details };
    const order = { orderId: orderId as CloudOrderId, orderNumber: "43" };
    const payload = { ...order, paymentStatus: "paid", paymentType: "cash", paymentDetails } as const;
    enqueue(QUEUES.payments, { id: paymentId, type: "updateOrderPayment", payload });
  };
  for (const orderId of ["voided", "deleted"]) pay(orderId, `cash_${orderId}`, { applyAmount: 10 });
  // The `paymentIntentId` makes it a card's payment, and `chargedTotal` goes before the amount
  // received: the banner has to say $11.34, not $10.00.
  pay("deleted", "pi_1", { paymentIntentId: "pi_1", chargedTotal: 11.34 });
  getPaymentOutbox();
  const reports = async () =>
    (await getDocs(branchCollection("deadLetterTasks"))).docs.map((report) => report.data());
  await expect.poll(async () => (await reports()).length).toBe(3);
  await expect.poll(() => listDeadLetters(QUEUES.payments).map(({ id }) => id)).toEqual(["cash_voided"]);
  // the guest's money is nowhere else
  const banner = document.querySelector(".warning-banner");
  expect(banner?.textContent).toContain("Order #43 was deleted, but a card has paid $11.34 for it.");
  // Without an order of its own the query sorts by document id, which is the task's:
  // `cash_deleted` comes before `cash_voided` and `pi_1`. Its report outlives the removed task.
  expect((await reports())[0]).toMatchObject({
    taskId: "cash_deleted",
    taskType: "updateOrderPayment",
    outboxKey: QUEUES.payments,
    deadReason: "This payment was taken back.",
    payload: { orderId: "deleted" },
  });
});
