import { html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { moneyText } from "../../../../../base/money";
import { messageOf } from "../../../../../base/text";
import { SECOND } from "../../../../../base/time";
import { getRestaurantContext } from "../../../../../services/identity/context";
import { moneyOf } from "../../../../../services/orders/rules/money/money";
import { getDisplayNumber } from "../../../../../services/orders/rules/numbers";
import type { CloudOrderId } from "../../../../../services/orders/rules/order-document";
import { isListed } from "../../../../../services/orders/rules/order-list";
import type { TodayOrderRow } from "../../../../../services/orders/today";
import { button } from "../../../../../ui/controls/button";
import { openModal } from "../../../../../ui/overlays/modal";
import { showToast } from "../../../../../ui/overlays/toast";
import { findOrder, listOrders } from "../../../orders";
import { getSelectedOrder } from "../../../selection";
import { changeBills, settledOrderId } from "../cloud";
import "./merge.css";

const HELP = "Select 2+ unpaid orders to merge into one billing ticket.";

/** Makes one bill of several orders. */
export function openMerge(): void {
  const selected = getSelectedOrder();
  if (selected && moneyOf(selected).isLocked) {
    showToast("Merge disabled: selected order has payment.", "error", { ttlMs: 4_500 });
    return;
  }
  // what the cloud tells meanwhile moves no row under the finger
  const orders = listOrders().filter(canBeMerged);
  const chosen = new Set<TodayOrderRow>();
  let error = "";
  let isWaiting = false;
  let isClosed = false;

  const close = () => {
    isClosed = true;
    modal.close();
  };
  const say = (text: string) => {
    error = text;
    modal.redraw();
  };
  const choose = (order: TodayOrderRow) => {
    if (!chosen.delete(order)) chosen.add(order);
    say("");
  };
  const confirm = async () => {
    if (isWaiting) return;
    const sources = orders
      .filter((order) => chosen.has(order))
      .map((order) => findOrder({ orderId: order.id }) ?? order);
    if (sources.length < 2) return say("Select at least 2 orders.");
    const gone = sources.find((order) => !canBeMerged(order));
    if (gone) return say(`Order #${getDisplayNumber(gone)} was paid or closed meanwhile.`);
    isWaiting = true;
    say("");
    const ids = await Promise.all(
      sources.map((order) => settledOrderId(order, 10 * SECOND).catch(() => undefined)),
    );
    isWaiting = false;
    // whoever has left wants nothing sent any more
    if (isClosed) return;
    const sourceOrderIds = [...new Set(ids)].filter((id): id is CloudOrderId => id !== undefined);
    if (ids.includes(undefined)) {
      return say("Some selected orders are still syncing to cloud. Please wait a few seconds and retry.");
    }
    if (sourceOrderIds.length < 2) return say("Select at least 2 different cloud orders.");
    close();
    showToast("Merging orders…", "info", { ttlMs: 2_000 });
    try {
      const { branch: branchCode } = getRestaurantContext();
      await changeBills("mergeOrders", { sourceOrderIds, branchCode, targetItems: [], mode: "billing_only" });
      showToast("Merge complete.", "success", { ttlMs: 2_500 });
    } catch (failure) {
      showToast(`Merge failed: ${messageOf(failure)}`, "error", { ttlMs: 8_000 });
    }
  };

  const row = (order: TodayOrderRow) => {
    const { customerName = "", customerPhone = "" } = order;
    return html`<li><label>
      <input type="checkbox" class="ui-tick" .checked=${live(chosen.has(order))} @change=${() => choose(order)} />
      <span><b>#${getDisplayNumber(order)}</b><small>${`${customerName} ${customerPhone}`.trim()}</small></span>
      <span class="ui-number">${moneyText(moneyOf(order).due)}</span>
    </label></li>`;
  };
  const modal = openModal({
    name: "merge",
    title: "Merge Orders",
    size: "large",
    onDismiss: close,
    content: () => html`<div class="merge">
      <p id="mergeError" class=${error ? "merge-error" : ""} role="alert">${error || HELP}</p>
      ${
        orders.length > 0
          ? html`<ul id="mergeOrdersList">${orders.map(row)}</ul>`
          : html`<p class="merge-empty">There are no unpaid orders.</p>`
      }
      <div class="ui-modal-actions">
        ${button({ label: "Cancel", onTap: close })}
        ${button({ label: "Merge", look: "main", busy: isWaiting, onTap: confirm })}
      </div>
    </div>`,
  });
}

/** An open bill for which nobody has paid anything. */
function canBeMerged(order: TodayOrderRow): boolean {
  const { state, isLocked } = moneyOf(order);
  return !isLocked && (state === "unpaid" || state === "free") && isListed(order);
}
