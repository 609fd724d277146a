import { currentTime } from "../../../base/clock";
import { endOfDay, startOfDay } from "../../../base/time";
import { followPastDays, MOST_PAST_ORDERS } from "../../../services/orders/past-days";
import { showToast } from "../../../ui/overlays/toast";
import { loadOrdersAgain, showPastOrders } from "../orders";
import { windowOf } from "./days";
import { getView, viewChanged } from "./view";

/** Brings the orders of other days to the board, as alive as those of today, for as long as it shows these days. */
export function startPastDays(): void {
  let shown = "";
  let end = () => {};
  const follow = () => {
    const now = currentTime();
    const days = windowOf(getView().days, now);
    const isToday = days.start >= startOfDay(now) && days.end <= endOfDay(now);
    const wanted = isToday ? "" : JSON.stringify(days);
    if (wanted === shown) return;
    shown = wanted;
    end();
    end = () => {};
    if (isToday) {
      showPastOrders(undefined);
      return;
    }
    showPastOrders({ state: "loading", orders: [] });
    let isCutTold = false;
    end = followPastDays(
      days,
      ({ orders, isCut, fromCache }) => {
        showPastOrders({ state: "ready", orders, fromCache });
        if (isCut && !isCutTold)
          showToast(`The newest ${MOST_PAST_ORDERS} orders are shown. Reports has all.`);
        isCutTold ||= isCut;
      },
      () => {
        const message =
          "These days could not be read. Check the internet connection, then choose them again.";
        showPastOrders({ state: "failed", orders: [], failure: { message } });
      },
    );
  };
  viewChanged.listen(follow);
  loadOrdersAgain.wrap((inner) => {
    if (shown === "") inner();
    else {
      shown = "";
      follow();
    }
  });
}
