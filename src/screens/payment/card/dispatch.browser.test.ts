import { expect, test, vi } from "vitest";
import type { CloudOrderId } from "../../../services/orders/rules/order-document";
import type { OrderRow } from "../../../services/orders/rules/order-row";
import type { TodayOrdersStore } from "../../../services/orders/today";
import { listTasks, QUEUES } from "../../../services/outbox/tasks";
import { endCharge } from "../../../services/payments/card/run";
import { cards, chargeFor, standInForCards, until } from "../../../services/payments/card/test-cards";
import { getPayment, showOrder, useOrders } from "../state";
import { followCharges, payCard } from "./dispatch";

vi.mock("../../../services/platform/settings", () => ({
  readSettings: () => ({ cardFunctions: "https://cards.test/{function}" }),
}));

/** What the cloud says of the order, and how often it was asked. */
const cloud = { fate: "", questions: 0 };
vi.mock("../../../services/orders/find-in-cloud", () => ({
  async fateOf() {
    cloud.questions++;
    return cloud.fate;
  },
}));

standInForCards();
followCharges();

test.each([
  ["midnight has taken", "there", "charged", 1],
  ["an older copy of the cloud's data has taken", "lost", "charged", 1],
  ["somebody has deleted", "deleted", "none", 0],
])("a guest stands at the reader for an order that %s off the board", async (_, fate, end, payments) => {
  Object.assign(cloud, { fate, questions: 0 });
  const run = chargeFor("loc_1", "order1");
  await until(() => cards.isAtReader);
  parent.dispatchEvent(new Event("ps:v2:today-store"));
  // it is asked again only once the first answer has ended nothing
  await until(() => cloud.questions > 1 || !cards.isAtReader);
  cards.isPaid = cards.isAtReader;
  await until(() => run.attempt.charge.end);
  expect([run.attempt.charge.end, listTasks(QUEUES.payments).length]).toEqual([end, payments]);
});

test("the line drops as a card is approved: only its own guest, or one of his bill, cannot pay in cash meanwhile", async () => {
  const run = chargeFor("loc_1", "order1");
  await until(() => cards.isAtReader);
  Object.assign(cards, { isPaid: true, isAnswerLost: true });
  endCharge(run, "back");
  await until(() => run.attempt.charge.isUnclear);
  const sayingFor = async (row: OrderRow) => {
    const order = { total: 10, ...row };
    useOrders({ find: () => order } as unknown as TodayOrdersStore, window);
    showOrder({ orderId: order.id });
    void payCard();
    await until(() => getPayment()?.message?.isError);
    return getPayment()?.message?.text;
  };
  const checked = "The last card payment is still being checked.";
  expect(await sayingFor({ id: "loc_2" })).toBe(`${checked} This order can be paid in cash meanwhile.`);
  // the part of a bill has other names than those for which the card was asked
  for (const row of [{ id: "loc_1" }, { id: "part", parentOrderId: "order1" as CloudOrderId }])
    expect(await sayingFor(row)).toBe(`${checked} Do NOT charge again or take cash yet.`);
});
