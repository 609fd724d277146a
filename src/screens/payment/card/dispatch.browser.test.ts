import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { type SignedInForTest, signInForTest } from "../../../services/cloud/test-cloud";
import { payOrder } from "../../../services/orders/rules/money/pay";
import type { CloudOrderId } from "../../../services/orders/rules/order-document";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import type { TodayOrdersStore } from "../../../services/orders/today";
import { listTasks, QUEUES } from "../../../services/outbox/tasks";
import { endCharge } from "../../../services/payments/card/run";
import { cards, chargeFor, standInForCards, until } from "../../../services/payments/card/test-cards";
import { payCash } from "../cash";
import { change, getPayment, showOrder, useOrders } from "../state";
import { followCharges, payCard } from "./dispatch";

let own: SignedInForTest;
// Two of the three orders of the first table are made here. The one called "lost" is not, which is
// just what its case is about.
beforeAll(async () => {
  own = await signInForTest();
  await own.markOrder("there", { total: 10 });
  await own.markOrder("deleted", { deleted: true });
});
standInForCards();
beforeEach(() => {
  Object.assign(localStorage, { restaurantUid: own.uid, restaurantBranch: own.branch });
});
followCharges();

// The last two columns are the ending that is expected and how many payments then wait in the
// outbox.
test.each([
  ["midnight has taken", "there", "charged", 1],
  ["an older copy of the cloud's data has taken", "lost", "charged", 1],
  ["somebody has deleted", "deleted", "none", 0],
])("a guest stands at the reader for an order that %s off the board", async (_, orderId, end, payments) => {
  const sent = vi.spyOn(window, "fetch");
  // Counts the requests whose body names this order, which shows how often the cloud was asked
  // about it.
  const questions = () =>
    sent.mock.calls.filter(([, request]) => `${request?.body}`.includes(`orders/${orderId}`));
  const run = chargeFor("loc_1", orderId);
  await until(() => cards.isAtReader);
  parent.dispatchEvent(new Event("ps:v2:today-store"));
  // it is asked again only once the first answer has ended nothing
  await until(async () => {
    // the guest's two minutes stand still while the cloud thinks
    await Promise.allSettled(sent.mock.results.map(({ value }) => value));
    // Either a second question has gone out, so the first answer did not end the charge, or the
    // reader is free because it did.
    return questions().length > 1 || !cards.isAtReader;
  });
  // The guest can pay only where the reader still waits. For the deleted order it no longer does,
  // so the charge ends with "none" and no payment.
  cards.isPaid = cards.isAtReader;
  await until(() => run.attempt.charge.end);
  expect([run.attempt.charge.end, listTasks(QUEUES.payments).length]).toEqual([end, payments]);
});

test("the line drops as a card is approved: only its own guest, or one of his bill, cannot pay in cash meanwhile", async () => {
  const run = chargeFor("loc_1", "order1");
  await until(() => cards.isAtReader);
  // The card is paid but the answer gets lost, so going back cannot settle the charge and it
  // becomes unclear.
  Object.assign(cards, { isPaid: true, isAnswerLost: true });
  endCharge(run, "back");
  await until(() => run.attempt.charge.isUnclear);
  // Puts an order on the screen, taps Card and gives back the error that follows. The store finds
  // this order whatever id it is asked for.
  const sayingFor = async (row: OrderRow) => {
    const order = { total: 10, ...row };
    useOrders({ find: () => order } as unknown as TodayOrdersStore, window);
    showOrder({ orderId: order.id });
    void payCard();
    await until(() => getPayment()?.message?.isError);
    return getPayment()?.message?.text;
  };
  const checked = "The last card payment is still being checked.";
  // An order that shares no name with the charge may still take cash. The same order, and a part
  // whose parent is order1, may not.
  expect(await sayingFor({ id: "loc_2" })).toBe(`${checked} This order can be paid in cash meanwhile.`);
  // the part of a bill has other names than those for which the card was asked
  for (const row of [{ id: "loc_1" }, { id: "part", parentOrderId: "order1" as CloudOrderId }])
    expect(await sayingFor(row)).toBe(`${checked} Do NOT charge again or take cash yet.`);
});

// The two flags say whether the cash is taken on this screen, and whether the card turns out to be
// paid as well.
test.each([
  ["here", true, false],
  ["at another till", false, false],
  ["here, although his card has paid", true, true],
])("a card was asked for, the line drops, and its guest pays cash %s", async (_, isHere, isPaid) => {
  const run = chargeFor("loc_3");
  await until(() => cards.isAtReader);
  cards.isAnswerLost = true;
  endCharge(run, "back");
  await until(() => run.attempt.charge.isUnclear);
  // The store reads this variable at each call, so giving it a new value later is enough to show
  // the order as paid.
  let order: OrderRow = { id: "loc_3", total: 10 };
  useOrders({ find: () => order } as unknown as TodayOrdersStore, window);
  showOrder({ orderId: order.id });
  const button = (name: string) => page.getByRole("button", { name }).query() as HTMLElement | null;
  if (isHere) {
    // Tenders $20.00 for an order of $10.00, so that there is change to look for. The payment is
    // not awaited, as it stops at the question until the button is pressed.
    change({ tender: { digits: "2000" } });
    void payCash();
    await until(() => button("Take cash"));
    button("Take cash")!.click();
    await until(() => button("Done"));
  }
  const details = { amountReceived: 10 };
  // Books the cash on the order in every case; for the other till this is all that this window
  // sees of it.
  order = { ...order, ...payOrder(order, { tender: "cash", details, at: Date.now() }) };
  // The line is back, and only now does the charge learn whether the card has paid.
  Object.assign(cards, { isPaid, isAnswerLost: false });
  await until(() => run.attempt.charge.end);
  const shownChange = document.querySelector(".pay-change");
  // The late news of the card must not take the change off the screen while the cashier still
  // counts it out.
  expect(shownChange?.checkVisibility() ?? false, "his change").toBe(isHere);
  expect(page.getByText("the card was charged $10.00, too").query() !== null).toBe(isPaid);
  expect(getPayment()?.message?.text ?? "").not.toContain("cancelled");
  button("Done")?.click();
});
