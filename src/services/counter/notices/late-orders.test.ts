import { expect, test } from "vitest";
import { MINUTE, SECOND } from "../../../base/time";
import type { TaskOf } from "../../outbox/rules/work";
import { unknownToKitchen, unrecordedPayments } from "./late-orders-text";

const now = new Date(2026, 0, 18, 12).getTime();

/** "new 61", "edit 61" or "void 61", a minute old. */
function taskOf(work: string, age = MINUTE): TaskOf {
  const [what, number] = work.split(" ");
  const type = { new: "m2_placeOrder", edit: "m2EditSave", void: "voidOrder" }[what!];
  const numbers = what === "new" ? { localDisplayNumber: number } : { orderNumber: number };
  const payload = { clientOrderId: `loc_${number}`, ...numbers };
  return { type, payload, createdAt: new Date(now - age).toISOString() } as TaskOf;
}

test.each<[waiting: string[], told: string | undefined]>([
  [["new 61"], "#61"],
  [["new 61", "edit 61", "void 52", "edit 49"], "#61, #52 and #49"],
  // the kitchen never heard of it
  [["new 61", "void 61"], undefined],
  [["1", "2", "3", "4", "5", "6", "7"].map((number) => `new ${number}`), "#1, #2, #3, #4 and 3 more"],
])("while %j waits for the cloud, the counter hears that the kitchen lacks it", (waiting, told) => {
  const tasks = waiting.map((work) => taskOf(work));
  const forTomorrow = taskOf("new 98");
  const all = [...tasks, forTomorrow, taskOf("new 99", 5 * SECOND)];
  const text = unknownToKitchen(all, now, (task) => task === forTomorrow);
  expect(/heard of (.+?):/.exec(text)?.[1]).toBe(told);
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
