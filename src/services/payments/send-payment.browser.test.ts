/*
 * Follows orders, edits and payments from the device's queues to the stored order in a test cloud.
 * A test hands an order over, queues money or changes, lets an outbox send them and polls until
 * the queue is empty or the order has arrived. The tests share one localStorage with its queues,
 * and outboxes that can be stopped and started, so each uses an order key of its own and what one
 * leaves behind can reach the next.
 */
import { getDoc } from "firebase/firestore";
import { beforeAll, expect, test, vi } from "vitest";
import { currentTime } from "../../base/clock";
import { HOUR } from "../../base/time";
import { noteLine } from "../cart/rules/lines";
import { signInForTest } from "../cloud/test-cloud";
import { getCheckoutOutbox } from "../orders/checkout-queue";
import { getEditOutbox, queueEdit, sendEdit } from "../orders/edits/send-edit";
import { getOrderRef } from "../orders/edits/writer";
import { handOver, type TakenOrder } from "../orders/hand-over";
import { readResolvedOrder } from "../orders/resolves";
import { WALK_IN } from "../orders/rules/customer-info";
import { readLines } from "../orders/rules/items/line";
import { toOrderItem } from "../orders/rules/items/written-line";
import type { ClientOrderId, OrderDoc, OrderItem } from "../orders/rules/order-document";
import type { OrderRow } from "../orders/rules/order-row";
import { enqueue, listDeadLetters, listTasks, QUEUES, removeTask } from "../outbox/tasks";
import { recordPayout } from "./payouts";
import { askForPayment, getPaymentOutbox } from "./send-payment";
import { describePayment, takePayment, takeTogether } from "./take-payment";

beforeAll(async () => {
  const restaurant = await signInForTest();
  Object.assign(localStorage, { restaurantUid: restaurant.uid, restaurantBranch: restaurant.branch });
});

/**
 * Price and total agree because the quantity is 1. `item` turns the same line into the form that
 * an order stores.
 */
const dish = (lineId: string, price: number) =>
  readLines([{ lineId, itemId: lineId, name: lineId, quantity: 1, basePrice: price, totalPrice: price }])[0]!;
const item = (lineId: string, price: number) => toOrderItem(dish(lineId, price));
const read = async (id: string) => (await getDoc(getOrderRef(id))).data() as OrderDoc | undefined;
/**
 * Cash without fees. Where more is received than applied, the difference is the change.
 */
const pay = (order: OrderRow, cents: number, receivedCents = cents, at = currentTime()) =>
  takePayment(
    { order, tender: "cash", appliedCents: cents, receivedCents, serviceFees: [], isFull: true },
    at,
  );

const FILLER = "pictures of another page";
/** Leaves the device's store room for so many characters. Each is written once: the browser is long in storing megabytes. */
function fillBut(left: number): void {
  // Holds the wanted space while the rest is filled, and is removed last, which leaves about that
  // much free.
  localStorage.setItem("room", "x".repeat(left));
  // Halving closes in on the limit in some twenty writes. The length is part of the key, so that
  // no piece replaces an earlier one.
  for (let length = 4_000_000; length >= 1; length = Math.floor(length / 2)) {
    try {
      localStorage.setItem(`${FILLER} ${length}`, "x".repeat(length));
    } catch {
      // half of it may fit
    }
  }
  localStorage.removeItem("room");
}

function emptyAgain(): void {
  // `Object.keys` takes its list beforehand, so removing entries does not make the loop skip any.
  // The queues, under other keys, stay.
  for (const key of Object.keys(localStorage)) if (key.startsWith(FILLER)) localStorage.removeItem(key);
}

/**
 * Exempt in spite of the rate, so totals in these tests are plain sums of prices, less a discount.
 */
const terms = { taxRate: 10, taxExempt: true };
const take = (key: string, price: number, more: Partial<TakenOrder> = {}) =>
  handOver(
    { key, lines: [dish("soup", price)], note: "", customer: WALK_IN, terms, viewId: "main", ...more },
    "checkout",
  );

