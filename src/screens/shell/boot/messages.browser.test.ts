/*
 * Plays the order screen and the payment screen with two iframes and checks what their messages
 * leave in the day's store. The messages come one after another to the same order, so each
 * expectation builds on the state before it. The ledger is given as undefined, which leaves the
 * store alone under test.
 */
import { expect, test } from "vitest";
import { TodayOrdersStore } from "../../../services/orders/today";
import { hearScreens } from "./messages";

test("no message takes away what was paid for an order, or its lines", async () => {
  const context = { uid: `owner ${Date.now()}`, branch: "MAIN" };
  Object.assign(localStorage, { restaurantUid: context.uid, restaurantBranch: context.branch });
  const store = await TodayOrdersStore.open(context);
  const order = { id: "loc_1", items: [{ name: "Soup" }], total: 10.8, createdAt: Date.now() };
  store.upsertLocalOrder(order);
  hearScreens(store, Promise.resolve(undefined));

  const say = async (id: "m2Frame" | "paymentFrame", message: object) => {
    const frame = document.querySelector<HTMLIFrameElement>(`#${id}`) ?? document.createElement("iframe");
    frame.id = id;
    document.body.append(frame);
    // The listener stands before the message is posted, or its arrival could be missed.
    const heard = new Promise((resolve) => addEventListener("message", resolve, { once: true }));
    const text = JSON.stringify({ ...message, orderId: "loc_1" });
    // The code runs inside the frame so that the message has the frame's window as its source;
    // posted from the test itself, it would seem to come from the page.
    (frame.contentWindow as Window & { eval(code: string): void }).eval(`parent.postMessage(${text}, "*")`);
    await heard;
  };
  const amounts = { amountPaid: 11.3, cashPaid: 11.3, total: 11.3, paymentStatus: "paid" };
  await say("paymentFrame", { type: "zuriz-ivere-v2:payment-optimistic", ...amounts });
  const paid = { ...order, ...amounts };
  expect(store.find({ orderId: "loc_1" })).toMatchObject(paid);
  // from a payment screen that has not read the order yet
  await say("paymentFrame", {
    type: "zuriz-ivere-v2:payment-optimistic",
    paymentType: "pay_later",
    total: 0,
  });
  // An empty list drops the whole message, so its totals of 0 do not arrive either.
  const edit = { type: "zuriz-ivere-v2:order-edit-optimistic", items: [], subtotal: 0, tax: 0, total: 0 };
  await say("m2Frame", edit);
  const items = [null, { name: "Tea", quantity: 1, totalPrice: 2, path: "none" }];
  // nobody changes an order on the payment screen
  await say("paymentFrame", { ...edit, items, total: 2 });
  expect(store.find({ orderId: "loc_1" })).toMatchObject(paid);

  // one broken line is no reason to lose the others; and the next change begins with all that this one says
  const terms = { discountType: "percent", discountValue: 10, taxExempt: true, notes: "Ring twice" };
  await say("m2Frame", { ...edit, items, total: 2, ...terms });
  const changed = { items: [{ name: "Tea", quantity: 1, totalPrice: 2 }], ...terms };
  expect(store.find({ orderId: "loc_1" })).toMatchObject(changed);
  // Null takes the discount away: its value becomes 0, while the type stays "percent" because the
  // patch leaves an empty type out.
  await say("m2Frame", { ...edit, items, total: 2, discountType: null });
  expect(store.find({ orderId: "loc_1" })).toMatchObject({ ...changed, discountValue: 0 });
});
