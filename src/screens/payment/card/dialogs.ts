/*
 * Draws the dialogs for the states of a card charge and finds the words for one that was refused.
 * The caller picks the dialog; each reads what it needs from the run's attempt and reply and hands
 * the result to showDialog or showLines. Nothing is kept here between calls. Only the prompt
 * reaches back to the charge, by its Back button; the others just inform.
 */
import { html, svg } from "lit-html";
import { moneyText } from "../../../base/money";
import { firstText, recordOf, textOf } from "../../../base/text";
import { codeOf, type Run } from "../../../services/payments/card/reader";
import { endCharge } from "../../../services/payments/card/run";
import { cardpointTestConfigMissingFields } from "../../../services/payments/card/test-mode";
import { showDialog, showLines } from "../result";

/** What a cashier reads of a card payment: each with a sentence that says what to do next. */

const ASKED = {
  cloud: "Please insert, tap, or swipe the card on the reader.",
  android: "Swipe / Insert / Tap card on reader now.",
};

/**
 * The inner shapes need the svg tag of lit: parsed as html they would be unknown elements and draw
 * nothing. The template never changes, so one is enough for every prompt.
 */
const CARD_AT_READER = html`<svg class="pay-reader" viewBox="160 0 336 176" aria-hidden="true">
  ${svg`<rect class="body" x="176" y="8" width="104" height="160" rx="16" />
    <rect x="192" y="26" width="72" height="46" rx="6" />
    <path d="M200 94h8 M224 94h8 M248 94h8 M200 116h8 M224 116h8 M248 116h8 M200 138h8 M224 138h8 M248 138h8" />
    <path d="M296 66c8 14 8 30 0 44 M312 56c12 20 12 44 0 64 M328 46c16 26 16 58 0 84" />
    <rect x="352" y="48" width="128" height="82" rx="10" /><path d="M352 74h128 M368 108h30" />`}
</svg>`;

/**
 * Back asks for the end of the charge but does not take the dialog down itself. What onGone does
 * is up to the caller; it is passed on as it is.
 */
export function showPrompt(run: Run, onGone: () => void): void {
  // An android run without an intentId is still connecting, and only with one does it ask for the
  // card. On the cloud road the guest is asked at once.
  const { road, amountCents, charge } = run.attempt;
  const back = () => endCharge(run, "back");
  // the guest would swipe in vain
  const isConnecting = road === "android" && !charge.intentId;
  showDialog(
    html`<section class="pay-dialog pay-card" role="dialog" aria-modal="true" aria-labelledby="payDialogTitle">
    <header>
      <h2 id="payDialogTitle">Card payment</h2>
      <button id="payDialogClose" type="button" @click=${back}>Back</button>
    </header>
    <dl>
      <dt>AMOUNT</dt><dd class="pay-amount ui-number">${moneyText(amountCents)}</dd>
      <dt>STATUS</dt><dd>${isConnecting ? "Connecting card reader…" : ASKED[road]}</dd>
    </dl>
    ${CARD_AT_READER}
  </section>`,
    onGone,
  );
}

/**
 * An ending of "lost" means that the line broke while the reader was being started; anything else
 * is a charge whose result is still awaited. Neither dialog offers another try, since the card may
 * yet be charged.
 */
export function showUnclear({ attempt: { charge } }: Run): void {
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

/** Somebody pressed cancel at the reader. */
export function showCancelled(): void {
  // The look is that of a failure and the text invites another try, unlike showStarted below,
  // where a payment may still come through.
  showLines("Payment cancelled", "failed", "Back", [
    { key: "STATUS", text: "CANCELED" },
    {
      key: "TIP",
      text: "If you did not cancel on the reader, press Back to reset the reader and try again.",
    },
  ]);
}

/** By another till, perhaps. */
export function showStarted(): void {
  showLines("Payment already started", "unclear", "OK", [
    { key: "STATUS", text: "PROCESSING" },
    {
      key: "TIP",
      text: "This order already has a card payment in progress. Do NOT charge again yet. Wait a few seconds, then reopen the order and confirm the payment result.",
    },
  ]);
}

/**
 * Call it only for a charge that is known to have taken nothing, because the tip says so in plain
 * words.
 */
export function showFailed({ reply, problem, attempt: { road, charge } }: Run): void {
  const { code, declineCode, message } = recordOf(recordOf(reply.body).lastPaymentError);
  // A timeout on the android road gets its own reason, which goes before any problem or message of
  // the run. On the cloud road a timeout shows those, the problem first.
  const isSilent = road === "android" && charge.ending === "timeout";
  const silence = "Reader timed out. Make sure the M2 reader is connected via USB/OTG and powered.";
  // After a decline the same card would hardly do better, so another one is suggested; every other
  // failure may be tried again as it was.
  const next = charge.ending === "declined" ? "Try another card" : "Try again";
  showLines("Payment failed", "failed", "Back", [
    { key: "STATUS", text: "FAILED" },
    { key: "REASON", text: isSilent ? silence : firstText(problem, message) },
    { key: "CODE", text: firstText(code, declineCode).toUpperCase() },
    { key: "TIP", text: `Nothing was charged. ${next}, or take cash.` },
  ]);
}

/** Why a charge did not begin, and what to do about it. Empty for what no text is known for. */
export function textOfRefusal({ reply, attempt: { orderId } }: Run): string {
  const details = recordOf(reply.body);
  // Amounts in a reply are unchecked: 50 reads as $0.50, and a missing one as zero instead of NaN.
  const money = (value: unknown) => moneyText(Number(value) || 0);
  switch (codeOf(reply)) {
    case "DEVICE_SECRET_INVALID":
    case "DEVICE_SECRET_NOT_SET":
    case "DEVICE_NOT_REGISTERED_IN_BRANCH":
      return "Device auth error. Open register, login, run Device Setup, then retry.";
    case "UNKNOWN_DEVICE_BRANCH":
    case "DEVICE_BRANCH_MISMATCH":
      return "Device/branch mismatch. Open register, login, run Device Setup, then retry.";
    case "TEST_CARDPOINT_ENDPOINT_NOT_CONFIGURED":
      // Which of the two endpoints is named depends on the attempt: one with an orderId uses the
      // first, one without it the second.
      return `CardPointe test endpoint is not configured (${orderId ? "createAndProcessPi" : "fastCardPay"}).`;
    case "CARDPOINT_TEST_CONFIG_REQUIRED": {
      const { missingFields } = details;
      // The reply's own list goes first, even if it is empty; only without a list is this device's
      // configuration asked. Blank names are dropped, and if none is left the sentence ends
      // without a colon.
      const named = Array.isArray(missingFields) ? missingFields : cardpointTestConfigMissingFields();
      const missing = named.map(textOf).filter((name) => name !== "");
      return `Complete CardPointe Test config${missing.length > 0 ? `: ${missing.join(", ")}` : ""}.`;
    }
    case "NO_NETWORK":
      return "This device has no network, so no card was charged. Take cash, or try again once it is back.";
    case "AMOUNT_BELOW_MIN":
      return `Minimum card amount is ${money(details.minCardCents)}.`;
    case "AMOUNT_EXCEEDS_BALANCE_DUE":
      return `Card amount cannot exceed remaining due ${money(details.balanceDueCents)}.`;
    case "CARD_PAYMENT_ALREADY_IN_PROGRESS":
      return "A card payment for this order is already in progress.";
    default:
      // An empty answer leaves it to the caller to show the failure some other way.
      return "";
  }
}
