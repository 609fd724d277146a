/*
 * Checks the sentences a counter shows while work waits for the cloud or after an order got
 * another number. Short words such as "void 61" become outbox tasks by way of taskOf and WORK, and
 * their ages count back from one fixed moment that is also handed to the functions under test. The
 * tables then compare what unknownToKitchen says with what the cooks lack, and the later tests do
 * the same for new numbers and late payments. Rows stand for the order as the board has it;
 * without one the order is unknown here and counts as being made.
 */
import { expect, test } from "vitest";
import { MINUTE, SECOND } from "../../../base/time";
import type { CloudOrderId } from "../../orders/rules/order-document";
import type { OrderRow } from "../../orders/rules/order-row";
import { HELD_BACK } from "../../orders/rules/state";
import type { TaskOf } from "../../outbox/rules/work";
import { isAwaited, newNumber, unknownToKitchen, unrecordedPayments } from "./late-orders-text";

/**
 * Noon in local time, so that offsets give the same clock times in any zone: 41 minutes on is
 * 12:41, 11.5 hours back is 00:30.
 */
const now = new Date(2026, 0, 18, 12).getTime();

/** "new 61", "edit 61", "void 61" or "pay 61", a minute old; "new 61 30" 30 s more than that. */
function taskOf(work: string, age = MINUTE): TaskOf {
  // "new 61 30" gives 60 + 30 = 90 s of age; without a third word the age stays at 60 s.
  const [what, number, earlier = 0] = work.split(" ");
  const [type, more] = WORK[what!]!;
  // A new order carries its number in another field than later work does, and the text has to find
  // it in either.
  const numbers = what === "new" ? { localDisplayNumber: number } : { orderNumber: number };
  const payload = { clientOrderId: `loc_${number}`, ...numbers, ...more };
  return { type, payload, createdAt: new Date(now - age - Number(earlier) * SECOND).toISOString() } as TaskOf;
}

const [soup, tea] = ["soup", "tea"].map((lineId) => ({ lineId, name: lineId, price: 3, qty: 1 }));
const tonight = now + 8 * 60 * MINUTE;
/**
 * The time before is a string, as an edit keeps it. With 0 the cooks had long begun, so putting
 * the order off is news; with a minute before tonight they had not.
 */
const putOffFrom = (before: number) => ({
  scheduledFor: tonight,
  detailsBefore: { "ready time": [String(before)] },
});
/**
 * In hurry, null differs from a missing ready time: it counts as a change although the dishes are
 * the same. The discount has neither, so the cooks hear nothing.
 */
const WORK: Record<string, [type: TaskOf["type"], more?: object]> = {
  new: ["m2_placeOrder"],
  pay: ["updateOrderPayment"],
  void: ["voidOrder"],
  edit: ["m2EditSave", { startItems: [soup], items: [soup, tea] }],
  discount: ["m2EditSave", { startItems: [soup], items: [soup], discountType: "percent", discountValue: 10 }],
  hurry: ["m2EditSave", { startItems: [soup], items: [soup], scheduledFor: null }],
  send: ["m2EditSave", { startItems: [soup], items: [soup], sendToKitchen: true }],
  putOff: ["m2EditSave", { startItems: [soup], items: [soup], ...putOffFrom(0) }],
  putFurtherOff: ["m2EditSave", { startItems: [soup], items: [soup], ...putOffFrom(tonight - MINUTE) }],
};

/** As the board shows them while their work waits. */
const ofGuest = { total: 3, ...HELD_BACK };
/**
 * The "pay" task itself does not say that it settles the bill, so 3 paid of 3 on the row has to
 * show it; with 1 of 3 the kitchen gets nothing yet.
 */
const paid = { amountPaid: 3, paymentStatus: "paid" } as const;
const cancelled = { status: "cancelled", orderStatus: "cancelled" };
/**
 * The local id matters: with a cloud id, placing the order would no longer count as what brings it
 * to the kitchen.
 */
const laterHere = { id: "loc_61", scheduledFor: tonight };

// Between two pieces of work the third word decides: 10 s after the order its receipt was not due
// yet, so an edit needs no words of its own, while after 30 s it does.
test.each<
  [what: string, waiting: string[], told: { order?: string; end?: string; change?: string }, row?: OrderRow]
