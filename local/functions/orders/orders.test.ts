/*
 * Runs the callable order functions against a real database in a temporary folder, from placing
 * and paying to editing, splitting, merging and voiding. One setup writes the menu, the tax rate
 * and the card fee, and the tests share that database, so each uses order ids and mostly days of
 * its own. A test sends requests through call or place, then compares the answer, the stored
 * document or the security log with amounts worked out from that menu. Where a time matters, it is
 * handed in as the function's clock or derived from the real one, since stored creation times
 * follow the latter.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { DAY, dateText, HOUR, MINUTE, readTime, SECOND, startOfDay } from "../../../src/base/time";
import { openLines, orderItemsOf, takeAway } from "../../../src/services/cart/rules/lines";
import type { FunctionName } from "../../../src/services/cloud/rules/functions";
import { haveSameLines } from "../../../src/services/orders/rules/edits/saved-edit";
import { readLine } from "../../../src/services/orders/rules/items/line";
import { toCloudItem, toOrderItem } from "../../../src/services/orders/rules/items/written-line";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import type {
  OrderDoc,
  OrderItem,
  PaymentDetails,
  PlaceOrderResponse,
} from "../../../src/services/orders/rules/order-document";
import { isListed } from "../../../src/services/orders/rules/order-list";
import { saleOf } from "../../../src/services/orders/rules/sales/takings";
import { HELD_BACK } from "../../../src/services/orders/rules/state";
import type { VerifyEmployeePinResponse } from "../../../src/services/permissions/rules/pin";
import { addCharge, changeCharge } from "../../card-reader/charges";
import { approve } from "../../card-reader/endpoints";
import { openDatabase } from "../../database/database";
import { type Database, type Fields, SERVER_TIME, Timestamp } from "../../database/types";
import { callableFunctions } from "../all";
import type { FunctionContext } from "../types";

/**
 * A new folder for each run, so that orders and day counters of an earlier run cannot change the
 * numbers expected here.
 */
const folder = mkdtempSync(join(tmpdir(), "orders-"));
let database: Database;

beforeAll(async () => {
  database = await openDatabase(folder);
  const menu = "branches/MAIN/views/main/menu/menustate";
  await database.transaction((transaction) => {
    // These terms are behind most amounts below: 10 percent tax, and 0.50 more once a card pays.
    // Two soups cost 12.00, with tax 13.20, and by card 13.70.
    transaction.set("branches/MAIN/settings/config", {
      taxRate: 10,
      serviceFees: [{ enabled: true, type: "fixed", value: 0.5, applyCard: true }],
    });
    transaction.set(`${menu}/m2QuickItems/itm_1`, { id: "itm_1", title: "Soup", price: 6, level: "level1" });
    transaction.set(menu, {
      kioskSubmenus: {
        mains: { id: "mains", cards: [{ id: "burger", price: 9.5 }] },
        pizzas: {
          id: "pizzas",
          cards: [{ id: "size", choiceKey: "size", options: [{ label: "Large", price: 2 }] }],
        },
        // from before the submenu had a document of its own
        drinks: { id: "drinks", cards: [{ id: "tea", price: 1 }] },
      },
    });
    // what a view without a menu sells from
    transaction.set("branches/MAIN/newmenu/menustate", { menuData: { cards: [{ id: "burger", price: 8 }] } });
    // The tea costs 2 here and 1 in the menu state above. The tests expect 2, so the submenu's own
    // document has to win.
    transaction.set("branches/MAIN/views/main/menu/sub__drinks", {
      id: "drinks",
      cards: [{ id: "tea", price: 2 }],
    });
  });
});

// The database is closed before its folder goes, as it may still hold files open there.
afterAll(async () => {
  await database.close();
  rmSync(folder, { recursive: true });
});

/**
 * The clock of every call that names no other time. It is local time, like the day keys that are
 * expected below.
 */
const noon = new Date(2026, 0, 18, 12).getTime();

/**
 * Calls a function directly, as a signed-in user of the branch MAIN without any claims. Because
 * this helper is async, a refusal that is thrown at once also arrives as a rejected promise, which
 * is what the rejects checks need.
 */
async function call<Answer>(name: FunctionName, data: object, now = noon): Promise<Answer> {
  const context: FunctionContext = {
    database,
    caller: { uid: "u", email: "", claims: {}, branches: ["MAIN"] },
    settings: { bootstrapPin: "4711" },
    now: () => now,
  };
  return callableFunctions[name]!(data as Fields, context) as Promise<Answer>;
}

/**
 * The price of 0 is there on purpose: a stored price of 6 can then only come from the menu.
 */
const soup = { itemId: "itm_1", name: "Soup", quantity: 2, path: [], price: 0 };

/** An order of its own day, so that its numbers do not depend on the tests before. */
function place(day: number, clientOrderId: string, metadata: object = {}, items: object[] = [soup]) {
  // The metadata is spread after the source, so a test can name another source, as the kiosk does.
  // The order is not paid yet, whatever the test does next.
  const data = {
    items,
    clientOrderId,
    paymentType: "pay_later",
    metadata: { source: "new_panel", ...metadata },
  };
  return call<PlaceOrderResponse>("placeOrder", data, new Date(2026, 1, day, 12).getTime());
}

/**
 * Reads the document past all functions, so a test sees what was saved and not what an answer
 * claims. An unknown id throws here.
 */
const stored = (orderId: string) => database.get(`branches/MAIN/orders/${orderId}`)!.fields;

test("one order for a client id, however often and fast it is sent", async () => {
  const guest = {
    deliveryAddress: "9 Pearl Street",
    notes: "No nuts",
    scheduledFor: noon,
    kitchenLeadTimeMin: 20,
  };
  // the rate of a device counts only beside totals of its own
  const metadata = { ...guest, localDisplayNumber: "7", taxRate: 0 };
  // All 20 requests start before the first is answered. With a check outside the transaction,
  // several of them could find no order yet and each make one.
  const answers = await Promise.all(Array.from({ length: 20 }, () => place(1, "loc_1", metadata)));
  expect(new Set(answers.map((answer) => JSON.stringify(answer))).size).toBe(1);
  // a till that has forgotten in a power cut what it had sent
  await expect(place(1, "loc_1", {}, [soup, { ...soup, quantity: 1 }])).rejects.toThrow("with other dishes");
  const { orderId } = answers[0]!;
  // The answers could agree while a second order lies in the database, so the orders with this
  // client id are looked up as well.
  const orders = database.query({
    collection: "branches/MAIN/orders",
    where: [["clientOrderId", "==", "loc_1"]],
  });
  expect(orders.map(({ path }) => path)).toEqual([`branches/MAIN/orders/${orderId}`]);
  // The number is the day key and a count within that day: the first order of 1 February 2026 gets
  // 20260201-001.
  expect(database.get("branches/MAIN/orderIdempotency/loc_1")!.fields).toMatchObject({
    orderId,
    orderNumber: "20260201-001",
  });
  // The device sent a tax rate of 0, but no totals, so the branch's 10 percent holds: 12.00 and
  // 1.20 make 13.20. The wanted number 7 is stored as text for display and as a number in
  // slotDaySeq.
  expect(stored(orderId)).toMatchObject({
    ...guest,
    displayNumber: "7",
    orderDisplayNumber: "7",
    slotDaySeq: 7,
    displaySlot: "panel",
    orderDayKey: "20260201",
    subtotal: 12,
    tax: 1.2,
    total: 13.2,
    taxRate: 10,
    paymentStatus: "pending",
    amountPaid: 0,
    remainingDue: 13.2,
    items: [{ itemId: "itm_1", quantity: 2, basePrice: 6, totalPrice: 12 }],
  });
});

