/*
 * Exercises the exchange of order operations between tills and the cloud, through the same
 * callables that devices use. Tills send operations by sync, while payments and direct writes to
 * the order make the wrapped database record the cloud's own. What a till gets back depends on who
 * sent an operation, its type, its day and the mark from the last answer, so the steps of the
 * first test build on each other.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { HOUR } from "../../src/base/time";
import type { FunctionName } from "../../src/services/cloud/rules/functions";
import type { SyncOrderOpsResponse } from "../../src/services/ledger/rules/sync";
import type { PlaceOrderResponse } from "../../src/services/orders/rules/order-document";
import { openDatabase } from "../database/database";
import type { Database, Fields } from "../database/types";
import { syncOrderOps, withOrderOps } from "./order-ops";
import { orderFunctions } from "./orders";
import type { CallableFunctions } from "./types";

const folder = mkdtempSync(join(tmpdir(), "order-ops-"));
let database: Database;
/**
 * An hour before midnight on 18 January, so that the first test can step into the next day.
 */
let now = new Date(2026, 0, 18, 23).getTime();

beforeAll(async () => {
  // Without this wrapper, changes to an order would be stored but no operation recorded for them.
  database = withOrderOps(await openDatabase(folder), () => now);
  await database.transaction((transaction) => {
    // A fixed 0.5 on card payments is the 50 cents expected as serviceFeeCents below.
    const fee = { enabled: true, type: "fixed", value: 0.5, applyCard: true };
    transaction.set("branches/MAIN/settings/config", { taxRate: 0, serviceFees: [fee] });
  });
});

afterAll(async () => {
  await database.close();
  rmSync(folder, { recursive: true });
});

const functions: CallableFunctions = { ...orderFunctions, syncOrderOps };

function call<Answer>(name: FunctionName, data: object): Promise<Answer> {
  const caller = { uid: "u", email: "", claims: {}, branches: ["MAIN"] };
  const context = { database, caller, settings: { bootstrapPin: "" }, now: () => now };
  return functions[name]!(data as Fields, context) as Promise<Answer>;
}

/** What a till sends. `since` is the mark that it was given last. */
async function sync(deviceId: string, types: string[], since = 0, more = {}) {
  // The id is made of device, type and position, so sending the same type at the same position
  // again repeats the same operation.
  const ops = types.map((type, index) => ({
    opId: `${deviceId}_${type}_${index}`,
    type,
    orderId: "loc_1",
    branchCode: "MAIN",
    deviceId,
    emittedAt: now,
    payload: { lineId: "a", name: "Soup", quantity: 1, amountReceivedCents: 100, applyAmountCents: 100 },
    ...more,
  }));
  const answer = await call<Required<SyncOrderOpsResponse>>("syncOrderOps", {
    branchCode: "MAIN",
    ops,
    sinceMs: since,
  });
  const news = answer.remoteOps.map(({ type, orderId, payload }) => ({ type, orderId, payload }));
  return { ...answer, news, types: news.map(({ type }) => type) };
}

test("devices learn what others did today, and the cloud's own news of their orders", async () => {
  const order = { items: [{ name: "Soup", quantity: 1, price: 10, path: [] }], paymentType: "pay_later" };
  const { orderId } = await call<PlaceOrderResponse>("placeOrder", { ...order, clientOrderId: "loc_1" });
  const first = await sync("till_1", ["ADD_ITEM", "RECORD_CASH_PAYMENT", "PAY_LATER_MARKED"]);
  // A till never gets its own operations back. The empty list also shows that placing the order
  // gave the others no news.
  expect(first).toMatchObject({ acks: Array(3).fill({ status: "applied" }), types: [] });
  // Stored already under the id till_1_ADD_ITEM_0, so it is acknowledged but not stored twice:
  // till_2 sees one ADD_ITEM. The cash payment was applied too, yet its type is not shared with
  // other devices.
  await sync("till_1", ["ADD_ITEM"]);
  const second = await sync("till_2", ["REMOVE_ITEM"]);
  expect(second.types).toEqual(["ADD_ITEM", "PAY_LATER_MARKED"]);
  // The machine's clock is set back an hour. Operations are stamped with the transaction's version
  // instead, so those that follow still come after till_2's mark.
  vi.spyOn(Date, "now").mockReturnValue(Date.now() - HOUR);

  const pay = (paymentType: string, paymentDetails: object) =>
    call("updateOrderPayment", { orderId, paymentType, paymentDetails });
  // The soup at 10 and the fee of 0.5 make 10.5, which 4 in cash and 6.5 by card settle.
  await pay("cash", { paymentId: "cash_1", applyAmount: 4 });
  await pay("card", { paymentIntentId: "card_1", amountReceived: 6.5, tipCents: 100 });
  const path = `branches/MAIN/orders/${orderId}`;
  // Each write needs its own transaction: the wrapper compares an order only before and after a
  // whole one, so together they would show just the deletion.
  await database.transaction((transaction) => transaction.update(path, { orderStatus: "READY" }));
  await database.transaction((transaction) => transaction.update(path, { payments: [], paymentsV2: [] }));
  await database.transaction((transaction) => transaction.delete(path));
  const third = await sync("till_2", ["REMOVE_ITEM"], second.remoteSinceMs);
  // what shares its millisecond with the mark comes again
  expect(third.news.filter((op) => op.orderId === orderId)).toMatchObject([
    { type: "APPLY_SERVICE_FEE", orderId, payload: { serviceFeeCents: 50 } },
    { type: "RECORD_CARD_PAYMENT", payload: { paymentIntentId: "card_1", amountCents: 650, tipCents: 100 } },
    { type: "MARK_READY" },
    { type: "VOID_PAYMENT", payload: { paymentOpId: "stripe_card_1" } },
    { type: "CANCEL_ORDER" },
  ]);
  // The card payment is stored under the very id that VOID_PAYMENT names, by which the two are
  // matched.
  expect(third.remoteOps.map(({ opId }) => opId)).toContain("stripe_card_1");

  // It is now 01:00 on 19 January, and only the current day's operations are handed out, even to a
  // till without a mark.
  now += 2 * HOUR;
  expect((await sync("till_3", ["REMOVE_ITEM"])).types).toEqual([]);
});

test("an operation that is none, or another branch's, is refused by itself", async () => {
  // A refusal is an acknowledgement, not an exception, so the valid operation beside it is still
  // stored.
  const { acks } = await sync("till_4", ["NOTHING", "ADD_ITEM"]);
  expect(acks).toMatchObject([
    { status: "rejected", message: "unknown op type: NOTHING" },
    { status: "applied" },
  ]);
  // Only the operation names the other branch; the request itself still asks for MAIN, which the
  // caller may use.
  const foreign = await sync("till_4", ["ADD_ITEM"], 0, { branchCode: "OTHER" });
  expect(foreign.acks).toMatchObject([{ status: "rejected" }]);
});
