import { getDocs } from "firebase/firestore";
import { expect, test } from "vitest";
import { branchCollection } from "../cloud/branch";
import { callFunction } from "../cloud/client";
import { signInForTest } from "../cloud/test-cloud";
import type { CloudOrderId } from "../orders/rules/order-document";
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
  followDeadTasks();
  for (const orderId of ["voided", "deleted"]) {
    const paymentDetails = { paymentId: `cash_${orderId}`, amountReceived: 10, applyAmount: 10 };
    const payload = { orderId: orderId as CloudOrderId, paymentStatus: "paid", paymentType: "cash" } as const;
    enqueue(QUEUES.payments, {
      id: `cash_${orderId}`,
      type: "updateOrderPayment",
      payload: { ...payload, paymentDetails },
    });
  }
  getPaymentOutbox();
  const reports = async () =>
    (await getDocs(branchCollection("deadLetterTasks"))).docs.map((report) => report.data());
  await expect.poll(async () => (await reports()).length).toBe(2);
  await expect.poll(() => listDeadLetters(QUEUES.payments).map(({ id }) => id)).toEqual(["cash_voided"]);
  expect((await reports())[0]).toMatchObject({
    taskId: "cash_deleted",
    taskType: "updateOrderPayment",
    outboxKey: QUEUES.payments,
    deadReason: "This payment was taken back.",
    payload: { orderId: "deleted" },
  });
});