test("a display number is kept unless another order of the day has it", async () => {
  // a counter that runs an older version goes on where the numbers of the kiosks begin
  const wanted = ["12", "12", "3", undefined, "12", "100", "A4", "A4"];
  const numbers: string[] = [];
  // One after the other, since each number depends on those given before it. Sent together, the
  // expected list would have no fixed order.
  for (const [index, localDisplayNumber] of wanted.entries()) {
    numbers.push((await place(2, `loc_2${index}`, { localDisplayNumber })).displayNumber);
  }
  const kiosk = await place(2, "loc_2k", { source: "kiosk" });
  // The first 12 is free. The second becomes 13, the order without a wish gets 14, and the third
  // 12 gets 15. A number with a letter counts on in the same way, from A4 to A5. The kiosk gets
  // 101, because 100 is taken by then.
  expect([...numbers, kiosk.displayNumber]).toEqual(["12", "13", "3", "14", "15", "100", "A4", "A5", "101"]);
  // The order number counts every order of the day, whatever its display number: eight came before
  // this one.
  expect(kiosk.orderNumber).toBe("20260202-009");
  // Display numbers begin anew each day, so 12 is free again on the 3rd.
  expect((await place(3, "loc_3", { localDisplayNumber: "12" })).displayNumber).toBe("12");
  // Placed on the 4th, but made on the device at 23:00 on the 3rd. It belongs to the 3rd, as the
  // second order of that day, and gets 13 because loc_3 has 12.
  const late = await place(4, "loc_4", { createdAtClient: new Date(2026, 1, 3, 23).getTime() });
  expect([late.orderNumber, late.displayNumber]).toEqual(["20260203-002", "13"]);
  // a device whose clock is wrong hides no order from today
  for (const year of [2020, 2030]) {
    // A device time that is years away is not believed, and the order gets the day on which it
    // arrived.
    const odd = await place(4, `loc_${year}`, { createdAtClient: new Date(year, 1, 1).getTime() });
    expect(odd.orderNumber).toMatch(/^20260204/);
  }
  // its guest holds a receipt with the other one
  const { orderId } = await place(3, "loc_3b", { localDisplayNumber: "12" });
  // On the 3rd, 12 and 13 are taken, so the order becomes 14. The number that the device had
  // printed stays beside it, so that the guest can still be found.
  expect(stored(orderId)).toMatchObject({ displayNumber: "14", localDisplayNumber: "12" });
});

test("the menu prices what it has, the device's totals are kept and the difference is told", async () => {
  // The sum is 20.00. The burger costs 9.50 from the menu, not the 1 that was sent, and its bacon
  // adds 3. The tea has neither price nor quantity and counts as one for 2. The other two are not
  // on the menu and keep their own prices, 5 and 0.50.
  const items = [
    {
      itemId: "burger",
      name: "Burger",
      quantity: 1,
      price: 1,
      path: [{ id: "cus_1:opt_1", label: "Bacon (x2)", price: 3 }],
    },
    { itemId: "tea", name: "Tea", path: [] },
    { itemId: "gone", name: "Special", quantity: 1, price: 5, path: [] },
    { itemId: "__note_item__line_1", name: "Candle", quantity: 1, price: 0.5, path: [] },
  ];
  const localTotals = { subtotal: 20, tax: 1.8, total: 19.8 };
  const orderDiscount = { type: "percent", value: 10 };
  // 10 percent off 20.00 leaves 18.00, and with 1.80 tax that is 19.80. Device and menu agree, so
  // no mismatch is reported.
  const placed = await place(5, "loc_5", { localTotals, localTotalsPreferred: true, orderDiscount }, items);
  expect(placed).toMatchObject({
    ...localTotals,
    cloudSubtotal: 20,
    cloudTax: 1.8,
    cloudTotal: 19.8,
    priceMismatch: undefined,
  });
  expect(stored(placed.orderId)).toMatchObject({
    discountType: "percent",
    discountValue: 10,
    discountAmount: 2,
    items: [{ totalPrice: 12.5 }, { totalPrice: 2 }, { totalPrice: 5 }, { totalPrice: 0.5 }],
  });
  // Here the order has no discount, so the menu asks for 22.00 while the device says 11.00. The
  // device's total is kept, and the difference is told to the till and written to the log.
  const stale = { subtotal: 10, tax: 1, total: 11 };
  const other = await place(5, "loc_5b", { localTotals: stale, localTotalsPreferred: true }, items);
  expect(other).toMatchObject({ total: 11, cloudTotal: 22, priceMismatch: true });
  const log = database.query({ collection: "branches/MAIN/securityLogs" }).map(({ fields }) => fields.reason);
  // The whole log is compared, which also shows that the order with matching totals has left no
  // line.
  expect(log).toEqual([`Order #${other.displayNumber}: $11.00 less than the menu asks`]);
  const request = { items, viewId: "main", taxExemptOverride: true, orderDiscount: { type: null, value: 0 } };
  expect(await call("calculateOrderTotal", request)).toMatchObject({ subtotal: 20, tax: 0, total: 20 });
  // The view new has no menu and sells from the branch's older one. The burger costs 8 there, with
  // bacon 11. The tea is not on it and was sent without a price, so it adds nothing, and 5 and
  // 0.50 make 16.50.
  expect(await call("calculateOrderTotal", { ...request, viewId: "new" })).toMatchObject({ subtotal: 16.5 });
});

test("no line costs less than nothing, and an amount that cannot be read is refused", async () => {
  const voucher = { id: "__discount__", label: "Voucher", price: -8 };
  // The voucher of 8 is more than a soup costs, but the line stops at zero and does not go to
  // minus 4. Only the tea is left, 2.00 and 0.20 tax.
  const { total } = await place(9, "loc_9", {}, [
    { ...soup, path: [voucher] },
    { itemId: "tea", path: [] },
  ]);
  expect(total).toBe(2.2);
  // Decimal commas are refused and not guessed at: 9,50 read as 950 or as 9 would charge a wrong
  // amount without anyone noticing.
  for (const item of [
    { price: "9,50" },
    { totalPrice: "cheap" },
    { path: [{ id: "x", price: "1.234,50" }] },
  ]) {
    await expect(place(9, "loc_9b", {}, [{ ...soup, ...item }])).rejects.toThrow("cannot be read");
  }
  for (const [amountReceived, reason] of [
    ["2,20", "cannot be read"],
    [-2.2, "cannot be below $0.00"],
  ] as const) {
    const cash = { paymentId: "cash_9", amountReceived };
    // The order is named by its client id. A till that never heard the answer to its order knows
    // no other.
    const payment = { orderId: "loc_9", paymentType: "cash", paymentDetails: cash };
    await expect(call("updateOrderPayment", payment)).rejects.toThrow(reason);
  }
});

test("a line keeps its id and, beside the device's totals, the prices that the guest was told", async () => {
  // The guest was told 8.00 and 0.50 for extras, while the menu by now asks 9.50 for the burger.
  const burger = { lineId: "line_1", itemId: "burger", price: 8, basePrice: 8, pathPrices: 0.5 };
  const localTotals = { subtotal: 8.5, tax: 0.68, total: 9.18 };
  const told = { localTotals, localTotalsPreferred: true, taxRate: 8 };
  const { orderId, cloudTotal } = await place(8, "loc_8", told, [burger]);
  // the branch has had another rate since
  expect(stored(orderId)).toMatchObject({ tax: 0.68, taxRate: 8 });
  expect(stored(orderId).items).toMatchObject([{ lineId: "line_1", basePrice: 8, totalPrice: 8.5 }]);
  // What the menu would ask is still worked out for comparison, with the rate that the device
  // used: 9.50 and 8 percent make 10.26.
  expect(cloudTotal).toBe(10.26);
});

test("a dish that nobody has changed is the same in the till's form and in the cloud's", async () => {
  const path = [
    { id: "extras:bacon", label: "Bacon", price: 1.5, groupId: "extras" },
    // for a pizza it costs something
    { id: "choice:size:Large", label: "Large", price: 0 },
  ];
  const tapped = { lineId: "line_2", itemId: "burger", name: "Burger", basePrice: 8, path };
  const line = { ...readLine(tapped), customizationsModified: true };
  const localTotals = { subtotal: 9.5, tax: 0.95, total: 10.45 };
  const told = { localTotals, localTotalsPreferred: true };
  // The line goes out in the cloud's form with a refund added by hand, which must not get into the
  // order.
  const sent = { ...toCloudItem(line), refunds: [{ total: 9.5 }] };
  // The till counts 8.00 and 1.50 for bacon, which is 9.50, with tax 10.45. The menu's burger
  // costs 9.50, so the cloud comes to 11.00, with tax 12.10.
  const { orderId, cloudTotal } = await place(8, "loc_same", told, [sent]);
  // the menu asks for a dollar and a half more, and nothing for the size
  expect(cloudTotal).toBe(12.1);
  const items = stored(orderId).items as OrderItem[];
  expect(items[0]).not.toHaveProperty("refunds");
  expect(haveSameLines([toOrderItem(line)], items)).toBe(true);
  // The opposite case: with a note on the line, the comparison has to see a change. Otherwise the
  // check above would also pass if it always said yes.
  expect(haveSameLines([toOrderItem({ ...line, note: "hot" })], items)).toBe(false);
});

