/*
 * Checks that a device's list of today's orders stays right while local changes, waiting tasks and
 * copies from the cloud reach it in awkward orders. No cloud takes part: its copies are plain rows
 * handed to the store, and a task taken out of a queue stands for one that was sent. The stores
 * read the time from one shared variable, so a test moves hours ahead without waiting. Many cases
 * are lists of small steps run against a single store, compared with a short text of what the
 * board shows. Others open several stores on the same browser storage, as several windows or a
 * reload would, and the last one mixes all of this at random from fixed seeds.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { DAY, HOUR, MINUTE, SECOND } from "../../base/time";
import { writeTask } from "../outbox/entries";
import type { OutboxTask } from "../outbox/rules/task";
import type { PaymentWork, Queue } from "../outbox/rules/work";
import { enqueue, hurry, listTasks, patchTask, QUEUES, removeTask } from "../outbox/tasks";
import { writeResolvedOrder } from "./resolves";
import type { ClientOrderId } from "./rules/order-document";
import type { OrderRow } from "./rules/order-row";
import { takesAdditionsOnly } from "./rules/payment-state";
import { forgetTodayOrders, TodayOrdersStore } from "./today";

const context = { uid: "ann", branch: "MAIN" };
/**
 * Built in local time, so that midnight and the day keys further down hold in whatever time zone
 * the tests run.
 */
const noon = new Date(2026, 0, 18, 12).getTime();
/**
 * The stores get a function that reads this variable, not its value, so an assignment here changes
 * the time for those that are already open.
 */
let now = noon;
const stores: TodayOrdersStore[] = [];
/**
 * Each call gives a further store over the same browser storage: beside an open one it acts as a
 * second window, after a close as a reload.
 */
const open = async () => {
  const store = await TodayOrdersStore.open(context, () => now);
  stores.push(store);
  return store;
};

// Queues, links and orders outlive a store, so a test would otherwise begin with what the one
// before has left.
beforeEach(async () => {
  now = noon;
  localStorage.clear();
  localStorage.setItem("restaurantUid", context.uid);
  localStorage.setItem("restaurantBranch", context.branch);
  await forgetTodayOrders();
});
// The list is emptied as it is closed, so the next test starts with none. A store that a test has
// closed itself is closed here once more.
afterEach(() => Promise.all(stores.splice(0).map((store) => store.close())));

/**
 * The cast lets a test name just the fields it is about; the compiler therefore does not notice
 * one that is missing or misspelt.
 */
const row = (fields: object) => fields as OrderRow;
const taken = row({
  id: "loc_1",
  total: 10,
  paymentStatus: "pending",
  createdAtClient: noon,
  displayNumber: "4",
});
/** The cloud's copy as it was after so many changes. */
const copy = (version: number, fields: object = {}) =>
  row({
    id: "K1",
    clientOrderId: "loc_1",
    total: 10,
    paymentStatus: "pending",
    createdAtClient: noon,
    updatedAt: noon + version,
    ...fields,
  });
const paid = { amountPaid: 10, paymentStatus: "paid" };

/**
 * What a step returns is ignored and not awaited, so its effect has to be in the store as soon as
 * it returns.
 */
type Step = (store: TodayOrdersStore) => unknown;
const take: Step = (store) => store.upsertLocalOrder(taken);
/**
 * Without "after", the times in the copies decide which is newer: a copy(1) that follows a copy(2)
 * changes nothing.
 */
const cloud =
  (...copies: OrderRow[]): Step =>
  (store) =>
    store.upsertFromCloudList(copies);
/** As a live query brings the version that follows what is known. */
const live =
  (...copies: OrderRow[]): Step =>
  (store) =>
    store.upsertFromCloudList(copies, { after: store.listVersions() });
/**
 * Changes only the store and puts nothing in a queue. Such a payment is given up after a while if
 * no copy confirms it, whereas one with a waiting task is kept.
 */
const pay: Step = (store) => store.applyLocalPayment({ orderId: "loc_1", paymentPatch: paid });
/**
 * The price is for both together. With the 8 percent tax that the expected totals contain, the
 * line comes to 21.6, and to 10.8 at half price.
 */
const soup = { name: "Soup", quantity: 2, totalPrice: 20 };
/**
 * Names the order by its local id, also in cases where the cloud's copy has already made it K1:
 * the old id must go on finding it.
 */
const change =
  (patch: Partial<OrderRow>): Step =>
  (store) =>
    store.applyLocalEdit({ orderId: "loc_1", patch });
const edit = (total: number) => change({ total });
/**
 * Moves the shared variable only. No timer fires, so whatever depends on elapsed time shows at the
 * next call to the store.
 */
const wait =
  (ms: number): Step =>
  () => {
    now += ms;
  };
/**
 * The fixed id is what the step "sent" removes. The store is not told by the step, so the money
 * must get onto the order from the queue itself.
 */
const queuePayment = (payload: object) =>
  enqueue(QUEUES.payments, { id: "pay", type: "updateOrderPayment", payload: payload as PaymentWork });
const queue: Step = () => queuePayment({ clientOrderId: "loc_1" });
/**
 * The paymentId decides whether money counts twice: a copy that holds "elsewhere" beside the
 * waiting "here" makes 5 + 5 = 10, while a copy that already holds "here" leaves it at 5.
 */
