/*
 * Sends changes, cancellations, voids and discounts to a test cloud and reads the stored orders
 * back, mostly while a second till, a lost answer, a refusal or a full device gets in the way. One
 * restaurant is signed in for all tests, so they share its orders and keep apart by using
 * different ids. `order` stores an order and returns the row as a till would hold it, which goes
 * stale once somebody changes the order; `read` gives what the cloud has now. Faults stay with the
 * restaurant too, so tests that set lasting ones clear them with an empty `setFaults`.
 */
import { type DocumentData, getDoc, getDocs, setDoc } from "firebase/firestore";
import { beforeAll, expect, test, vi } from "vitest";
import { DAY, HOUR, readTime } from "../../../base/time";
import { branchCollection } from "../../cloud/branch";
import { callCloud } from "../../cloud/functions";
import { type SignedInForTest, signInForTest } from "../../cloud/test-cloud";
import { failureOf } from "../../outbox/failure";
import { hurry, QUEUES } from "../../outbox/tasks";
import { detailsBefore } from "../rules/edits/details";
import { readLines } from "../rules/items/line";
import { collectItemsFromTicket } from "../rules/items/order-items";
import { toOrderItem } from "../rules/items/written-line";
import { getDisplayNumber } from "../rules/numbers";
import type { CloudOrderId, OrderItem } from "../rules/order-document";
import type { OrderRow } from "../rules/order-row";
import { deleteOrderGroup, getVoidOutbox, queueVoid } from "../voids";
import { sendDiscount } from "./send-discount";
import { getEditOutbox, queueEdit, sendEdit } from "./send-edit";
import { createCancelAfterKitchenTicket } from "./tickets";
import { onUnsavedParts } from "./unsaved-parts";
import { payLater } from "./whole-order";
import { getOrderRef } from "./writer";

/** What the cloud was asked for. Its kit takes the browser's function as it is loaded. */
const asked = vi.hoisted(() => {
  // `vi.hoisted` runs this before the imports above, so the wrapper is in place by the time they
  // load.
  const bodies: unknown[] = [];
  const ask = fetch;
  globalThis.fetch = (input, init) => {
    bodies.push(init?.body);
    return ask(input, init);
  };
  return bodies;
});

let restaurant: SignedInForTest;
beforeAll(async () => {
  restaurant = await signInForTest();
  Object.assign(localStorage, { restaurantUid: restaurant.uid, restaurantBranch: restaurant.branch });
});

/**
 * `totalPrice` is that of the whole line, so one soup costs 3.
 */
const soup: OrderItem = {
  lineId: "1",
  itemId: "soup",
  name: "Soup",
  quantity: 3,
  totalPrice: 9,
  sentToKitchen: true,
};
const tea: OrderItem = { lineId: "2", itemId: "tea", name: "Tea", quantity: 1, totalPrice: 2 };
const cake: OrderItem = { lineId: "3", itemId: "cake", name: "Cake", quantity: 1, totalPrice: 4 };

async function order(id: string, fields: object = {}): Promise<OrderRow> {
  // Soup for 9 and tea for 2 make 11, and 10% tax brings 12.1. `fields` comes last, so that a test
  // can replace any of these.
  const stored = { orderNumber: `20260118-${id}`, items: [soup, tea], taxRate: 10, total: 12.1, ...fields };
  await setDoc(getOrderRef(id), stored);
  return { id, ...stored };
}
const read = async (id: string) => (await getDoc(getOrderRef(id))).data()!;
/**
 * Tickets are orders of their own in the same collection. They are picked by the `orderId` that
 * they carry, not by their document's id.
 */
const ticketsOf = async (id: string): Promise<DocumentData[]> =>
  (await getDocs(branchCollection("orders"))).docs
    .map((document) => document.data())
    .filter(({ orderId }) => orderId === id);