test("payments are recorded once, and the amounts decide the order's state", async () => {
  const { orderId } = await place(6, "loc_6", { orderStatus: "AWAITING_PAYMENT" });
  // a screen has marked it as paid before it knew how much came
  await database.transaction((transaction) =>
    transaction.merge(`branches/MAIN/orders/${orderId}`, { paidAt: 1 }),
  );
  // Two hours ahead of the real clock. The order's creation time is the real one, so early, an
  // hour before now, still lies after it and is a believable time for a payment.
  const now = Date.now() + 7_200_000;
  // The screen reports pending each time, also with the payment that settles the order. The status
  // expected below must therefore come from the amounts.
  const pay = (paymentType: string, paymentDetails: PaymentDetails, id: string = orderId) =>
    call("updateOrderPayment", { orderId: id, paymentType, paymentStatus: "pending", paymentDetails }, now);
  const [early, late, yesterday] = [now - 3_600_000, now + 3_600_000, now - 86_400_000];
  const cash = { paymentId: "cash_1", amountReceived: 10, applyAmount: 5, takenAt: early };
  // The same cash arrives three times at once, once under the client id. It counts once, and with
  // the 5.00 that were applied, not the 10.00 handed over: 13.20 less 5.00 leaves 8.20.
  const [first] = await Promise.all([pay("cash", cash), pay("cash", cash, "loc_6"), pay("cash", cash)]);
  expect(first).toMatchObject({ success: true, amountPaid: 5, remainingDue: 8.2, paymentStatus: "pending" });
  // With 8.20 still due, the mark that the screen set too early has to go, or the order would
  // stand in the reports as paid.
  expect(stored(orderId)).not.toHaveProperty("paidAt");
  expect(stored(orderId).isVisibleToKitchen).toBe(false);
  // The card pays the 8.20 that were left and the fee of 0.50. The tip of 100 cents is kept apart
  // and does not count towards the 13.70.
  const card = { paymentId: "card_1", amountReceived: 8.7, tipCents: 100, takenAt: late };
  const settled = {
    total: 13.7,
    amountPaid: 13.7,
    remainingDue: 0,
    paymentType: "mixed",
    paymentStatus: "paid",
  };
  expect(await pay("card", card)).toMatchObject(settled);
  // The same payment comes again, now with its id also given as the payment intent. It must be
  // recognised and not added.
  expect(await pay("card", { ...card, paymentIntentId: "card_1" })).toMatchObject(settled);
  // a till's clock is wrong by years, or by a day: before there was an order
  const ancient = await place(6, "loc_ancient");
  // An extra of 2.00 besides the order's own 13.20. The payment below says that it covers such
  // extras, so 15.20 of the 20.00 handed over count as paid.
  await database.transaction((transaction) =>
    transaction.merge(`branches/MAIN/orders/${ancient.orderId}`, { addons: [{ total: 2 }] }),
  );
  await pay("cash", { amountReceived: 20, takenAt: -1e14, payAddons: true }, ancient.orderId);
  expect(stored(ancient.orderId).payments).toMatchObject([{ at: now }]);
  expect(moneyOf(stored(ancient.orderId) as OrderDoc)).toMatchObject({ paid: 1520, due: 0 });
  const slow = await place(6, "loc_slow");
  // Without an amount the payment covers what is due. Its time lies before the order was made, so
  // it is moved up to the creation time.
  await pay("cash", { takenAt: yesterday }, slow.orderId);
  const { createdAt, payments } = stored(slow.orderId);
  expect(payments).toMatchObject([{ at: readTime(createdAt) }]);
  const order = stored(orderId);
  expect(order).toMatchObject({ ...settled, tipAmount: 1, orderStatus: "NEW", serviceFeesTotal: 0.5 });
  expect(order.isVisibleToKitchen).toBe(true);
  // The card was said to be taken an hour in the future, and is stored with the present time. The
  // cash keeps its own earlier time, as that one is possible.
  expect(order.payments).toMatchObject([{ at: early }, { at: now }]);
  expect(order.paidAt).toBeDefined();
  await expect(call("setNoShow", { orderId })).rejects.toThrow("Money was taken for this order");
  await expect(call("deleteOrderByPin", { orderId, pin: "0000" })).rejects.toThrow();
  // Neither refusal may leave a trace, so the complete document is compared.
  expect(stored(orderId)).toEqual(order);
  // it stays in the reports of that day, also when another till has taken cash for it, too
  await pay("cash", { paymentId: "cash_2", applyAmount: 5, takenAt: early });
  // Another 5.00 make 18.70, more than the order costs. The time at which it was first settled
  // stays, and so does its day in the reports.
  expect(stored(orderId)).toMatchObject({ amountPaid: 18.7, paidAt: order.paidAt });
});

test.each([
  ["cancelled", { orderStatus: "cancelled" }],
  ["left on the order screen", { sentMode: "back", source: "m2_unsent" }],
])("cash for an order that was made as %s is in the reports", async (_, metadata) => {
  // The metadata makes the client id, so the two rows never meet the same order.
  const { orderId } = await place(9, `loc_${Object.values(metadata)}`, metadata);
  await call("updateOrderPayment", { orderId, paymentType: "cash" });
  // No amount was sent, so the whole 13.20 is taken. It counts as a sale, although the order began
  // as cancelled or unsent.
  expect(saleOf(stored(orderId) as OrderDoc)).toMatchObject({ kind: "sale", takings: { cash: 1320 } });
});

test("a till places no order whose money would count as a platform's", async () => {
  // This source replaces the new_panel that place would send.
  await expect(place(9, "loc_platform", { source: "OrderOut" })).rejects.toThrow("OrderOut alone");
});

test("a card payment that names a charge counts if the processor has it, and for one order", async () => {
  const [{ orderId }, { orderId: other }] = [await place(7, "loc_charged"), await place(7, "loc_uncharged")];
  // Names a charge for 5.00, the same as its 500 cents. The empty list of fees says that none was
  // told to the guest, so the total stays at 13.20 although the branch has a card fee.
  const pay = (id: string, paymentIntentId: string, note = "") =>
    call("updateOrderPayment", {
      orderId: id,
      paymentType: "card",
      // nobody was told of the fee that the branch has by now
      paymentDetails: { paymentIntentId, amountReceived: 5, note, serviceFees: [] },
    });
  const given = { branch: "MAIN", deviceId: "till", reference: "", orderId: "", amountCents: 500 };
  const charge = await database.transaction(
    (transaction) => addCharge(transaction, { ...given, isAtReader: true, at: noon }).id,
  );
  // This charge has succeeded, but at another branch. It gets the same refusal as an invented one.
  const ofOtherBranch = await database.transaction((transaction) => {
    const { id } = addCharge(transaction, { ...given, branch: "HARBOUR", isAtReader: true, at: noon });
    changeCharge(transaction, id, { status: "succeeded" });
    return id;
  });
  // the last one still waits for its card
  for (const unpaid of ["pi_invented", ofOtherBranch, charge]) {
    await expect(pay(orderId, unpaid)).rejects.toThrow("knows of no such payment");
  }
  // Only the status changes here, and the payment that was refused a moment ago is now accepted.
  await database.transaction((transaction) => changeCharge(transaction, charge, { status: "succeeded" }));
  // the processor was faster than the till, which alone knows the reader
  for (const note of ["", "v2_local_card", "card"])
    expect(await pay(orderId, charge, note)).toMatchObject({ amountPaid: 5, total: 13.2 });
  // A later report may fill in an empty note, but it does not replace one: the first gave none,
  // the second named the reader and the third changed nothing.
  expect(stored(orderId).payments).toMatchObject([{ note: "v2_local_card" }]);
  // The charge belongs to the first order by now. Accepting it here would let one card payment
  // settle two orders.
  await expect(pay(other, charge)).rejects.toThrow("another order");
});