const half = (paymentId: string) => ({ paymentId, applyAmount: 5, amount: 5 });
const queueHalf: Step = () => {
  queuePayment({ clientOrderId: "loc_1", paymentType: "cash", paymentDetails: half("here") });
};
/**
 * Needs a payment that was queued before. The task is kept and only marked as refused, since cash
 * that was taken still has to count.
 */
const refusePayment: Step = () => {
  const [task] = listTasks(QUEUES.payments);
  writeTask(QUEUES.payments, { ...task!, deadAt: task!.createdAt, isRefused: true });
};
/** The second one has the name that comes first. */
const queueParts: Step = () => {
  // The fee lifts the total from 10 to 11.5, which 1 + 10.5 pays exactly. The ids run against the
  // order in which the parts were taken, so sorting by id would put 10.5 on the order before the
  // part that brings the fee.
  const serviceFees = [{ id: "fee_1", name: "Fee", type: "fixed", value: 1.5, amount: 1.5 }];
  const parts = [
    { paymentId: "b", applyAmount: 1, takenAt: noon, serviceFees },
    { paymentId: "a", applyAmount: 10.5, takenAt: noon + 1 },
  ];
  for (const paymentDetails of parts) {
    const payload = { clientOrderId: "loc_1", paymentType: "cash", paymentDetails } as PaymentWork;
    enqueue(QUEUES.payments, { id: paymentDetails.paymentId, type: "updateOrderPayment", payload });
  }
};
/**
 * Has amountReceived and a paymentIntentId where the cash payments have applyAmount and a
 * paymentId; the amount must be found under this name too.
 */
const queueCard: Step = () => {
  const details = { paymentIntentId: "pi_1", amountReceived: 10 };
  queuePayment({ clientOrderId: "loc_1", paymentType: "card", paymentDetails: details });
};
/**
 * Carries lines and a name but no total, so the store has to work it out: 20 and 8 percent tax
 * make 21.6, or 22 where the device has a rate of 10. The key "edit_1" is what a copy lists under
 * savedEdits once it contains this change.
 */
const queueChange = () => {
  const said = { editedReason: "items_updated", editedSource: "m2_edit", idempotencyKey: "edit_1" };
  const payload = { orderId: "K1" as ClientOrderId, items: [soup], customerName: "Ann", ...said };
  return enqueue(QUEUES.orderEdits, { id: "edit", type: "m2EditSave", payload });
};
/**
 * Takes the link out of a cloud copy, so that only the step "learn" can tell that K1 and loc_1 are
 * the same order.
 */
const unlinked = { clientOrderId: undefined };
/**
 * The lineId stays the same whatever the quantity, so one soup and two are the same line changed,
 * not two lines. They come to 10.8 and 21.6 with tax.
 */
const soups = (quantity: number) => [{ ...soup, lineId: "a", quantity, totalPrice: 10 * quantity }];
/**
 * The order waits to be sent with both soups in it already, so a later copy with one soup can mean
 * that the second was taken off.
 */
const queueSoups: Step = () => {
  const payload = { clientOrderId: "loc_1", cartItems: soups(2) };
  enqueue(QUEUES.checkout, { type: "m2_placeOrder", payload });
};
const addSoup: Step = (store) =>
  store.applyLocalEdit({
    orderId: "loc_1",
    patch: { items: soups(2), customerName: "Ann" },
    startItems: soups(1),
  });
/**
 * The task is there while the change is made and gone right after, as if it had been sent at once.
 * From then on only the store's own note of the change, with the same key, holds it against an
 * older copy.
 */
const sendSoup: Step = (store) => {
  const edit = { items: soups(2), startItems: soups(1), idempotencyKey: "edit_1" };
  const said = { editedReason: "items_updated", editedSource: "m2_edit", orderId: "K1" as ClientOrderId };
  enqueue(QUEUES.orderEdits, { id: "edit", type: "m2EditSave", payload: { ...said, ...edit } });
  const { items, ...more } = edit;
  store.applyLocalEdit({ orderId: "K1", patch: { items }, ...more });
  removeTask(QUEUES.orderEdits, "edit");
};
const name = change({ customerName: "Ann" });
const settle: Step = (store) => store.settleChanges();
/**
 * Writes the link to the device's storage and does not call the store, which has to notice it by
 * itself.
 */
const learn: Step = () => writeResolvedOrder("loc_1", { orderId: "K1" });
/**
 * Only takes the task away; whether the cloud has the payment is left to the copies that follow.
 */
const sent: Step = () => removeTask(QUEUES.payments, "pay");
/**
 * The 1000 cents are the whole total of 10. The time lies between the versions used in the table:
 * copy(1) and copy(2) are older than the charge and may lack it, while copy(9) is newer, so its
 * silence means that the money was given back.
 */
const confirmCard: Step = (store) =>
  store.noteCardPayments("K1", [{ id: "pi_1", cents: 1000, tipCents: 0, at: noon + 5 }]);
const card = { ...paid, payments: [{ paymentIntentId: "pi_1", method: "card", amount: 10 }] };

