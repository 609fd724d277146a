import { startOrders } from "../../../src/screens/shell/boot/orders";
import { compareWithLedger } from "../../../src/screens/shell/boot/parity";
import { startPrintJobs } from "../../../src/screens/shell/boot/print-jobs";
import { getRestaurantContext } from "../../../src/services/identity/context";
import { ticketTroubles } from "../../../src/services/kitchen-print/jobs/for-counter";
import type { ParityMismatch } from "../../../src/services/ledger/rules/parity";

/** The shell of a till, without its look. */

export { changeBills, setDiscount, settledOrderId } from "../../../src/screens/shell/panel/actions/cloud";
export { voidOrder } from "../../../src/screens/shell/panel/footer/void";
export { saveStock } from "../../../src/services/menu/out-of-stock";
export { recordPayout } from "../../../src/services/payments/payouts";

declare const noteRefusedEdit: (key: string) => void;
declare const noteTicketTrouble: (jobId: string, sentence: string) => void;

addEventListener("zel:outbox", ({ detail: { event, task } }) => {
  if (event === "task_dead_lettered" && task.type === "m2EditSave") {
    noteRefusedEdit(`${task.payload.idempotencyKey}`);
  }
});
ticketTroubles.listen(({ jobId, sentence = "" }) => noteTicketTrouble(jobId, sentence));
startOrders(getRestaurantContext());
startPrintJobs(getRestaurantContext().branch);

/** Today's orders and the ledger; nothing until they are there. */
export const findOrders = () => window.__psV2TodayOrdersStore;
export const findLedger = () => window.__psV2EventOrderStore;

/** The orders with which the ledger disagrees. */
export function findMismatches(): ParityMismatch[] {
  const [orders, ledger] = [findOrders(), findLedger()];
  return orders && ledger ? compareWithLedger(orders.listForRender(), ledger).mismatches : [];
}
