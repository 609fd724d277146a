import { expect, test } from "vitest";
import { firstPicks } from "../../../services/menu/rules/quick/quick-choices";
import { readLine } from "../../../services/orders/rules/items/line";
import { beginNewOrder } from "../commands";
import { tapQuickCard } from "../quick/levels";
import { getQuickMenu, showMenu } from "../quick/menu";
import { cart, change, getState } from "../state";
import { clearOrder } from "./leave";
import { startSession } from "./open";

test("what was chosen for a dish that is not in the cart yet does not wait for the next guest", () => {
  showMenu({
    items: [
      { id: "drinks", level: "category" },
      { id: "tea", level: "level1", parentId: "drinks", parentLevel: "category", behavior: "OPEN_LEVEL" },
    ],
    customizations: [
      {
        id: "syrup",
        level: "level2",
        parentId: "tea",
        parentLevel: "level1",
        options: [{ label: "Vanilla" }],
      },
    ],
  });
  change({ picks: firstPicks(getQuickMenu()!) });
  for (const card of [{ id: "tea" }, { id: "syrup", option: "Vanilla" }]) tapQuickCard(card);
  expect(getState().picks).toEqual({
    path: ["drinks", "tea"],
    chosen: { syrup: [{ id: "Vanilla", count: 1 }] },
  });
  clearOrder();
  expect(getState().picks).toEqual({ path: ["drinks"], chosen: {} });
});

test("an order that was closed while its screen was still loading goes on with the next tap on New Order", () => {
  const { stored, ...soup } = readLine({ lineId: "soup", name: "Soup", price: 5 });
  startSession();
  beginNewOrder("first");
  cart.set([soup]);
  beginNewOrder("second");
  expect([cart.lines, getState().session.nonce]).toEqual([[soup], "second"]);
  clearOrder();
});
