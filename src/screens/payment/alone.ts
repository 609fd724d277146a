import { doc } from "firebase/firestore";
import { moneyText } from "../../base/money";
import { messageOf, readFlag } from "../../base/text";
import { branchCollection } from "../../services/cloud/branch";
import { followDocument } from "../../services/cloud/follow";
import { bringOrder } from "../../services/counter/bring-order";
import { showPanelWarningBanner } from "../../services/counter/notices/warning-banner";
import { startCounter } from "../../services/counter/start";
import { findVisitedBranch, type RestaurantContext } from "../../services/identity/context";
import { moneyOf } from "../../services/orders/rules/money/money";
import type { OrderDoc } from "../../services/orders/rules/order-document";
import { hasUnsentWork, isLikelyLocalRow, type OrderRow } from "../../services/orders/rules/order-row";
import { withSoundLists } from "../../services/orders/rules/today/sound-lists";
import type { TodayOrdersStore } from "../../services/orders/today";
import { takeUpCharges } from "../../services/payments/card/run";
import { printAsBranch } from "../../services/printing/printed-restaurant";
import { getOrder, getPayment, say, useOrders } from "./state";

/** Without the shell around it, the screen is a counter itself, for the order that its address names. */
export async function startAlone(context: RestaurantContext): Promise<void> {
  const address = new URLSearchParams(location.search);
  const visited = findVisitedBranch();
  if (visited) printAsBranch(visited);
  const { store } = await startCounter(context, { notices: document.body });
  useOrders(store, window);
  takeUpCharges();
  if (address.get("shell") === "v2" && readFlag(address.get("localOnly"))) {
    if (!getOrder()) say("Order not found locally.", true);
    return;
  }
  followOrder(store);
  await bringAskedOrder();
}

/** For an order of another day, or one that this device has not heard of yet. */
async function bringAskedOrder(): Promise<void> {
  const payment = getPayment();
  if (!payment || getOrder()) return;
  try {
    if (!(await bringOrder(payment.reference))) throw new Error("Order not found.");
  } catch (error) {
    // it may have come by itself, and another one may have been asked for
    if (getPayment()?.reference === payment.reference && !getOrder()) say(messageOf(error), true);
  }
}

function tellOfNewTotal(known: OrderRow, copy: OrderDoc): void {
  const [local, cloud] = [moneyOf(known), moneyOf(copy)];
  // a cent is rounding, and fees come with a payment that was taken since
  if (Math.abs(local.total - local.fees - (cloud.total - cloud.fees)) <= 1) return;
  const totals = `Local total ${moneyText(local.total)} vs Cloud ${moneyText(cloud.total)}`;
  // it stays above the order while that is paid
  showPanelWarningBanner(`⚠ ${totals} — please review.`, { persist: false });
}

/**
 * Without the shell nobody else tells this window what other tills do to its order, and what they have taken for it would
 * be asked for again. Midnight does not take it away either.
 */
function followOrder(orders: TodayOrdersStore): void {
  let followed = "";
  const follow = () => {
    const order = getOrder();
    // a window is there for one order, which gets its cloud id once
    if (followed !== "" || !order?.id || isLikelyLocalRow(order)) return;
    const { id } = order;
    followed = id;
    let known = getOrder();
    orders.keepOpen({ orderId: id });
    followDocument(
      doc(branchCollection("orders"), id).path,
      (copy) => {
        const found = copy.exists() ? withSoundLists<OrderRow>({ ...copy.data(), id }) : undefined;
        if (found) orders.upsertFromCloudList([found]);
        else orders.dropDeleted(id);
        // the guest may have been told what this device had; what it has still to send is in no copy
        if (known && found && !hasUnsentWork(known)) tellOfNewTotal(known, found);
        known = undefined;
      },
      (error) => console.warn("[PAYMENT] The order cannot be followed:", error),
    );
  };
  addEventListener("ps:v2:today-store", follow);
  follow();
}
