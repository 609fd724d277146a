import { expect, test } from "vitest";
import { TodayOrdersStore } from "../../../services/orders/today";
import { hearScreens } from "./messages";

test("a draft keeps what was paid on it while the shell was off, and what no message may take away", async () => {
  const context = { uid: `owner ${Date.now()}`, branch: "MAIN" };
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const store = await TodayOrdersStore.open(context);
  const draft = { id: "draft_1", items: [{ name: "Soup" }], total: 10.8, createdAt: Date.now() };
  store.upsertLocalDraft(draft);
  const paid = { ...draft, amountPaid: 11.3, cashPaid: 11.3, total: 11.3, paymentStatus: "paid" };
  localStorage.setItem("zel:m2:paymentDraft:v1:draft_1", JSON.stringify(paid));
  hearScreens(store, Promise.resolve(undefined));
  expect(store.find({ orderId: "draft_1" })).toMatchObject(paid);

  const frame = Object.assign(document.createElement("iframe"), { id: "paymentFrame" });
  document.body.append(frame);
  const say = async (message: object) => {
    const heard = new Promise((resolve) => addEventListener("message", resolve, { once: true }));
    const text = JSON.stringify({ ...message, orderId: "draft_1" });
    (frame.contentWindow as Window & { eval(code: string): void }).eval(`parent.postMessage(${text}, "*")`);
    await heard;
  };
  for (const message of [
    // from a payment screen that has not read the order yet
    { type: "zuriz-ivere-v2:payment-optimistic", paymentType: "pay_later", total: 0 },
    { type: "zuriz-ivere-v2:order-edit-optimistic", items: [], subtotal: 0, tax: 0, total: 0 },
  ]) {
    await say(message);
    expect(store.find({ orderId: "draft_1" })).toMatchObject(paid);
  }

  // one broken line is no reason to lose the others
  const items = [null, { name: "Tea", quantity: 1, totalPrice: 2, path: "none" }];
  await say({ type: "zuriz-ivere-v2:order-edit-optimistic", items, total: 2 });
  expect(store.find({ orderId: "draft_1" })?.items).toEqual([{ name: "Tea", quantity: 1, totalPrice: 2 }]);
});
