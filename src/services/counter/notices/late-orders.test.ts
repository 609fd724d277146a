import { expect, test } from "vitest";
import { MINUTE, SECOND } from "../../../base/time";
import type { CloudOrderId } from "../../orders/rules/order-document";
import type { OrderRow } from "../../orders/rules/order-row";
import type { TaskOf } from "../../outbox/rules/work";
import {
  isAwaited,
  needsNoReceipt,
  newNumber,
  unknownToKitchen,
  unrecordedPayments,
} from "./late-orders-text";

const now = new Date(2026, 0, 18, 12).getTime();

/** "new 61", "edit 61" or "void 61", a minute old. */
function taskOf(work: string, age = MINUTE): TaskOf {
  const [what, number] = work.split(" ");
  const type = { new: "m2_placeOrder", edit: "m2EditSave", void: "voidOrder" }[what!];
  const numbers = what === "new" ? { localDisplayNumber: number } : { orderNumber: number };
  const payload = { clientOrderId: `loc_${number}`, ...numbers };
  return { type, payload, createdAt: new Date(now - age).toISOString() } as TaskOf;
}

test.each<[waiting: string[], unknown?: string, cancelled?: string]>([
  [["new 61"], "#61"],
  [["new 61", "edit 61", "void 52", "edit 52", "edit 49"], "#61 and #49", "#52"],
  // the kitchen never heard of it
  [["new 61", "void 61"]],
  [["1", "2", "3", "4", "5", "6", "7"].map((number) => `new ${number}`), "#1, #2, #3, #4 and 3 more"],
])("while %j waits for the cloud, the counter hears what the kitchen lacks", (waiting, ...told) => {
  const tasks = waiting.map((work) => taskOf(work));
  const forTomorrow = taskOf("new 98");
  const all = [...tasks, forTomorrow, taskOf("new 99", 5 * SECOND)];
  const text = unknownToKitchen(all, now, (task) => task === forTomorrow);
  const said = [/heard of (.+?):/, /heard that (.+?) was cancelled/].map((words) => words.exec(text)?.[1]);
  expect(said).toEqual([told[0], told[1]]);
});

test.each<[order: string, hoursAgo: number, isOver: boolean, more?: OrderRow]>([
  ["dinner of last night", 15, true],
  ["dinner of half an hour past midnight", 11.5, true],
  ["lunch that was ordered last night", 15, false, { scheduledFor: now + 10 * MINUTE }],
  ["lunch for tomorrow", 1, true, { scheduledFor: now + 24 * 60 * MINUTE }],
  ["lunch of now", 1, false],
])(
  "after a night without the cloud, a %s is told only while somebody waits for it",
  (_, hours, isOver, more) => {
    expect(needsNoReceipt(taskOf("new 61", hours * 60 * MINUTE), { id: "loc_61", ...more }, now)).toBe(
      isOver,
    );
  },
);

test("of two guests who were told one number, counters hear who has which by now", () => {
  const order = (customerName: string, total: number, minute: number, more: OrderRow = {}) => {
    const createdAtClient = now + minute * MINUTE;
    return { displayNumber: "12", customerName, total, createdAtClient, createdAt: createdAtClient, ...more };
  };
  const renumbered = { displayNumber: "14", localDisplayNumber: "12" };
  const late = order("", 18.4, 41, { ...renumbered, createdAt: now + 60 * MINUTE });
  const day = [order("Cy", 5, -24 * 60), order("Di", 7, 10, { status: "cancelled" }), order("Bo", 9.5, 38)];
  expect(newNumber(late, [late, ...day])).toMatch(
    /^#12 \(12:41.PM, \$18.40\) is now #14, #12 \(Bo, 12:38.PM, \$9.50\) stays$/,
  );
  // a short outage is long enough for a guest to pay and to go
  const [soon, sooner] = [10, 1].map((s) => ({ ...late, createdAt: now + 41 * MINUTE + s * SECOND }));
  expect([soon, sooner].map((each) => newNumber(each!, [each!, ...day]) !== "")).toEqual([true, false]);
  const pushedOn = order("Bo", 9.5, 38, { localDisplayNumber: "11", createdAt: now + 50 * MINUTE });
  expect(newNumber(late, [late, pushedOn])).toMatch(/is now #14$/);
  const known = [order("Ann", 5, 41, renumbered), { ...late, parentOrderId: "12" as CloudOrderId }, ...day];
  expect(known.map((each) => newNumber(each, known)).join("")).toBe("");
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
  expect(textOf(pay(8, MINUTE), pay(0, 5 * MINUTE))).toBe("");
  expect(textOf(pay(8, MINUTE), pay(11, 5 * MINUTE))).toContain(
    "A payment of $11.00 has not reached the cloud",
  );
  expect(textOf(pay(8, 4 * MINUTE), pay(11, 5 * MINUTE))).toContain("2 payments of $19.00 have not");
});
