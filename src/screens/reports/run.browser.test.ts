/*
 * Checks which orders and payouts readRun counts for given days, and with what amounts. Orders are
 * written to the cloud under one signed-in branch, an unsent payout goes into the outbox queue,
 * and unsent orders are offered by a store on the parent window. Nothing is cleared from the cloud
 * between the tests, so the orders of the last one lie on day 25, outside the days that the first
 * asks for.
 */
import { doc, setDoc, Timestamp } from "firebase/firestore";
import { expect, test } from "vitest";
import { dateText } from "../../base/time";
import { branchCollection } from "../../services/cloud/branch";
import { signInForTest } from "../../services/cloud/test-cloud";
import type { PayoutWork } from "../../services/outbox/rules/work";
import { enqueue, QUEUES, removeTask } from "../../services/outbox/tasks";
import { readRun } from "./run";

/**
 * Months count from 0, so 4 is May. A day below 1 rolls back: at(20 - 365) is 20 May 2025, by
 * local time like the midnights of rangeOf.
 */
const at = (day: number, hour = 12) => new Date(2026, 4, day, hour).getTime();
const { uid, branch } = await signInForTest();
Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
const unpaid = { total: 10, paymentStatus: "pending" };

test("an unpaid order is in the report of its day, whenever it was made and however late it arrived", async () => {
  const orders: Record<string, { arrived: number; fields: object }> = {
    "at once": { arrived: at(20), fields: { createdAtClient: at(20) - 1 } },
    "after a weekend without a connection": { arrived: at(22, 9), fields: { createdAtClient: at(20, 22) } },
    "from a device whose clock is a year slow": {
      arrived: at(21),
      fields: { createdAtClient: at(20 - 365) },
    },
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
  const others = ["due later", "from a device whose clock is a year slow"];
  const ofTheDay = Object.keys(orders).filter((id) => !others.includes(id));
  // sort() reorders the array itself, so the next comparison can take it as it is.
  expect(await found(20, 20)).toEqual(ofTheDay.sort());
  expect(await found(1, 20)).toEqual(ofTheDay);
  // The weekend order is read here too, by its createdAt of day 22, but its report date keeps it
  // out. "due later" was created on day 20 and is found by scheduledFor alone.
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
  // readRun notes the unsent payouts before its first await, so the call above has already seen
  // this one.
  removeTask(QUEUES.payments, "ice");
  expect(await reading).toEqual([5]);
});

test("what this till has still to send counts once, as it will be, and takes the place of no other order", async () => {
  const time = Timestamp.fromMillis(at(25));
  // another program has given two tickets one name
  const stored = { arrived: "loc_1", "paid here": "loc_2", "the other ticket": "loc_2" };
  for (const [id, clientOrderId] of Object.entries(stored)) {
    await setDoc(doc(branchCollection("orders"), id), { ...unpaid, createdAt: time, clientOrderId });
  }
  const rowOf = (id: string, clientOrderId: string, source: "cloud" | "local_order") => ({
    ...{ id, clientOrderId, screenKey: id, total: 10, paymentStatus: "paid", createdAt: at(25) },
    __v2LocalMeta: { source, pendingEdit: false, pendingPayment: true, localUpdatedAt: at(25) },
  });
  // by a part payment an order of the day before counts today
  const deposit = { createdAt: at(24), updatedAt: at(24), paymentStatus: "pending", cashPaid: 4 };
  // The first row replaces the stored "arrived", which shares its clientOrderId. The second
  // replaces only the record with its own id, so "the other ticket" stays. The third counts on day
  // 25 because localUpdatedAt is later than its updatedAt.
  const rows = [
    rowOf("loc_1", "loc_1", "local_order"),
    rowOf("paid here", "loc_2", "cloud"),
    { ...rowOf("deposit", "loc_3", "cloud"), ...deposit },
  ];
  // followUnsent asks the parent only when that is another window, so this test has to run in a
  // frame.
  Object.assign(parent, { __psV2TodayOrdersStore: { listAll: () => rows } });
  const day = dateText(at(25));
  const { sales } = await readRun(branch, { start: day, end: day });
  Object.assign(parent, { __psV2TodayOrdersStore: undefined });
  // Paid amounts are in cents: 10 becomes 1_000. The pairs are sorted as text, which begins with
  // the id.
  expect(sales.map(({ order, money }) => [order.id, money.paid]).sort()).toEqual([
    ["deposit", 400],
    ["loc_1", 1_000],
    ["paid here", 1_000],
    ["the other ticket", 0],
  ]);
});