// Each row has a title, the steps and the one text expected on the board. Several rows turn on the
// age of a change without a waiting task: after a minute it still stands against an older copy,
// after 181 seconds the copy wins. A copy from the kit's own cache does not end a payment even
// after an hour.
test.each<[string, Step[], string]>([
  ["taken here", [take], "loc_1 10 pending"],
  ["the cloud has it", [take, cloud(copy(1))], "K1 10 pending"],
  ["the cloud was faster than the message", [cloud(copy(1, paid)), take], "K1 10 paid"],
  [
    "the message came last, and only the device knows the link",
    [cloud(copy(1, unlinked)), learn, take],
    "K1 10 pending",
  ],
  ["paid before the cloud had it, then a copy without it", [take, pay, cloud(copy(1))], "K1 10 paid"],
  [
    "the payment arrived",
    [take, pay, cloud(copy(1)), cloud(copy(2, paid)), wait(MINUTE), cloud(copy(3))],
    "K1 10 pending",
  ],
  ["an older copy comes late", [take, cloud(copy(2, paid)), cloud(copy(1))], "K1 10 paid"],
  [
    "paid after somebody with a fast clock had written into it",
    [live(copy(60 * MINUTE)), live(copy(2, paid))],
    "K1 10 paid",
  ],
  ["a payment that the cloud never took", [take, pay, wait(181 * SECOND), cloud(copy(1))], "K1 10 pending"],
  [
    "a payment in the queue since an hour",
    [take, queue, pay, wait(60 * MINUTE), cloud(copy(1))],
    "K1 10 paid",
  ],
  [
    "paid, and only the client kit's own old copy since",
    [
      take,
      cloud(copy(1)),
      pay,
      wait(60 * MINUTE),
      (store) => store.upsertFromCloudList([copy(1)], { fromCache: true }),
    ],
    "K1 10 paid",
  ],
  ["sent just now", [take, queue, pay, wait(60 * MINUTE), sent, cloud(copy(1))], "K1 10 paid"],
  [
    "sent, and taken back since",
    [take, queue, pay, sent, wait(181 * SECOND), cloud(copy(1))],
    "K1 10 pending",
  ],
  [
    "half was paid here and half elsewhere",
    [take, queueHalf, cloud(copy(1, { amountPaid: 5, payments: [half("elsewhere")] }))],
    "K1 10 paid",
  ],
  [
    "half was paid, and only its answer is missing",
    [take, queueHalf, cloud(copy(1, { amountPaid: 5, remainingDue: 5, payments: [half("here")] }))],
    "K1 10 pending, 5 due",
  ],
  [
    "half was paid in cash, which the cloud refuses: it is in the drawer",
    [cloud(copy(1)), queueHalf, refusePayment, cloud(copy(2))],
    "K1 10 pending, 5 due",
  ],
  [
    "half was paid before the message came, and only the device knows the link",
    [cloud(copy(1, unlinked)), learn, queueHalf, take],
    "K1 10 pending, 5 due",
  ],
  ["half was paid, and the device had lost the order", [queueHalf, cloud(copy(1))], "K1 10 pending, 5 due"],
  ["a fee came with the first part, and the second paid the rest", [take, queueParts], "loc_1 11.5 paid"],
  ["a card was charged, and only the queue knows of it", [queueCard, cloud(copy(1)), settle], "K1 10 paid"],
  [
    "it was sent just now, then a copy from before",
    [cloud(copy(1)), queueCard, sent, cloud(copy(2))],
    "K1 10 paid",
  ],
  [
    "it was sent, and given back since",
    [cloud(copy(1)), queueCard, sent, wait(181 * SECOND), cloud(copy(2))],
    "K1 10 pending",
  ],
  [
    "half was paid before the device knew which order that is",
    [take, queueHalf, cloud(copy(1, unlinked)), learn],
    "K1 10 pending, 5 due",
  ],
  [
    "deleted in the cloud while its money is still to be sent",
    [cloud(copy(1)), queueCard, (store) => store.dropDeleted("K1")],
    "K1 10 paid",
  ],
  ["edited, then a copy from before", [take, edit(12.5), wait(MINUTE), cloud(copy(1))], "K1 12.5 pending"],
  [
    "edited, and the cloud rounds otherwise",
    [take, edit(12.5), cloud(copy(1, { total: 12.49 }))],
    "K1 12.49 pending",
  ],
  [
    "an edit that the cloud never took",
    [take, edit(12.5), wait(181 * SECOND), cloud(copy(1))],
    "K1 10 pending",
  ],
  [
    "edited, the clock set back, edited again",
    [take, name, edit(12), wait(-9 * MINUTE), edit(15)],
    "loc_1 15 pending for Ann",
  ],
  [
    "an edit that the cloud never took, and the clock set back since",
    [take, edit(12.5), wait(-9 * MINUTE), cloud(copy(1))],
    "K1 10 pending",
  ],
  [
    "a name that was just sent, before any copy has it",
    [cloud(copy(1)), name, settle],
    "K1 10 pending for Ann",
  ],
  [
    "the same was done elsewhere, and taken back, while the own change still waits",
    [take, queue, edit(12.5), cloud(copy(1, { total: 12.5 })), cloud(copy(2))],
    "K1 12.5 pending",
  ],
  [
    "one change was refused while another one waits",
    [cloud(copy(1)), queueChange, (store) => store.takeBack("edit", { orderId: "K1" })],
    "K1 21.6 pending for Ann",
  ],
  [
    "a name came to the cloud before its answer, and another till has corrected it since",
    [
      cloud(copy(1)),
      queueChange,
      cloud(copy(2, { customerName: "Ann", savedEdits: ["edit_1"] })),
      () => removeTask(QUEUES.orderEdits, "edit"),
      cloud(copy(3, { customerName: "Anna", savedEdits: ["edit_1"] })),
    ],
    "K1 10 pending for Anna",
  ],
  [
    "an order that names no tax rate was changed where another one holds",
    [() => localStorage.setItem("taxRatePercent:MAIN", "10"), cloud(copy(1)), queueChange],
    "K1 22 pending for Ann",
  ],
  ["more was ordered after it was paid", [take, pay, cloud(copy(1, paid)), edit(15)], "K1 15 pending, 5 due"],
  [
    "lines came without a total, then half was taken off",
    [take, change({ items: [soup] }), change({ discountType: "percent", discountValue: 50 })],
    "loc_1 10.8 pending",
  ],
  [
    "half was taken off while another till added a soup",
    [
      cloud(copy(1, { items: [{ ...soup, lineId: "a" }], total: 21.6 })),
      change({ discountType: "percent", discountValue: 50 }),
      cloud(copy(2, { items: ["a", "b"].map((lineId) => ({ ...soup, lineId })), total: 43.2 })),
    ],
    "K1 21.6 pending",
  ],
  [
    "a second soup and a name came to the cloud with the order itself, and were taken off since",
    [take, queueSoups, addSoup, cloud(copy(1, { items: soups(1), total: 10.8 }))],
    "K1 10.8 pending",
  ],
  [
    "a second soup was sent while only the answer about the order itself is missing, then a copy from before",
    [
      take,
      queueSoups,
      cloud(copy(1, { items: soups(1), total: 10.8 })),
      sendSoup,
      cloud(copy(2, { items: soups(1), total: 10.8 })),
    ],
    "K1 21.6 pending",
  ],
  [
    "a second soup was sent when only the answer about the order had come, then a copy from before",
    [take, queueSoups, learn, sendSoup, cloud(copy(1, { items: soups(1), total: 10.8 }))],
    "K1 21.6 pending",
  ],
  ["the card processor has it before the copy", [cloud(copy(1)), confirmCard], "K1 10 paid"],
  [
    "then the copy has it too",
    [cloud(copy(1)), confirmCard, cloud(copy(9, card)), confirmCard],
    "K1 10 paid",
  ],
  ["a card payment that was given back since", [cloud(copy(9)), confirmCard], "K1 10 pending"],
  [
    "one that no copy ever has",
    [cloud(copy(1)), confirmCard, wait(181 * SECOND), cloud(copy(2)), confirmCard],
    "K1 10 pending",
  ],
  ["paid twice as told, once as counted", [take, pay, pay, cloud(copy(1, paid))], "K1 10 paid"],
])("%s", async (_, steps, shown) => {
  const store = await open();
  for (const step of steps) step(store);
  // The rest due is named only when something was paid and something is open, so an untouched
  // order shows no "due" and neither does a fully paid one.
  const texts = store.listForRender().map(({ id, total, customerName, ...paid }) => {
    const due = paid.amountPaid && paid.remainingDue ? `, ${paid.remainingDue} due` : "";
    return `${id} ${total} ${paid.paymentStatus}${due}${customerName ? ` for ${customerName}` : ""}`;
  });
  // The list must have exactly this one entry, so a local order standing beside its own cloud copy
  // fails as well.
  expect(texts).toEqual([shown]);
});

