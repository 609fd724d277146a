/*
 * Feeds orders into the shared store step by step and checks which ticket the register's state
 * shows after each.
 */
import { expect, test, vi } from "vitest";
import { showPastOrders } from "../../services/counter/orders";
import type { TodayOrderRow } from "../../services/orders/today";
import { followOrders, getShown } from "./state";

test("the first order is shown by itself; without the cloud, one that another window takes does not push it aside", () => {
  vi.stubGlobal("requestAnimationFrame", () => 0);
  vi.stubGlobal("cancelAnimationFrame", () => {});
  const now = Date.now();
  const order = (id: string, createdAt: number) =>
    ({ id, screenKey: id, clientOrderId: id, createdAt, total: 10, items: [{ name: id }] }) as TodayOrderRow;
  const [soup, tea] = [order("soup", now - 1), order("tea", now)];
  followOrders();
  const shown = [[], [soup], [tea, soup]].map((orders) => {
    showPastOrders({ state: "failed", orders });
    return getShown()?.ticket.id;
  });
  // With no orders nothing is shown and the start goes on. Soup ends it, since "failed" is not
  // "loading", so the newer tea no longer takes its place.
  expect(shown).toEqual([undefined, "soup", "soup"]);
  showPastOrders(undefined);
  vi.unstubAllGlobals();
});
