import { createSignal } from "../../../base/signal";
import { messageOf, textOf } from "../../../base/text";
import { bringOrder } from "../../../services/counter/bring-order";
import { showPanelWarningBanner } from "../../../services/counter/notices/warning-banner";
import { findOrder, getOrdersStore, keepOrder } from "../../../services/counter/orders";
import { onMessage, sendMessage } from "../../../services/frames/frames";
import type { FrameMessages } from "../../../services/frames/messages";
import { isLikelyLocalId } from "../../../services/orders/rules/ids";
import { orderIdOf } from "../../../services/orders/rules/order-row";
import type { OrderReference } from "../../../services/orders/today";
import { hurry, QUEUES } from "../../../services/outbox/tasks";
import { getPaymentProvider } from "../../../services/payments/card/test-mode";
import { showToast } from "../../../ui/overlays/toast";
import { paymentScreenAddress } from "../boot/frames";
import { payOrder } from "../panel/hooks";
import { selectWhenKnown } from "../selection";
import { createOverlay, type Overlay } from "./overlay";

/** The payment screen. It is told of each order that it opens for, and asks the day's orders for what is due. */

/** A payment has ended, or somebody has left it. */
export const paymentClosed = createSignal();

let overlay: Overlay;
let letGo = () => {};
/** What it was opened for last, until it closes. */
let opened: OrderReference | undefined;
/** Each said once, when nobody counts money any more. */
const problems = new Set<string>();
let takeAwayProblems = () => {};

export function startPayment(): void {
  overlay = createOverlay({
    id: "paymentOverlay",
    frameId: "paymentFrame",
    title: "Payment",
    texts: {
      loading: "Opening Payment…",
      slow: "The payment screen does not load. Try Reload.",
      loaded: "Payment loaded.",
    },
    onClose() {
      opened = undefined;
      letGo();
      tellProblems();
      paymentClosed.emit();
    },
  });
  payOrder.fill((order) => {
    keepOrder(order);
    openPayment({ orderId: orderIdOf(order) });
  });
  onMessage(() => [overlay.frame.contentWindow], {
    "zuriz-ivere:payment:close": () => overlay.close(),
    "zuriz-ivere:payment:printer-problem": ({ message }) => {
      problems.add(textOf(message));
      if (!overlay.isOpen()) tellProblems();
    },
    "zuriz-ivere:payment:flush-edits": () => hurry(QUEUES.orderEdits),
  });
}

/**
 * By whichever of its ids the caller knows the order: it may be getting another one at this moment. Answers nothing when
 * the payment stands there, else what ends when somebody sees it.
 */
export function openPayment(
  reference: FrameMessages["zuriz-ivere:payment:reinit"],
): Promise<void> | undefined {
  const id = reference.orderId || "";
  const order = findOrder({ ...reference, orderId: id });
  const details = {
    ...reference,
    testMode: getPaymentProvider() === "cardpoint",
    ...(order && {
      orderId: orderIdOf(order),
      clientOrderId: textOf(order.clientOrderId),
      orderNumber: textOf(order.orderNumber),
      branchCode: textOf(order.branch),
    }),
  };
  takeAwayProblems();
  letGo();
  letGo = getOrdersStore()?.keepOpen(details) ?? letGo;
  opened = details;
  if (order) keepOrder(order);
  else if (id !== "") void bring(details, id);
  selectWhenKnown({ orderId: details.orderId || "" });
  return overlay.open(paymentScreenAddress(), () =>
    sendMessage(overlay.frame.contentWindow, "zuriz-ivere:payment:reinit", details),
  );
}

/** After a reload today's orders are without one of another day that was changed before. */
async function bring(details: OrderReference, orderId: string): Promise<void> {
  try {
    const order = await bringOrder({ orderId });
    if (opened !== details) return;
    if (order) letGo = getOrdersStore()?.keepOpen({ orderId: orderIdOf(order) }) ?? letGo;
    // one that was just taken here is on its way from the order screen
    else if (!isLikelyLocalId(orderId)) throw new Error("Order not found.");
  } catch (error) {
    if (opened === details) showToast(`Could not open payment: ${messageOf(error)}`, "error");
  }
}

/** A receipt has come out: whoever put in the new roll has read what was wrong. */
export const forgetPrinterProblems = () => takeAwayProblems();

function tellProblems(): void {
  if (problems.size === 0) return;
  takeAwayProblems();
  // across the top it covers no total and no button; a ticket that the kitchen lacks is worth more
  takeAwayProblems = showPanelWarningBanner([...problems].join(" "), { persist: false, isLast: true });
  problems.clear();
}

export function isPaymentOpen(): boolean {
  return overlay.isOpen();
}

/** Escape does not end a payment that is running: the screen decides. */
export function leavePayment(): void {
  overlay.leave(() => sendMessage(overlay.frame.contentWindow, "zuriz-ivere:payment:back", {}));
}