test("cash waits for its order, however the device calls that, and the change that was given is no money", async () => {
  // another till has added to it by then
  const { order } = take("7-at-the-door", 16);
  // Taken before the payment is queued, and expected on the stored payment below: what counts is
  // when the cash was taken, not when it arrived.
  const at = currentTime();
  pay(order, 1000, 2000, at);
  await getPaymentOutbox().flush();
  // The order has not gone out yet, so the payment stays queued. Waiting must not count as a
  // refusal.
  expect(listTasks(QUEUES.payments)).toMatchObject([{ type: "updateOrderPayment", refusals: 0 }]);
  getCheckoutOutbox();
  await expect.poll(() => listTasks(QUEUES.payments)).toEqual([]);
  expect(await read(readResolvedOrder("7-at-the-door")!.orderId)).toMatchObject({
    amountPaid: 10,
    remainingDue: 6,
    payments: [{ changeDue: 10, at }],
  });
});

test("cash that an older version has left without a name counts once, also when it goes out again", async () => {
  take("loc_nameless", 10);
  getCheckoutOutbox();
  const payload = { clientOrderId: "loc_nameless", paymentType: "cash", paymentStatus: "pending" } as const;
  const paymentDetails = { amountReceived: 4, applyAmount: 4 };
  // The second round starts once the first has arrived, with the same task id and no payment id.
  // Counted twice, the order would show 8 instead of 4.
  for (let times = 0; times < 2; times++) {
    enqueue(QUEUES.payments, {
      id: "nameless",
      type: "updateOrderPayment",
      payload: { ...payload, paymentDetails },
    });
    getPaymentOutbox();
    await expect.poll(() => listTasks(QUEUES.payments)).toEqual([]);
  }
  expect(await read(readResolvedOrder("loc_nameless")!.orderId)).toMatchObject({ amountPaid: 4 });
});

test("one payment for an order and what was added to it: each gets its own part, and the fee comes once", async () => {
  const tickets = [take("loc_first", 10), take("loc_more", 5)].map(({ order }) => order);
  const serviceFees = [{ id: "fee_1", name: "Fee", type: "fixed" as const, value: 0.3, amount: 0.3 }];
  // 15.00 for the tickets and 0.30 for the fee. The fee is shared as 0.20 and 0.10, in step with
  // 10 and 5, which makes 10.20 and 5.10.
  const taken = { tender: "cash" as const, appliedCents: 1530, receivedCents: 2000, serviceFees };
  // with room for the first part alone, none is taken
  fillBut(2_000);
  expect(() => takeTogether(tickets, taken)).toThrow("storage is full");
  emptyAgain();
  // A first part left in the queue would be paid again by the second try.
  expect(listTasks(QUEUES.payments)).toEqual([]);
  takeTogether(tickets, taken);
  getCheckoutOutbox();
  getPaymentOutbox();
  await expect.poll(() => listTasks(QUEUES.payments)).toEqual([]);
  const paid = await Promise.all(tickets.map(({ id = "" }) => read(readResolvedOrder(id)!.orderId)));
  expect(paid).toMatchObject([
    { cashPaid: 10.2, remainingDue: 0, paymentStatus: "paid" },
    { cashPaid: 5.1, remainingDue: 0, paymentStatus: "paid" },
  ]);
});

test("prices are checked as an order arrives and after changes, not once more when it is paid: they may have risen", () => {
  const tasksOf = (id: string, savedEdits?: string[]) => {
    // `savedEdits` is left out when it is not given, since a missing list means something else
    // than an empty one.
    pay({ id, items: [item("soup", 10)], total: 10, ...(savedEdits && { savedEdits }) }, 1000);
    const tasks = listTasks(QUEUES.payments);
    // Empties the queue, so that the next call sees just its own tasks.
    for (const task of tasks) removeTask(QUEUES.payments, task.id);
    return tasks.map(({ type }) => type);
  };
  // An empty list says that nothing was changed, so no check is queued. With a saved edit, or no
  // list at all, the totals are verified.
  expect(tasksOf("old", [])).toEqual(["updateOrderPayment"]);
  expect(tasksOf("changed", ["edit"])).toContain("verifyOrderTotals");
  expect(tasksOf("unknown")).toContain("verifyOrderTotals");
});

