/*
 * Boots a till's shell on import, with its heartbeat and print jobs, and offers what staff do
 * there. Orders and ledger are read from globals on `window`, looked up anew at each call, so
 * callers have to cope with undefined.
 */
import { startOrders } from "../../../src/screens/shell/boot/orders";
import { compareWithLedger } from "../../../src/screens/shell/boot/parity";
import { startPrintJobs } from "../../../src/services/counter/print-jobs";
import { startHeartbeat } from "../../../src/services/devices/heartbeat";
import { getRestaurantContext } from "../../../src/services/identity/context";
import type { ParityMismatch } from "../../../src/services/ledger/rules/parity";
import { followTroubles } from "./troubles";

/** The shell of a till, without its look. */

export { changeBills, setDiscount } from "../../../src/screens/shell/panel/actions/cloud";
export { voidOrder } from "../../../src/screens/shell/panel/footer/void";
export { saveStock } from "../../../src/services/menu/out-of-stock";
export { settledOrderId } from "../../../src/services/orders/edits/settled";
export { recordPayout } from "../../../src/services/payments/payouts";

// Listens before the orders start, so that nothing told during the start is missed.
followTroubles();
startOrders(getRestaurantContext());
startHeartbeat();
startPrintJobs(getRestaurantContext().branch);

/** Today's orders and the ledger; nothing until they are there. */
export const findOrders = () => window.__psV2TodayOrdersStore;
export const findLedger = () => window.__psV2EventOrderStore;

/** The orders with which the ledger disagrees. */
export function findMismatches(): ParityMismatch[] {
  const [orders, ledger] = [findOrders(), findLedger()];
  // An empty list can also mean that one of the two stores is not there yet, not only that both
  // agree.
  return orders && ledger ? compareWithLedger(orders.listForRender(), ledger).mismatches : [];
}
