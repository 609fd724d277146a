import { doc, setDoc } from "firebase/firestore";
import { expect, test } from "vitest";
import { announce } from "../../../base/announce";
import { branchCollection } from "../../cloud/branch";
import { signInForTest } from "../../cloud/test-cloud";
import type { CloudOrderId } from "../../orders/rules/order-document";
import { QUEUES } from "../../outbox/tasks";
import { tellHowWorkEnds } from "./how-work-ends";

test("a guest who has paid at two tills is told of, also when the cloud gives no answer right after the payment", async () => {
  const { uid, branch, setFaults } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  const orderId = "twice" as CloudOrderId;
  const payments = ["a", "b"].map((id) => ({ id, method: "cash", amount: 10 }));
  const paid = { orderNumber: "20260118-007", total: 10, paymentStatus: "paid", payments };
  await setDoc(doc(branchCollection("orders"), orderId), paid);
  tellHowWorkEnds();
  // as after ten silent seconds
  await setFaults({ documents: [{ path: "branches/*/orders/*", refuse: "read" }] });
  announce("zel:outbox", {
    outboxKey: QUEUES.payments,
    event: "task_success",
    task: { id: "cash_2", type: "updateOrderPayment", payload: { orderId } },
    result: { orderId },
  } as unknown as WindowEventMap["zel:outbox"]["detail"]);
  // its first question has failed by then
  await expect.poll(() => performance.getEntriesByType("resource").at(-1)?.name).toContain("batchGet");
  await setFaults({});
  await expect
    .poll(() => document.querySelector(".warning-banner")?.textContent)
    .toContain("#7: Overpaid $10.00");
});
