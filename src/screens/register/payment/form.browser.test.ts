/*
 * Plays two payments through the real dialog, with an order store whose clock the test moves. The
 * first order stays open across midnight, is tried by card, then by cash, and grows while the cash
 * form is open. The second is paid by simulated card, to see that storing its tickets one by one
 * raises no false notice.
 */
import { expect, test, vi } from "vitest";
import { DAY, endOfDay } from "../../../base/time";
import { findOrder, showOrders } from "../../../services/counter/orders";
import { prepareAccount } from "../../../services/identity/context";
import type { CloudOrderId } from "../../../services/orders/rules/order-document";
import { TodayOrdersStore } from "../../../services/orders/today";
import { readSettings } from "../../../services/platform/settings";
import { followOrders } from "../state";
import { openPaymentModal } from "./form";

const click = (id: string) => document.querySelector<HTMLElement>(`#${id}`)!.click();

test("a guest who pays at midnight pays for all tickets of the order", async () => {
  const place = { uid: "owner", branch: "MAIN" };
  prepareAccount({ ...place, branchCodes: [place.branch], record: {}, restaurant: "" });
  // One second before yesterday ends. The store reads now through the function it is given, so
  // adding 2,000 later puts its clock one second past midnight.
  let now = endOfDay(Date.now() - DAY) - 1_000;
  const store = await TodayOrdersStore.open(place, () => now);
  const times = { createdAt: now, updatedAt: now };
  store.upsertFromCloudList([
    { id: "soup", total: 10, ...times },
    { id: "tea", total: 5, type: "addon", isAddon: true, parentOrderId: "soup" as CloudOrderId, ...times },
  ]);
  showOrders(store);
  followOrders();
  openPaymentModal(findOrder({ orderId: "soup" })!);
  const total = () => document.querySelector(".payment-total")?.textContent;
  expect(total()).toBe("Total: $15.00");
  now += 2_000;
  // Makes the store notice the new day; the dialog's holds have to keep both tickets in it.
  store.ensureCurrentDay();
  // the reader takes the card: no tap here pays for a guest
  const opened = vi.spyOn(window, "open").mockReturnValue({} as Window);
  click("selectCardBtn");
  // Soup still owes money of its own, so it is the ticket handed over, not its add-on.
  expect(opened.mock.lastCall?.[0]).toContain("payment.html?orderId=soup");
  click("selectCashBtn");
  await expect.poll(() => document.querySelector("#changeDisplay")).not.toBeNull();
  expect(total()).toBe("Total: $15.00");

  // another counter adds a cake while he counts his money
  store.upsertFromCloudList([{ id: "soup", total: 14, createdAt: times.createdAt, updatedAt: now }]);
  // 14 for soup and 5 for tea; the notice compares this with the 15 told on opening.
  await expect.poll(total).toBe("Total: $19.00");
  expect(document.querySelector("#registerInlineNotice")?.textContent).toContain(
    "$19.00 is due now, not $15.00",
  );

  // the tickets are paid one after the other, and nobody else has changed anything
  const today = { createdAt: now, updatedAt: now };
  store.upsertFromCloudList([
    { id: "rice", total: 10, ...today },
    { id: "milk", total: 5, type: "addon", isAddon: true, parentOrderId: "rice" as CloudOrderId, ...today },
  ]);
  // Has to be set before the dialog opens, which reads it once to decide what the card button
  // does.
  Object.assign(readSettings(), { localCloud: { ports: {}, takesSimulatedCards: true } });
  openPaymentModal(findOrder({ orderId: "rice" })!);
  click("selectCardBtn");
  await expect.poll(() => document.querySelector("#simulateCardApprovedBtn")).not.toBeNull();
  click("simulateCardApprovedBtn");
  await expect.poll(() => document.querySelector("#successModalContent")).not.toBeNull();
  // With rice paid and milk not yet, 5 of the 15 is briefly due, and that must not be announced.
  expect(document.querySelector("#registerInlineNotice")?.textContent).not.toContain("$5.00 is due now");
});