test("what two take back at once is taken back once, and the later one is told", async () => {
  const fee = { id: "fee_1", name: "Service", type: "fixed", value: 0.5, amount: 0.5 };
  const terms = { discountType: "percent", discountValue: 50, serviceFees: [fee] };
  const row = await order("cancel", { displayNumber: "A7", ...terms });
  // `quantity` is what the till believes the line still has, and `count` is how many it takes
  // back.
  const take = (quantity: number, count: number) =>
    createCancelAfterKitchenTicket(row, { ...soup, quantity }, count, { reason: "other" });
  // Both tills see 3 soups and want 2 back. After the first, 1 is left, so the second has to fail
  // instead of taking back 4 of 3.
  const outcomes = await Promise.allSettled([take(3, 2), take(3, 2)]);
  expect(outcomes.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
  await expect(take(3, 2)).rejects.toThrow("Soup was changed meanwhile: it is 1 now.");
  await take(1, 1);
  await expect(take(1, 1)).rejects.toThrow("already");
  const tickets = (await ticketsOf("cancel")).map((ticket) => [
    ticket.subId,
    ticket.total,
    getDisplayNumber(ticket),
  ]);
  // Two soups at 3 give -6, and the last one -3. The attempts that failed have left no ticket and
  // used up no number.
  expect(tickets.sort()).toEqual([
    ["C1", -6, "A7-C1"],
    ["C2", -3, "A7-C2"],
  ]);
  // the guest does not pay for them either, and keeps the discount
  const voided = { voided: true, voidReason: "other" };
  expect(await read("cancel")).toMatchObject({
    total: 1.6,
    items: [
      { ...voided, cancelledQty: 1 },
      { quantity: 1 },
      { ...voided, cancelledQty: 2, voidsLineId: "1" },
    ],
  });
  const ofOthers = { items: [], lineItems: [soup] };
  const only = await order("only", { ...ofOthers, subtotal: 9, tax: 0.9, total: 9.9 });
  // the answer was lost, and somebody tries again
  const how = { reason: "other", voidedBy: "Ana", ticketId: "ticket" };
  // The same `ticketId` marks both calls as one cancellation. The second changes nothing more and
  // answers that it was done already.
  for (const wasDone of [false, true]) {
    expect(await createCancelAfterKitchenTicket(only, soup, 3, how)).toEqual({ wasDone });
  }
  const end = await read("only");
  expect(end).toMatchObject({ total: 0, balanceDueCents: 0, items: [{ voidedBy: "Ana" }] });
  // The soup came from `lineItems` and now stands voided in `items`. Reading both lists must not
  // give it twice.
  expect(collectItemsFromTicket(end)).toHaveLength(1);
  expect((await read("ticket"))?.meta?.cancelledBy).toBe("Ana");
});

test("a guest who never came takes along what was added, unless money was taken", async () => {
  const gone = await order("gone");
  await order("paid", { amountPaid: 1 });
  await setDoc(getOrderRef("added"), { type: "add_after_kitchen", parentOrderNumber: "20260118-gone" });
  // Whoever voids here has seen the soup alone, while the order also has a tea. A void must not
  // take away a dish that its maker did not know of.
  await expect(deleteOrderGroup("gone", { id: "gone", items: [soup] })).rejects.toThrow("1 Tea was added");
  await deleteOrderGroup("gone", gone);
  for (const id of ["gone", "added"]) {
    expect(await read(id)).toMatchObject({
      orderStatus: "cancelled",
      hiddenInRegister: true,
      hiddenInKitchen: false,
    });
  }
  // The row of the other order serves here because both have the same dishes, so it is the 1
  // already paid that stops the void.
  await expect(deleteOrderGroup("paid", gone)).rejects.toThrow("Money was taken");
  // the guest was asked to pay while another counter cancelled it
  await expect(payLater("gone")).rejects.toThrow("cancelled");
  expect(await payLater("paid")).toBe(false);
  await order("split");
  await restaurant.markOrder("split", { isSplitParent: true });
  // The row passed below has nothing but the id, so the till cannot know that the order is
  // cancelled or split. The refusal has to come from the stored order.
  for (const id of ["gone", "split"]) {
    await expect(createCancelAfterKitchenTicket({ id }, soup, 1, { reason: "other" })).rejects.toThrow(
      "meanwhile",
    );
  }
});

test("two tills that change an order in the same moment are both done at once", async () => {
  const { items = [] } = await order("both", { updatedAt: 1 });
  const said = { editedReason: "items_updated", editedSource: "m2_edit" };
  // The two cakes need different line ids, else they would be one and the same new line.
  const add = (lineId: string) =>
    sendEdit({
      orderId: "both" as CloudOrderId,
      startItems: items,
      items: [...items, { ...cake, lineId }],
      ...said,
    });
  await Promise.all([add("3"), add("4")]);
  // Both edits start from the same two dishes. Four at the end means that the later one was merged
  // into the earlier and did not overwrite it.
  expect((await read("both")).items).toHaveLength(4);
});

test("what a counter sends on to the kitchen is cooked, also when a part of it was paid meanwhile", async () => {
  const { items = [] } = await order("kiosk", { orderStatus: "AWAITING_CASH", amountPaid: 1 });
  const said = { editedReason: "items_updated", editedSource: "m2_edit", sendToKitchen: true };
  // The dishes are the same before and after, so `sendToKitchen` alone has to bring the order to
  // the kitchen.
  await sendEdit({ orderId: "kiosk" as CloudOrderId, startItems: items, items, ...said });
  expect(await read("kiosk")).toMatchObject({ isVisibleToKitchen: true, amountPaid: 1 });
});

test.each([
  ["Cannot edit orders with existing payments.", "failed-precondition"],
  ["Paid orders cannot be modified.", "permission-denied"],
] as const)("a dish is added also when another till takes the money meanwhile: %s", async (refuse, code) => {
  const { items = [] } = await order("raced");
  const said = { editedReason: "items_updated", editedSource: "m2_edit" };
  // The cloud refuses a single time. The edit gets through only if `sendEdit` does not give up at
  // this first refusal, in either wording.
  await restaurant.setFaults({ calls: [{ name: "updateOrderItemsInline", refuse, code, times: 1 }] });
  const edit = { orderId: "raced" as CloudOrderId, startItems: items, items: [...items, cake], ...said };
  expect(await sendEdit(edit)).toMatchObject({ unsaved: [] });
  expect((await read("raced")).items).toHaveLength(3);
});

test("a paid order's refusal ends the change in whatever words and code it comes", async () => {
  const { items = [] } = await order("refused");
  const refuse = "Paid orders cannot be modified.";
  // In the test before, one such refusal was got over. Here it comes twice, and then the change
  // has to end.
  const fault = { name: "updateOrderItemsInline", refuse, code: "permission-denied", times: 2 } as const;
  await restaurant.setFaults({ calls: [fault] });
  const said = { editedReason: "items_updated", editedSource: "m2_edit" };
  const edit = { orderId: "refused" as CloudOrderId, startItems: items, items: [...items, cake], ...said };
  // Should the edit succeed after all, this gives undefined, and the comparison below fails.
  const failure = await sendEdit(edit).then(() => undefined, failureOf);
  expect(failure).toEqual({ message: refuse, isFinal: true, unanswered: false });
});

test("a paid order for later takes dishes off", async () => {
  const { items = [] } = await order("party", { amountPaid: 12.1, scheduledFor: Date.now() + DAY });
  const less = [{ ...soup, quantity: 1, totalPrice: 3 }, tea];
  const edit = { startItems: items, items: less, editedReason: "", editedSource: "" };
  expect(await sendEdit({ orderId: "party" as CloudOrderId, ...edit })).toMatchObject({ unsaved: [] });
  // One soup for 3 and the tea for 2 make 5, with tax 5.5. What was paid stays at 12.1, although
  // it is now more than the total.
  expect(await read("party")).toMatchObject({ total: 5.5, amountPaid: 12.1 });
});

test("a change and a void that have waited for the network keep the time at which they were made", async () => {
  const before = Date.now() - HOUR;
  for (const id of ["changed", "gone at night"]) await order(id, { createdAt: new Date(before) });
  // Both clocks go back by the same hour, so that the device seems to be at that earlier moment.
  const clocks = [
    vi.spyOn(Date, "now").mockReturnValue(before),
    // else somebody has set the clock back
    vi.spyOn(performance, "now").mockReturnValue(performance.now() - HOUR),
  ];
  const edit = { clientOrderId: "changed", startItems: [soup, tea], items: [soup, tea, cake] };
  queueEdit({ ...edit, orderId: "changed" as CloudOrderId, editedReason: "", editedSource: "" });
  queueVoid({ order: { id: "gone at night" }, seen: { id: "gone at night", items: [soup, tea] } });
  // The clocks run normally again before anything is sent. A time taken at sending would therefore
  // be an hour too late and fail the checks below.
  for (const clock of clocks) clock.mockRestore();
  await getEditOutbox().flush();
  await getVoidOutbox().flush();
  expect((await read("changed")).editedAtClient).toBe(before);
  expect(readTime((await read("gone at night")).noshowAt)).toBe(before);
});

test.each([
  ["waits for the change that whoever voided the order saw", "unavailable", 3],
  ["does not wait for a change that the cloud has refused", "invalid-argument", 2],
] as const)("a void %s", async (id, code, dishes) => {
  const row = await order(id);
  await restaurant.setFaults({
    calls: [{ name: "updateOrderItemsInline", refuse: "Not now.", code, times: 1 }],
  });
  const edit = { startItems: [soup, tea], items: [soup, tea, cake], editedReason: "", editedSource: "" };
  queueEdit({ orderId: id as CloudOrderId, ...edit });
  await getEditOutbox().flush();
  // The void was made by somebody who saw the cake too, though the cloud does not have it yet.
  queueVoid({ order: row, seen: { ...row, items: edit.items } });
  await getVoidOutbox().flush();
  // else the next try comes when its pause is over, which is a matter of chance
  hurry(QUEUES.orderEdits);
  // `hurry` does not wait for the sending to end, so the order is polled until the void has
  // arrived.
  await expect.poll(() => read(id)).toMatchObject({ noshow: true });
  // Three dishes show that the change went in before the void. Two show that the void went ahead
  // without the refused one.
  expect((await read(id)).items).toHaveLength(dishes);
});

test("a cloud that takes what an edit leaves out for empty keeps the guest's name and time", async () => {
  const guest = { customerName: "Ann", orderType: "pickup", scheduledFor: 1_800_000_000_000 };
  // The time is taken out of the guest's details here, so that the order can be stored with it
  // under `scheduledReadyAt` alone.
  const { scheduledFor, ...others } = guest;
  // under its older name
  const { items = [] } = await order("evening", { ...others, scheduledReadyAt: scheduledFor });
  const said = { editedReason: "items_updated", editedSource: "m2_edit", customerPhone: "555" };
  await sendEdit({ orderId: "evening" as CloudOrderId, startItems: items, items: [...items, cake], ...said });
  // The edit named just the phone, yet the request has to repeat the name, type and time from the
  // order. This looks at the last body sent, so no other request may come between the edit and
  // this line.
  expect(JSON.parse(String(asked.at(-1))).data).toMatchObject({ ...guest, ...said, deliveryAddress: "" });
});

test.each([
  ["late", false, true],
  ["late, with an answer that gets lost,", true, true],
  ["late, with an answer that gets lost, from a full device", true, false],
])("a discount and a time that come %s undo no others, and it is told", async (id, loseAnswer, hasRoom) => {
  const row = await order(id, { customerName: "Ann" });
  const edit = {
    orderId: id as CloudOrderId,
    startItems: row.items!,
    editedReason: "",
    editedSource: "",
  };
  // The number serves twice, as percent and as hours from now: ours is 50% in 50 hours, theirs 10%
  // in 10 hours.
  const [ours, theirs] = [50, 10].map((discountValue) => {
    return {
      scheduledFor: Date.now() + discountValue * HOUR,
      discountType: "percent",
      discountValue,
    } as const;
  });
  await sendEdit({ ...edit, items: row.items!, ...theirs });
  const said = { ...ours, customerName: "Bo" };
  // `row` is from before their change, so `detailsBefore` says that there was no discount or time.
  // That no longer fits the cloud, which is how the conflict shows.
  const late = { ...edit, items: [...row.items!, cake], ...said, detailsBefore: detailsBefore(row, said) };
  const sent = { ...late, idempotencyKey: id };
  await restaurant.setFaults({ calls: [{ name: "updateOrderItemsInline", loseAnswer }] });
  // Stands in for the queue: `sendEdit` hands over what a later try has to know, and is told
  // whether it could be kept. On a full device nothing is added to `sent`.
  const keep = (more: object) => {
    if (hasRoom) Object.assign(sent, more);
    return hasRoom;
  };
  // The second try goes out under the same `idempotencyKey`, with whatever was kept from the
  // first.
  const { unsaved } = await sendEdit(sent, keep).catch(() => sendEdit(sent));
  await restaurant.setFaults({});
  expect(unsaved).toEqual(["Others have changed the order meanwhile. Not saved: ready time, discount."]);
  // Theirs stays for the time and the discount. The new name and the cake are saved, as nobody
  // else had touched those.
  expect(await read(id)).toMatchObject({ ...theirs, customerName: "Bo", items: [{}, {}, {}] });
});

test("two tills each change a line of an order from another program, which names no lines", async () => {
  const lines = [soup, tea].map(({ lineId, ...line }) => line);
  const orders = { odd: { items: lines }, odder: { items: [], lineItems: lines } };
  for (const [id, fields] of Object.entries(orders)) {
    const startItems = collectItemsFromTicket(await order(id, fields));
    const edit = { orderId: id as CloudOrderId, startItems, editedReason: "", editedSource: "" };
    const [first, second] = readLines(startItems).map(toOrderItem) as [OrderItem, OrderItem];
    await sendEdit({ ...edit, items: [{ ...first, note: "hot" }, second] });
    // This till still has the first line without the note. As the line equals its own start, it
    // counts as unchanged, and the "hot" of the other till has to survive.
    await sendEdit({ ...edit, items: [first, { ...second, quantity: 3 }] });
    expect(collectItemsFromTicket(await read(id))).toMatchObject([{ note: "hot" }, { quantity: 3 }]);
  }
});

test("a discount that comes late undoes none that another screen of the device has given since", async () => {
  await order("discounted");
  const discount = { orderId: "discounted" as CloudOrderId, type: "percent" } as const;
  const late: Parameters<typeof callCloud<"setOrderDiscount">>[1][] = [];
  // Keeps the request and fails, as if it were still on its way. It reaches the cloud further
  // down, after the other screen's discount.
  const lose = async (request: (typeof late)[number]) => {
    late.push(request);
    throw new Error("No answer");
  };
  await expect(sendDiscount({ ...discount, value: 50 }, lose)).rejects.toThrow("No answer");
  // With another query the browser loads the module a second time, with variables of its own. Like
  // a second screen, it shares no more than the device's storage with the first.
  const path = `${import.meta.resolve("./send-discount.ts")}?other`;
  const other: typeof import("./send-discount") = await import(/* @vite-ignore */ path);
  const give = (request: (typeof late)[number]) => callCloud("setOrderDiscount", request);
  await other.sendDiscount({ ...discount, value: 10 }, give);
  for (const request of late) await give(request);
  expect(await read("discounted")).toMatchObject({ discountValue: 10 });
});

const told: string[] = [];
onUnsavedParts(({ names, text }) => told.push(`${names}: ${text}`));

test.each([
  ["full", false],
  ["full at first", true],
])("a device that is %s tells what an order did not take, also after a lost answer", async (id, hasRoom) => {
  const row = await order(id);
  const edit = {
    orderId: id as CloudOrderId,
    startItems: row.items!,
    editedReason: "",
    editedSource: "",
  };
  const [ours, theirs] = [50, 10].map(
    (discountValue) => ({ discountType: "percent", discountValue }) as const,
  );
  await sendEdit({ ...edit, items: row.items!, ...theirs });
  queueEdit({ ...edit, items: [...row.items!, cake], ...ours, detailsBefore: detailsBefore(row, ours!) });
  // The change was queued while there was room. From here on nothing new can be written, but what
  // is stored can still be read.
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("The storage is full.", "QuotaExceededError");
  });
  const name = "updateOrderItemsInline";
  await restaurant.setFaults({ calls: [{ name, refuse: "Busy", code: "unavailable" }] });
  await getEditOutbox().flush();
  if (hasRoom) full.mockRestore();
  // Now the cloud takes the change but the device does not hear of it, so the next try has to find
  // out again what was not saved.
  await restaurant.setFaults({ calls: [{ name, loseAnswer: true }] });
  await getEditOutbox().flush();
  // With room, the message is stored and would outlast a restart. On the full device it can be
  // held in memory at most.
  expect(JSON.stringify(localStorage).includes("Not saved"), "for the next start").toBe(hasRoom);
  await restaurant.setFaults({});
  hurry(QUEUES.orderEdits);
  await getEditOutbox().flush();
  full.mockRestore();
  // `told` gathers the messages of both runs. The colon keeps those of "full" apart from those of
  // "full at first".
  const own = told.filter((text) => text.startsWith(`${id}:`));
  // There were three rounds of sending, but the message has to come exactly once.
  expect(own).toEqual([`${id}: Others have changed the order meanwhile. Not saved: discount.`]);
});
