import { messageOf, textOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { delay, withLimit } from "../../../base/wait";
import { callFunction } from "../../cloud/client";
import type { CloudFunctions } from "../../cloud/rules/functions";
import { getReaderBinding, getStoredDeviceId } from "../../devices/binding";
import { refreshReaderBinding } from "../../devices/reader-binding";
import { isEditWaiting } from "../../orders/edits/waiting-edit";
import type { CloudOrderId } from "../../orders/rules/order-document";
import { isOnAndroid } from "../../platform/android";
import { askReader, findCardReader } from "../../platform/card-reader";
import { isInAndroidApp } from "../../platform/host";
import { readPay, readPayIntent, readPayProblem } from "../rules/card/answers";
import { cloudIdAmong } from "./names";
import { type Answer, askForStatus, type Reader, type Run } from "./reader";

/** On the terminal's own reader no card is taken before `pay`, and none after it has ended. */
interface Paying {
  answer?: Answer;
  isTold?: boolean;
}

const paying = new Map<string, Paying>();

/**
 * Whether this device has a card reader of its own. A plain browser on Android has none: its cards go to the reader that the
 * cloud drives. In a frame of the app the shell is asked, and says so when its reader is missing.
 */
export function hasOwnReader(): boolean {
  return isOnAndroid() && (findCardReader() !== undefined || (parent !== window && isInAndroidApp()));
}

export const androidReader: Reader = {
  async start(run, isSearch, onNews) {
    // the charge was on record before the reader heard of it
    if (isSearch) return { event: "refused" };
    try {
      const orderId = await waitForCloudId(run);
      const { amountCents, branch } = run.attempt;
      const [{ deviceId, secret, intent }] = await Promise.all([
        withLimit(prepare(run, orderId), 30 * SECOND),
        // with what the device knows of its reader it can mostly pay, too
        withLimit(refreshReaderBinding(branch), 5 * SECOND).catch(() => undefined),
      ]);
      const payment = {
        connectionToken: secret,
        ...intent,
        orderId,
        deviceId,
        currency: "usd",
        transport: "usb",
        amountCents,
        baseAmountCents: amountCents,
        tipCents: 0,
        ...getReaderBinding(),
      };
      const state: Paying = {};
      paying.set(run.attempt.key, state);
      void askReader("pay", payment)
        .then(
          (answer): [Answer, string] => [
            { event: readPay(answer), intentId: readPayIntent(answer) },
            readPayProblem(answer),
          ],
          async (error): Promise<[Answer, string]> => {
            // the reader may go on, and take a card that nobody asks for any more
            if (!run.attempt.charge.ending) await cancelOnReader();
            return [{ event: "declined" }, messageOf(error)];
          },
        )
        .then(([answer, problem]) => {
          if (answer.event === "declined") run.problem = problem;
          state.answer = answer;
          onNews();
        });
      return { event: "started", intentId: intent.paymentIntentId };
    } catch (error) {
      run.problem = messageOf(error);
      return { event: "refused" };
    }
  },

  async ask(run) {
    const state = paying.get(run.attempt.key);
    // what the reader said counts once; from then on the cloud is asked
    if (!state || state.isTold) return askForStatus(run);
    if (!state.answer) return { event: "waits" };
    state.isTold = true;
    return state.answer;
  },

  async cancel(run) {
    const state = paying.get(run.attempt.key);
    if (state?.answer) return { event: "released" };
    const isTaken = await cancelOnReader();
    if (state) {
      for (let waited = 0; !state.answer && waited < 5; waited++) await delay(SECOND);
      return { event: state.answer ? "released" : "held" };
    }
    // the reader answers nobody any more: after its own time it takes no card
    if (!isTaken) await delay(60 * SECOND);
    return { event: "released" };
  },
};

/** Asks the reader to stop, and answers whether it has heard that. */
function cancelOnReader(): Promise<boolean> {
  return withLimit(askReader("cancel", {}), 15 * SECOND).then(
    () => true,
    () => false,
  );
}

async function waitForCloudId(run: Run): Promise<CloudOrderId> {
  for (let waited = 0; waited < 30; waited++) {
    // nobody wants this charge any more, and the reader need not light up for it
    if (run.attempt.charge.ending) throw new Error("Payment cancelled.");
    const id = cloudIdAmong(run.attempt.names);
    if (id && !isEditWaiting(run.attempt.names)) return id;
    await delay(400);
  }
  throw new Error("Order is still syncing. Please try again in a few seconds.");
}

async function prepare({ attempt: { amountCents, key } }: Run, orderId: CloudOrderId) {
  const deviceId = getStoredDeviceId();
  const [{ secret }, intent] = await Promise.all([
    callFunction("createM2ConnectionToken", { deviceId }),
    callFunction("createM2PaymentIntent", {
      orderId,
      amountCents,
      currency: "usd",
      deviceId,
      idempotencyKey: key,
    }),
  ]);
  if (textOf(secret) === "") throw new Error("Failed to create reader token.");
  if (!intent.clientSecret || !intent.paymentIntentId) throw new Error("Failed to prepare card payment.");
  const { clientSecret, paymentIntentId }: ReturnType<CloudFunctions["createM2PaymentIntent"]> = intent;
  return { deviceId, secret, intent: { clientSecret, paymentIntentId } };
}