test("a card pays what the guest was told, and a reader that nobody looks after lets go", async () => {
  const { orderId } = await place(7, "loc_told");
  const config = "branches/MAIN/settings/config";
  const setFee = (enabled: boolean) => {
    const serviceFees = [{ enabled, type: "fixed", value: 0.5, applyCard: true }];
    return database.transaction((transaction) => transaction.merge(config, { serviceFees }));
  };
  // The reference is the order's id, which is how an approved charge finds the order it pays.
  const given = { branch: "MAIN", deviceId: "till", reference: orderId, orderId };
  const cloud = { database, settings: { bootstrapPin: "" }, now: () => noon };
  const charge = await database.transaction((transaction) =>
    addCharge(transaction, { ...given, amountCents: 1370, isAtReader: true, at: noon }),
  );
  // Ten minutes after the charge began, an approval no longer takes money, and the order stays
  // unpaid.
  await approve({ ...cloud, now: () => noon + 600_000 }, charge.id, 0);
  expect(stored(orderId).amountPaid).toBe(0);
  // The fee is switched off between the charge and its approval. The guest was shown 13.70, so the
  // order still has to cost 13.70 and be settled by it.
  await setFee(false);
  await approve(cloud, charge.id, 0);
  // Switched on again for the tests that follow, since they share these settings.
  await setFee(true);
  expect(stored(orderId)).toMatchObject({ total: 13.7, amountPaid: 13.7, paymentStatus: "paid" });
  // two tills in the same moment
  const { orderId: other } = await place(7, "loc_both");
  const cash = call("updateOrderPayment", { orderId: other, paymentType: "cash" });
  const card = call("createM2PaymentIntent", { orderId: other, amountCents: 1370 });
  // The cash is begun first, so the card finds nothing due. Had both read the order before either
  // wrote, the guest could pay twice.
  await expect(card).rejects.toThrow("cannot exceed remaining due $0.00");
  // Awaited as well, because a failure of the cash would otherwise go unnoticed.
  await cash;
});

test("what was ordered at a kiosk is cooked once nothing is due any more, however that came, or the counter says so", async () => {
  // Each entry settles or releases an order of which half was already given away: 6.00 and 0.60
  // tax, so 6.60 are due when it begins.
  const settle = {
    paid: (orderId: string) => call("updateOrderPayment", { orderId, paymentType: "cash" }),
    "given away": (orderId: string) => call("setOrderDiscount", { orderId, type: "percent", value: 100 }),
    "paid in part, the rest given away": async (orderId: string) => {
      await call("updateOrderPayment", {
        orderId,
        paymentType: "cash",
        paymentDetails: { applyAmount: 3.3 },
      });
      // 3.30 were paid before. With 75 percent off, the dishes cost 3.00 and with tax 3.30, so
      // nothing is due without another payment.
      await call("setOrderDiscount", { orderId, type: "percent", value: 75 });
    },
    "given away by an edit": (orderId: string) => {
      const { items } = stored(orderId);
      const terms = { discountType: "percent", discountValue: 100 };
      // The lines are unchanged, and only the terms of the edit bring the order to zero.
      return call("updateOrderItemsInline", { orderId, items, ...terms });
    },
    "sent on by the counter": (orderId: string) => {
      const { items } = stored(orderId);
      return call("updateOrderItemsInline", { orderId, items, sendToKitchen: true });
    },
    "sent on by the counter, a part paid elsewhere meanwhile": async (orderId: string) => {
      await call("updateOrderPayment", { orderId, paymentType: "cash", paymentDetails: { applyAmount: 1 } });
      const { items } = stored(orderId);
      // An edit that may only add lines is normally refused when it adds none. Sending the order
      // to the kitchen is reason enough for it to pass, even with 5.60 still due.
      const mode = { paidOrderEditMode: "add_only", sendToKitchen: true } as const;
      return call("updateOrderItemsInline", { orderId, items, ...mode });
    },
  };
  const cooked = { orderStatus: "NEW", sentToKitchen: true, isVisibleToKitchen: true };
  // An order that costs nothing from the start has no payment to wait for, and goes to the kitchen
  // when it is placed.
  const coupon = { orderStatus: "AWAITING_CASH", orderDiscount: { type: "percent", value: 100 } };
  expect(stored((await place(8, "loc_free", coupon)).orderId)).toMatchObject(cooked);
  for (const [how, work] of Object.entries(settle)) {
    const { orderId } = await place(8, `loc_${how}`, { orderStatus: "AWAITING_CASH" });
    await call("setOrderDiscount", { orderId, type: "percent", value: 50 });
    // The name of the case stands in both arrays so that a failure shows which entry it was. The
    // order must still be hidden here, or the check after the work would prove nothing.
    expect([how, stored(orderId)]).toMatchObject([how, { isVisibleToKitchen: false }]);
    await work(orderId);
    // A settled order and one that the counter released end in the same state, so the kitchen need
    // not know how it came.
    expect([how, stored(orderId)]).toMatchObject([how, cooked]);
    // by this day it stands in the reports, whatever is changed later
    expect([how, stored(orderId).paidAt !== undefined]).toEqual([
      how,
      Number(stored(orderId).amountPaid) > 0 && stored(orderId).balanceDueCents === 0,
    ]);
  }
});

test("money for an order that was split or merged meanwhile is on the tickets that took its place, once", async () => {
  const { orderId } = await place(9, "loc_9c");
  // Writes the documents directly, so that their totals and links can be chosen freely. The given
  // fields come last and may replace the creation time, as the merged order does.
  const put = (id: string, fields: Fields) =>
    database.transaction((transaction) => {
      transaction.merge(`branches/MAIN/orders/${id}`, { createdAt: SERVER_TIME, ...fields });
    });
  await put(orderId, { isSplitParent: true, splitInto: ["ord_A", "ord_B"] });
  // The order has become two tickets, A for 8.00 and B for 5.20. A has then gone into a merged
  // order for 10.00, so money for the first order belongs to the merged one and to B.
  await put("ord_B", { parentOrderId: orderId, subId: "B", total: 5.2 });
  const into = { isMergedSource: true, mergedIntoOrderId: "merged" };
  await put("ord_A", { parentOrderId: orderId, subId: "A", total: 8, ...into });
  // a merged order is as old as the oldest: another guest has owed it for a week
  await put("merged", { mergedFrom: ["ord_A", "another"], total: 10, createdAt: Timestamp.fromMillis(noon) });
  // This one names the order as its parent too, but it is an addition and no ticket, so it must
  // get no share.
  await put("added", { parentOrderId: orderId, type: "add_after_kitchen", total: 3 });
  const pay = (paymentDetails: PaymentDetails) =>
    call("updateOrderPayment", { orderId: "loc_9c", paymentType: "card", paymentDetails });
  const serviceFees = [{ id: "fee", name: "Fee", type: "fixed" as const, value: 0.5, amount: 0.5 }];
  const card = { paymentId: "card_9", amountReceived: 13.7, tipCents: 100, serviceFees };
  // Sent twice with the same payment id, with the same answer both times. The merged order and B
  // cost 15.20, with the fee 15.70, so 2.00 stay due.
  for (let times = 0; times < 2; times++) {
    expect(await pay(card)).toMatchObject({ orderId, total: 15.7, amountPaid: 13.7, remainingDue: 2 });
  }
  const paid = (id: string) => [stored(id).amountPaid, stored(id).total, stored(id).tipCents];
  // The fee of 0.50 is shared out as 0.33 and 0.17, which fits 10.00 to 5.20. The payment fills
  // the first ticket with 10.33, and the 3.37 that are left go to B. The tip stays whole on the
  // first.
  expect([paid("merged"), paid("ord_B")]).toEqual([
    [10.33, 10.33, 100],
    [3.37, 5.37, 0],
  ]);
  expect(stored(orderId)).toMatchObject({ amountPaid: 0 });
  expect(stored("added")).not.toHaveProperty("payments");
  await pay({ paymentId: "card_10", amountReceived: 13.7 });
  // The merged order is full, so all 13.70 go to B, far more than it costs. The surplus is not
  // dropped, since the guest has really paid it.
  expect(paid("ord_B")).toEqual([17.07, 5.37, 0]);

  // The order that took this one in does not exist. With nowhere to put the money, the payment is
  // refused and not quietly lost.
  await put("merged away", { isMergedSource: true, mergedIntoOrderId: "deleted", total: 5 });
  const late = { orderId: "merged away", paymentType: "cash", paymentDetails: { applyAmount: 5 } };
  await expect(call("updateOrderPayment", late)).rejects.toThrow("was deleted");

  // a fee that stood on the order is in what its tickets cost
  await put("old", { isSplitParent: true, splitInto: ["ord_C", "ord_D"], serviceFeeAmount: 1 });
  for (const subId of ["C", "D"]) await put(`ord_${subId}`, { parentOrderId: "old", subId, total: 5 });
  // 6.00 of the 10.00 handed over are applied, so 5.00 fill the first ticket, 1.00 goes to the
  // second and 4.00 are change.
  const paymentDetails = { paymentId: "cash_old", applyAmount: 6, amountReceived: 10 };
  // the second is on one of the tickets alone
  const rest = { paymentId: "cash_rest", applyAmount: 2 };
  for (const details of [paymentDetails, rest, rest]) {
    await call("updateOrderPayment", { orderId: "old", paymentType: "cash", paymentDetails: details });
  }
  // The rest of 2.00 was sent twice and counts once: the second ticket has 1.00 and 2.00.
  expect(["ord_C", "ord_D"].map((id) => stored(id).amountPaid)).toEqual([5, 3]);
  // the guest got the change once
  const changes = ["ord_C", "ord_D"].map((id) => (stored(id).payments as Fields[])[0]!.changeDue);
  // All the change stands with the last part of the payment. Written on both tickets, the drawer
  // would seem to be 4.00 short.
  expect(changes).toEqual([0, 4]);
});