test("an order that is changed before it has set out arrives as it is by then, under its own terms", async () => {
  const key = "loc_early";
  const discount = { type: "percent" as const, value: 10 };
  const lines = [dish("soup", 10), noteLine("candle", 0), noteLine("flowers", 4)];
  const customer = { ...WALK_IN, orderType: "pickup" as const, name: "Ann", phone: "555 0100" };
  const later = { readyAt: Date.now() + HOUR, kitchenLeadTimeMin: 45 };
  const taken = { lines, terms: { ...terms, discount }, customer, ...later };
  const { order } = take(key, 10, taken);
  // 10 and 4 less 10 percent is 12.60; the candle costs nothing.
  expect(order).toMatchObject({ discountValue: 10, taxExempt: true, total: 12.6 });
  // Handing over the same key again must not use up another number.
  expect(take(key, 10, taken).order.displayNumber).toBe(order.displayNumber);
  // Two items from three lines: the candle has no price and ends up in the order's notes.
  const [soup, flowers] = order.items!;
  // two windows, and neither knows what the other does
  for (const items of [
    [{ ...soup, voided: true }, flowers!, item("tea", 6)],
    [...order.items!, item("pie", 5)],
  ]) {
    const names = { clientOrderId: key as ClientOrderId, orderId: key as ClientOrderId };
    const said = { editedReason: "items_updated", editedSource: "m2_edit" };
    // Both edits start from the same items, so each counts by what it changed. The second still
    // lists the soup as it was, which must not undo the first one's void.
    queueEdit({ ...names, ...said, startItems: order.items!, items });
  }
  // The order itself is still waiting on the device, so the changes need no tasks of their own.
  expect(listTasks(QUEUES.orderEdits)).toEqual([]);
  getCheckoutOutbox();
  await expect.poll(() => readResolvedOrder(key)).toBeDefined();
  const stored = await read(readResolvedOrder(key)!.orderId);
  // Flowers 4, tea 6 and pie 5 make 15, less 10 percent 13.50. The voided soup no longer counts.
  expect(stored).toMatchObject({ subtotal: 15, discountValue: 10, taxExempt: true, tax: 0, total: 13.5 });
  expect(stored).toMatchObject({ orderType: "pickup", customerName: "Ann", customerPhone: "555 0100" });
  expect(stored).toMatchObject({ scheduledFor: later.readyAt, kitchenLeadTimeMin: 45 });
  expect(stored?.items?.map(({ name }) => name)).toEqual(["flowers", "pie", "tea"]);
  expect(stored?.notes).toBe("candle");
});

test("what the order cannot take any more, once its cash has arrived, does not count as saved", async () => {
  const key = "loc_late";
  const { order } = take(key, 10);
  pay(order, 1000);
  getCheckoutOutbox();
  getPaymentOutbox();
  await expect.poll(() => readResolvedOrder(key)).toBeDefined();
  const { orderId } = readResolvedOrder(key)!;
  // The edits below must meet an order that is already paid; before that, a changed note could
  // still be accepted.
  await expect.poll(() => read(orderId)).toMatchObject({ paymentStatus: "paid" });
  // both began before the money came
  const edit = (items: OrderItem[]) => ({
    orderId,
    clientOrderId: key as ClientOrderId,
    startItems: order.items!,
    items,
    editedReason: "items_updated",
    editedSource: "m2_edit",
  });
  const save = (items: OrderItem[]) => sendEdit(edit(items));
  const [soup] = order.items!;
  const added = [soup!, item("tea", 6)];
  // A paid order still takes additions: the tea raises the total to 16, and 6 is due again.
  await save(added);
  expect(await read(orderId)).toMatchObject({ total: 16, remainingDue: 6 });
  // the answer was lost, and it is sent again
  await save(added);
  // Changes a line that is paid for and adds nothing, so it is refused.
  const refused = [{ ...soup, note: "no onions" }];
  await expect(save(refused)).rejects.toThrow("No new items were added.");
  // one that waits in a queue holds up nobody's money
  queueEdit(edit(refused));
  await getEditOutbox().flush();
  // Stays stopped until the last test starts it again, where edits have to lag behind the payment.
  getEditOutbox().stop();
  // The refused edit is set aside, not dropped, and the 6 for the tea can still be paid.
  expect(listDeadLetters(QUEUES.orderEdits)).toHaveLength(1);
  pay({ ...order, total: 16, amountPaid: 10 }, 600);
  await expect.poll(() => read(orderId)).toMatchObject({ remainingDue: 0 });
});