>([
  ["an order", ["new 61"], { order: "#61" }],
  ["an order that it has, as only the answer was lost", ["new 61"], {}, { id: "cloud" }],
  [
    "more orders than there is room for, the newest first",
    ["1", "2", "3", "4", "5", "6"].map((n) => `new ${n} ${9 - Number(n)}`),
    { order: "#6, #5, #4, #3 and 2 more" },
  ],
  ["all at once", ["new 61", "void 53", "edit 52"], { order: "#61", end: "#53", change: "#52" }],
  ["a discount", ["discount 52"], {}],
  ["another ready time", ["hurry 52"], { change: "#52" }],
  ["what it is to make later", ["putOff 52"], { change: "#52" }, { scheduledFor: tonight }],
  ["what it has not begun with", ["putFurtherOff 52"], {}, { scheduledFor: tonight }],
  ["one put off after its receipt", ["new 61 30", "putOff 61"], { change: "#61" }, laterHere],
  ["one put off before", ["new 61 10", "putOff 61"], {}, laterHere],
  [
    "an order that was changed or voided before anybody brought its receipt",
    ["new 61 10", "edit 61", "new 62 10", "void 62"],
    { order: "#61" },
  ],
  [
    "one whose receipt was there by then",
    ["new 61 30", "edit 61", "new 62 30", "void 62"],
    { order: "#61", end: "#62", change: "#61" },
  ],
  ["a guest's own order that is paid here", ["pay 61"], { order: "#61" }, { ...ofGuest, ...paid }],
  ["one that still owes something", ["pay 61", "edit 61"], {}, { ...ofGuest, amountPaid: 1 }],
  ["one that a counter sends on", ["send 61"], { order: "#61" }, ofGuest],
  ["one that is voided unpaid", ["void 61"], {}, { ...ofGuest, ...cancelled }],
  [
    "one that is voided after its receipt",
    ["pay 61 30", "void 61"],
    { end: "#61" },
    { ...ofGuest, ...paid, ...cancelled },
  ],
  ["the money for what is being cooked", ["pay 61"], {}, { total: 3, ...paid, sentToKitchen: true }],
])("an outage: the counter hears what the kitchen lacks of %s", (_, waiting, told, row) => {
  const tasks = waiting.map((work) => taskOf(work));
  // Order 99 is only 5 s old and must stay unnamed in each case.
  const text = unknownToKitchen([...tasks, taskOf("new 99", 5 * SECOND)], now, () => row);
  // The patterns stand in the order of the expected values, and one that finds nothing gives
  // undefined, just like a field left out of the table.
  const said = [/heard of (.+?):/, /that (.+?) was cancelled/, /changed on (.+?)\./].map(
    (words) => words.exec(text)?.[1],
  );
  expect(said).toEqual([told.order, told.end, told.change]);
  // whoever cooks by word of mouth has to know that the paper follows
  expect(text.includes("later.")).toBe((told.order ?? told.change) !== undefined);
});

// 15 hours before noon is 21:00 of the evening before. Lunch for 12:10 is still told, as the later
// of order time and start of cooking decides whether it was eaten.
test.each<[order: string, hoursAgo: number, isTold: boolean, more?: OrderRow]>([
  ["dinner of last night", 15, false],
  ["dinner of half an hour past midnight", 11.5, false],
  ["lunch that was ordered last night", 15, true, { scheduledFor: now + 10 * MINUTE }],
  ["lunch for tomorrow", 1, false, { scheduledFor: now + 24 * 60 * MINUTE }],
  ["lunch of now", 1, true],
])(
  "after a night without the cloud, a %s is told only while somebody waits for it",
  (_, hours, isTold, more) => {
    const text = unknownToKitchen([taskOf("new 61", hours * 60 * MINUTE)], now, () => ({
      id: "loc_61",
      ...more,
    }));
    expect(text !== "").toBe(isTold);
  },
);

test("of two guests who were told one number, counters hear who has which by now", () => {
  // The minute is when the counter took the order; createdAt, when the cloud had it, is the same
  // unless a case sets it later.
  const order = (customerName: string, total: number, minute: number, more: OrderRow = {}) => {
    const createdAtClient = now + minute * MINUTE;
    return { displayNumber: "12", customerName, total, createdAtClient, createdAt: createdAtClient, ...more };
  };
  const renumbered = { displayNumber: "14", localDisplayNumber: "12" };
  const late = order("", 18.4, 41, { ...renumbered, createdAt: now + 60 * MINUTE });
  // All three have number 12, but Cy's is from the day before and Di's is cancelled, so only Bo
  // can be the other guest.
  const day = [order("Cy", 5, -24 * 60), order("Di", 7, 10, { status: "cancelled" }), order("Bo", 9.5, 38)];
  // The dot before PM allows for whichever kind of space the formatter puts there. The empty name
  // leaves no gap in the brackets.
  expect(newNumber(late, [late, ...day])).toMatch(
    /^#12 \(12:41.PM, \$18.40\) is now #14, #12 \(Bo, 12:38.PM, \$9.50\) stays$/,
  );
  // a short outage is long enough for a guest to pay and to go
  const [soon, sooner] = [10, 1].map((s) => ({ ...late, createdAt: now + 41 * MINUTE + s * SECOND }));
  expect([soon, sooner].map((each) => newNumber(each!, [each!, ...day]) !== "")).toEqual([true, false]);
  // This row shows 12 now, but its guest was told 11, so nobody else waits for 12.
  const pushedOn = order("Bo", 9.5, 38, { localDisplayNumber: "11", createdAt: now + 50 * MINUTE });
  expect(newNumber(late, [late, pushedOn])).toMatch(/is now #14$/);
  // None has news: Ann's number came at once, the second comes from a split order, and the others
  // kept theirs.
  const known = [order("Ann", 5, 41, renumbered), { ...late, parentOrderId: "12" as CloudOrderId }, ...day];
  expect(known.map((each) => newNumber(each, known)).join("")).toBe("");
  // The cloud got it a minute before the check, yet it was ordered at 22:00 the evening before, so
  // nobody waits any more.
  const lastNight = { ...late, createdAtClient: now - 14 * 60 * MINUTE };
  expect([late, lastNight].map((each) => isAwaited(each, now + 61 * MINUTE))).toEqual([true, false]);
});

test("a payment that waits for minutes is told, whatever it waits for", () => {
  const pay = (applyAmount: number, age: number) =>
    ({
      ...taskOf("new 1", age),
      type: "updateOrderPayment",
      payload: { paymentDetails: { applyAmount } },
    }) as TaskOf;
  const textOf = (...tasks: TaskOf[]) => unrecordedPayments(tasks, now);
  // The first is under the limit of three minutes, and the second is late but took no money.
  expect(textOf(pay(8, MINUTE), pay(0, 5 * MINUTE))).toBe("");
  expect(textOf(pay(8, MINUTE), pay(11, 5 * MINUTE))).toContain(
    "A payment of $11.00 has not reached the cloud",
  );
  expect(textOf(pay(8, 4 * MINUTE), pay(11, 5 * MINUTE))).toContain("2 payments of $19.00 have not");
});
