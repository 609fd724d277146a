import { currentTime } from "../../base/clock";
import { endOfDay, SECOND, startOfDay } from "../../base/time";
import { showToast } from "../../ui/overlays/toast";
import { followPastDays, MOST_PAST_ORDERS } from "../orders/past-days";
import type { DayWindow } from "../orders/rules/order-list";
import { loadOrdersAgain, showPastOrders } from "./orders";

/** After that somebody who looks for an order is told that the cloud is silent. It is still listened to. */
const ANSWER_LIMIT = 10 * SECOND;

/**
 * Brings the orders of other days among today's, as alive as those, for as long as the page shows these days. It calls the
 * function given back whenever somebody has chosen others.
 */
export function startPastDays(getDays: (now: number) => DayWindow): () => void {
  let shown = "";
  let end = () => {};
  let isWrapped = false;
  const follow = () => {
    const now = currentTime();
    const days = getDays(now);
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
    if (!isWrapped) loadOrdersAgain.wrap(again);
    isWrapped = true;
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
  // once the counter has filled `loadOrdersAgain`: a page can start this before
  const again = (inner: () => void) => {
    if (shown === "") inner();
    else {
      shown = "";
      follow();
    }
  };
  // what was picked today is another day after midnight, and "Yesterday" means another one
  addEventListener("ps:v2:today-store", ({ detail }) => detail.event === "day_rollover" && follow());
  return follow;
}
