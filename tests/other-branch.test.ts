/*
 * Runs one cash payment through a till's own outbox while the connection is silent. An order is
 * placed straight in the database for a branch the till does not stand in, and the payment page
 * leaves the cash task in localStorage, which it shares with the board page of the same browser
 * context. The board is reloaded, the connection returns, and the order in the database shows what
 * was booked.
 */
import { expect, test } from "vitest";
import { callAt } from "../local/demo/clock";
import { placeOrder } from "../local/functions/orders/place-order";
import type { OrderDoc } from "../src/services/orders/rules/order-document";
import { startJourneys } from "./journeys";
import { addRestaurant } from "./local-cloud";

const { cloud, browser, devices, openNewTill } = await startJourneys();

test("cash for another branch's order is booked there, once, though the cloud was silent and the counter started anew", async () => {
  const { database } = cloud;
  const restaurant = await addRestaurant(database, { branchCodes: ["HARBOR"] });
  const fee = { id: "fee_1", enabled: true, name: "Pier", type: "fixed", value: 0.5, applyCash: true };
  await database.transaction((transaction) =>
    transaction.set("branches/HARBOR/settings/config", { taxRate: 10, serviceFees: [fee] }),
  );
  const items = [{ lineId: "tea", itemId: "tea", name: "Tea", quantity: 1, basePrice: 4, totalPrice: 4 }];
  const localTotals = { subtotal: 4, tax: 0.4, total: 4.4 };
  // No page takes part here: the order is unpaid, and its totals do not yet contain the fee of 0.5
  // for cash.
  const { orderId } = await callAt({ database, branch: "HARBOR", at: Date.now() }, placeOrder, {
    items,
    metadata: { branch: "HARBOR", localTotals, taxRate: 10, localTotalsPreferred: true },
    paymentType: "pay_later",
    clientOrderId: "tea-at-the-harbor",
  });
  const order = () => database.get(`branches/HARBOR/orders/${orderId}`)?.fields as OrderDoc;

  const device = await browser.newContext();
  devices.push(device);
  const board = await openNewTill(restaurant, device);
  const address = `${cloud.address}/payment.html?orderId=${orderId}&branchCode=HARBOR`;
  const payment = await device.newPage();
  await payment.goto(address);
  await payment.getByRole("button", { name: /^Card/ }).click();
  await payment.getByText(/card reader here belongs to/).waitFor();
  cloud.switches.set({ connection: "silent" });
  await payment.getByRole("button", { name: /^Cash/ }).click();
  await payment.getByRole("button", { name: "Done" }).waitFor();
  await payment.close();
  // what somebody else has left, and a branch that the account has no more, is none of its business
  const left = () =>
    board.evaluate(() => Object.keys(localStorage).filter((key) => /^zel:outbox:.*cash_/.test(key)));
  // Copies of the real task differ from it in one field, either the branch or the uid, so a till
  // that sent whatever it finds would send these too.
  await board.evaluate(() => {
    const [key = "", text = ""] = Object.entries(localStorage).find(([name]) => /:cash_/.test(name))!;
    const task = JSON.parse(text);
    const strangers = { lost: { branch: "LOST" }, foreign: { uid: "somebody" } };
    for (const [name, whose] of Object.entries(strangers)) {
      const id = `cash_${name}`;
      localStorage.setItem(key.replace(task.id, id), JSON.stringify({ ...task, ...whose, id }));
    }
  });
  await board.reload();
  await board.getByRole("button", { name: "New Order" }).waitFor();
  expect(order().amountPaid ?? 0).toBe(0);
  cloud.switches.set({});
  // The two copies stay and the till's own task goes, hence two keys and not none.
  await expect.poll(left).toHaveLength(2);
  // 4 for the tea, 0.4 tax and the 0.5 cash fee make 4.9. toMatchObject compares the length of
  // arrays, so a second payment would fail here.
  expect(order()).toMatchObject({ paymentStatus: "paid", amountPaid: 4.9, payments: [{}] });
  expect(await board.evaluate(() => localStorage.getItem("restaurantBranch"))).toBe(restaurant.branch);

  // the account loses the branch while the window is open
  await board.goto(address);
  await board.locator("#dueBox").waitFor();
  await database.transaction((transaction) =>
    transaction.merge(`restaurants/${restaurant.uid}`, { branchCodes: [restaurant.branch] }),
  );
  await board.reload();
  await board.getByText("Branch mismatch for this account.").waitFor();
});