test("a card stays the same card while its order gets the cloud's id", async () => {
  const store = await open();
  store.upsertLocalOrder(row({ id: "ord_1", total: 10, createdAt: noon }));
  store.upsertLocalOrder(row({ id: "loc_2", total: 10, createdAt: noon + 1 }));
  const cards = () => store.listForRender().map(({ screenKey, id }) => [screenKey, id]);
  // The later order comes first: "above" is loc_2, created at noon + 1, and "card" is ord_1.
  const [above, card] = cards();
  writeResolvedOrder("ord_1", { orderId: "K1", displayNumber: "A1" });
  expect(store.find({ orderId: "K1" })?.displayNumber).toBe("A1");
  // Once the cloud knows the order it cannot be removed here, not even under its former id. The
  // order loc_2, known only to the device, can be removed at the end.
  expect(store.removeOrder("ord_1")).toBe(false);
  expect(cards()).toEqual([above, [card![0], "K1"]]);
  store.upsertFromCloudList([row({ id: "K1", total: 10, createdAt: noon + 2 })]);
  // The copy says noon + 2, later than loc_2, so the card moves to the top. Its screenKey must
  // move with it unchanged.
  expect(cards()).toEqual([[card![0], "K1"], above]);
  expect([store.removeOrder("loc_2"), store.listForRender().length]).toEqual([true, 1]);

  // of which the cloud has told only its own number
  store.upsertLocalOrder({ ...taken, id: "loc_3", createdAt: noon + 3 });
  // The answer has no displayNumber, so the device's own "4" has to stay rather than give way to
  // something made from the order number.
  writeResolvedOrder("loc_3", { orderId: "K3", orderNumber: "20260118-009" });
  expect(store.find({ orderId: "K3" })?.displayNumber).toBe("4");
});

