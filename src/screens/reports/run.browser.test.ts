import { doc, setDoc, Timestamp } from "firebase/firestore";
import { expect, test } from "vitest";
import { dateText } from "../../base/time";
import { branchCollection } from "../../services/cloud/branch";
import { signInForTest } from "../../services/cloud/test-cloud";
import type { PayoutWork } from "../../services/outbox/rules/work";
import { enqueue, QUEUES, removeTask } from "../../services/outbox/tasks";
import { readRun } from "./run";

const at = (day: number, hour = 12) => new Date(2026, 4, day, hour).getTime();
const { uid, branch } = await signInForTest();
Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
const unpaid = { total: 10, paymentStatus: "pending" };

test("an unpaid order is in the report of its day, whenever it was made and however late it arrived", async () => {
  const orders: Record<string, { arrived: number; fields: object }> = {
    "at once": { arrived: at(20), fields: { createdAtClient: at(20) - 1 } },
    "after a weekend without a connection": { arrived: at(22, 9), fields: { createdAtClient: at(20, 22) } },
    "from a device whose clock is a month slow": { arrived: at(21), fields: { createdAtClient: at(-11) } },
    "due then": { arrived: at(18), fields: { scheduledFor: at(20) } },
    "due then, by an older name": { arrived: at(18), fields: { scheduledReadyAt: at(20) } },
    "due then, in an older form": {
      arrived: at(18),
      fields: { scheduledReadyAt: Timestamp.fromMillis(at(20)) },
    },
    "due later": { arrived: at(20), fields: { scheduledFor: at(23) } },
  };
  for (const [id, { arrived, fields }] of Object.entries(orders)) {
    const time = Timestamp.fromMillis(arrived);
    await setDoc(doc(branchCollection("orders"), id), { ...unpaid, createdAt: time, ...fields });
  }
  const found = async (first: number, last: number) => {
    const days = { start: dateText(at(first)), end: dateText(at(last)) };
    return (await readRun(branch, days)).sales.map(({ order }) => order.id).sort();
  };
  const others = ["due later", "from a device whose clock is a month slow"];
  const ofTheDay = Object.keys(orders).filter((id) => !others.includes(id));
  expect(await found(20, 20)).toEqual(ofTheDay.sort());
  expect(await found(1, 20)).toEqual(ofTheDay);
  expect(await found(21, 23)).toEqual(others);
});

test("a payout that the cloud has not heard of yet is in the report of its day", async () => {
  const payload = { amount: 5, note: "Ice", idempotencyKey: "ice", takenAt: at(20) } as PayoutWork;
  enqueue(QUEUES.payments, { id: "ice", type: "createPayout", payload });
  const amounts = async (day: number) => {
    const days = { start: dateText(at(day)), end: dateText(at(day)) };
    return (await readRun(branch, days)).payouts.map(({ amount }) => amount);
  };
  expect([await amounts(20), await amounts(21)]).toEqual([[5], []]);
  // it leaves while the report is being read, and arrives too late for it
  const reading = amounts(20);
  removeTask(QUEUES.payments, "ice");
  expect(await reading).toEqual([5]);
});
