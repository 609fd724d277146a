import { currentTime } from "../../../../base/clock";
import { dayKey, readTime } from "../../../../base/time";
import { listOrders } from "../../../../services/counter/orders";
import { loadCosts } from "../../../../services/expenses/expenses";
import { getRestaurantContext } from "../../../../services/identity/context";
import { readDocument, viewPathFor } from "../../../../services/menu/documents";
import { placeOf } from "../../../../services/menu/place";
import { paymentsOf } from "../../../../services/orders/rules/money/taken";
import {
  getOrderDateMs,
  getOrderScheduledMs,
  type OrderRow,
} from "../../../../services/orders/rules/order-row";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { openModal } from "../../../../ui/overlays/modal";
import { readHours, workingDay } from "./hours";
import { todaysNet } from "./net";
import { netView, type Shown } from "./view";

let isOpen = false;

/** What today has earned so far, after its share of what the restaurant costs. */
export async function showTodaysNet(): Promise<void> {
  if (isOpen) return;
  isOpen = true;
  try {
    const approval = await psRequirePin("reports", { reason: "View Today Profit", action: "profit_today" });
    if (approval) await show();
  } finally {
    isOpen = false;
  }
}

function show(): Promise<void> {
  return new Promise((resolve) => {
    const { branch } = getRestaurantContext();
    const now = currentTime();
    const date = new Date(now);
    const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].join("-");
    let shown: Shown = { state: "loading" };
    const close = () => {
      modal.close();
      resolve();
    };
    const modal = openModal({
      name: "profitToday",
      title: "Net After Expenses (Live)",
      subtitle: `Today • ${day} • Branch ${branch}`,
      size: "medium",
      onDismiss: close,
      content: () =>
        netView(shown, {
          onDone: close,
          onRefresh() {
            close();
            // by then this one has ended
            setTimeout(showTodaysNet);
          },
        }),
    });
    const figures = todaysNet(listOrders().filter((order) => countsOn(order, now)));
    // the hours only say how much of the day is over, and there are usual ones
    const hours = readDocument(viewPathFor(placeOf({ branch }))).then(
      (view) => view.data(),
      (error) => console.warn("[NET] The hours could not be read:", error),
    );
    Promise.all([loadCosts(branch), hours])
      .then(([costs, view]) => {
        shown = { state: "ready", figures, costs, day: workingDay(readHours(view), now) };
      })
      .catch((error) => {
        console.warn("[NET] The costs could not be read:", error);
        shown = { state: "failed", figures };
      })
      .then(modal.redraw);
  });
}

/** By its last payment, as in the reports; what nobody has paid here, by the day for which it was made. */
function countsOn(order: OrderRow, now: number): boolean {
  const paidAt = [order.paidAt, ...paymentsOf(order).map(({ entry }) => entry.at)].map(readTime);
  const last = Math.max(0, ...paidAt.map((time) => time ?? 0));
  return dayKey(last || getOrderScheduledMs(order) || getOrderDateMs(order)) === dayKey(now);
}
