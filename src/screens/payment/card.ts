/*
 * Takes a card payment for the order on the screen and shows how it goes. A tap runs through the
 * checks of payCard into begin, which settles earlier charges, works out the amount and hands it
 * to startCharge without waiting for the guest. What comes of it arrives by chargeChanged, so
 * followCharges must have been called for a dialog to appear. Cash passes through mayTakeCash,
 * which asks the same clearTheWay first. Three things are shared: isStarting holds off a second
 * tap, isAsking protects an open question, and shown remembers what was drawn for each attempt.
 */
import { html, nothing } from "lit-html";
import { type Cents, moneyText } from "../../base/money";
import { firstText, messageOf, recordOf, textOf } from "../../base/text";
import { readResolvedOrder } from "../../services/orders/resolves";
import { getDisplayNumber } from "../../services/orders/rules/numbers";
import { orderIdOf } from "../../services/orders/rules/order-row";
import type { TodayOrderRow } from "../../services/orders/today";
import { hasOwnReader } from "../../services/payments/card/android";
import { areCardsSetUp, ensureDeviceSecret } from "../../services/payments/card/endpoints";
import { codeOf, type Run } from "../../services/payments/card/reader";
import {
  acceptOpenCharges,
  chargeChanged,
  clearTheWay,
  endCharge,
  findRun,
  startCharge,
} from "../../services/payments/card/run";
import {
  cardpointTestConfigMissingFields,
  isPaymentTestModeEnabled,
} from "../../services/payments/card/test-mode";
import { shownOf } from "../../services/payments/rules/card/charge";
import type { Tap } from "../../services/payments/rules/card/tap";
import { nextTender } from "../../services/payments/rules/tender";
import { describePayment } from "../../services/payments/take-payment";
import { showToast } from "../../ui/overlays/toast";
import { sign } from "../../ui/signs";
import { hideResult, showDialog, showResult } from "./result";
import { change, figuresOf, getOrder, getPayment, say } from "./state";

/** Every id that the order has had: a charge outlives the one that it began with. */
export function namesOf(order: TodayOrderRow): string[] {
  // Both ids may have been resolved to a later one, and these count too. If both read loc_1 and
  // that resolved to abc, the list is loc_1, loc_1, abc, abc and the Set leaves loc_1, abc. Empty
  // names must go: two orders without an id would otherwise match each other in isShown.
  const ids = [textOf(order.clientOrderId), orderIdOf(order)];
  const names = [...ids, ...ids.map((id) => readResolvedOrder(id)?.orderId ?? "")];
  return [...new Set(names)].filter((name) => name !== "");
}

/**
 * True from the tap until begin is through, not while the guest stands at the reader. A charge
 * that is already under way is told by clearTheWay instead.
 */
let isStarting = false;

/** Charges what is tendered on the reader. The dialog stands before the first request goes out. */
export async function payCard(): Promise<void> {
  const order = getOrder();
  if (!order || isStarting) return;
  change({ method: "card" });
  // The fields are asked for only in test mode; otherwise the empty list lets the payment pass.
  const missing = isPaymentTestModeEnabled() ? cardpointTestConfigMissingFields() : [];
  if (missing.length > 0) {
    say(`TEST MODE missing CardPointe config: ${missing.join(", ")}`, true);
    return;
  }
  if (!areCardsSetUp()) {
    say("No card reader is set up for this restaurant. Take cash, or pay on the terminal itself.", true);
    return;
  }
  // No await stands between the check of this flag above and here, so two quick taps cannot both
  // get through. The finally lowers it again even after an error, or each later tap would be
  // ignored.
  isStarting = true;
  try {
    await begin(order);
  } catch (error) {
    say(`Payment failed: ${messageOf(error)}`, true);
  } finally {
    isStarting = false;
  }
}

/**
 * Waits twice, for earlier charges and for the device secret, and looks after each wait whether
 * the same order is still on the screen. It throws only for what payCard is to show as a failed
 * payment.
 */
