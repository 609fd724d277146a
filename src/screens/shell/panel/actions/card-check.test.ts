/*
 * Runs the card check against a made-up cloud that answers by order id, and compares the final
 * text and the number of questions asked. A second test sorts orders by their traces of a card
 * payment.
 */
import { expect, test } from "vitest";
import { type CheckAnswer, isStripeRelatedPanelOrder, runCardCheck } from "./card-check";

const answers: Record<string, CheckAnswer> = {
  fixed: { reconciled: true },
  known: { reason: "already_paid" },
  open: { reason: "no_stripe_reference" },
};

// In the third row the selected order is also among today's and is asked for once: 2 questions,
// not 3. In the last, "silent" ends the check after 1, so today's two are not asked for.
test.each<[selected: string, today: string[], text: string | undefined, asked: number]>([
  ["", [], undefined, 0],
  [
    "open",
    [],
    "Selected order still unpaid (no_stripe_reference). Stripe check done: checked 1, fixed 0, already paid 0, still unpaid 1.",
    1,
  ],
  [
    "fixed",
    ["fixed", "known"],
    "Selected order: fixed to paid. Stripe check done: checked 2, fixed 1, already paid 1, still unpaid 0.",
    2,
  ],
  [
    "",
    ["open", "refused", "open"],
    "Stripe check done: checked 3, fixed 0, already paid 0, still unpaid 2, failed 1.",
    3,
  ],
  [
    "silent",
    ["open", "open"],
    "Stripe check done: checked 1, fixed 0, already paid 0, still unpaid 0, failed 1. The cloud does not answer.",
    1,
  ],
])("selected %j, today %j", async (selected, today, text, count) => {
  const asked: unknown[] = [];
  const result = await runCardCheck({
    selected: selected ? { orderId: selected } : undefined,
    today,
    async ask({ orderId = "" }) {
      asked.push(orderId);
      const answer = answers[orderId];
      // The id becomes the error's message: "refused" counts as one failure and the check goes on,
      // "silent" reads as unreachable below.
      if (!answer) throw new Error(orderId);
      return answer;
    },
    isUnreachable: (error) => (error as Error).message === "silent",
    onProgress: () => {},
  });
  expect([result?.text, asked.length]).toEqual([text, count]);
});

test("a card can have paid what has any trace of one", () => {
  // The last one has a payment id, but cash_1 does not begin with pi_.
  const orders = [
    { paymentProvider: "Stripe" },
    { payments: [{ terminalRef: "pi_1" }] },
    { paymentsV2: [{ id: "pi_1" }] },
    { payments: [{ paymentId: "cash_1" }], paymentProvider: "" },
  ];
  expect(orders.map(isStripeRelatedPanelOrder)).toEqual([true, true, true, false]);
});
