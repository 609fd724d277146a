import { expect, test } from "vitest";
import { TodayOrdersStore } from "../../../services/orders/today";
import { hearScreens } from "./messages";

test("what was paid on a draft is shown, also when the shell was off when it was told", async () => {
  const context = { uid: `owner ${Date.now()}`, branch: "MAIN" };
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const store = await TodayOrdersStore.open(context);
  const draft = { id: "draft_1", items: [{ name: "Soup" }], total: 10.8, createdAt: Date.now() };
  store.upsertLocalDraft(draft);
  const paid = { ...draft, amountPaid: 11.3, cashPaid: 11.3, total: 11.3, paymentStatus: "paid" };
  localStorage.setItem("zel:m2:paymentDraft:v1:draft_1", JSON.stringify(paid));
  const noLedger = Promise.resolve(undefined);
  hearScreens(store, noLedger);
  const { id, ...figures } = paid;
  expect(store.find({ orderId: id })).toMatchObject(figures);

  // a payment screen that has not read the order yet knows no total
  const frame = document.body.appendChild(
    Object.assign(document.createElement("iframe"), { id: "paymentFrame" }),
  );
  const message = {
    type: "zuriz-ivere-v2:payment-optimistic",
    orderId: id,
    paymentType: "pay_later",
    total: 0,
  };
  const heard = new Promise((resolve) => addEventListener("message", resolve, { once: true }));
  (frame.contentWindow as Window & { eval(code: string): void }).eval(
    `parent.postMessage(${JSON.stringify(message)}, "*")`,
  );
  await heard;
  expect(store.find({ orderId: id })).toMatchObject(figures);
});
