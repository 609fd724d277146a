import { html } from "lit-html";
import { currentTime } from "../../../base/clock";
import { type Cents, moneyText } from "../../../base/money";
import { messageOf, recordOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { isForGuests } from "../../../services/devices/binding";
import { findHomeBranch, findVisitedBranch } from "../../../services/identity/context";
import { fateOf } from "../../../services/orders/find-in-cloud";
import { serviceFeeCentsOf } from "../../../services/orders/rules/money/fees";
import { moneyOf } from "../../../services/orders/rules/money/money";
import { findRecorded, isRecorded, payOrder } from "../../../services/orders/rules/money/pay";
import { paidBy } from "../../../services/orders/rules/money/tenders";
import { tipsOf } from "../../../services/orders/rules/money/tips";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import { orderIdOf } from "../../../services/orders/rules/order-row";
import { sourcesOf } from "../../../services/orders/rules/successors";
import type { TodayOrderRow } from "../../../services/orders/today";
import { hurryOrder } from "../../../services/outbox/tasks";
import { hasOwnReader } from "../../../services/payments/card/android";
import {
  areCardsSetUp,
  ensureDeviceSecret,
  prewarmTerminalDeviceSecret,
} from "../../../services/payments/card/endpoints";
import { cloudIdAmong, namesOf } from "../../../services/payments/card/names";
import { codeOf, type Run } from "../../../services/payments/card/reader";
import {
  chargeChanged,
  clearTheWay,
  endBooked,
  endCharge,
  findAtReader,
  findRun,
  isFreeFor,
  listOpenRuns,
  mayTakeCash,
  type NewAttempt,
  startCharge,
} from "../../../services/payments/card/run";
import {
  cardpointTestConfigMissingFields,
  isPaymentTestModeEnabled,
} from "../../../services/payments/card/test-mode";
import { readTip } from "../../../services/payments/rules/card/answers";
import { shownOf } from "../../../services/payments/rules/card/charge";
import type { Tap } from "../../../services/payments/rules/card/tap";
import { nextTender } from "../../../services/payments/rules/tender";
import { describePayment } from "../../../services/payments/take-payment";
import { isLocalServiceOn } from "../../../services/platform/device-mode";
import { showToast } from "../../../ui/overlays/toast";
import { hideResult, isCashShown, showDialog, showResult } from "../result";
import { change, type Figures, figuresOf, findOrder, getOrder, getPayment, refuse, say } from "../state";
import { countTap } from "../taps";
import { exceededBalance, flushEdits, payBalance } from "./balance";
import { showCancelled, showFailed, showPrompt, showStarted, showUnclear, textOfRefusal } from "./dialogs";

/** A tap on Card that has not lit up a reader yet. A second one changes nothing. */
let isStarting = () => false;

/** Charges what is tendered on the reader. The dialog stands before the first request goes out. */
export async function payCard(): Promise<void> {
  const order = getOrder();
  if (!order || isStarting()) return;
  const missing = isPaymentTestModeEnabled() ? cardpointTestConfigMissingFields() : [];
  if (missing.length > 0) {
    say(`TEST MODE missing CardPointe config: ${missing.join(", ")}`, true);
    return;
  }
  if (!areCardsSetUp()) {
    say("No card reader is set up for this restaurant. Take cash, or pay on the terminal itself.", true);
    return;
  }
  const visited = findVisitedBranch();
  if (visited) {
    say(`The card reader here belongs to ${findHomeBranch()}. Take cash, or a card in ${visited}.`, true);
    return;
  }
  const names = namesOf(order);
  const isLastTap = countTap();
  const isWanted = () => isLastTap() && isShown(names);
  isStarting = isLastTap;
  change({ method: "card" });
  prewarmTerminalDeviceSecret();
  flushEdits(orderIdOf(order));
  // it may pause after an outage, and a terminal's reader takes no card before the cloud has the order
  hurryOrder(names);
  try {
    await begin(names, isWanted);
  } catch (error) {
    if (isWanted()) refuse(`Payment failed: ${messageOf(error)}`);
  } finally {
    if (isStarting === isLastTap) isStarting = () => false;
  }
}

async function begin(names: string[], isWanted: () => boolean): Promise<void> {
  const tap = { tender: "card" as const, names };
  if (!isFreeFor(tap)) say("Checking last card payment…");
  const answer = await clearTheWay(tap);
  // a later tap says itself what it waits for
  if (!isWanted()) return;
  say("");
  if (answer === "charged") return;
  const unkept = unkeptCharge(names);
  if (unkept) {
    refuse(unkept);
    return;
  }
  if (answer === "refuse") {
    const own = findRun(names);
    const isOwn = own !== undefined && !own.attempt.charge.end;
    refuse(isOwn ? "Card payment is already processing for this order. Please wait." : busyText());
    return;
  }
  if (answer !== "take") {
    const order = getOrder();
    // a split or merged order has other names than the one whose card it may be
    const isOfOther = order && sourcesOf(order).length === 0 && isFreeFor({ tender: "cash", names });
    const advice = isOfOther
      ? "This order can be paid in cash meanwhile."
      : "Do NOT charge again or take cash yet.";
    refuse(`The last card payment is still being checked. ${advice}`);
    return;
  }
  if (!(await ensureDeviceSecret())) {
    throw new Error("Device not configured. Please login + run Device Setup once to generate deviceSecret.");
  }
  const payment = getPayment();
  const fresh = getOrder();
  if (!payment || !fresh || !isWanted()) return;
  const figures = figuresOf(fresh, { ...payment, method: "card" });
  const { due, part, tendered } = figures;
  const orderId = findCloudId(names);
  if (due <= 0 || tendered <= 0) {
    // with nothing due, the screen itself says why
    if (due > 0) refuse("Enter an amount greater than $0.00.");
    else change({ method: undefined });
    return;
  }
  // a till takes no more than is due; elsewhere nobody has looked at the amount
  if (orderId && !isLocalServiceOn() && tendered > due) {
    refuse(`Card amount (${moneyText(tendered)}) cannot exceed due (${moneyText(due)}).`);
    return;
  }
  const attempt = describeCharge(fresh, names, { ...figures, tendered: Math.min(tendered, part) });
  if (!orderId) {
    startCharge(attempt);
    return;
  }
  const chargeFor = (balance: Cents) => ({
    ...describeCharge(fresh, names, { ...figures, due: balance, tendered: balance }),
    orderId,
  });
  await payBalance({ ...attempt, orderId }, chargeFor, isWanted);
}

function describeCharge(
  order: TodayOrderRow,
  names: string[],
  { due, addonsDue, tendered: amountCents, fees }: Figures,
): NewAttempt {
  const payAddons = addonsDue > 0 && amountCents > due - addonsDue;
  const road = hasOwnReader() ? "android" : "cloud";
  const reader = road === "android" ? "terminal" : parent === window ? undefined : "till";
  const payment = describePayment({
    order,
    tender: "card",
    appliedCents: amountCents,
    receivedCents: amountCents,
    serviceFees: fees,
    isFull: amountCents === due,
    payAddons,
    reader,
  });
  return {
    names,
    displayNumber: getDisplayNumber(order),
    amountCents,
    payment,
    // a terminal's own reader charges real cards all the same
    isTest: road === "cloud" && isPaymentTestModeEnabled(),
    road,
  };
}

/**
 * In a window of its own the charge is made for the cloud's order, which checks it against the balance. The shell's screen
 * charges at once, and the order follows.
 */
function findCloudId(names: readonly string[]): string | undefined {
  if (parent !== window || new URLSearchParams(location.search).get("shell") === "v2") return undefined;
  return cloudIdAmong(names);
}

/** Why the order looks unpaid although its card was charged: nobody may take the money again. Empty as a rule. */
function unkeptCharge(names: readonly string[]): string {
  const failure = findRun(names)?.failure;
  return failure ? `The card was charged, but this device could not keep the payment: ${failure}` : "";
}

function busyText(): string {
  const number = findAtReader()?.displayNumber;
  const order = number ? `Order #${number}` : "Another order";
  return `${order} is being paid by card. Take cash, or wait until the reader is free.`;
}

const isShown = (names: readonly string[]) => {
  const order = getOrder();
  return order !== undefined && namesOf(order).some((name) => names.includes(name));
};

/** The answer counts for the order on screen and the last tap alone. */
export async function isFreeForCash(
  tap: Tap,
  order: TodayOrderRow,
  isWanted: () => boolean,
): Promise<boolean> {
  const isLeft = () => !isShown(tap.names) || !isWanted();
  const refuse = (why: string) => {
    if (!isLeft()) say(why, why !== "");
    return false;
  };
  say("Checking last card payment…");
  const isFree = await mayTakeCash(tap, {
    tell(answer) {
      const busy = `Order #${getDisplayNumber(order)} is being paid by card.`;
      refuse(answer === "charged" ? "" : unkeptCharge(tap.names) || busy);
    },
    ask(cents) {
      const unkept = unkeptCharge(tap.names);
      if (isLeft() || unkept) return refuse(unkept);
      say("");
      return askForCash(cents);
    },
  });
  if (!isFree || isLeft()) return false;
  say("");
  return true;
}

/** While it stands, no news of the charge takes its place but that it was paid. */
let isAsking = false;

function askForCash(cents: Cents): Promise<boolean> {
  return new Promise((resolve) => {
    const takeCash = () => {
      resolve(true);
      hideResult();
    };
    const question = html`<section class="pay-dialog pay-card" role="alertdialog" aria-modal="true">
      <header class="unclear"><h2>Payment status unknown</h2></header>
      <p>The card may still be charged ${moneyText(cents)}. Take cash as well?</p>
      <footer>
        <button type="button" @click=${takeCash}>Take cash</button>
        <button class="pay-main" type="button" @click=${hideResult}>Wait</button>
      </footer>
    </section>`;
    showDialog(question, () => {
      isAsking = false;
      resolve(false);
    });
    isAsking = true;
  });
}

/** What the cashier sees of a charge, once for each thing that there is to see. */
const shown = new Map<string, string>();

/** Whose guest the dialog asks for a card. */
let prompted: Run | undefined;

function askForCard(run: Run): void {
  showPrompt(run, () => {
    prompted = undefined;
  });
  prompted = run;
}

export function followCharges(): void {
  // the shell's, or this window's own
  parent.addEventListener("ps:v2:today-store", endSettledCharges);
  chargeChanged.listen((run) => {
    const { key, names, charge, displayNumber } = run.attempt;
    const state = run.failure ? "failure" : shownOf(charge);
    const before = shown.get(key);
    if (before === state) {
      // a terminal's own reader is ready a moment after the dialog
      if (state === "prompt" && isShown(names)) askForCard(run);
      return;
    }
    // its order may have been deleted, and nothing else would take the dialog away
    if (prompted === run && !isShown(names)) hideResult();
    if (isShown(names)) {
      shown.set(key, state);
      draw(run, state, before);
    } else if (state === "charged") {
      shown.set(key, state);
      // the next guest stands there by then
      if (!isForGuests()) showToast(`Order #${displayNumber} is paid by card.`, "success");
    }
  });
}

/**
 * An order may show its charge before this device hears of it, or that another till has taken money for it. Then the reader
 * asks for too much, also while this screen shows another order.
 */
function endSettledCharges(): void {
  for (const run of listOpenRuns()) {
    const { names, charge } = run.attempt;
    const order = findOrder(names);
    if (!order && !charge.ending) void endIfDeleted(run);
    if (!order || !charge.intentId) continue;
    const booked = findRecorded(order, { paymentIntentId: charge.intentId });
    if (booked) endBooked(run, tipsOf({ payments: [booked] }));
    else if (!charge.ending && asksTooMuch(run, order)) endCharge(run, "stop");
  }
}

const looking = new Set<Run>();

/** A guest would pay for nothing. An order that has yet to come, or has left the board at midnight, can still be paid. */
async function endIfDeleted(run: Run): Promise<void> {
  const { names, branch } = run.attempt;
  const orderId = cloudIdAmong(names);
  if (!orderId || looking.has(run)) return;
  looking.add(run);
  const fate = await fateOf(orderId, branch).catch(() => undefined);
  if (fate === "deleted") endCharge(run, "stop");
  // the store tells of many other orders meanwhile, and may say no more of this one
  await delay(10 * SECOND);
  looking.delete(run);
  endSettledCharges();
}

function asksTooMuch({ attempt: { amountCents, payment } }: Run, order: TodayOrderRow): boolean {
  const { due } = moneyOf(order);
  const fees = serviceFeeCentsOf({ serviceFees: payment.paymentDetails?.serviceFees });
  // a cent is rounding
  return due === 0 || amountCents - due - fees > 1;
}

/** Another order is on the screen: what is under way for it shows again. */
export function showChargeAgain(): void {
  const order = getOrder();
  const run = order && findRun(namesOf(order));
  if (run && !run.attempt.charge.end) draw(run, shownOf(run.attempt.charge), undefined);
}

function draw(run: Run, state: string, before: string | undefined): void {
  if (isCashShown()) {
    // the board calls the order overpaid, but this guest is still here
    const { charge, displayNumber, amountCents } = run.attempt;
    const text = `Order #${displayNumber}: the card was charged ${moneyText(amountCents)}, too.`;
    if (charge.end === "charged") showToast(text, "error", { ttlMs: 10 * SECOND });
    return;
  }
  if (isAsking && state !== "charged") return;
  if (before === "prompt" || before === "unclear") hideResult();
  if (state === "prompt") askForCard(run);
  else if (state === "unclear") showUnclear(run);
  else if (state === "checking") say("Checking last card payment…");
  else if (state === "charged") showCharged(run);
  else if (state === "none") showNone(run);
  else say(unkeptCharge(run.attempt.names), true);
}

function showNone(run: Run): void {
  // the amount is put right, and charged once more
  if (exceededBalance(run)) return;
  const { ending } = run.attempt.charge;
  change({ method: undefined, message: undefined });
  const order = getOrder();
  // it was paid in another way
  if (!order || moneyOf(order).due === 0) return;
  // a tap on Cash stops it, too
  if (ending === "stop" && asksTooMuch(run, order)) {
    say("Another counter has changed what is due, so the card was not charged. Tap Card again.");
  }
  if (ending === "stop" || ending === "found") return;
  if (ending === "back" || ending === "lost") say("Payment cancelled.", true);
  else if (ending) showFailed(run);
  else if (recordOf(run.reply.body).ok === true) showCancelled();
  else {
    const refusal = run.problem ?? textOfRefusal(run);
    say(refusal || "Payment failed.", true);
    if (codeOf(run.reply) === "CARD_PAYMENT_ALREADY_IN_PROGRESS") showStarted();
    else if (!refusal) showFailed(run);
  }
}

function showCharged({ attempt, reply }: Run): void {
  const { amountCents, road } = attempt;
  const shown = getOrder();
  const payment = getPayment();
  if (!shown || !payment) return;
  const order = withCharge(shown, attempt);
  const { addonsDue } = figuresOf(shown, payment);
  const { due: rest, total } = figuresOf(order, { ...payment, method: "card" });
  change({
    method: undefined,
    message: undefined,
    change: 0,
    tender: nextTender(payment.tender),
    isSplitting: false,
    told: order,
  });
  const addons = rest > 0 ? 0 : addonsDue;
  const paid = paidBy(moneyOf(order));
  const amounts = { total, addons, paid, tendered: amountCents, change: 0, rest };
  showResult({ ...amounts, card: { tip: readTip(reply.body), isOnTerminal: road === "android" } });
}

/** The order's row learns a moment later what this device has just booked. */
function withCharge(order: TodayOrderRow, { charge, payment }: Run["attempt"]): TodayOrderRow {
  const details = { ...payment.paymentDetails, paymentIntentId: charge.intentId };
  if (isRecorded(order, details)) return order;
  return { ...order, ...payOrder(order, { tender: "card", details, at: currentTime() }) };
}
