import "./start";

import { firstText, readFlag, wordOf } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";
import { loadForSure, withLimit } from "../../base/wait";
import { isForGuests } from "../../services/devices/binding";
import { onMessage } from "../../services/frames/frames";
import { findVisitedBranch, getRestaurantContext, visitBranch } from "../../services/identity/context";
import { openJournal } from "../../services/outbox/journal";
import { listAttempts } from "../../services/payments/card/attempts";
import { prewarmTerminalDeviceSecret } from "../../services/payments/card/endpoints";
import { takeUpCharges } from "../../services/payments/card/run";
import { isPaymentTestModeEnabled, setPaymentTestModeOverride } from "../../services/payments/card/test-mode";
import { followServiceFees } from "../../services/payments/fee-settings";
import { keepPageWhile } from "../../services/platform/start-anew";
import { startPrinting } from "../../services/printing/thermal-printer";
import { startSignIn } from "../../services/sign-in/sign-in";
import { fitToWindow } from "../../ui/fit";
import { whenUntouched } from "../../ui/untouched";
import { followCharges, showChargeAgain } from "./card/dispatch";
import { leavePayment } from "./leave";
import { hideResult } from "./result";
import { drawNow, getOrder, isShown, onDraw, say, showOrder, takeNewFees, useOrders } from "./state";
import { drawPayment } from "./view";

const root = document.body.appendChild(document.createElement("div"));
Object.assign(root, { id: "app-root", className: "payment-screen" });
fitToWindow(root);

if (parent !== window) {
  onMessage(() => [parent], {
    "zuriz-ivere:payment:reinit": (order) => {
      const wasTest = isPaymentTestModeEnabled();
      setPaymentTestModeOverride(order.testMode);
      // told once more while it stands there: what was tendered for it stays, and the change that somebody counts
      if (isShown(order)) takeNewFees();
      else {
        hideResult();
        showOrder(order);
        showChargeAgain();
        prewarmTerminalDeviceSecret();
      }
      drawNow();
      if (isPaymentTestModeEnabled() === wasTest) return;
      say(
        wasTest
          ? "Live payment mode restored (live terminal endpoints)."
          : "TEST MODE: routing Card flow to CardPointe test endpoints.",
      );
    },
    "zuriz-ivere:payment:back": leavePayment,
  });
}

/** In a frame the screen around it is the counter, and nothing of one is loaded. */
const alone = parent === window ? loadForSure(() => import("./alone")) : undefined;

startSignIn({
  element: root,
  login: { title: "Payment", subtitle: "Sign in to take payments", footer: "Corvanta · Point of sale" },
  device: "registered",
  onSignedIn: () => void start(),
});

async function start(): Promise<void> {
  onDraw(() => drawPayment(root));
  const address = new URLSearchParams(location.search);
  const asked = alone ? firstText(address.get("branchCode"), address.get("branch")) : "";
  const isOurs = asked === "" || visitBranch(asked);
  startPrinting();
  openJournal();
  prewarmTerminalDeviceSecret();
  // what this device knew before may be old
  const areFeesKnown = new Promise<void>((resolve) => {
    followServiceFees(getRestaurantContext().branch, (isFirstNews) => {
      if (isFirstNews) takeNewFees();
      resolve();
    });
  });
  followCharges();
  const testMode = wordOf(address.get("testMode"));
  if (/^(1|true|yes|on|0|false|no|off)$/.test(testMode)) setPaymentTestModeOverride(readFlag(testMode));
  const named = ["orderId", "orderNumber"].map((name) => [name, address.get(name) ?? ""] as const);
  if (named.some(([, value]) => value !== "")) showOrder(Object.fromEntries(named));
  if (!isOurs) {
    // elsewhere the same number is another guest's
    say("Branch mismatch for this account.", true);
    return;
  }
  if (alone) {
    leaveForNextGuest();
    // what was typed or split goes with the page, and the next tap would take the whole bill from one of three guests
    keepPageWhile(() => getOrder() !== undefined);
    // this device may never have heard of those of another branch
    if (findVisitedBranch()) await withLimit(areFeesKnown, 5 * SECOND).catch(() => undefined);
    return (await alone).startAlone(getRestaurantContext());
  }
  await takeOrdersOfShell();
  takeUpCharges();
}

/**
 * Who has gone to the counter with his number leaves the menu to others, but no card that may pay at this moment: the reader
 * gives up after the same time, and takes one until it has let go.
 */
function leaveForNextGuest(): void {
  whenUntouched(2 * MINUTE, () => {
    const isCardAwaited = listAttempts().some(({ charge }) => !charge.end && !charge.isUnclear);
    if (isForGuests() && !isCardAwaited) leavePayment();
    return undefined;
  });
}

/** The shell has its orders as soon as the device's store is read, and set right after a power cut. */
async function takeOrdersOfShell(): Promise<void> {
  for (;;) {
    const orders = parent.__psV2TodayOrdersStore;
    if (orders) {
      useOrders(orders, parent);
      return;
    }
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}
