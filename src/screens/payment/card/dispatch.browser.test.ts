import { expect, test, vi } from "vitest";
import { listTasks, QUEUES } from "../../../services/outbox/tasks";
import { cards, chargeFor, standInForCards, until } from "../../../services/payments/card/test-cards";
import { followCharges } from "./dispatch";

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
