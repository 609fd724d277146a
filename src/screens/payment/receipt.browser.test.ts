/*
 * Runs openDrawer against a stubbed fetch and reads the message left on the payment screen, with
 * two printer errors reported twice each.
 */
import { expect, test, vi } from "vitest";
import type { TodayOrderRow, TodayOrdersStore } from "../../services/orders/today";
import { upsertProfile } from "../../services/printing/profiles";
import { openDrawer } from "./receipt";
import { getPayment, showOrder, useOrders } from "./state";

test("a drawer that stays shut says why with each guest only where its printer knows", async () => {
  const order = { id: "loc_1", screenKey: "loc_1", total: 10 } as TodayOrderRow;
  useOrders({ find: () => order } as unknown as TodayOrdersStore, window);
  upsertProfile({ id: "panel", enabled: true, connectionType: "usb", printerName: "Receipts" });
  const print = vi.spyOn(window, "fetch");
  const sayingAfter = async (error: string) => {
    // A response body can be read only once, so each request gets a new one.
    print.mockImplementation(async () => Response.json({ success: false, error }));
    // the next guest's
    showOrder({ orderId: order.id });
    await openDrawer(order);
    return getPayment()?.message?.text;
  };
  const [paper, none] = ["The printer is out of paper.", 'No printer named "Receipts" is installed.'];
  // The order counts: each error comes twice in a row, and the repeat shows the difference. The
  // missing printer is told to the first guest alone, the lack of paper to both.
  const told = [
    await sayingAfter(none),
    await sayingAfter(none),
    await sayingAfter(paper),
    await sayingAfter(paper),
  ];
  expect(told).toEqual([
    expect.stringContaining("no longer installed"),
    undefined,
    expect.stringContaining("out of paper"),
    expect.stringContaining("out of paper"),
  ]);
});
