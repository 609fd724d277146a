import { moneyText } from "../../../base/money";
import { askConfirm } from "../../../ui/overlays/dialog";
import { moneyOf, moneyOfAll } from "../../orders/rules/money/money";
import { getDisplayNumber } from "../../orders/rules/numbers";
import type { TodayOrderRow } from "../../orders/today";
import { findOrder, getOrdersStore } from "../orders";
import { showPanelWarningBanner } from "./warning-banner";

/**
 * When an older copy of the cloud's data was put back, the orders made since are on the counters alone. They stay on the board
 * until somebody has read what they were; after a new start the cloud is asked for them again.
 */
export function tellOfLostOrders(): void {
  const lost = new Set<string>();
  let takeAway = () => {};
  const show = async () => {
    const orders = [...lost].flatMap((orderId) => findOrder({ orderId }) ?? []);
    const isRead = await askConfirm({
      title: "Missing in the cloud",
      message: listText(orders),
      confirmLabel: "I have noted them",
      cancelLabel: "Later",
    });
    if (!isRead) return;
    for (const { id } of orders) {
      lost.delete(id);
      getOrdersStore()?.dropDeleted(id);
    }
    takeAway();
  };
  addEventListener("ps:v2:today-sync", ({ detail }) => {
    if (detail.event !== "orders_lost") return;
    for (const id of detail.orderIds) lost.add(id);
    const before = takeAway;
    const orders = lost.size === 1 ? "1 order of this counter is" : `${lost.size} orders of this counter are`;
    takeAway = showPanelWarningBanner(
      `${orders} missing in the cloud: an older copy of its data was put back. Orders paid since may be unpaid again, too.`,
      { persist: false, action: { label: "Show them", work: () => void show() } },
    );
    before();
  });
}

/** What the books lack, and how far the drawer and the reports are apart. */
function listText(orders: readonly TodayOrderRow[]): string {
  const { cash, card, due } = moneyOfAll(orders);
  const lines = orders.map((order) => {
    const { total, due: open } = moneyOf(order);
    return `#${getDisplayNumber(order)}: ${moneyText(total)}${open > 0 ? " (not paid)" : ""}`;
  });
  const sums = `Cash ${moneyText(cash)}, card ${moneyText(card)}, not paid ${moneyText(due)}.`;
  return [...lines, "", sums, "Once you have noted them, they leave this counter."].join("\n");
}
