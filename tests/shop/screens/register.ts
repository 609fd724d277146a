/*
 * Sets up a window that is counter and register in one: importing it starts the work, and the
 * exports are what staff can do there. The handlers on `tell` write orders and edits straight into
 * the store that `getOrdersStore` gives, and `findOrders` reads the same store.
 */
import { getOrdersStore } from "../../../src/services/counter/orders";
import { startPrintJobs } from "../../../src/services/counter/print-jobs";
import { startCounter } from "../../../src/services/counter/start";
import { startHeartbeat } from "../../../src/services/devices/heartbeat";
import { getRestaurantContext } from "../../../src/services/identity/context";
import type { OrderDoc } from "../../../src/services/orders/rules/order-document";
import { tell } from "./counter";
import { followTroubles } from "./troubles";

/** A register: one window takes orders and money and has them itself. Whole bills are changed as at the shell beside it. */

export { changeBills, setDiscount } from "../../../src/screens/shell/panel/actions/cloud";
export { voidOrder } from "../../../src/screens/shell/panel/footer/void";
export { saveStock } from "../../../src/services/menu/out-of-stock";
export { settledOrderId } from "../../../src/services/orders/edits/settled";
export { recordPayout } from "../../../src/services/payments/payouts";
export * from "./counter";

const editedOf = ({ items, subtotal, tax, total }: Parameters<typeof tell.edit>[0]) => ({
  items,
  subtotal,
  tax,
  total,
});

followTroubles();
// Without a store yet, the order is dropped without an error.
tell.order = (order) => getOrdersStore()?.upsertLocalOrder(order);
// The patch has either the new items and sums or only a time. An undefined `scheduledFor` means
// the items changed; null takes the time away and is stored as 0.
tell.edit = ({ orderId = "", startItems, idempotencyKey, scheduledFor, ...edit }) =>
  getOrdersStore()?.applyLocalEdit({
    orderId,
    patch: (scheduledFor === undefined
      ? editedOf(edit)
      : { scheduledFor: scheduledFor ?? 0 }) as Partial<OrderDoc>,
    startItems: startItems as OrderDoc["items"],
    idempotencyKey,
  });
// its row follows the queue
tell.payment = () => {};
startCounter(getRestaurantContext(), { notices: document.body });
startHeartbeat();
startPrintJobs(getRestaurantContext().branch);

export const findOrders = getOrdersStore;
/**
 * This window offers no ledger, so there is nothing to compare and the list of mismatches stays
 * empty.
 */
export const findLedger = () => undefined;
export const findMismatches = () => [];
