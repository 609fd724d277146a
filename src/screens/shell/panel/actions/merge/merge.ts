/*
 * Lets somebody tick open orders of the board and has the cloud make one bill of them. The list is
 * fixed when the dialog opens, and the ticks are kept in a set of its rows. On confirming, prepare
 * looks up the present state of the ticked orders, tests them again, waits for their cloud ids and
 * builds the request. The bill dialog gets the drawing, that step and the wording of the toasts.
 */
import { html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { currentTime } from "../../../../../base/clock";
import { moneyText } from "../../../../../base/money";
import { SECOND } from "../../../../../base/time";
import { findOrder, listOrders } from "../../../../../services/counter/orders";
import { getRestaurantContext } from "../../../../../services/identity/context";
import { settledOrderId } from "../../../../../services/orders/edits/settled";
import { moneyOf } from "../../../../../services/orders/rules/money/money";
import { getDisplayNumber } from "../../../../../services/orders/rules/numbers";
import type { CloudOrderId } from "../../../../../services/orders/rules/order-document";
import { isListed } from "../../../../../services/orders/rules/order-list";
import { isFromPlatform } from "../../../../../services/orders/rules/platforms";
import type { TodayOrderRow } from "../../../../../services/orders/today";
import { button } from "../../../../../ui/controls/button";
import { showToast } from "../../../../../ui/overlays/toast";
import { isOnTab } from "../../../board/tabs";
import { getView } from "../../../board/view";
import { getSelectedOrder } from "../../../selection";
import { changeOf } from "../../bill-changes";
import { openBillDialog } from "../bill-dialog";
import "./merge.css";

/**
 * Stands where an error would, and gives way to it.
 */
const HELP = "Select 2+ unpaid orders to merge into one billing ticket.";

/** Makes one bill of several orders. */
export function openMerge(): void {
  // A selected order with money on it stops the whole action here, before any list is made.
  // Without a selection the dialog opens all the same.
  const selected = getSelectedOrder();
  if (selected && moneyOf(selected).isLocked) {
    showToast("Merge disabled: selected order has payment.", "error", { ttlMs: 4_500 });
    return;
  }
  // Each day begins its numbers anew, so only those of the board's day and what it shows besides, such as orders due
  // tomorrow. What the cloud tells meanwhile moves no row under the finger.
  const view = getView();
  // An order is in if it belongs on the tab now open or on "all", both judged with the view as it
  // was when the dialog opened.
  const isOnBoard = (order: TodayOrderRow) =>
    [view.tab, "all" as const].some((tab) => isOnTab(order, { ...view, tab }, currentTime()));
  const isSelected = ({ screenKey }: TodayOrderRow) => screenKey === selected?.screenKey;
  // The selected order comes first: as the second argument it gives 1 - 0, which puts it ahead.
  // The others compare as 0 and keep their order, since sorting is stable. Filtering has made a
  // new array, so the sort does not touch the list it came from.
  const orders = listOrders()
    .filter((order) => canBeMerged(order) && isOnBoard(order))
    .sort((one, other) => Number(isSelected(other)) - Number(isSelected(one)));
  // Starts empty, so the selected order is listed first but not ticked. Membership goes by the row
  // object itself, which works because the list is not read anew while the dialog is open.
  const chosen = new Set<TodayOrderRow>();
  const choose = (order: TodayOrderRow) => {
    // Deleting returns false when the order was not in the set, and only then is it added.
    if (!chosen.delete(order)) chosen.add(order);
    redraw();
  };

  // The browser flips the box on a tap by itself, so live compares with the box as it stands
  // instead of with what was last drawn.
  const row = (order: TodayOrderRow) => {
    const { customerName = "", customerPhone = "" } = order;
    return html`<li><label>
      <input type="checkbox" class="ui-tick" .checked=${live(chosen.has(order))} @change=${() => choose(order)} />
      <span><b>#${getDisplayNumber(order)}</b><small>${isSelected(order) ? html`<strong>This order</strong> ` : nothing}${`${customerName} ${customerPhone}`.trim()}</small></span>
      <span class="ui-number">${moneyText(moneyOf(order).due)}</span>
    </label></li>`;
  };
  const redraw = openBillDialog({
    change: "mergeOrders",
    name: "merge",
    title: "Merge Orders",
    size: "large",
    toasts: { busy: "Merging orders…", done: "Merge complete.", failed: "Merge failed" },
    content: ({ error, isWaiting, onCancel, onConfirm }) => html`<div class="merge">
      <p id="mergeError" class=${error ? "merge-error" : ""} role="alert">${error || HELP}</p>
      ${
        orders.length > 0
          ? html`<ul id="mergeOrdersList">${orders.map(row)}</ul>`
          : html`<p class="merge-empty">There are no unpaid orders.</p>`
      }
      <div class="ui-modal-actions">
        ${button({ label: "Cancel", onTap: onCancel })}
        ${button({ label: "Merge", look: "main", busy: isWaiting, onTap: onConfirm })}
      </div>
    </div>`,
    // A returned text is a reason to stay in the dialog; an object is the request to send. The
    // cheap tests come before the wait for the cloud ids.
    async prepare() {
      // The sources follow the order of the list, not that of the taps, and each is swapped for
      // its present row.
      const sources = orders
        .filter((order) => chosen.has(order))
        .map((order) => findOrder({ orderId: order.id }) ?? order);
      if (sources.length < 2) return "Select at least 2 orders.";
      // Time has passed since the list was made, so the same test that filled it is applied to the
      // present rows.
      const gone = sources.find((order) => !canBeMerged(order));
      if (gone) return `Order #${getDisplayNumber(gone)} was paid or closed meanwhile.`;
      const changing = sources.find(changeOf);
      if (changing) return `#${getDisplayNumber(changing)}: ${changeOf(changing)} Please wait a moment.`;
      // The ids are awaited side by side, so the 10 seconds are not added up per order. A failure
      // becomes undefined and does not end the other waits.
      const ids = await Promise.all(
        sources.map((order) => settledOrderId(order, 10 * SECOND).catch(() => undefined)),
      );
      // Two rows can lead to the same cloud order: ids a, a, b leave a and b, while a, a leave
      // one, which is too few to merge.
      const sourceOrderIds = [...new Set(ids)].filter((id): id is CloudOrderId => id !== undefined);
      // One missing id refuses the whole merge, so a bill is not made of just some of the ticked
      // orders.
      if (ids.includes(undefined)) {
        return "Some selected orders are still syncing to cloud. Please wait a few seconds and retry.";
      }
      if (sourceOrderIds.length < 2) return "Select at least 2 different cloud orders.";
      const { branch: branchCode } = getRestaurantContext();
      return { sourceOrderIds, branchCode, targetItems: [], mode: "billing_only" };
    },
  });
}

/** An open bill for which nobody has paid anything, and which is to be paid here. */
function canBeMerged(order: TodayOrderRow): boolean {
  // Used both to fill the list and to test again on confirming, so the two cannot drift apart.
  const { state, isLocked } = moneyOf(order);
  return !isLocked && (state === "unpaid" || state === "free") && isListed(order) && !isFromPlatform(order);
}
