import { currentTime } from "../../base/clock";
import type { Cents } from "../../base/money";
import { messageOf, textOf } from "../../base/text";
import { isForGuests } from "../../services/devices/binding";
import { sendMessage } from "../../services/frames/frames";
import { type PaidFields, payOrder } from "../../services/orders/rules/money/pay";
import { orderIdOf } from "../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../services/orders/today";
import { namesOf } from "../../services/payments/card/names";
import { isFreeFor } from "../../services/payments/card/run";
import { isPaymentTestModeEnabled } from "../../services/payments/card/test-mode";
import { nextTender } from "../../services/payments/rules/tender";
import { askForPayment } from "../../services/payments/send-payment";
import { describePayment, type Taken, takePayment } from "../../services/payments/take-payment";
import { isLocalServiceOn } from "../../services/platform/device-mode";
import { ignoreSecondTap } from "../../ui/overlays/second-tap";
import { isFreeForCash } from "./card/dispatch";
import { openDrawer } from "./receipt";
import { hideResult, showLines, showRecording, showResult } from "./result";
import { change, figuresOf, getOrder, getPayment, say } from "./state";
import { countTap } from "./taps";

/**
 * Takes the cash that is tendered. It is stored before the drawer opens; a drawer that stays shut is told, and holds
 * nobody up.
 */
export async function payCash(): Promise<void> {
  if (isForGuests() && getOrder() && !(await isTakenByStaff())) return;
  const order = getOrder();
  const payment = getPayment();
  if (!order || !payment) return;
  if (isPaymentTestModeEnabled()) {
    say("TEST MODE allows Card only (CardPointe test flow).", true);
    return;
  }
  // nearly always nothing is in the way, and the drawer opens at once
  const tap = { tender: "cash" as const, names: namesOf(order) };
  const isWanted = countTap();
  // counted by now, whatever the order costs once somebody has answered for a card
  const { tendered } = figuresOf(order, { ...payment, method: "cash" });
  const isFree = isFreeFor(tap) || (await isFreeForCash(tap, order, isWanted));
  // a card that had waited for the same thing may have been first
  if (isFree && isWanted() && isFreeFor(tap)) await takeCash(tendered);
}

/** Nobody is behind a guest's screen to count the money: his order would be paid by a tap, and the drawer open. */
async function isTakenByStaff(): Promise<boolean> {
  // the question may come after it, and would be asked twice
  ignoreSecondTap();
  const note = {
    reason: "Staff take cash here by PIN. Guests pay it at the counter.",
    action: "cash_payment",
  };
  try {
    const { psRequirePin } = await import("../../services/permissions/shell-gate");
    return (await psRequirePin("cashDrawer", note)) !== undefined;
  } catch (error) {
    say(messageOf(error), true);
    return false;
  }
}

/** A key can still press the button beneath the dialog. */
let isRecording = false;

async function takeCash(tendered: Cents): Promise<void> {
  const order = getOrder();
  const payment = getPayment();
  if (!order || !payment || isRecording) return;
  const { due, part, addonsDue, total, fees } = figuresOf(order, { ...payment, method: "cash" });
  if (due <= 0) return;
  if (tendered <= 0) {
    say("Enter an amount greater than $0.00.", true);
    return;
  }
  const applied = Math.min(tendered, part);
  const rest = due - applied;
  let taken: Taken & { tender: "cash" } = {
    order,
    tender: "cash",
    appliedCents: applied,
    receivedCents: tendered,
    serviceFees: fees,
    isFull: rest === 0,
    payAddons: addonsDue > 0,
  };
  let paid: PaidFields;
  try {
    if (parent === window && !isLocalServiceOn()) {
      const asked = describePayment(taken);
      showRecording();
      isRecording = true;
      await askForPayment(asked).finally(() => {
        isRecording = false;
        hideResult();
      });
      // sent once more by the queue, it is still one payment
      taken = { ...taken, paymentId: textOf(asked.paymentDetails?.paymentId) };
    }
    const { paymentDetails: details } = takePayment(taken);
    paid = payOrder(order, { tender: "cash", details, at: currentTime() });
    tellShell(order, paid, textOf(details.paymentId));
  } catch (error) {
    const details = messageOf(error);
    say(`Payment failed: ${details}`, true);
    showLines("Payment failed", "failed", "Back", [
      { key: "STATUS", text: "NOT CONFIRMED" },
      { key: "DETAILS", text: details },
    ]);
    return;
  }
  const back = tendered - applied;
  change({
    method: undefined,
    change: back,
    tender: nextTender(payment.tender),
    isSplitting: false,
    message: undefined,
    told: { ...order, ...paid },
  });
  showResult({ total, addons: rest > 0 ? 0 : addonsDue, paid, tendered, change: back, rest });
  void openDrawer(order);
}

/** The ledger of the shell counts cash by what it is told. The order's own row knows of it by the queue. */
function tellShell(order: TodayOrderRow, paid: PaidFields, paymentId: string): void {
  if (parent === window) return;
  const amounts = {
    orderId: orderIdOf(order),
    clientOrderId: textOf(order.clientOrderId),
    total: paid.total,
    amountPaid: paid.amountPaid,
    cashPaid: paid.cashPaid,
    cardPaid: paid.cardPaid,
  };
  const { paymentStatus } = paid;
  const payment = { paymentType: "cash", paymentStatus, paymentId };
  sendMessage(parent, "zuriz-ivere-v2:payment-optimistic", { ...amounts, ...payment });
}