test("what waits in the queues is on the board, also when the device went off before it was", async () => {
  const order = (quantity: number, total: number) => ({
    clientOrderId: "loc_1",
    cartItems: [{ itemId: "soup", name: "Soup", quantity, totalPrice: total }],
    metadata: { localTotals: { subtotal: total, tax: 0, total }, createdAtClient: noon },
  });
  enqueue(QUEUES.orders, { id: "order", type: "placeOrder", payload: order(2, 10) });
  // The store is opened before the payment is queued. The step itself makes no use of the store it
  // is given.
  queueHalf(await open());
  // Opens a new store for each look, so what it shows was put together again from storage and
  // queues.
  const shown = async () =>
    (await open())
      .listForRender()
      .map((row) => [row.id, row.items?.[0]?.quantity, row.amountPaid, row.remainingDue]);
  expect(await shown()).toEqual([["loc_1", 2, 5, 5]]);
  // Changes the waiting order in its queue. The rest due has to follow: 10 - 5 = 5 before, 15 - 5
  // = 10 after.
  patchTask(QUEUES.orders, "order", order(3, 15));
  expect(await shown()).toEqual([["loc_1", 3, 5, 10]]);
});

test("an order that waits without its totals costs an exempt guest no tax", async () => {
  const cartItems = [{ itemId: "soup", name: "Soup", quantity: 1, price: 10, totalPrice: 10 }];
  for (const [clientOrderId, taxExempt] of [
    ["loc_1", true],
    ["loc_2", false],
  ] as const) {
    // Both orders have the same rate and no localTotals, so only taxExempt can account for 10
    // against 10 * 1.08 = 10.8.
    const metadata = { taxRate: 8, taxExempt, createdAtClient: noon };
    enqueue(QUEUES.orders, { type: "placeOrder", payload: { clientOrderId, cartItems, metadata } });
  }
  const store = await open();
  expect(["loc_1", "loc_2"].map((orderId) => store.find({ orderId })?.total)).toEqual([10, 10.8]);
});

test("a storage that hangs keeps nobody from the orders", async () => {
  enqueue(QUEUES.orders, { type: "placeOrder", payload: { clientOrderId: "loc_1", cartItems: [{}] } });
  // Only setTimeout is replaced, so promises go on by themselves while the time limit is passed by
  // hand.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // The returned object is no real request and fires no event, neither success nor error, which is
  // how a hanging database looks to its caller.
  const hanging = vi.spyOn(indexedDB, "open").mockReturnValue({} as IDBOpenDBRequest);
  const opening = open();
  await vi.advanceTimersByTimeAsync(10_000);
  hanging.mockRestore();
  vi.useRealTimers();
  // With the database out of reach, this order can only have come from the queue.
  expect((await opening).listForRender()).toMatchObject([{ id: "loc_1" }]);
});

test("once a full storage has room again, a payment is stored at once: the page may close right after it", async () => {
  const store = await open();
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // Registered before anything can fail, so that a broken test does not leave its clock and its
  // full disk to the next one.
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks());
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("The disk is full.", "QuotaExceededError");
  });
  const told = vi.spyOn(console, "error");
  store.upsertLocalOrder(taken);
  // Waits until the failed write has been reported; only then is it certain that the order was
  // tried and not stored.
  await expect.poll(() => told.mock.calls.length).toBe(1);
  full.mockRestore();
  // The faked setTimeout is not moved on from here, so a write put off by a timer would not
  // happen. The newly opened store finds the payment only if it was written without one, together
  // with the order that failed before.
  pay(store);
  expect((await open()).listForRender()).toMatchObject([paid]);
});

test("a payment in one window survives that another learns which order it is", async () => {
  const windows = [await open(), await open()] as const;
  windows[0].upsertLocalOrder(taken);
  // Without the link the local order and the cloud's copy count as two, which is why the other
  // window is expected to show two.
  windows[0].upsertFromCloudList([copy(1, unlinked)]);
  await expect.poll(() => windows[1].listForRender().length).toBe(2);
  windows[0].upsertFromCloudList([copy(2)]);
  // Paid in the second window directly after the first has joined the two, with no wait in
  // between, so the payment may still be made on the separate local order. It has to end up on K1
  // in both windows.
  pay(windows[1]);
  for (const store of windows) {
    await expect.poll(() => store.listForRender()).toMatchObject([{ id: "K1", ...paid }]);
  }
});

test("what a closed window has left behind joins the cloud's copy", async () => {
  const [closing, store] = [await open(), await open()];
  closing.upsertLocalOrder(taken);
  store.upsertFromCloudList([copy(1)]);
  // it was told which order it is, and had no time to store it with the order
  localStorage.setItem("ps:v2:cloudResolve:v1:loc_1", JSON.stringify({ orderId: "K1" }));
  // Listens before the window is closed, as the news may come while the closing is awaited. Events
  // without a reason are passed over.
  const hears = new Promise((resolve) => {
    addEventListener("ps:v2:today-store", ({ detail }) => "reason" in detail && resolve(detail.reason));
  });
  await closing.close();
  expect(await hears).toBe("other_window");
  expect(store.listForRender().map(({ id }) => id)).toEqual(["K1"]);
});