test("a no-show takes along what was added after the kitchen had the order, all or nothing", async () => {
  const { orderId, orderNumber } = await place(8, "loc_8b");
  const path = (id: string) => `branches/MAIN/orders/${id}`;
  // An addition is tied to its order by the order number. Each call replaces the whole document,
  // which is used below to turn the paid one into something else.
  const add = (id: string, fields: Fields) =>
    database.transaction((transaction) =>
      transaction.set(path(id), { type: "add_after_kitchen", parentOrderNumber: orderNumber, ...fields }),
    );
  await add("added", {});
  await add("paid", { amountPaid: 2 });
  const isVoided = () => [orderId, "added"].map((id) => stored(id).noshow === true);
  // The order itself is unpaid, but one addition has taken 2.00. That stops the no-show for all of
  // them, and the check after it finds no half-done state.
  await expect(call("setNoShow", { orderId })).rejects.toThrow("Money was taken");
  expect(isVoided()).toEqual([false, false]);
  // With this type it no longer goes along with the order, so its money does not stand in the way.
  await add("paid", { type: "addon", amountPaid: 2 });
  // the till had no connection for an hour
  const noshowAt = noon - HOUR;
  await call("setNoShow", { orderId, employeeName: "Ann", noshowAt });
  expect(isVoided()).toEqual([true, true]);
  // The name came without a PIN, so it is stored as not confirmed beside the id of the signed-in
  // user. The time is that of the till, one hour before the request.
  const voided = {
    noshowBy: "u",
    cancelledBy: "Ann (not confirmed)",
    noshowAt: Timestamp.fromMillis(noshowAt),
  };
  expect(stored(orderId)).toMatchObject(voided);
  const gift = { orderId, type: "percent", value: 10 };
  // A voided order takes no new terms.
  await expect(call("setOrderDiscount", gift)).rejects.toThrow("cancelled meanwhile");
  const before = stored(orderId);
  // A second no-show is answered without an error, as a till may repeat it, but the first name and
  // time stay.
  await call("setNoShow", { orderId, employeeName: "Ben" });
  expect(stored(orderId)).toEqual(before);
  const log = database.query({
    collection: "branches/MAIN/securityLogs",
    where: [["type", "==", "order_void"]],
  });
  expect(log).toMatchObject([{ fields: { approved: false, employeeName: "Ann (not confirmed)" } }]);
  // another till has taken its cash meanwhile
  const paymentDetails = { paymentId: "cash_late", amountReceived: 5 };
  await call("updateOrderPayment", { orderId, paymentType: "cash", paymentDetails });
  // The cash was really taken, so it is recorded on the voided order, and all 500 cents count as
  // owed to the guest.
  expect(moneyOf(stored(orderId) as OrderDoc)).toMatchObject({ state: "cancelled-paid", over: 500 });
  await database.transaction((transaction) => transaction.set(path("split"), { isSplitParent: true }));
  await expect(call("setNoShow", { orderId: "split" })).rejects.toThrow("was split or merged");
});

test("a guest who has paid can call off an order for later until the kitchen begins with it", async () => {
  // The guest comes an hour after this moment and the kitchen needs 60 minutes, so it begins
  // exactly here. The checks below stand one millisecond before it and on it.
  const begin = noon + DAY;
  const metadata = { scheduledFor: begin + HOUR, kitchenLeadTimeMin: 60 };
  const { orderId } = await place(22, "loc_party", metadata);
  await call("updateOrderPayment", {
    orderId,
    paymentType: "cash",
    paymentDetails: { paymentId: "deposit", applyAmount: 5 },
  });
  const pin = { pin: "4711", requiredPermissionKey: "void" };
  const ann = await call<VerifyEmployeePinResponse>("verifyEmployeePin", pin);
  const approval = { employeeName: ann.employeeName, approverId: ann.employeeId, pinMark: ann.pinMark };
  // The request arrives an hour after the kitchen began. What decides is the time at which the
  // till voided the order, not when the request came.
  const voidAt = (noshowAt: number, more: object) =>
    call("setNoShow", { orderId, noshowAt, ...more }, begin + HOUR);
  // as the register does it
  await expect(voidAt(begin - 1, { seenPaidCents: 500 })).rejects.toThrow("Money was taken");
  // The approval alone does not do either. The till has not said that it saw the 5.00, so whoever
  // approved may not know of them.
  await expect(voidAt(begin - 1, approval)).rejects.toThrow("$5.00 was paid meanwhile.");
  const seen = { ...approval, seenPaidCents: 500 };
  await expect(voidAt(begin, seen)).rejects.toThrow("Money was taken");
  // the till had no connection since, and has heard no answer the first time
  for (let times = 0; times < 2; times++) await voidAt(begin - 1, seen);
  const order = stored(orderId) as OrderDoc;
  expect(moneyOf(order)).toMatchObject({ state: "cancelled-paid", over: 500 });
  // The 500 cents stay in the takings of the no-show, as nothing here has handed them back.
  expect(saleOf(order)).toMatchObject({ kind: "no-show", takings: { cash: 500 } });
});

test("a paid order can become smaller until the kitchen begins, and what was paid stays paid", async () => {
  const begin = noon + DAY;
  const { orderId } = await place(23, "loc_smaller", { scheduledFor: begin + HOUR, kitchenLeadTimeMin: 60 });
  const paymentDetails = { paymentId: "all", applyAmount: 13.2, takenAt: noon };
  await call("updateOrderPayment", { orderId, paymentType: "cash", paymentDetails });
  const { paidAt, items = [] } = stored(orderId) as OrderDoc;
  // One soup instead of two: 6.00, with tax 6.60, after 13.20 were paid.
  const one = { ...items[0]!, quantity: 1, totalPrice: 6 };
  const edit = (lines: object[], now: number, more: object = {}) =>
    call("updateOrderItemsInline", { orderId, items: lines, ...more }, now);
  const add = { paidOrderEditMode: "add_only" };
  // An edit that may only add refuses the smaller quantity even before the kitchen begins. The
  // same lines pass without that mode.
  await expect(edit([one], begin - 1, add)).rejects.toThrow("quantities cannot be changed");
  await edit([one], begin - 1);
  expect(stored(orderId)).toMatchObject({ total: 6.6, paidAt, paymentStatus: "paid" });
  const sale = saleOf(stored(orderId) as OrderDoc);
  // The drawer still holds 1320 cents, and 660 of them are too much for what is left of the order.
  expect(sale).toMatchObject({ money: { state: "overpaid", over: 660 }, takings: { cash: 1320, over: 660 } });
  // what comes after the payment can still go once the kitchen has begun, while it is not paid
  const cake = { lineId: "line_cake", itemId: "cake", name: "Cake", quantity: 5, totalPrice: 10 };
  // The cake makes the order cost 17.60, more than the 13.20 paid, so a part of it is unpaid when
  // the kitchen begins.
  await edit([one, cake], begin - 1);
  // From here on the paid soup can no longer be voided.
  await expect(edit([{ ...one, voided: true }, cake], begin)).rejects.toThrow("Cannot edit paid orders.");
  // Four pieces instead of five pass, as this line came after the payment: 14.00 and 1.40 tax are
  // 15.40, so 2.20 are due.
  await edit([one, { ...cake, quantity: 4, totalPrice: 8 }], begin, add);
  expect(stored(orderId)).toMatchObject({ total: 15.4, remainingDue: 2.2 });
});

