import { afterAll, beforeAll, beforeEach, expect, vi } from "vitest";
import { SECOND } from "../../../base/time";
import { notedAt } from "../../outbox/journal";
import { readSettings } from "../../platform/settings";
import type { Run } from "./reader";
import { startCharge } from "./run";

const NEW = { isAtReader: false, linkedTo: "", isPaid: false, outOfOrder: "", isAnswerLost: false };

/** The card processor with one charge. What is out of order answers so, and has done nothing. */
export const cards = { ...NEW };

const ANSWERS: Record<string, (sent: string) => object> = {
  fastcardpay() {
    cards.isAtReader = true;
    return { ok: true, payment_intent: { id: "pi_1" } };
  },
  createpi: () => ({ ok: true, payment_intent: { id: "pi_1" } }),
  getpistatus: () =>
    cards.isPaid ? { status: "succeeded", tipCents: 200 } : { status: "requires_payment_method" },
  linkpitoorder(sent) {
    cards.linkedTo = JSON.parse(sent).orderId;
    return { ok: true };
  },
  cancelreaderaction() {
    cards.isAtReader = false;
    return { ok: true };
  },
};

/** Each test of a file begins with a new device and no charge, and time passes only by `until`. */
export function standInForCards(): void {
  const { fetch } = window;
  beforeAll(async () => {
    readSettings().cardFunctions = "https://cards.test/{function}";
    // a storage that opens takes real time
    await notedAt("");
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance", "Date"] });
  });
  beforeEach(() => {
    localStorage.clear();
    Object.assign(localStorage, { restaurantUid: "ann", restaurantBranch: "MAIN" });
    Object.assign(cards, NEW);
    vi.stubGlobal("fetch", async (address: string | URL, request: RequestInit) => {
      const { host, pathname } = new URL(address);
      if (host !== "cards.test") return fetch(address, request);
      const name = pathname.slice(1);
      const answer =
        name === cards.outOfOrder ? { ok: false, error: "BUSY" } : ANSWERS[name]!(`${request.body}`);
      if (cards.isAnswerLost) throw new TypeError("Failed to fetch");
      return Response.json(answer);
    });
  });
  afterAll(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
}

/** Asks for a card for the order of these names. */
export function chargeFor(order: string, ...names: string[]): Run {
  return startCharge({
    names: [order, ...names],
    displayNumber: "1",
    amountCents: 1000,
    payment: {
      clientOrderId: order,
      paymentStatus: "paid",
      paymentType: "card",
      paymentDetails: { amountReceived: 10 },
    },
    isTest: false,
    road: "cloud",
  });
}

/** Time passes until it is so. */
export const until = (is: () => unknown) =>
  expect
    .poll(async () => {
      await vi.advanceTimersByTimeAsync(SECOND);
      return is();
    })
    .toBeTruthy();