async function begin(order: TodayOrderRow): Promise<void> {
  const names = namesOf(order);
  const answer = await clearTheWay({ tender: "card", names });
  // If another order has come to the screen meanwhile, nothing is said, as the message would stand
  // beside the wrong one.
  if (answer === "charged" || !isShown(names)) return;
  if (answer === "refuse") {
    // A run found by this order's names that has not ended is its own; in every other case the
    // reader is busy with another order.
    const own = findRun(names);
    const isOwn = own !== undefined && !own.attempt.charge.end;
    say(isOwn ? "Card payment is already processing for this order. Please wait." : BUSY, true);
    return;
  }
  // Whatever is left besides "take" counts as not known, and then no second charge may start.
  if (answer !== "take") {
    say("The last card payment is still being checked. Do NOT charge again yet, or take cash.", true);
    return;
  }
  if (!(await ensureDeviceSecret())) {
    throw new Error("Device not configured. Please login + run Device Setup once to generate deviceSecret.");
  }
  // Payment and order are read anew, since both may have changed during the waits. The names are
  // still those from before: an order that got a new id meanwhile is recognised by any name it
  // kept.
  const payment = getPayment();
  const fresh = getOrder();
  if (!payment || !fresh || !isShown(names)) return;
  const { due, addonsDue, tendered, fees } = figuresOf(fresh, { ...payment, method: "card" });
  // A card gives no change, so no more than the due amount is charged: 2000 tendered for 1500 due
  // charges 1500, while 1000 tendered charges 1000 and leaves a rest.
  const amountCents = Math.min(tendered, due);
  if (amountCents <= 0) {
    say(due > 0 ? "Enter an amount greater than $0.00." : "Nothing due for this order.", true);
    return;
  }
  // The add-ons are covered last. With 1500 due, 300 of it for add-ons, a charge of 1200 does not
  // pay them and one of 1201 does. Only the whole 1500 is full.
  const described = describePayment({
    ...{ order: fresh, tender: "card", appliedCents: amountCents, receivedCents: amountCents },
    ...{
      serviceFees: fees,
      isFull: amountCents === due,
      payAddons: addonsDue > 0 && amountCents > due - addonsDue,
    },
  });
  // Nothing is awaited here: prompt, success and failure all reach the screen through
  // followCharges.
  startCharge({
    ...{ names, displayNumber: getDisplayNumber(fresh), amountCents, payment: described },
    isTest: isPaymentTestModeEnabled(),
    road: hasOwnReader() ? "android" : "cloud",
  });
}

const BUSY = "Another order is being paid by card. Take cash, or wait until the reader is free.";

/**
 * One name in common is enough, so the order still counts as shown when its id has changed. With
 * no order on the screen the answer is no.
 */
const isShown = (names: readonly string[]) => {
  const order = getOrder();
  return order !== undefined && namesOf(order).some((name) => names.includes(name));
};

/** Cash while a card of the same order may still be charged: a person decides. */
export async function mayTakeCash(tap: Tap, order: TodayOrderRow): Promise<boolean> {
  // Answers true only if cash may be taken now. Without an open charge that takes no question; a
  // running one refuses; anything unclear is put to the cashier, with the amount that the card may
  // still be charged.
  say("Checking last card payment…");
  const answer = await clearTheWay(tap);
  if (answer === "charged" || !isShown(tap.names)) return false;
  say("");
  if (answer === "take") return true;
  if (answer === "refuse") {
    say(`Order ${getDisplayNumber(order)} is being paid by card.`, true);
    return false;
  }
  const amount = findRun(tap.names)?.attempt.amountCents ?? 0;
  // The question can stand for long, so after a yes the open charges are accepted and the screen
  // is checked once more: an order that has left it gets no cash.
  const isTaken = await askForCash(amount);
  if (isTaken) acceptOpenCharges(tap);
  return isTaken && isShown(tap.names);
}

/** While it stands, no news of the charge takes its place but that it was paid. */
let isAsking = false;

/**
 * The flag goes up before the dialog is drawn, so that news of the charge in between cannot cover
 * the question. Each button lowers it, hides the dialog and settles the promise with its own
 * answer.
 */