test("what was cooked stays on a paid order, whatever time it gets and whatever it is merged with", async () => {
  // An hour ahead of the real clock, so that the orders made below already exist at this time.
  const now = Date.now() + HOUR;
  const later = now + 3 * HOUR;
  // Sends the stored lines back unchanged and alters only the time, so a refusal can only be about
  // the time.
  const move = (orderId: string, time: object) => {
    const { items } = stored(orderId);
    return call("updateOrderItemsInline", { orderId, items, paidOrderEditMode: "add_only", ...time }, now);
  };
  const pay = (orderId: string) =>
    call("updateOrderPayment", { orderId, paymentType: "cash", paymentDetails: { paymentId: orderId } }, now);
  const order = async (id: string, metadata: object) => (await place(25, `loc_${id}`, metadata)).orderId;
  // The kitchen begins an hour before the guest comes, which is exactly now, so it already has
  // these orders.
  const begun = { scheduledFor: now + HOUR, kitchenLeadTimeMin: 60 };
  // a bill has the marks of its oldest order, and nobody has begun with this one
  const [other, moved, led, merged] = [
    await order("other", { scheduledFor: later }),
    await order("moved", begun),
    await order("led", begun),
    await order("merged", begun),
  ];
  await pay(moved);
  await move(moved, { scheduledFor: later });
  // With a lead of one minute the kitchen would begin in 59 minutes. That must not make it look as
  // if nobody had cooked yet.
  await move(led, { kitchenLeadTimeMin: 1 });
  await pay(led);
  // Moved to the same time as the other order, as a bill can have only one time.
  await move(merged, { scheduledFor: later });
  const sourceOrderIds = [other, merged];
  const bill = await call<{ orderId: string }>("mergeOrders", { sourceOrderIds }, now);
  await pay(bill.orderId);
  // One was moved after it was paid, one got a shorter lead before, and one is a bill of which a
  // single part was cooked. All three must refuse fewer dishes, before and after they are set back
  // to now.
  for (const orderId of [moved, led, bill.orderId]) {
    const items = (stored(orderId).items as Fields[]).map((line) => ({
      ...line,
      quantity: 1,
      totalPrice: 6,
    }));
    const fewer = () => call("updateOrderItemsInline", { orderId, items }, now);
    await expect(fewer()).rejects.toThrow("Cannot edit paid orders.");
    await move(orderId, { scheduledFor: null });
    await expect(fewer()).rejects.toThrow("Cannot edit paid orders.");
  }
});

// Each row gives the time between sending the order and putting it off, and the time until the
// kitchen is to begin again. Only a change within seconds, and by a whole hour, lets the paid
// order still become smaller.
test.each([
  ["by mistake", 3 * SECOND, HOUR, "saved"],
  ["for so short that the cooks keep their ticket", 3 * SECOND, 5 * MINUTE, "Cannot edit paid orders."],
  ["when it may be cooked", 4 * MINUTE, HOUR, "Cannot edit paid orders."],
])("an order was sent for now, put off %s, and paid", async (why, age, wait, answer) => {
  const { orderId } = await place(27, `loc_${why}`);
  const { items, createdAt } = stored(orderId) as OrderDoc;
  // Counted from the stored creation time, so that the few seconds of the first row do not depend
  // on how fast the test runs.
  const now = readTime(createdAt)! + age;
  const edit = (more: object) => call("updateOrderItemsInline", { orderId, items, ...more }, now);
  // The lead of 60 minutes takes the added hour away again, so the kitchen begins exactly after
  // the wait of the row.
  await edit({ scheduledFor: now + wait + HOUR, kitchenLeadTimeMin: 60 });
  await call("updateOrderPayment", { orderId, paymentType: "cash", paymentDetails: { paymentId: why } });
  const fewer = edit({ items: [{ ...items![0]!, quantity: 1, totalPrice: 6 }] });
  // Success and refusal both become a text, so that one comparison serves all rows.
  const told = fewer.then(
    () => "saved",
    ({ message }) => message,
  );
  expect(await told).toBe(answer);
});

test("cash that arrives after its order was voided elsewhere stays on it", async () => {
  const { orderId } = await place(9, "loc_voided");
  await call("setNoShow", { orderId });
  await call("updateOrderPayment", { orderId, paymentType: "cash" });
  // The order stays a no-show and does not turn back into a sale, but its 1320 cents are in the
  // takings.
  expect(saleOf(stored(orderId) as OrderDoc)).toMatchObject({ kind: "no-show", takings: { cash: 1320 } });
});

test("refusals say what is wrong", async () => {
  await expect(place(7, "loc_7", {}, [])).rejects.toThrow("The order has no items.");
  // The id of the order refused before is used again: a refusal must not have reserved it.
  await expect(place(7, "loc_7", {}, [{ ...soup, quantity: 1e9 }])).rejects.toThrow("too large");
  await expect(call("updateOrderPayment", { orderId: "loc_none", paymentType: "cash" })).rejects.toThrow(
    "Order not found",
  );
});

test("an edit saves the order's complete lines, its terms and what is due by then, however often it comes", async () => {
  const { orderId } = await place(20, "loc_edit");
  const own = stored(orderId).items as Fields[];
  const tea = { lineId: "line_tea", itemId: "tea", name: "Tea", quantity: 1, basePrice: 2, totalPrice: 2 };
  // Sends the complete lines, and names the order by its client id. Terms that are not given here
  // are to stay as they are.
  const edit = (items: object[], more: object = {}) =>
    call("updateOrderItemsInline", { orderId: "loc_edit", items, ...more });
  const first = { discountType: "cash", discountValue: 4, scheduledFor: noon, idempotencyKey: "one" };
  await edit([...own, tea], first);
  // made before the first one, and sent after it
  await edit([...own, tea], { customerName: "Ann", taxExempt: true, editedAtClient: noon - HOUR });
  // The edit was based on an earlier state. Saving it would undo what others have changed since.
  await expect(edit(own, { basedOn: 1 })).rejects.toThrow("Somebody else has just changed the order.");
  // the first one arrives again, late
  await edit(own, first);
  for (const totalPrice of [-20, 1e300]) {
    await expect(edit([...own, { ...tea, lineId: "odd", totalPrice }])).rejects.toThrow(
      /cannot cost|too large/,
    );
  }
  // Soup and tea cost 14.00, less the discount of 4.00 from the first edit, and the second one has
  // taken off the tax.
  expect(stored(orderId)).toMatchObject({
    subtotal: 14,
    tax: 0,
    total: 10,
    remainingDue: 10,
    customerName: "Ann",
    editedAtClient: noon,
    // nobody has paid, and the kitchen does not have the order yet
    isVisibleToKitchen: false,
  });
  // what is not said stays
  await edit([...own, { ...tea, voided: true }]);
  // The voided tea stays as a line but costs nothing: 12.00 less 4.00. The time from the first
  // edit is still there, although this one does not mention it.
  expect(stored(orderId)).toMatchObject({ subtotal: 12, total: 8, scheduledFor: noon, hasVoids: true });
  await edit([...own, { ...tea, voided: true }], { taxExempt: false });
  // Taxed again, 8.00 become 8.80.
  expect(stored(orderId)).toMatchObject({ total: 8.8 });
  // as on a split ticket that bears the odd cent: who eats it changes nothing
  await database.transaction((transaction) =>
    transaction.merge(`branches/MAIN/orders/${orderId}`, { total: 8.81 }),
  );
  await edit([...own, { ...tea, voided: true }], { customerName: "Bo" });
  // Worked out anew, the total would be 8.80. An edit that touches no amount must not move the
  // cent.
  expect(stored(orderId)).toMatchObject({ total: 8.81, customerName: "Bo" });
  const half = { orderId, type: "percent", value: 50, idempotencyKey: "half" };
  const lost = { ...half, value: 75, idempotencyKey: "lost" };
  const none = { orderId, type: null, value: 0, idempotencyKey: "none", insteadOf: ["lost"] };
  // what comes late undoes no newer one
  for (const request of [half, none, half, lost]) await call("setOrderDiscount", request);
  // An edit can call off a discount request in the same way, here one that arrives only after it.
  await edit([...own, { ...tea, voided: true }], { discountType: null, insteadOf: ["late"] });
  await call("setOrderDiscount", { ...half, idempotencyKey: "late" });
  // No discount is left, and 12.00 with tax are 13.20.
  expect(stored(orderId)).toMatchObject({ total: 13.2 });

  const cash = { paymentId: "c1", amountReceived: 13.2, applyAmount: 13.2 };
  await call("updateOrderPayment", {
    orderId,
    paymentType: "cash",
    paymentStatus: "paid",
    paymentDetails: cash,
  });
  const after = [...own, { ...tea, voided: true }];
  const cake = { ...tea, lineId: "line_cake", name: "Cake" };
  // On a paid order, even one more line is refused unless the edit says that it only adds.
  await expect(edit([...after, cake])).rejects.toThrow("Cannot edit paid orders.");
  await expect(edit(after, { paidOrderEditMode: "add_only" })).rejects.toThrow("No new items were added.");
  const phone = { paidOrderEditMode: "add_only", customerPhone: "555 0100" };
  await expect(edit([cake], phone)).rejects.toThrow("original items cannot be removed");
  // No dish is added, but the new phone number is a change of its own, so this edit passes where
  // the one without it was refused.
  await edit(after, phone);
  expect(stored(orderId)).toMatchObject({ customerPhone: "555 0100", total: 13.2, paymentStatus: "paid" });
  await expect(call("setOrderDiscount", { orderId, type: "cash", value: 1 })).rejects.toThrow("paid");
  // nobody gives money back by an edit, or has another price for what was paid
  const refunds = [{ total: 13.2, method: "cash" }];
  // Every paid line is sent back at 99. The total expected below is 15.40, so their old prices
  // must have been kept and only the cake's 2.00 and its tax added.
  const dearer = after.map((line) => ({ ...line, totalPrice: 99 }));
  await edit([...dearer, { ...cake, refunds }], { paidOrderEditMode: "add_only" });
  expect(JSON.stringify(stored(orderId).items)).not.toContain("refunds");
  expect(stored(orderId)).toMatchObject({
    total: 15.4,
    amountPaid: 13.2,
    remainingDue: 2.2,
    paymentStatus: "pending",
  });
  // With 2.20 due again, the order no longer counts as settled.
  expect(stored(orderId).paidAt).toBeUndefined();
  // the guest wants two, then no cake after all, and the order is as it was paid
  await edit([...after, { ...cake, quantity: 2, totalPrice: 4 }], { paidOrderEditMode: "add_only" });
  const withoutCake = [...after, { ...cake, voided: true }];
  await edit(withoutCake, { paidOrderEditMode: "add_only" });
  expect(stored(orderId)).toMatchObject({ total: 13.2, remainingDue: 0, paymentStatus: "paid" });
  // Without the cake the 13.20 cover everything again, so the time of payment is back without a
  // new payment.
  expect(stored(orderId).paidAt).toBeDefined();
  const pie = { ...cake, lineId: "line_pie" };
  await edit([...withoutCake, pie], { paidOrderEditMode: "add_only" });
  // what is still due can become less, but nothing is given back by it
  await expect(call("setOrderDiscount", { orderId, type: "cash", value: 3 })).rejects.toThrow("still due");
  await call("setOrderDiscount", { orderId, type: "cash", value: 1 });
  expect(stored(orderId)).toMatchObject({ total: 14.3, remainingDue: 1.1, amountPaid: 13.2 });
  const paid = { paymentId: "c2", amountReceived: 1.1, applyAmount: 1.1 };
  await call("updateOrderPayment", { orderId, paymentType: "cash", paymentDetails: paid });
  const noPie = edit([...withoutCake, { ...pie, voided: true }], { paidOrderEditMode: "add_only" });
  // 14.30 are paid by now. Without the pie, 12.00 less the discount of 1.00 would cost 12.10 with
  // tax.
  await expect(noPie).rejects.toThrow("cannot cost less than what was paid");
});

