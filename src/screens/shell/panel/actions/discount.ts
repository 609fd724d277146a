/*
 * Lets somebody enter a discount in a dialog and has the cloud apply it to the order's bill. The
 * dialog checks the entry and closes, then applyDiscount or clearDiscount hands over to send. That
 * marks the bill as changing, waits for the order's cloud id, sends the discount and, where the
 * till's own row still shows something else, edits it locally. Success and failure both end in a
 * toast that names the order.
 */
import { html } from "lit-html";
import { fromCents } from "../../../../base/money";
import { SECOND } from "../../../../base/time";
import { findOrder, getOrdersStore } from "../../../../services/counter/orders";
import { settledOrderId } from "../../../../services/orders/edits/settled";
import { orderDiscountOf, whyTooMuch } from "../../../../services/orders/rules/discount";
import { moneyOf } from "../../../../services/orders/rules/money/money";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import type { DiscountType } from "../../../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { createDiscountEntry } from "../../../../services/orders/views/discount-entry";
import { failureOf } from "../../../../services/outbox/failure";
import { button } from "../../../../ui/controls/button";
import { form } from "../../../../ui/controls/field";
import { tabs } from "../../../../ui/controls/tabs";
import { openModal } from "../../../../ui/overlays/modal";
import { tellOfBill, whileBillChanges } from "../bill-changes";
import { setDiscount } from "./cloud";

/** A share or an amount off an unpaid order. The cloud works out what it then costs. */
export function openDiscount(order: TodayOrderRow): void {
  const entry = createDiscountEntry({
    discount: orderDiscountOf(order),
    labels: { percent: "Percent", cash: "Cash" },
    // This reads a constant declared further down, so nothing may ask for a redraw before
    // openModal has returned. The entry is therefore started last.
    redraw: () => modal.redraw(),
  });
  const confirm = () => {
    const value = entry.read();
    if (value === undefined) return entry.refuse("Enter a valid discount value.");
    // The order may have changed since the dialog opened, so the limit is taken from its present
    // row, and from the one it was opened with only if none is found. The subtotal is in cents and
    // is converted for the comparison.
    const { subtotal } = moneyOf(findOrder({ orderId: order.id }) ?? order);
    const why = whyTooMuch(entry.getType(), value, fromCents(subtotal));
    if (why) return entry.refuse(why);
    modal.close();
    // Zero is an entry like another here, and confirming it does the same as Clear.
    if (value > 0) applyDiscount(order, { type: entry.getType(), value });
    else clearDiscount(order);
  };
  const clear = () => {
    modal.close();
    clearDiscount(order);
  };
  const modal = openModal({
    name: "discount",
    title: "Discount",
    subtitle: `#${getDisplayNumber(order)}`,
    size: "medium",
    onDismiss: () => modal.close(),
    content: () =>
      form(
        confirm,
        html`${tabs({ label: "Kind of discount", options: KINDS, chosen: entry.getType(), onChoose: entry.choose })}
          ${entry.view()}
          <div class="ui-modal-actions">
            ${button({ label: "Clear", onTap: clear })}
            ${button({ label: "Cancel", onTap: () => modal.close() })}
            ${button({ label: "Confirm", look: "main" })}
          </div>`,
      ),
  });
  entry.start();
}

/**
 * Each value is handed to the entry as its type when the tab is chosen, and compared with that
 * type to mark the tab.
 */
const KINDS = [
  { value: "percent", label: "Percent %", id: "discountTabPercent" },
  { value: "cash", label: "Cash $", id: "discountTabCash" },
] as const;

function applyDiscount(order: TodayOrderRow, discount: { type: DiscountType; value: number }): Promise<void> {
  return send(order, discount, {
    busy: "Applying discount…",
    done: "Discount applied.",
    failed: "Discount failed",
  });
}

/** Also by the × beside the discount in the panel. */
export function clearDiscount(order: TodayOrderRow): Promise<void> {
  // A null type stands for no discount, and it also picks the wording in send when the order has
  // no cloud id yet.
  return send(
    order,
    { type: null, value: 0 },
    { busy: "Clearing discount…", done: "Discount cleared.", failed: "Clear discount failed" },
  );
}

/** Nobody can pay meanwhile, and a guest stands there. */
const PATIENCE = 10 * SECOND;
/** For the cloud's answer, when the order has only just reached it. */
const SHORTEST = 4 * SECOND;

/**
 * The returned promise does not reject when the work fails: the error becomes a toast, so callers
 * need not catch it.
 */
function send(
  order: TodayOrderRow,
  { type, value }: { type: DiscountType | null; value: number },
  { busy, done, failed }: { busy: string; done: string; failed: string },
): Promise<void> {
  return whileBillChanges([order], busy, async () => {
    try {
      // One deadline covers both waits. If the id takes 3 seconds of the 10, the discount gets 7;
      // if it takes 8, the discount still gets 4 rather than 2, so the whole may last 12.
      const end = performance.now() + PATIENCE;
      const orderId = await settledOrderId(order, PATIENCE);
      if (!orderId)
        throw new Error(
          `the order reaches the cloud once the connection is back. Edit can ${type ? "give a discount" : "take it off"} now.`,
        );
      await setDiscount({ orderId, type, value }, Math.max(SHORTEST, end - performance.now()));
      showDiscount(orderId, type, value);
      tellOfBill([order], done, "success");
    } catch (error) {
      tellOfBill([order], `${failed}: ${failureOf(error).message}`, "error");
    }
  });
}

/** The next tap may be Pay, and the cloud's copy with the new price may still be on its way. */
function showDiscount(orderId: string, type: DiscountType | null, value: number): void {
  const order = findOrder({ orderId });
  const shown = order && orderDiscountOf(order);
  // No discount counts as zero, and at zero the type is not compared. A shown 10 percent against
  // 10 in cash has the same value but another type, so it is edited.
  const isShown = (shown?.value ?? 0) === value && (value === 0 || shown?.type === type);
  if (isShown) return;
  // When clearing, the type is left out of the patch and only the value becomes 0.
  const patch = { discountValue: value, ...(type && { discountType: type }) };
  getOrdersStore()?.applyLocalEdit({ orderId, patch });
}