// Each row gives what to queue, the queue it goes to, and the fields that the board has to show
// for it.
test.each<[string, () => OutboxTask, Queue, object]>([
  [
    "a void",
    () => {
      const payload = { orderId: "K1", employeeId: "ann", employeeName: "Ann" };
      return enqueue(QUEUES.voids, { type: "voidOrder", payload });
    },
    QUEUES.voids,
    { noshow: true },
  ],
  ["a change", queueChange, QUEUES.orderEdits, { customerName: "Ann" }],
  [
    "a card payment",
    () => {
      const paymentDetails = { paymentIntentId: "pi_1", applyAmount: 10 };
      const payload = { orderId: "K1" as ClientOrderId, paymentStatus: "paid", paymentDetails } as const;
      return enqueue(QUEUES.payments, {
        type: "updateOrderPayment",
        payload: { ...payload, paymentType: "card" },
      });
    },
    QUEUES.payments,
    { amountPaid: 10 },
  ],
])(
  "%s stays until the cloud's copy has it, and leaves no trace when the cloud refuses it",
  async (...given) => {
    const [, queueIt, name, shown] = given;
    const store = await open();
    cloud(copy(1))(store);
    const before = store.listForRender();
    const task = queueIt();
    // This copy is newer but lacks the change, which the waiting task alone keeps on the board.
    // For copy(3) the task is gone, and the change stays because it was sent only just now.
    cloud(copy(2))(store);
    expect(store.listForRender()).toMatchObject([shown]);
    removeTask(name, task.id);
    cloud(copy(3))(store);
    expect(store.listForRender()).toMatchObject([shown]);
    // Puts the same task back as one that was refused; its id is unchanged, so the store can tell
    // which change to undo.
    writeTask(name, { ...task, deadAt: task.createdAt, isRefused: true });
    // as before a card is charged: what was refused must not change the price at that moment
    hurry(name);
    // Compares the whole row, not some fields: apart from the time of the last copy, anything left
    // over from the refused change fails.
    expect(store.listForRender()).toEqual([{ ...before[0], updatedAt: noon + 3 }]);
  },
);

test("money taken for an order that was split meanwhile is on its tickets before the cloud has it", async () => {
  const store = await open();
  for (const step of [take, queueHalf, cloud(copy(1))]) step(store);
  // The tickets name K1 as their parent and have no clientOrderId, so the payment queued for loc_1
  // can reach them only by way of the parent.
  const ticket = (letter: string, fields: object = {}) =>
    copy(2, { id: letter, subId: letter, clientOrderId: undefined, parentOrderId: "K1", ...fields });
  const addition = ticket("C", { total: 4, type: "addon" });
  cloud(
    copy(2, { isSplitParent: true }),
    ticket("A", { total: 3 }),
    ticket("B", { total: 7 }),
    addition,
  )(store);
  const onTickets = () => ["A", "B", "C"].map((orderId) => store.find({ orderId })?.amountPaid);
  // The 5 are handed out in turn: A takes its full 3, B the remaining 2 of its 7. C was added on,
  // not split off, and gets nothing.
  expect(onTickets()).toEqual([3, 2, undefined]);
  // Each ticket's part has its own paymentId, made from the queued "here" and the ticket's letter.
  const payments = (id: string, amount: number) => [{ ...half(`here_${id}`), amount }];
  cloud(
    ticket("A", { updatedAt: noon + 3, total: 3, amountPaid: 3, payments: payments("A", 3) }),
    ticket("B", { updatedAt: noon + 3, total: 7, amountPaid: 2, payments: payments("B", 2) }),
  )(store);
  // The task still waits although the copies have the money now. Counted twice, it would show more
  // than 3 and 2.
  expect(onTickets()).toEqual([3, 2, undefined]);
});

test("at midnight the day's orders go, but for what is still to be sent, or was under somebody's hands just now", async () => {
  const store = await open();
  store.upsertLocalOrder(taken);
  // Marks the order as being in use; the function that comes back ends that.
  const letGo = store.keepOpen({ orderId: taken.id! });
  store.upsertLocalOrder(row({ id: "loc_2", total: 5, createdAt: noon }));
  enqueue(QUEUES.checkout, { type: "m2_placeOrder", payload: { clientOrderId: "loc_2", cartItems: [] } });
  now = new Date(2026, 0, 19, 0, 0, 1).getTime();
  const days: string[] = [];
  const listen = ({ detail }: WindowEventMap["ps:v2:today-store"]) =>
    detail.event === "day_rollover" && days.push(detail.fromDayKey, detail.toDayKey);
  addEventListener("ps:v2:today-store", listen);
  // It is past midnight, yet both stay: loc_1 is held open and loc_2 still has a task in the
  // checkout queue.
  expect(store.listForRender()).toHaveLength(2);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  // on its way from the order screen to the payment
  store.keepOpen({ orderId: taken.id! })();
  // The short second hold has ended but the first has not, so this minute must not count towards
  // the time of grace.
  await vi.advanceTimersByTimeAsync(MINUTE);
  letGo();
  // The grace is two minutes from the last release. One second before its end the order must still
  // be there, and the next second lets it go.
  await vi.advanceTimersByTimeAsync(2 * MINUTE - SECOND);
  expect(store.listForRender()).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(SECOND);
  vi.useRealTimers();
  await expect.poll(() => store.listForRender()).toMatchObject([{ id: "loc_2" }]);
  removeEventListener("ps:v2:today-store", listen);
  // One pair of days means that the change of day was announced once, although the list was read
  // several times after midnight.
  expect(days).toEqual(["20260118", "20260119"]);
  // the cloud's news of it are asked for too: it may have arrived, and only its answer was lost
  expect(store.begin).toBeLessThan(noon);
  // The copy takes the place of loc_2, and "begin" is then the time at which the one order left on
  // the board was created.
  store.upsertFromCloudList([row({ id: "K2", clientOrderId: "loc_2", total: 5, createdAt: noon })]);
  expect(store.begin).toBe(noon);
  await store.close();
  expect((await open()).listForRender()).toMatchObject([{ id: "K2" }]);
  // a task that nobody can send does not have the orders of weeks read
  now += 7 * DAY;
  // It is now one second past midnight on the 26th, and "begin" is the start of that day, although
  // the checkout task from the 18th is still in its queue.
  expect((await open()).begin).toBe(new Date(2026, 0, 26).getTime());
});

