import { currentTime } from "../../../base/clock";
import { endOfDay, SECOND, startOfDay } from "../../../base/time";
import { loadOrdersAgain, showPastOrders } from "../../../services/counter/orders";
import { followPastDays, MOST_PAST_ORDERS } from "../../../services/orders/past-days";
import { showToast } from "../../../ui/overlays/toast";
import { windowOf } from "./days";
import { getView, viewChanged } from "./view";

/** After that somebody who looks for an order is told that the cloud is silent. It is still listened to. */
const ANSWER_LIMIT = 10 * SECOND;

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
    /** What the device has kept of these days; nothing until something is shown. */
    let isKeptCopy: boolean | undefined;
    const fail = () => {
      const message = "These days could not be read. Check the internet connection, then choose them again.";
      showPastOrders({ state: "failed", orders: [], failure: { message } });
    };
    const timer = setTimeout(() => {
      if (isKeptCopy === undefined) fail();
      else if (isKeptCopy)
        showToast("The cloud does not answer. Some orders of these days may be missing.", "warn", {
          ttlMs: 8_000,
        });
    }, ANSWER_LIMIT);
    const endFollowing = followPastDays(
      days,
      ({ orders, isCut, fromCache }) => {
        isKeptCopy = fromCache;
        showPastOrders({ state: "ready", orders, fromCache });
        if (isCut && !isCutTold)
          showToast(`The newest ${MOST_PAST_ORDERS} orders are shown. Reports has all.`);
        isCutTold ||= isCut;
      },
      fail,
    );
    end = () => {
      clearTimeout(timer);
      endFollowing();
    };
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