test("an order that the kitchen has begun leaves a line in the log when it is moved to another day", async () => {
  const at = Date.now();
  // Places an order and moves it to each time in turn, with its lines unchanged. The fixed display
  // numbers tell the cases apart in the log.
  const putOff = async (id: string, times: number[], metadata: object = {}, now = at) => {
    const { orderId } = await place(24, `loc_${id}`, metadata);
    for (const scheduledFor of times)
      await call("updateOrderItemsInline", { orderId, items: stored(orderId).items, scheduledFor }, now);
  };
  // Neither of these two leaves a line: the first stays on its day, and the kitchen has not begun
  // with the second, which is for tomorrow.
  await putOff("today", [at], { localDisplayNumber: "10" });
  await putOff("tomorrow", [at + 2 * DAY], { localDisplayNumber: "11", scheduledFor: at + DAY });
  await putOff("eaten", [at + DAY], { localDisplayNumber: "12" });
  // first to an hour of the same day, for which the kitchen begins anew
  const lunch = startOfDay(at + DAY) + 12 * HOUR;
  const eaten = { localDisplayNumber: "13", scheduledFor: lunch };
  // The first move stays within the day and leaves no line. It must not hide that the kitchen had
  // already begun, so the second one is logged.
  await putOff("eaten_later", [lunch + 6 * HOUR, lunch + DAY], eaten, lunch);
  await putOff("backdated", [at - DAY], { localDisplayNumber: "14" });
  // The kitchen never had this one, as it waits for its money.
  await putOff("unpaid at a kiosk", [at + DAY], { localDisplayNumber: "15", ...HELD_BACK });
  const log = database.query({
    collection: "branches/MAIN/securityLogs",
    where: [["type", "==", "order_put_off"]],
  });
  const lines = log.map(({ fields }) => fields.reason).sort();
  // Other tests write to the same log, so only the numbers from 10 to 19 are looked at.
  expect(lines.filter((line) => /Order #1\d /.test(`${line}`))).toEqual([
    `Order #12 moved to ${dateText(at + DAY)}: $13.20`,
    `Order #13 moved to ${dateText(lunch + DAY)}: $13.20`,
    `Order #14 moved to ${dateText(at - DAY)}: $13.20`,
  ]);
});