test("an order for the next day is still there after midnight, without the cloud", async () => {
  const store = await open();
  // Placed on the 18th and due at noon on the 19th: it survives the first midnight and goes at the
  // second.
  store.upsertFromCloudList([copy(1, { scheduledFor: noon + DAY })]);
  now = new Date(2026, 0, 19, 0, 0, 1).getTime();
  expect(store.listForRender()).toHaveLength(1);
  now += DAY;
  expect(store.listForRender()).toEqual([]);
});

test("an order of yesterday is read once its payment has gone out: others may have been paid for it, too", async () => {
  const store = await open();
  cloud(copy(1))(store);
  queueHalf(store);
  now = new Date(2026, 0, 19, 0, 0, 1).getTime();
  store.ensureCurrentDay();
  // While the payment waits there is no use in reading the order, as the cloud's copy could not
  // have the money yet.
  expect(store.listToAskFor()).toEqual([]);
  for (const { id } of listTasks(QUEUES.payments)) removeTask(QUEUES.payments, id);
  expect(store.listToAskFor()).toEqual(["K1"]);
});

test("yesterday's money for an order that was merged stays on the board until the cloud has it", async () => {
  const store = await open();
  take(store);
  queueHalf(store);
  const merged = { id: "K9", createdAt: noon + 1, total: 25, mergedFrom: ["K1", "K2"] };
  // the order that it was paid on still shows it
  cloud(copy(1), row(merged))(store);
  // K9 already names K1 as a source, but K1 is not marked as merged. Showing the 5 on both would
  // count them twice.
  expect(store.find({ orderId: "K9" })?.amountPaid).toBeUndefined();
  // Now K1 is marked, so its 5 move to K9, whose total of 25 stays as it is.
  const merge = cloud(copy(2, { isMergedSource: true }), row(merged));
  merge(store);
  now = new Date(2026, 0, 19, 0, 0, 1).getTime();
  // the news may also come after midnight
  for (const again of [() => {}, merge]) {
    again(store);
    expect(store.find({ orderId: "K9" })).toMatchObject({ total: 25, amountPaid: 5 });
  }
  sent(store);
  // With the payment gone from the queue nothing holds yesterday's orders any longer, neither the
  // merged one nor its source.
  store.dropEarlierDays();
  expect(store.listAll()).toEqual([]);
});

test("an order of another day stays paid until its own copy says otherwise", async () => {
  const store = await open();
  // Both numbers end in 004, so an order has to be found by the whole number, day included.
  const yesterday = copy(1, { createdAtClient: noon - DAY, orderNumber: "20260117-004" });
  store.upsertFromCloudList([yesterday, row({ id: "K4", orderNumber: "20260118-004", createdAt: noon })]);
  expect(store.find({ orderNumber: "20260117-004" })?.id).toBe("K1");
  pay(store);
  // Far longer than an unconfirmed payment is kept elsewhere. Here it stays and the order is put
  // on the list to ask for, since no fresh copy has come to contradict it.
  now += 10 * MINUTE;
  store.settleChanges();
  expect([store.find({ orderId: "K1" })?.paymentStatus, store.listToAskFor()]).toEqual(["paid", ["K1"]]);
  // The very same copy again, with no newer time. That it came now is enough: it settles the
  // question, and the order leaves the list.
  store.upsertFromCloudList([yesterday]);
  expect([store.find({ orderId: "K1" })?.paymentStatus, store.listToAskFor()]).toEqual(["pending", []]);
});

test("what was cooked stays on a paid order that gets a later time here, through a reload and until the cloud says so", async () => {
  const later = { scheduledFor: noon + 5 * HOUR };
  const begun = copy(1, paid);
  const store = await open();
  // K1 has no later time, so its cooking counts as begun, while K2 is due only in an hour. Both
  // are paid, which leaves that as the difference between them.
  store.upsertFromCloudList([begun, row({ ...paid, id: "K2", total: 10, scheduledFor: noon + HOUR })]);
  for (const orderId of ["K1", "K2"]) store.applyLocalEdit({ orderId, patch: later });
  await store.close();
  const reloaded = await open();
  const isLocked = (orderId: string) => takesAdditionsOnly(reloaded.find({ orderId })!, now);
  expect(["K1", "K2"].map(isLocked)).toEqual([true, false]);
  // The copy has the new time and says itself that cooking had begun, so the lock no longer rests
  // on what the device remembers.
  reloaded.upsertFromCloudList([copy(2, { ...paid, ...later, hadBegun: true })]);
  expect(isLocked("K1")).toBe(true);
});

test("money that is still to be sent counts on the day on which it was taken", async () => {
  const store = await open();
  // Created and last changed a day before noon. The payment's own takenAt must decide paidAt, not
  // a time of the order.
  store.upsertFromCloudList([copy(-DAY, { createdAtClient: noon - DAY })]);
  const details = { paymentIntentId: "pi_1", amountReceived: 10, takenAt: noon };
  queuePayment({ clientOrderId: "loc_1", paymentType: "card", paymentDetails: details });
  expect(store.find({ orderId: "K1" })).toMatchObject({ paidAt: noon, paymentStatus: "paid" });
});