test("what cannot be recorded is told before the drawer opens, and waits in no queue", async () => {
  const employee = { id: "ann", name: "Ann" };
  const payout = { cents: 500, note: "ice", employee, pin: "0000", pinMark: "" };
  // A refused PIN must leave no payout in the queue.
  await expect(recordPayout(payout)).rejects.toThrow("PIN");
  expect(listTasks(QUEUES.payments)).toEqual([]);
  const key = "loc_refused";
  const { order } = take(key, 10);
  getCheckoutOutbox();
  await expect.poll(() => readResolvedOrder(key)).toBeDefined();
  const taken = { order, appliedCents: 1000, receivedCents: 1000, serviceFees: [], isFull: true };
  // Thrown at once by the call itself, not reported later by the queue.
  expect(() => pay(order, 1000, 500_000_000)).toThrow("$5000000.00 cannot be right");
  const card = describePayment({ ...taken, tender: "card", paymentId: "pi_none" });
  await expect(askForPayment(card)).rejects.toThrow("knows of no such payment");
  // Every write fails as in a full browser. The replacement sits on the prototype that all storage
  // shares, so it has to be restored before anything else is stored.
  const room = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await expect(askForPayment(describePayment({ ...taken, tender: "cash" }))).rejects.toThrow(
    "storage is full",
  );
  room.mockRestore();
  expect((await read(readResolvedOrder(key)!.orderId))?.payments ?? []).toEqual([]);
});

test("order, change and cash reach the cloud in their order, each once, whichever queue is quicker", async () => {
  const key = "loc_road";
  const { order } = take(key, 10);
  getCheckoutOutbox();
  await expect.poll(() => readResolvedOrder(key)).toBeDefined();
  const id = readResolvedOrder(key)!.orderId;
  const [tea, pie] = [item("tea", 6), item("pie", 4)];
  // no payment may come before it: the lines of a paid order stay as they are
  const soup = { ...order.items![0]!, note: "hot" };
  const edit = { clientOrderId: key as ClientOrderId, orderId: key as ClientOrderId, taxExempt: true };
  const said = { editedReason: "items_updated", editedSource: "m2_edit" };
  // the second window has not heard of the first
  for (const more of [tea, pie]) {
    // Each window sends the soup with its new note and one addition of its own. Neither may remove
    // what the other added.
    queueEdit({ ...edit, ...said, startItems: order.items!, items: [soup, more] });
  }
  const items = [soup, tea, pie];
  pay({ ...order, items, total: 20 }, 2000);
  // Gives the payment its chance while the edits are held back. It has to wait: paid first, the
  // order would stand at 10 and its soup could no longer change.
  await getPaymentOutbox().flush();
  getEditOutbox().start();
  // Soup 10, tea 6 and pie 4 make the 20 that was paid, so both edits came in before the cash.
  await expect.poll(() => read(id)).toMatchObject({ total: 20, amountPaid: 20, paymentStatus: "paid" });
  const { payments, items: saved } = (await read(id))!;
  expect([payments?.length, saved?.[0]?.note]).toEqual([1, "hot"]);
  // nobody's money waits for the check of its total
  await expect.poll(() => listTasks(QUEUES.payments)).toEqual([]);
});
