import { render } from "lit-html";
import { expect, test, vi } from "vitest";
import { showOrders } from "../../../services/counter/orders";
import { prepareAccount } from "../../../services/identity/context";
import { TodayOrdersStore } from "../../../services/orders/today";
import { followOrders, listGroups, onDraw, selectOrderGroup } from "../state";
import { detailsView } from "./details";

test("after a tap on another order nothing is taken off the one before, whose lines stand there for a moment", async () => {
  const place = { uid: "owner", branch: "MAIN" };
  prepareAccount({ ...place, branchCodes: [place.branch], record: {}, restaurant: "" });
  const store = await TodayOrdersStore.open(place);
  const now = Date.now();
  store.upsertFromCloudList(
    ["Soup", "Tea"].map((name, index) => ({
      id: name,
      items: [{ lineId: name, name, totalPrice: 10 }],
      total: 10,
      createdAt: now - index,
      updatedAt: now - index,
    })),
  );
  showOrders(store);
  followOrders();
  onDraw(() => render(detailsView(), document.body));
  const line = () => document.querySelector(".cart-item-details")?.textContent;
  await expect.poll(line).toContain("Soup");
  const alerts = vi.spyOn(window, "alert").mockReturnValue();
  const nextFrame = () => new Promise(requestAnimationFrame);
  const takeOff = () => document.querySelector<HTMLElement>(".cart-item-cancel-btn")?.click();

  selectOrderGroup(listGroups()[1]!);
  await nextFrame();
  expect([document.querySelector("h2")?.textContent, line()]).toEqual([
    expect.stringContaining("Tea"),
    expect.stringContaining("Soup"),
  ]);
  takeOff();
  expect(alerts).not.toHaveBeenCalled();
  await nextFrame();
  expect(line()).toContain("Tea");
  takeOff();
  expect(alerts).toHaveBeenCalledOnce();
});
