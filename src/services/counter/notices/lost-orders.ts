import { moneyText } from "../../../base/money";
import { messageOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { tellIfSlow, withLimit } from "../../../base/wait";
import { showToast } from "../../../ui/overlays/toast";
import { fateOf } from "../../orders/find-in-cloud";
import type { LostChanges } from "../../orders/lost-changes";
import { getDisplayNumber } from "../../orders/rules/numbers";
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
  let isShowing = false;
  const show = async () => {
    const ask = () => showToast("Asking the cloud for them…");
    for (const id of await tellIfSlow(listFound([...lost]), SECOND / 2, ask)) lost.delete(id);
    if (lost.size === 0) {
      takeAway();
      showToast("The cloud has these orders again: nothing is missing.", "success");
      return;
    }
    warn();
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
  const work = async () => {
    // the cloud can take seconds to answer
    if (isShowing) return;
    isShowing = true;
    await show().catch((error) => showToast(messageOf(error), "error"));
    isShowing = false;
  };
  const warn = () => {
    const before = takeAway;
    const orders = lost.size === 1 ? "1 order of this counter is" : `${lost.size} orders of this counter are`;
    takeAway = showPanelWarningBanner(
      `${orders} missing in the cloud: an older copy of its data was put back. Orders paid since may be unpaid again, and menu changes undone.`,
      { persist: false, action: { label: "Show them", work } },
    );
    before();
  };
  addEventListener("ps:v2:today-sync", ({ detail }) => {
    if (detail.event === "changes_lost") {
      tellOfLostChanges(detail);
      sendPayoutsAgain();
    }
    // each new connection finds the same lost orders again: a warning that somebody has put away stays away
    if (detail.event !== "orders_lost" || detail.orderIds.every((id) => lost.has(id))) return;
    for (const id of detail.orderIds) lost.add(id);
    warn();
    sendPayoutsAgain();
  });
}

const PATIENCE = 4 * SECOND;

/** Those that the cloud has again, as the newer copy of its data was put back, or that somebody has deleted since. */
async function listFound(ids: readonly string[]): Promise<string[]> {
  const branch = getOrdersStore()?.branchCode;
  const fates = await Promise.all(
    // without an answer it may well be missing
    ids.map((id) => withLimit(fateOf(id, branch), PATIENCE).catch(() => "lost")),
  );
  return ids.filter((_, at) => fates[at] !== "lost");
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