function askForCash(cents: Cents): Promise<boolean> {
  isAsking = true;
  return new Promise((resolve) => {
    const answer = (isTaken: boolean) => () => {
      isAsking = false;
      hideResult();
      resolve(isTaken);
    };
    showDialog(html`<section class="pay-dialog pay-card" role="alertdialog" aria-modal="true">
      <header class="unclear"><h2>Payment status unknown</h2></header>
      <p>The card may still be charged ${moneyText(cents)}. Take cash as well?</p>
      <footer>
        <button type="button" @click=${answer(true)}>Take cash</button>
        <button class="pay-main" type="button" @click=${answer(false)}>Wait</button>
      </footer>
    </section>`);
  });
}

/** What the cashier sees of a charge, once for each thing that there is to see. */
const shown = new Map<string, string>();

/**
 * News may come many times with the same state; comparing it with the last one shown keeps a
 * dialog that was closed from popping up again. A failure goes before whatever the charge itself
 * says.
 */
export function followCharges(): void {
  chargeChanged.listen((run) => {
    const { key, names, charge, displayNumber } = run.attempt;
    const state = run.failure ? "failure" : shownOf(charge);
    const before = shown.get(key);
    if (before === state) return;
    // For an order that is not on the screen the state is left unnoted, so the next news can still
    // draw it once the order is back. Only a paid one is noted, and told in a toast.
    if (isShown(names)) {
      shown.set(key, state);
      draw(run, state, before);
    } else if (state === "charged") {
      shown.set(key, state);
      showToast(`Order ${displayNumber} is paid by card.`, "success");
    }
  });
}

/** Another order is on the screen: what is under way for it shows again. */
export function showChargeAgain(): void {
  // An ended charge is not drawn again. No earlier state is passed on, so draw takes no dialog
  // down first.
  const order = getOrder();
  const run = order && findRun(namesOf(order));
  if (run && !run.attempt.charge.end) draw(run, shownOf(run.attempt.charge), undefined);
}

function draw(run: Run, state: string, before: string | undefined): void {
  if (isAsking && state !== "charged") return;
  isAsking = false;
  // These two states stand in a dialog, which has to go before the next state, since some of those
  // only write a message: from prompt to checking, the prompt would otherwise stay.
  if (before === "prompt" || before === "unclear") hideResult();
  if (state === "prompt") showPrompt(run);
  else if (state === "unclear") showUnclear(run);
  else if (state === "checking") say("Checking last card payment…");
  else if (state === "charged") showCharged(run);
  else if (state === "none") showNone(run);
  else say(`The card was charged, but this device could not keep the payment: ${run.failure}`, true);
}

/**
 * Sorts the charges that took no money. A stop or a found payment just clears the message, and a
 * charge taken back is called cancelled. A refusal before the start is told in words; what
 * remains, such as a decline, gets the dialog.
 */
function showNone(run: Run): void {
  const { ending } = run.attempt.charge;
  const isTakenBack = !ending && recordOf(run.reply.body).ok === true;
  // Only a charge without an ending can have been refused at the start. With one, the text stays
  // empty and the failure dialog follows.
  const refusal = ending ? "" : (run.problem ?? textOfRefusal(run));
  if (ending === "stop" || ending === "found") say("");
  else if (ending === "back" || ending === "lost" || isTakenBack) say("Payment cancelled.", true);
  else if (refusal) say(refusal, true);
  else {
    say("");
    showFailed(run);
  }
}

/**
 * A payment described as paid leaves a rest of 0, whatever the order on the screen still shows;
 * for a part, the rest is what figuresOf finds due.
 */
function showCharged({ attempt: { amountCents, payment: taken } }: Run): void {
  const order = getOrder();
  const payment = getPayment();
  if (!order || !payment) return;
  const { due, total } = figuresOf(order, { ...payment, method: "card" });
  const rest = taken.paymentStatus === "paid" ? 0 : due;
  change({ message: undefined, change: 0, tender: nextTender(payment.tender), isSplitting: false });
  showResult({ total, tendered: amountCents, change: 0, rest, card: true });
}

interface Line {
  key: string;
  text: string;
}

