/*
 * Draws the details of three orders in a real page and taps their buttons before and after the
 * drawing has caught up with the selection. It covers the delay of one frame in detailsView and
 * the handler that catches taps during it.
 */
import { render } from "lit-html";
import { expect, test } from "vitest";
import { showOrders } from "../../../services/counter/orders";
import { prepareAccount } from "../../../services/identity/context";
import { TodayOrdersStore } from "../../../services/orders/today";
import { followOrders, listGroups, onDraw, selectOrderGroup } from "../state";
import { detailsView } from "./details";

test("a tap that comes before the selected order is drawn means that one, and takes no line off the one before", async () => {
  const place = { uid: "owner", branch: "MAIN" };
  prepareAccount({ ...place, branchCodes: [place.branch], record: {}, restaurant: "" });
  const store = await TodayOrdersStore.open(place);
  const now = Date.now();
  // Each order is a millisecond older than the one before, so the list has Soup at 0, Tea at 1 and
  // Pizza at 2.
  store.upsertFromCloudList(
    ["Soup", "Tea", "Pizza"].map((name, index) => ({
      id: name,
      source: name === "Pizza" ? "uber" : "register",
      items: [{ lineId: name, name, totalPrice: 10 }],
      total: 10,
      notes: `${name} without nuts`,
      // at a guests' screen
      ...(name === "Tea" && { source: "new_panel", orderStatus: "AWAITING_CASH" }),
      createdAt: now - index,
      updatedAt: now - index,
    })),
  );
  showOrders(store);
  followOrders();
  onDraw(() => render(detailsView(), document.body));
  const details = () => document.querySelector("#orderDetails")?.textContent;
  // Nothing was selected here: the first order is shown by itself.
  await expect.poll(details).toContain("Soup without nuts");
  const notice = () => document.querySelector("#registerInlineNotice")?.textContent;
  const nextFrame = () => new Promise(requestAnimationFrame);
  const tapOn = (button: string) => document.querySelector<HTMLElement>(button)?.click();

  // After one frame Tea is selected while Soup's details still stand there, which is the moment
  // under test.
  selectOrderGroup(listGroups()[1]!);
  await nextFrame();
  expect(details()).toContain("Soup");
  // This button belongs to a line of Soup. The tap draws Tea at once and goes no further, so no
  // notice comes.
  tapOn(".cart-item-cancel-btn");
  expect(notice()).toBeUndefined();
  expect(details()).toContain("Tea");
  expect(document.querySelector("#sendToKitchenOrderBtn")).not.toBeNull();
  // The same tap now meets what is drawn and reaches Tea's line, which the kitchen never had.
  tapOn(".cart-item-cancel-btn");
  expect(notice()).toContain("not sent to the kitchen");

  // its guest has paid there, and hears of no change made here
  selectOrderGroup(listGroups()[2]!);
  await expect.poll(details).toContain("Pizza");
  // The money of a platform's order is not taken here, so Pay opens no dialog.
  tapOn("#payOrderBtn");
  expect(document.querySelector("[role=dialog], .cart-item-cancel-btn")).toBeNull();

  // There is no wait before this tap. Pay stands outside the tickets, so after the drawing the tap
  // goes on and opens the payment of Soup, not of Pizza.
  selectOrderGroup(listGroups()[0]!);
  tapOn("#payOrderBtn");
  expect(document.querySelector("[role=dialog]")?.textContent).toContain("Soup");
});
