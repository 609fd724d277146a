/*
 * Opens the overlay with today's net once a PIN check has passed, and keeps it current while it is
 * open. It first reads three things side by side: orders paid today, costs and opening hours. Then
 * it joins the cloud's orders with the device's own, keeps the sales that count for today and
 * hands the figures to the view. Each later change of the orders draws it again from the same
 * three answers, until closing ends the listening.
 */
import { currentTime } from "../../../../base/clock";
import { dayKey, endOfDay, startOfDay } from "../../../../base/time";
import { readHours } from "../../../../services/channels/rules/opening-hours";
import { awaitAnswer } from "../../../../services/cloud/branch";
import { readRange } from "../../../../services/cloud/records";
import {
  findOrder,
  getOrdersStore,
  getTodaysState,
  listOrders,
  ordersChanged,
} from "../../../../services/counter/orders";
import { loadCosts } from "../../../../services/expenses/expenses";
import { getRestaurantContext } from "../../../../services/identity/context";
import { readDocument, viewPathFor } from "../../../../services/menu/documents";
import { placeOf } from "../../../../services/menu/place";
import type { OrderRow } from "../../../../services/orders/rules/order-row";
import { getReportOrderDate } from "../../../../services/orders/rules/sales/date";
import { type Sale, saleOf } from "../../../../services/orders/rules/sales/takings";
import { withSoundLists } from "../../../../services/orders/rules/today/sound-lists";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { openModal } from "../../../../ui/overlays/modal";
import { workingDay } from "./hours";
import { todaysNet } from "./net";
import { netView, type Shown } from "./view";

/**
 * True from the PIN prompt until the overlay has closed, so a second tap opens neither another
 * prompt nor another overlay.
 */
let isOpen = false;

/** What today has earned so far, after its share of what the restaurant costs. */
export async function showTodaysNet(): Promise<void> {
  if (isOpen) return;
  isOpen = true;
  try {
    const approval = await psRequirePin("reports", { reason: "View Today Profit", action: "profit_today" });
    // The promise of show resolves on closing only, which keeps the flag set for as long as the
    // overlay is there.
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
    let isClosed = false;
    // Does nothing until the orders are followed, so close can call it even while things are still
    // loading.
    let endFollowing = () => {};
    const close = () => {
      isClosed = true;
      endFollowing();
      modal.close();
      resolve();
    };
    const modal = openModal({
      name: "profitToday",
      title: "Net After Expenses (Live)",
      subtitle: `Today • ${day} • Branch ${branch}`,
      size: "medium",
      onDismiss: close,
      // Reads the variable anew at each redraw, so changing what is shown and then calling redraw
      // is enough.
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
    const others = readPaidToday(branch, now);
    // the hours only say how much of the day is over, and there are usual ones
    const hours = awaitAnswer(readDocument(viewPathFor(placeOf({ branch })))).then(
      (view) => view.data(),
      (error) => console.warn("[NET] The hours could not be read:", error),
    );
    const costs = awaitAnswer(loadCosts(branch)).catch((error) => {
      console.warn("[NET] The costs could not be read:", error);
      return undefined;
    });
    // A failed read has become undefined by now, so one failure does not keep the others from
    // being shown.
    Promise.all([others, costs, hours]).then(([paidToday, costs, view]) => {
      const draw = () => {
        // left open over midnight, it would call yesterday today
        if (dayKey(currentTime()) !== dayKey(now)) return close();
        const state = getTodaysState();
        // The overlay keeps its loading state; the next change of the orders calls draw again.
        if (state === "loading") return;
        // what the device has of an order knows what was not sent yet
        const elsewhere = paidToday?.filter(
          ({ id, clientOrderId }) => !findOrder({ orderId: id, clientOrderId }),
        );
        const refunds = getOrdersStore()?.listRefunds() ?? [];
        const orders: OrderRow[] = [...listOrders(), ...refunds, ...(elsewhere ?? [])];
        // Rows from the cloud were picked by payment time, but the date used in the reports
        // decides whether they count.
        const sales = orders.map(saleOf).filter((sale) => countsOn(sale, now));
        // Takes the present time, not the time of opening, so the elapsed part moves on with each
        // draw.
        const day = workingDay(readHours(view, "onlineOrder"), currentTime());
        const isPartial = state === "failed" || !paidToday;
        shown = { state: "ready", figures: todaysNet(sales), costs, day, isPartial };
        modal.redraw();
      };
      // Somebody may have closed the overlay during the reads; listening from here on would never
      // be ended.
      if (isClosed) return;
      // Listening starts before the first draw, as that draw may close the overlay and has to find
      // the real function to end it.
      endFollowing = ordersChanged.listen(draw);
      draw();
    });
  });
}

/** Orders of any day for which somebody paid today; nothing when the cloud does not tell. */
async function readPaidToday(branch: string, now: number): Promise<OrderRow[] | undefined> {
  const today = [new Date(startOfDay(now)), new Date(endOfDay(now))] as const;
  try {
    const found = await awaitAnswer(readRange(`branches/${branch}/orders`, "paidAt", today));
    // The id comes last, so the record's own id wins over a field of that name.
    return found.map(({ id, fields }) => withSoundLists<OrderRow>({ ...fields, id }));
  } catch (error) {
    console.warn("[NET] Orders of other days could not be read:", error);
    return undefined;
  }
}

/** As in the reports. */
function countsOn(sale: Sale<OrderRow>, now: number): boolean {
  // A sale without a report date is left out.
  const date = getReportOrderDate(sale);
  return date !== undefined && dayKey(date) === dayKey(now);
}
