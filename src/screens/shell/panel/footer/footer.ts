/*
 * Draws the footer's row of buttons and runs what a tap on one of them starts. Drawing and tapping
 * both ask reasonAgainst, which puts a pending bill change before the locks of footerLocks. A tap
 * then marks its work in the module's busy set, starts it, waits for its end and redraws. Since
 * that set lives outside the template, a spinner outlasts redraws and changes of selection.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../../../../base/text";
import { showPanelFriendlyMessage } from "../../../../services/counter/notices/messages";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { showToast } from "../../../../ui/overlays/toast";
import { type SignName, sign } from "../../../../ui/signs";
import { getSelectedOrder } from "../../selection";
import { changeOf } from "../bill-changes";
import { checkCardPayments, discountOrder, editOrder, mergeOrders, payOrder, splitOrder } from "../hooks";
import { type FooterAction, footerLocks, isAddOnly } from "./footer-state";
import { printSelectedOrderReceiptFromZurizIvere } from "./print";
import { voidOrder } from "./void";
import "./footer.css";

interface Control {
  action: FooterAction;
  label: string;
  sign: SignName;
  title: string;
  /**
   * May return a promise; the action then counts as busy until it settles.
   */
  start: (order: TodayOrderRow) => unknown;
  /** What it says of itself while it is at work. */
  busy?: string;
}

const CONTROLS: Control[] = [
  {
    action: "print",
    label: "Print",
    sign: "printer",
    title: "Print Receipt",
    start: printSelectedOrderReceiptFromZurizIvere,
  },
  {
    action: "check",
    label: "Check",
    sign: "check",
    title: "Check today's unpaid Stripe orders",
    start: checkCardPayments,
    busy: "Checking Stripe…",
  },
  {
    action: "tax-exempt",
    label: "Tax Free",
    sign: "receipt",
    title: "Tax Exempt",
    start: () => showToast("Tax Exempt feature removed.", "info", { ttlMs: 3_000 }),
  },
  {
    action: "discount",
    label: "Discount",
    sign: "tag",
    title: "Discount",
    start: discountOrder,
  },
  { action: "void", label: "Void", sign: "cross", title: "Void Order", start: voidOrder },
  {
    action: "split",
    label: "Split",
    sign: "puzzle",
    title: "Split Order",
    start: splitOrder,
  },
  {
    action: "merge",
    label: "Merge",
    sign: "clip",
    title: "Merge Orders",
    start: mergeOrders,
  },
  {
    action: "edit",
    label: "Edit",
    sign: "pencil",
    title: "Edit Order",
    start: editOrder,
  },
  {
    action: "pay",
    label: "Pay",
    sign: "dollar",
    title: "Pay Order",
    start: payOrder,
  },
];

/** Actions at work. Two fast taps start one of them once. A printer that hangs keeps no other receipt waiting. */
const busy = new Set<string>();
/**
 * Printing is busy per order, so the receipt of a second order can start while the first hangs.
 * Other actions are busy as a whole: while a discount is at work on one order, Discount waits on
 * the others too.
 */
const workOf = (action: FooterAction, order?: TodayOrderRow) =>
  action === "print" ? `print ${order?.screenKey}` : action;

export function footer(order: TodayOrderRow | undefined, redraw: () => void): TemplateResult {
  const editTitle = order && isAddOnly(order) ? "Edit paid order (add items only)" : undefined;
  const tap = async (control: Control) => {
    const { action, label, start } = control;
    // a redraw may still be to come
    const selected = getSelectedOrder();
    // Worked out once, so that the finally block removes the same key even if another order is
    // selected meanwhile.
    const work = workOf(action, selected);
    // No await stands between this check and busy.add, so a second tap cannot slip in between.
    if (busy.has(work)) {
      showPanelFriendlyMessage(control.busy ?? `${label} is already at work. Please wait a moment.`);
      return;
    }
    // Asked again here because the drawn state may be out of date, and because aria-disabled does
    // not stop a click.
    const reason = reasonAgainst(control, selected);
    if (reason) {
      showPanelFriendlyMessage(reason);
      return;
    }
    busy.add(work);
    // start is called inside the try, so an error thrown at once is reported just like a rejected
    // promise.
    try {
      // what needs an order is locked while none is selected
      const end = start(selected as TodayOrderRow);
      // a screen that opens at once is not held up by a sign that something is at work
      if (end instanceof Promise) redraw();
      await end;
    } catch (error) {
      showToast(`${label} did not work: ${messageOf(error)}`, "error", { ttlMs: 8_000 });
    } finally {
      // The key must go before the redraw, or the spinner would be drawn once more and stay.
      busy.delete(work);
      redraw();
    }
  };
  // The tooltip prefers the busy text, then the reason against, then the usual title. Locked
  // buttons get aria-disabled instead of disabled, so a tap still arrives and is answered with the
  // reason.
  return html`${CONTROLS.map((control) => {
    const { action, label } = control;
    const isBusy = busy.has(workOf(action, order));
    const reason = reasonAgainst(control, order);
    const title = (action === "edit" && editTitle) || control.title;
    return html`<button
      type="button"
      class="footer-btn"
      data-action=${action}
      title=${(isBusy && control.busy) || (reason ?? title)}
      aria-disabled=${reason ? "true" : nothing}
      aria-busy=${isBusy ? "true" : nothing}
      @click=${() => tap(control)}
    >
      ${isBusy ? html`<span class="ui-spinner"></span>` : sign(control.sign)}<span>${label}</span>
    </button>`;
  })}`;
}

function reasonAgainst({ action }: Control, order?: TodayOrderRow): string | undefined {
  // Print and check stay usable while a bill change is pending; all else waits, merge included.
  const change = order && !["print", "check"].includes(action) && changeOf(order);
  if (change) return `${change} Please wait until the panel shows the new bill.`;
  return footerLocks(order ? [order] : [])[action];
}