/** The same numbers for the same seed. */
function randomOf(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    // The product can exceed what a number holds exactly. That does no harm, as the rounding is
    // the same on each run and the state stays below 2 ** 31.
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * below);
  };
}

const seeds = [1, 2, 3, 4, 5, 6, 7, 8];
test.each(seeds)("no order disappears, doubles or changes by itself, seed %i", async (seed) => {
  const random = randomOf(seed);
  /** What the guests have ordered, and every state of it that the cloud has had. */
  const orders: { id: string; total: number; paid: number; copies: OrderRow[] }[] = [];
  const windows = [await open(), await open()];
  type Order = (typeof orders)[number];

  // Orders are told apart by clientOrderId, which stays the same when the cloud's id replaces the
  // local one.
  const shown = (store: TodayOrdersStore) =>
    store.listForRender().map((order) => [order.clientOrderId, order.total, order.amountPaid ?? 0]);
  // Windows hear of each other with a delay, so the lists are polled. Both sides are sorted,
  // because only the content matters here.
  const allShowEverything = async () => {
    const expected = orders.map(({ id, total, paid: amount }) => [id, total, amount]).sort();
    for (const store of windows) {
      await expect.poll(() => shown(store).sort(), { interval: 2 }).toEqual(expected);
    }
  };
  const change = ({ id }: Order, work: (store: TodayOrdersStore) => void) => {
    const store = windows[random(2)]!;
    // nobody changes an order that the window does not show yet
    if (!store.find({ orderId: id })) return;
    const why = { editedReason: "items_updated", editedSource: "m2_edit" };
    // The task is queued before the change is made and has the order's id, by which the step that
    // plays the cloud removes it. Its empty lines are not what is tested; it only marks the order
    // as having something to send.
    enqueue(QUEUES.orderEdits, { id, type: "m2EditSave", payload: { orderId: id, items: [], ...why } });
    work(store);
  };
  const steps: ((order: Order) => unknown)[] = [
    () => {
      const order = { id: `loc_${orders.length}`, total: 10, paid: 0, copies: [] };
      orders.push(order);
      windows[random(2)]!.upsertLocalOrder(row({ id: order.id, total: 10, createdAtClient: now }));
    },
    (order) =>
      change(order, (store) => {
        // Adds at least 1, so a total only grows. The check for lost changes below depends on
        // that.
        order.total += 1 + random(5);
        store.applyLocalEdit({ orderId: order.id, patch: { total: order.total } });
      }),
    (order) =>
      change(order, (store) => {
        // Pays what the order costs at this moment; a later addition leaves the paid amount as it
        // is.
        order.paid = order.total;
        store.applyLocalPayment({ clientOrderId: order.id, paymentPatch: { amountPaid: order.paid } });
      }),
    // the queue reaches the cloud, for which the windows never need as long
    async ({ id, total, paid: amountPaid, copies }) => {
      // The copy is to hold what both windows agree on. Were it made earlier, a change that one of
      // them has not heard of yet could lose its task too soon.
      await allShowEverything();
      // Grows by one with each copy of the order, so that a later state always has a later time.
      const updatedAt = noon + copies.length;
      copies.push(row({ id: `K_${id}`, clientOrderId: id, total, amountPaid, updatedAt, createdAt: noon }));
      removeTask(QUEUES.orderEdits, id);
    },
    ({ id, copies }) => copies.length > 0 && writeResolvedOrder(id, { orderId: `K_${id}` }),
    // copies arrive late, again and in any order
    () => {
      // The index may be one past the end, which leaves the order out: with two copies, 0 and 1
      // pick one and 2 picks none.
      const copies = orders.flatMap((order) => order.copies[random(order.copies.length + 1)] ?? []);
      windows[random(2)]!.upsertFromCloudList(random(2) ? copies : copies.reverse());
    },
    async () => {
      const reloaded = random(2);
      await windows[reloaded]!.close();
      windows[reloaded] = await open();
    },
  ];

  // all that happens here adds to an order, so a window that shows less than before has lost a change
  const lost: string[] = [];
  // Holds the last sum for each order and window, so a further drop is noticed as well.
  const most = new Map<string, number>();
  const watch = () => {
    for (const [index, store] of windows.entries()) {
      for (const [id, total, amount] of shown(store)) {
        // Total and paid amount only grow in this test, so one sum is enough to notice that either
        // has gone back.
        const [order, sum] = [`${id} in window ${index}`, Number(total) + Number(amount)];
        if (sum < (most.get(order) ?? 0)) lost.push(order);
        most.set(order, sum);
      }
    }
  };
  addEventListener("ps:v2:today-store", watch);
  for (let count = 0; count < 150; count++) {
    // Between 1 and 1000 milliseconds a step, thus 150 seconds at most in all. That stays below
    // the 181 seconds after which unconfirmed changes are given up, so no loss can be put down to
    // age.
    now += 1 + random(SECOND);
    // With no orders yet the index is 0, the step that takes a new one. It makes no use of its
    // argument, which is undefined then.
    await steps[orders.length && random(steps.length)]!(orders[random(orders.length)]!);
  }
  await allShowEverything();
  // Stops listening before the stores are closed, so that only the steps above are judged.
  removeEventListener("ps:v2:today-store", watch);
  expect(lost).toEqual([]);
});
