/*
 * Puts a refused payment into the outbox, opens the question before a logout, and checks that
 * "Wait" makes the payment due again.
 */
import { expect, test } from "vitest";
import { prepareAccount } from "../identity/context";
import { writeTask } from "../outbox/entries";
import { enqueue, QUEUES, readTask } from "../outbox/tasks";
import { mayLeaveUnsentWork } from "./unsent-work";

test("who waits before the logout has refused money tried once more, too", async () => {
  prepareAccount({ uid: "owner", branch: "MAIN", branchCodes: ["MAIN"], record: {}, restaurant: "" });
  const paid = { paymentType: "cash", paymentStatus: "paid", paymentDetails: { applyAmount: 5 } } as const;
  const payload = { orderId: "K1", clientOrderId: "", ...paid };
  const task = enqueue(QUEUES.payments, { type: "updateOrderPayment", payload });
  writeTask(QUEUES.payments, { ...task, deadAt: task.createdAt, isRefused: true });
  // Not awaited, since it answers only once somebody leaves or stays.
  void mayLeaveUnsentWork("Log out");
  const wait = () =>
    [...document.querySelectorAll("button")].find((each) => each.textContent?.includes("Wait"));
  // The dialog opens only after the menu changes are counted, which may take up to a second.
  await expect.poll(wait).toBeTruthy();
  wait()!.click();
  expect(readTask(QUEUES.payments, task.id)).not.toHaveProperty("deadAt");
});
