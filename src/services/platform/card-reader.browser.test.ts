/*
 * Sends requests from real iframes through the relay to a stubbed reader and reads what comes
 * back. The relay is told of one frame only; the other stands for a window it must not listen to.
 * A request leaves a frame as a message, reaches the reader in the top window, and its result or
 * error returns to that frame. The relay starts before each test and stops after it, so no earlier
 * listener answers a later request.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type CardReader, relayCardReader } from "./card-reader";

let stop: () => void;
let framed: HTMLIFrameElement;
let stranger: HTMLIFrameElement;

beforeEach(() => {
  framed = document.body.appendChild(document.createElement("iframe"));
  stranger = document.body.appendChild(document.createElement("iframe"));
  stop = relayCardReader(() => [framed.contentWindow]);
});

afterEach(() => {
  stop();
  vi.unstubAllGlobals();
});

/** Sends a request from within the frame; the list fills with what comes back. */
function ask(frame: HTMLIFrameElement, request: object): unknown[] {
  // An iframe without an address has the page's origin, so its `eval` can be called. Code run
  // there posts with the frame as the message's source; a direct call from here would name the
  // test's own window.
  const inside = frame.contentWindow as Window & { eval(code: string): void };
  const answers: unknown[] = [];
  inside.addEventListener("message", ({ data }) => answers.push(data));
  inside.eval(`parent.postMessage(${JSON.stringify(request)}, "*")`);
  return answers;
}

const PAY = "zuriz-ivere:m2-bridge:pay";
const CANCEL = "zuriz-ivere:m2-bridge:cancel";

// Each row holds the reader, the request and the answer without its `reqId`. With only
// `startPayment` present, `payOnReader` falls through to it, and 500 cents come back inside `got`.
// An answer of undefined becomes an empty object.
test.each<[string, Partial<CardReader> | undefined, string, object]>([
  ["is missing", undefined, PAY, { type: `${PAY}:error`, error: "M2 plugin not available on this device." }],
  [
    "has another name for paying",
    { startPayment: async (payment) => ({ got: payment }) },
    PAY,
    { type: `${PAY}:result`, data: { got: { amountCents: 500 } } },
  ],
  ["answers nothing", { cancel: async () => undefined }, CANCEL, { type: `${CANCEL}:result`, data: {} }],
  [
    "cannot cancel",
    { pay: async () => 1 },
    CANCEL,
    { type: `${CANCEL}:error`, error: "cancel() not supported by plugin" },
  ],
  [
    "fails",
    { pay: () => Promise.reject("Card declined") },
    PAY,
    { type: `${PAY}:error`, error: "Card declined" },
  ],
])("a frame hears of a reader that %s", async (_, reader, type, answer) => {
  vi.stubGlobal("StripeTerminalM2Bridge", reader);
  const answers = ask(framed, { type, reqId: "m2_1", payload: { amountCents: 500 } });
  await expect.poll(() => answers).toEqual([{ reqId: "m2_1", ...answer }]);
});

test("a window that is no frame of the shell cannot charge a card", async () => {
  const pay = vi.fn(async () => ({ approved: true }));
  vi.stubGlobal("StripeTerminalM2Bridge", { pay });
  // The stranger asks first, so its request is already waiting when the second one is posted. Once
  // that is answered, an empty list here means refused, not merely late.
  const unheard = ask(stranger, { type: PAY, reqId: "m2_1", payload: {} });
  const heard = ask(framed, { type: PAY, reqId: "m2_2", payload: {} });
  await expect.poll(() => heard).toHaveLength(1);
  expect(pay).toHaveBeenCalledOnce();
  expect(unheard).toEqual([]);
});
