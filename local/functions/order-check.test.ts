/*
 * Runs the order check against a seeded branch in a temporary database, with a clock moved by
 * hand. The single test is one long story: each step relies on the reports and on the check's
 * memory left by the steps before, so they cannot be reordered.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { MINUTE } from "../../src/base/time";
import { openDatabase } from "../database/database";
import type { Changes, Database } from "../database/types";
import { seedDemo } from "../demo/seed";
import { createOrderCheck } from "./order-check";

const folder = mkdtempSync(join(tmpdir(), "order-check-"));
const branch = "branches/ZEL_MAIN";
/**
 * Months count from zero, so this is 10 March. The eleven calls of next bring 18:30 to 21:15,
 * still on the day named in the reports' path.
 */
let now = new Date(2026, 2, 10, 18, 30).getTime();
let database: Database;

beforeAll(async () => {
  database = await openDatabase(folder);
  await seedDemo({ database, now });
});

afterAll(async () => {
  await database.close();
  rmSync(folder, { recursive: true });
});

const orders = `${branch}/orders`;
const reports = `${branch}/reconciliationReports/20260310/orders`;

/**
 * Sorted as text, so #12 stands before #5.
 */
function flagged(alertable: boolean): string[] {
  return database
    .query({ collection: reports })
    .filter(({ fields }) => fields.match !== true && fields.alertable === alertable)
    .map(({ fields }) => `#${fields.orderNumber}: ${fields.mismatchFields}`)
    .sort();
}

test("an order that stays wrong is reported until it is put right, and no other", async () => {
  const check = createOrderCheck(database, () => now);
  const next = async () => {
    now += 15 * MINUTE;
    await check();
    return flagged(true);
  };
  const change = (path: string, fields: Changes) =>
    database.transaction((transaction) => transaction.update(path, fields));

  // of all that can happen to an order, only what somebody has written past the system
  const wrong = ["#12: paidCents,cashCents", "#5: totalCents"];
  // A difference seen for the first time is only doubtful and gets no report; the next run
  // confirms it.
  expect(await next()).toEqual([]);
  expect(await next()).toEqual(wrong);
  // Orders of the older form are judged wrong at once, but never alertable.
  expect(flagged(false)).toEqual(["#2: totalCents", "#9: totalCents"]);

  const [changed, other] = database
    .query({ collection: reports, where: [["match", "==", true]] })
    .map(({ path, fields }) => ({ report: path, order: `${orders}/${fields.orderId}` }));
  const total = database.get(changed!.order)!.fields.total!;
  await change(changed!.order, { total: 1 });
  // Right has become doubtful, which leaves the old report as it stands. Mending the order before
  // the next run therefore raises no alarm.
  expect(await next()).toEqual(wrong);
  await change(changed!.order, { total });
  expect(await next()).toEqual(wrong);
  await change(changed!.order, { total: 1 });
  await next();
  expect(await next()).toHaveLength(3);
  // a restart knows nothing of what was found before
  await createOrderCheck(database, () => now)();
  expect(flagged(true)).toHaveLength(3);
  await change(changed!.order, { total });
  expect(await next()).toEqual(wrong);

  // Only a changed document is looked at again, so the untouched order keeps the time of the
  // restarted check, 15 minutes earlier.
  expect(database.get(changed!.report)!.fields.checkedAtMs).toBe(now);
  expect(database.get(other!.report)!.fields.checkedAtMs).toBeLessThan(now);
  expect(database.get(`${branch}/reconciliationDaily/20260310`)!.fields.lastCheckedAtMs).toBe(now);

  await change(other!.order, { isMergedSource: true });
  await next();
  expect(database.get(other!.report)).toBeUndefined();

  // somebody who knows a browser's tools has written it, and hides nothing by that
  const odd = { ...database.get(changed!.order)!.fields, displayNumber: "odd", items: "none" };
  await database.transaction((transaction) => transaction.set(`${orders}/odd`, odd));
  await next();
  expect(await next()).toEqual([...wrong, expect.stringContaining("#odd")]);

  // Three were alertable; the deleted order's report goes with it, which leaves two.
  const [deleted] = database.query({ collection: reports, where: [["alertable", "==", true]] });
  await database.transaction((transaction) => transaction.delete(`${orders}/${deleted!.fields.orderId}`));
  expect(await next()).toHaveLength(wrong.length);
});