/**
 * Back only asks for the end of the charge. The dialog stays until news of another state comes and
 * draw hides it.
 */
function showPrompt(run: Run): void {
  const back = () => endCharge(run, "back");
  showDialog(html`<section class="pay-dialog pay-card" role="dialog" aria-modal="true" aria-labelledby="payDialogTitle">
    <header>
      <h2 id="payDialogTitle">Card payment</h2>
      <button id="payDialogClose" type="button" @click=${back}>Back</button>
    </header>
    <dl>
      <dt>AMOUNT</dt><dd class="pay-amount ui-number">${moneyText(run.attempt.amountCents)}</dd>
      <dt>STATUS</dt><dd>Please insert, tap, or swipe the card on the reader.</dd>
    </dl>
    <p class="pay-reader">${sign("card")}</p>
  </section>`);
}

/**
 * A line with empty text is left out with its key, so a failure without a code has no CODE row.
 * The button closes the dialog and does nothing to the charge.
 */
function showLines(title: string, look: string, button: string, lines: Line[]): void {
  showDialog(html`<section class="pay-dialog pay-card" role="alertdialog" aria-modal="true" aria-labelledby="payDialogTitle">
    <header class=${look}>
      <span class="pay-mark">${sign("cross")}</span><h2 id="payDialogTitle">${title}</h2>
    </header>
    <dl>${lines.map(({ key, text }) => (text ? html`<dt>${key}</dt><dd>${text}</dd>` : nothing))}</dl>
    <footer><button id="payDialogOk" class="pay-main" type="button" @click=${hideResult}>${button}</button></footer>
  </section>`);
}

/**
 * Closing this does not end the waiting: the next state of the charge is still drawn.
 */
function showUnclear({ attempt: { charge } }: Run): void {
  if (charge.ending === "lost") {
    showLines("Payment status unknown", "unclear", "OK", [
      { key: "STATUS", text: "NETWORK" },
      {
        key: "TIP",
        text: "Network interrupted while starting the reader. Do NOT charge again yet; wait a few seconds and verify this order.",
      },
    ]);
    return;
  }
  showLines("Payment pending", "unclear", "OK", [
    { key: "STATUS", text: "PROCESSING" },
    {
      key: "TIP",
      text: "Do NOT charge again yet. Wait a few seconds — this screen will update automatically if the payment is confirmed.",
    },
  ]);
}

function showFailed({ reply }: Run): void {
  const { code, declineCode, message } = recordOf(recordOf(reply.body).lastPaymentError);
  showLines("Payment failed", "failed", "Back", [
    { key: "STATUS", text: "FAILED" },
    { key: "REASON", text: textOf(message) },
    { key: "CODE", text: firstText(code, declineCode).toUpperCase() },
  ]);
}

/** Why a charge did not begin, and what to do about it. Empty for what no text is known for. */
function textOfRefusal({ reply }: Run): string {
  const details = recordOf(reply.body);
  // The reply's amounts are unchecked: 250 reads as $2.50, and a missing or unreadable one as zero
  // instead of NaN.
  const money = (value: unknown) => moneyText(Number(value) || 0);
  switch (codeOf(reply)) {
    case "DEVICE_SECRET_INVALID":
    case "DEVICE_SECRET_NOT_SET":
    case "DEVICE_NOT_REGISTERED_IN_BRANCH":
      return "Device auth error. Open register, login, run Device Setup, then retry.";
    case "UNKNOWN_DEVICE_BRANCH":
    case "DEVICE_BRANCH_MISMATCH":
      return "Device/branch mismatch. Open register, login, run Device Setup, then retry.";
    case "AMOUNT_BELOW_MIN":
      return `Minimum card amount is ${money(details.minCardCents)}.`;
    case "AMOUNT_EXCEEDS_BALANCE_DUE":
      return `Card amount cannot exceed remaining due ${money(details.balanceDueCents)}.`;
    case "CARD_PAYMENT_ALREADY_IN_PROGRESS":
      return "A card payment for this order is already in progress.";
    default:
      // The empty text sends showNone on to the failure dialog.
      return "";
  }
}
