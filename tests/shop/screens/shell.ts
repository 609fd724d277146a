import { startOrders } from "../../../src/screens/shell/boot/orders";
import { getRestaurantContext } from "../../../src/services/identity/context";

/** The shell of a till, without its look. */

export { changeBills, setDiscount, settledOrderId } from "../../../src/screens/shell/panel/actions/cloud";
export { voidOrder } from "../../../src/screens/shell/panel/footer/void";
export { recordPayout } from "../../../src/services/payments/payouts";

declare const noteRefusedEdit: (key: string) => void;

addEventListener("zel:outbox", ({ detail: { event, task } }) => {
  if (event === "task_dead_lettered" && task.type === "m2EditSave") {
    noteRefusedEdit(`${task.payload.idempotencyKey}`);
  }
});
startOrders(getRestaurantContext());

/** Today's orders and the ledger; nothing until they are there. */
export const findOrders = () => window.__psV2TodayOrdersStore;
export const findLedger = () => window.__psV2EventOrderStore;