test("dishes that the kitchen had, and that cost less since or bear no tax, leave a line in the log", async () => {
  // Three bowls at 5.00 are 15.00, all of it at prices that are not on the menu.
  const chowder = { ...soup, lineId: "chowder", itemId: "chowder", name: "Chowder", quantity: 3, price: 5 };
  const cake = { lineId: "cake", itemId: "cake", name: "Cake", quantity: 1, totalPrice: 9 };
  const edit = async (
    number: number,
    metadata: object,
    change: (line: OrderItem) => OrderItem[],
    terms: object = {},
  ) => {
    const { orderId } = await place(26, `loc_cup_${number}`, { ...metadata, localDisplayNumber: number }, [
      chowder,
    ]);
    const [line] = (stored(orderId) as OrderDoc).items!;
    // A cake for 9.00 is added each time. The order then costs more than before, and the log must
    // still notice that the bowls became cheaper.
    await call("updateOrderItemsInline", { orderId, items: [...change(line!), cake], ...terms }, Date.now());
  };
  // 4.00 instead of 5.00 for three bowls, so 3.00 less.
  const toCups = (line: OrderItem) => [{ ...line, basePrice: 4, totalPrice: 12 }];
  await edit(20, {}, toCups);
  // whoever taps − leaves a voided one behind
  await edit(
    21,
    {},
    (line) => orderItemsOf(takeAway(openLines([line], "void"), line.lineId!, 1, "void")).items,
  );
  // The kitchen did not have these two when they changed, one waiting for its money and one being
  // for tomorrow, so they leave no line.
  await edit(22, HELD_BACK, toCups);
  await edit(23, { scheduledFor: Date.now() + DAY }, toCups);
  // The orders 26 to 29 are made tax free. Only the first leaves a line: the next never bore tax,
  // and the last two had not reached the kitchen. Its loss is 10 percent of 15.00.
  for (const [at, metadata] of [
    {},
    { taxExempt: true },
    HELD_BACK,
    { scheduledFor: Date.now() + DAY },
  ].entries())
    await edit(26 + at, metadata, (line) => [line], { taxExempt: true });
  // a guest who has not paid yet joins them, and all pay apart in the end
  const waiting = await place(26, "loc_joins", { ...HELD_BACK, localDisplayNumber: 24 });
  const cooked = await place(26, "loc_joined", { localDisplayNumber: 25 }, [chowder]);
  const sourceOrderIds = [waiting, cooked].map(({ orderId }) => orderId);
  // One half was cooked and the other was not. The bill must remember this for each dish, as the
  // split below separates them again.
  const bill = await call<{ orderId: string }>("mergeOrders", { sourceOrderIds, mode: "billing_only" });
  const children = (stored(bill.orderId).items as Fields[]).map((item) => ({ items: [item] }));
  const { orderIds } = await call<{ orderIds: [string, string] }>("splitOrder", { ...bill, children });
  // The second ticket has the bowls, since the lines of the bill follow the order in which its
  // sources were named.
  const [bowls] = (stored(orderIds[1]) as OrderDoc).items!;
  await call("updateOrderItemsInline", { orderId: orderIds[1], items: toCups(bowls!) });
  const log = database.query({ collection: "branches/MAIN/securityLogs" }).map(({ fields }) => fields.reason);
  // Only lines about cheaper or untaxed dishes are compared, as these orders may have left others
  // in the shared log.
  const own = log.filter((reason) => /#2\d\S*: (dishes|made)/.test(`${reason}`)).sort();
  expect(own).toEqual([
    "Order #20: dishes changed after the kitchen had them, $3.00 less",
    "Order #24+25-B: dishes changed after the kitchen had them, $3.00 less",
    "Order #26: made tax free after the kitchen had it, $1.50 less",
  ]);
});

test("an order becomes tickets and these one order, each once, and what comes late finds its way", async () => {
  const { orderId } = await place(21, "loc_split", { customerName: "Ann" });
  const [soups] = stored(orderId).items as Fields[];
  const one = { items: [{ ...soups, quantity: 1, totalPrice: 6 }] };
  const split = (children: object[]) =>
    call<{ orderIds: string[] }>("splitOrder", { orderId: "loc_split", children, mode: "billing_only" });
  // One and two soups are three, but the order has two. Tickets must carry exactly its dishes.
  await expect(split([one, { items: [soups!] }])).rejects.toThrow("The order has changed.");
  // The same split again gets the same tickets. Three parts are a different wish, and the order is
  // no longer there to be split.
  const answers = [await split([one, one]), await split([one, one])];
  expect(answers[1]).toEqual(answers[0]);
  await expect(split([one, one, one])).rejects.toThrow("was split or merged");
  // The dishes live on the tickets now. An edit or a discount saved on the old order would reach
  // nobody.
  const late = call("updateOrderItemsInline", { orderId, items: [soups] });
  await expect(late).rejects.toThrow("was split or merged");
  const gift = { orderId, type: "percent", value: 10 };
  await expect(call("setOrderDiscount", gift)).rejects.toThrow("was split or merged");
  const { orderIds } = answers[0]!;
  // Each ticket has one soup, 6.00 and 0.60 tax, and the number of the order with a letter.
  // Dividing the bill cooks nothing anew, so the kitchen does not see them.
  expect(orderIds.map(stored)).toMatchObject([
    { total: 6.6, displayNumber: "1-A", customerName: "Ann", isVisibleToKitchen: false },
    { total: 6.6, displayNumber: "1-B" },
  ]);
  expect([orderId, ...orderIds].map((id) => isListed(stored(id) as OrderDoc))).toEqual([false, true, true]);

  // a tea for one of them goes to the kitchen
  const tea = { lineId: "line_late", itemId: "tea", name: "Tea", quantity: 1, basePrice: 2, totalPrice: 2 };
  const before = stored(orderIds[0]!).items as Fields[];
  // Saving the same lines leaves the ticket hidden. With the tea it costs 8.00 and 0.80 tax, and
  // it has to appear in the kitchen.
  for (const [items, total] of [
    [before, 6.6],
    [[...before, tea], 8.8],
  ]) {
    await call("updateOrderItemsInline", { orderId: orderIds[0], items });
    expect(stored(orderIds[0]!)).toMatchObject({ total, isVisibleToKitchen: total === 8.8 });
  }

  // what was ordered at a kiosk waits for its money, whatever is added to a part of it
  const waiting = await place(21, "loc_waiting", { orderStatus: "AWAITING_CASH" });
  const [lines] = stored(waiting.orderId).items as Fields[];
  const half = { items: [{ ...lines, quantity: 1, totalPrice: 6 }] };
  const parts = await call<{ orderIds: string[] }>("splitOrder", { ...waiting, children: [half, half] });
  const [own] = parts.orderIds as [string];
  await call("updateOrderItemsInline", { orderId: own, items: [...(stored(own).items as Fields[]), tea] });
  // The same tea does not release this part, because the order it came from was never paid.
  expect(stored(own)).toMatchObject({ total: 8.8, isVisibleToKitchen: false });

  const merge = (sourceOrderIds: string[]) =>
    call<{ orderId: string }>("mergeOrders", { sourceOrderIds, targetItems: [], mode: "billing_only" });
  // An id that is named twice is still one order, and one order is no merge.
  await expect(merge([orderIds[0]!, orderIds[0]!])).rejects.toThrow("at least 2");
  const exempt = await place(21, "loc_exempt", { taxExempt: true });
  await expect(merge([orderIds[0]!, exempt.orderId])).rejects.toThrow("taxed differently");
  const tonight = await place(21, "loc_tonight", { scheduledFor: noon + 6 * HOUR });
  await expect(merge([orderIds[0]!, tonight.orderId])).rejects.toThrow("for different times");
  const merged = await merge(orderIds);
  // The sources count as a set, so a till that names them the other way round gets the same bill.
  expect(await merge([...orderIds].reverse())).toEqual(merged);
  // Neither a larger selection nor one that shares a single ticket may pass as the earlier merge.
  for (const known of [orderIds, orderIds.slice(1)]) {
    await expect(merge([...known, exempt.orderId])).rejects.toThrow("was split or merged");
  }
  // 6.60 and 8.80 make 15.40, and the two single soups have become one line of two.
  expect(stored(merged.orderId)).toMatchObject({
    total: 15.4,
    displayNumber: "1-A+1-B",
    items: [{ itemId: "itm_1", quantity: 2 }, { itemId: "tea" }],
    isVisibleToKitchen: false,
  });
  // so does one more of the same for all of them
  const [, ...others] = stored(merged.orderId).items as Fields[];
  // Only the quantity is raised and the line's price is left as it was, so the total stays at
  // 15.40 while the kitchen has one more soup to cook.
  const more = { ...(stored(merged.orderId).items as Fields[])[0], quantity: 3 };
  await call("updateOrderItemsInline", { orderId: merged.orderId, items: [more, ...others] });
  expect(stored(merged.orderId)).toMatchObject({ total: 15.4, isVisibleToKitchen: true });

  // also what is too much: somebody has to give it back
  const paymentDetails = { paymentId: "card_split", amountReceived: 16 };
  // The payment names the very first order. It has to pass through the split and the merge to
  // reach the bill that took its place.
  await call("updateOrderPayment", { orderId, paymentType: "card", paymentDetails });
  expect(stored(merged.orderId)).toMatchObject({ amountPaid: 16, remainingDue: 0 });
  await expect(merge([merged.orderId, exempt.orderId])).rejects.toThrow("Money was taken");
  const discount = { orderId: exempt.orderId, type: "percent", value: 101 };
  await expect(call("setOrderDiscount", discount)).rejects.toThrow("100 percent at most");
  // The same 101 as an amount of money is refused for another reason: the dishes cost only 12.00.
  await expect(call("setOrderDiscount", { ...discount, type: "cash" })).rejects.toThrow("dishes cost");
});

test("what waits for its money joins only a bill that the kitchen still follows", async () => {
  const midnight = startOfDay(Date.now());
  // Hours from the start of today, so a negative number lies on the day before.
  const at = (hours: number) => ({ createdAtClient: midnight + hours * HOUR });
  const kiosk = (hours: number) => ({ ...at(hours), ...HELD_BACK });
  const lunch = { scheduledFor: midnight + 11 * HOUR };
  const zone = new Date().getTimezoneOffset() / 60;
  // Twelve hours away from the server's zone. In these zone names the sign is turned round:
  // Etc/GMT+5 is five hours behind UTC.
  const farAway = `Etc/GMT${zone > 0 ? zone - 12 : `+${zone + 12}`}`;
  // Each row has the expected outcome, the older order, the newer one and a time zone. The first
  // is refused because the bill would belong to yesterday, and the kitchen would not begin with
  // the unpaid order of today. In the third, the older order is due today, which makes it a bill
  // of today.
  const rows: [string, object, object, string?][] = [
    ["refused", at(-1), kiosk(11)],
    ["merged", at(10), kiosk(11)],
    ["merged", { ...at(-12), ...lunch }, kiosk(11)],
    // the kitchen has that one already
    ["merged", at(-1), at(11)],
    // guests of one night
    ["merged", at(-0.2), kiosk(0.2)],
    // one day in the restaurant, two where the server stands
    ["merged", at(-2), kiosk(4), farAway],
  ];
  for (const [row, [outcome, older, newer, timeZone = ""]] of rows.entries()) {
    // Written for each row, also when it is empty, so that no row runs with the zone of the one
    // before.
    await database.transaction((transaction) =>
      transaction.merge("branches/MAIN/settings/config", { timeZone }),
    );
    const orders = [await place(24, `loc_older${row}`, older), await place(24, `loc_newer${row}`, newer)];
    const sourceOrderIds = orders.map(({ orderId }) => orderId);
    const answer = call("mergeOrders", { sourceOrderIds }, Date.now()).then(
      () => "merged",
      ({ message }) => (/^Send #\S+ to the kitchen first/.test(message) ? "refused" : message),
    );
    expect(await answer, `row ${row}`).toBe(outcome);
  }
});
