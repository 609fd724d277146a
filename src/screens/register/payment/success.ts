/*
 * Shows the closing dialog of a payment: either a sentence that is handed in, or the total, what
 * was received and the change worked out from both. The dialog is opened first and a new order's
 * receipt is sent afterwards without waiting for it, so a slow printer does not hold back the
 * cashier.
 */
import { html } from "lit-html";
import type { Cents } from "../../../base/money";
import { findOrder } from "../../../services/counter/orders";
import { printCounterReceipt } from "../../../services/kitchen-print/jobs/via-kitchen";
import type { TodayOrderRow } from "../../../services/orders/today";
import { button } from "../../../ui/controls/button";
import { openModal } from "../../../ui/overlays/modal";
import { tellOfPrinter } from "../notices";
import { formatCurrency } from "../texts";

/** What was taken, and the change. A new order's receipt prints meanwhile. */
export function showPaid(
  title: string,
  said: string | { total: Cents; received: Cents },
  newOrder?: TodayOrderRow,
): void {
  const row = (label: string, cents: Cents, look = "") =>
    html`<dt class=${look}>${label}</dt><dd class="ui-number ${look}">${formatCurrency(cents)}</dd>`;
  // Names modal before it is declared, which works because a later tap or dismissal runs it, when
  // the constant is set.
  const close = () => modal.close();
  const modal = openModal({
    name: "success",
    titleId: "successModalTitle",
    title,
    onDismiss: close,
    // With a total of 1250 and 2000 received, the change row gets 750 cents.
    content: () => html`<div id="successModalContent">
        <p class="payment-done">✅</p>
        ${
          typeof said === "string"
            ? html`<p>${said}</p>`
            : html`<h3>Payment Received</h3>
              <dl>
                ${row("Total:", said.total)} ${row("Amount Received:", said.received)}
                ${row("Change Due:", said.received - said.total, "change")}
              </dl>`
        }
      </div>
      <div class="ui-modal-actions">${button({ label: "Done", look: "main", autofocus: true, onTap: close })}</div>`,
  });
  if (newOrder) void printReceipt(newOrder);
}

async function printReceipt({ id, ...order }: TodayOrderRow): Promise<void> {
  // The order as it is stored now goes before the row handed in, which is the fallback when the
  // lookup finds nothing.
  tellOfPrinter(await printCounterReceipt("customer", findOrder({ orderId: id }) ?? { ...order, id }));
}
