/*
 * Builds the demo's data in stages, each resting on the one before. Accounts come first, then the
 * branches with their documents and employees. Orders, payouts, PIN checks and the kiosk log
 * follow side by side, and the kitchen's tickets are made from the orders once these are stored.
 * Times are counted back from the given now, and chance comes from fixed seeds, so a run with the
 * same now can be repeated.
 */
import { DAY, HOUR, MINUTE, startOfDay } from "../../src/base/time";
import { addAccount } from "../auth/accounts";
import { type Database, Timestamp } from "../database/types";
import { saveEmployee } from "../functions/employees";
import { toChanges } from "../functions/orders/store";
import { verifyEmployeePin } from "../functions/staff";
import { storeKioskLog } from "../platforms/kiosks";
import { ACCOUNTS, PASSWORD, SMALL_BRANCHES } from "./accounts";
import { branchDocuments } from "./branch";
import { callAt } from "./clock";
import { planKioskWeek } from "./kiosk-week";
import { planPastDay, planQuietDay, planToday } from "./orders/day";
import { placeOrders } from "./orders/place";
import type { PrintedRestaurant } from "./printers";
import { createRandom } from "./random";
import { BRANCH, EMPLOYEES, OWNER, PAYOUTS, PIN_CHECKS, RESTAURANT } from "./restaurant";
import { printTickets } from "./tickets";

interface DemoOptions {
  /** An empty one. */
  database: Database;
  /** Milliseconds. Today's orders lie before it. */
  now: number;
  /** More than the usual 40, to see how the screens bear them. */
  ordersToday?: number;
}

const PAST_DAYS = 28;
/**
 * Over 28 past days this asks for 700 orders; the test expects more than that with today's.
 */
const ORDERS_A_DAY = 25;

/** Fills an empty database with the demo restaurant and its accounts: the same every time, but for the dates. */
export async function seedDemo({ database, now, ordersToday }: DemoOptions): Promise<void> {
  // noon is far enough from the nights in which the clocks change
  const past = Array.from({ length: PAST_DAYS }, (_, index) =>
    startOfDay(startOfDay(now) + 12 * HOUR - (index + 1) * DAY),
  );
  // The list runs backwards from yesterday, so its last entry is the earliest day.
  const openedAt = past.at(-1) ?? now;
  await Promise.all(ACCOUNTS.map((account) => addAccount(database, { ...account, password: PASSWORD })));
  const branches = Object.entries({ [BRANCH]: RESTAURANT, ...SMALL_BRANCHES });
  await Promise.all(
    branches.map(([branch, restaurant]) => openBranch(database, branch, restaurant, { openedAt, now })),
  );

  // Each plan has a seed of its own: 1 to 28 for the past days, 0 for today, from 100 on for the
  // small branches. A change to one day's plan therefore does not shift the chance of another.
  const days = past.map((day, index) => planPastDay(day, createRandom(index + 1), ORDERS_A_DAY, index + 1));
  const today = planToday(now, createRandom(0), ordersToday);
  // Payouts fall an hour before now and on every fifth past day, counted from yesterday: entries
  // 0, 5, 10, 15, 20 and 25, so seven in all.
  await Promise.all([
    ...[...days, today].map((plans) => placeOrders(database, BRANCH, plans)),
    keepBooks(database, [
      now - HOUR,
      ...past.filter((_, index) => index % 5 === 0).map((day) => day + 15 * HOUR),
    ]),
    checkPins(database, now - 30 * MINUTE),
    storeKioskLog(database, BRANCH, planKioskWeek(BRANCH, now)),
    ...Object.keys(SMALL_BRANCHES).map((branch, index) =>
      placeOrders(database, branch, planQuietDay(now, createRandom(100 + index))),
    ),
  ]);
  // Has to wait for the orders above, because it reads them back from the database.
  await printTickets(database, BRANCH, startOfDay(now), now);
  await addOlderOrder(database, now - 2 * HOUR);
}

async function openBranch(
  database: Database,
  branch: string,
  restaurant: PrintedRestaurant,
  times: { openedAt: number; now: number },
): Promise<void> {
  await database.transaction((transaction) => {
    for (const [path, fields] of branchDocuments(branch, restaurant, times))
      transaction.set(path, toChanges(fields));
  });
  // One after another, and the same employees with the same ids in each branch.
  for (const employee of EMPLOYEES) await saveEmployee(database, branch, employee);
}

/** Taken by an older application of the restaurant, which keeps its orders outside the branches. */
async function addOlderOrder(database: Database, time: number): Promise<void> {
  const createdAt = Timestamp.fromMillis(time);
  // Two at 5.50 make 11.00; with the 8 percent tax of the settings that is the total of 11.88
  // below.
  const items = [{ name: "Apple Pie", quantity: 2, price: 5.5 }];
  const order = { restaurantId: OWNER.uid, items, total: 11.88, paymentStatus: "pending", paymentType: null };
  await database.transaction((transaction) =>
    transaction.set("orders/lobby-1", { ...order, createdAt, updatedAt: createdAt }),
  );
}

/**
 * Goes round the list of payouts, so the fourth time gets the first one again. The time is part of
 * the document's id: two equal times would leave one payout.
 */
async function keepBooks(database: Database, times: number[]): Promise<void> {
  await database.transaction((transaction) => {
    times.forEach((time, index) => {
      const createdAt = Timestamp.fromMillis(time);
      const payout = { ...PAYOUTS[index % PAYOUTS.length]!, createdAt, updatedAt: createdAt };
      transaction.set(`branches/${BRANCH}/payouts/payout_${time}`, payout);
    });
  });
}

/**
 * Calls the same function that the screens call, a minute apart and in the order of the list. From
 * 30 minutes before now, the five checks end 26 minutes before it.
 */
async function checkPins(database: Database, from: number): Promise<void> {
  for (const [index, check] of PIN_CHECKS.entries()) {
    await callAt({ database, branch: BRANCH, at: from + index * MINUTE }, verifyEmployeePin, check);
  }
}
