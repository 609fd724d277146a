import { moneyText } from "../../../base/money";
import { messageOf } from "../../../base/text";
import { showToast } from "../../../ui/overlays/toast";
import { getDisplayNumber } from "../../orders/rules/numbers";
import type { LostChanges } from "../../orders/today-sync";
import { QUEUES, removeTask, tasksOfOrder } from "../../outbox/tasks";
import { namesOf } from "../../payments/card/names";
import { sendPayoutsAgain } from "../../payments/payouts";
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
    const shown = [...lost];
    const { readLostOrders } = await import("./lost-orders-list");
    if (!(await readLostOrders(shown))) return;
    for (const id of shown) {
      lost.delete(id);
      endPayments(id);
      getOrdersStore()?.dropDeleted(id);
    }
    // other lost orders may have been found meanwhile
    if (lost.size === 0) takeAway();
  };
  const work = () => show().catch((error) => showToast(messageOf(error), "error"));
  addEventListener("ps:v2:today-sync", ({ detail }) => {
    if (detail.event === "changes_lost") {
      tellOfLostChanges(detail);
      sendPayoutsAgain();
    }
    // each new connection finds the same lost orders again: a warning that somebody has put away stays away
    if (detail.event !== "orders_lost" || detail.orderIds.every((id) => lost.has(id))) return;
    for (const id of detail.orderIds) lost.add(id);
    const before = takeAway;
    const orders = lost.size === 1 ? "1 order of this counter is" : `${lost.size} orders of this counter are`;
    takeAway = showPanelWarningBanner(
      `${orders} missing in the cloud: an older copy of its data was put back. Orders paid since may be unpaid again, and menu changes undone.`,
      { persist: false, action: { label: "Show them", work } },
    );
    before();
    sendPayoutsAgain();
  });
}

/** What was taken for an order that the cloud lacks is refused for ever, and would keep the order on the board. */
function endPayments(orderId: string): void {
  const order = findOrder({ orderId });
  const tasks = tasksOfOrder(QUEUES.payments, order ? namesOf(order) : [orderId]);
  // cash that has left the drawer is recorded without its order
  for (const { type, id } of tasks) if (type !== "createPayout") removeTask(QUEUES.payments, id);
}

function tellOfLostChanges({ payments, changed }: LostChanges): void {
  const nameOf = (orderId: string) => {
    const order = findOrder({ orderId });
    return `#${order ? getDisplayNumber(order) : orderId}`;
  };
  const paid = payments.map(({ orderId, cents }) => `${nameOf(orderId)} (${moneyText(cents)})`).join(", ");
  const sentences = [
    "An older copy of the cloud's data was put back.",
    paid !== "" && `Paid, and unpaid again: ${paid}. Ask nobody to pay twice.`,
    changed.length > 0 &&
      `Changed or voided since, and as before again: ${changed.map(nameOf).join(", ")}. Do that once more.`,
  ];
  showPanelWarningBanner(sentences.filter(Boolean).join(" "));
}
