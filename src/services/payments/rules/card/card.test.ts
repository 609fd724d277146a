/*
 * Checks how answers about a card are read into events, how those events move a charge towards its
 * end, and when a tap on Card or Cash may go ahead. Tables from `cases.json` supply lives, taps,
 * starts and answers with their expected outcomes. The last test plays random events against a
 * small model of the cloud and compares the charge's end with what that model knows.
 */
import { expect, test } from "vitest";
import { readPay, readPayIntent, readStart, readStatus, readTip } from "./answers";
import cases from "./cases.json";
import { afterEvent, type Charge, type ChargeEvent, foundCharge, newCharge, shownOf } from "./charge";
import { checkTap, type OpenCharge, type Tap } from "./tap";

test.each(cases.lives)("$name", ({ steps, found, ending }) => {
  let charge = found ? foundCharge((found as { intentId?: string }).intentId) : newCharge();
  // Each step holds an event, the request that must follow and what the cashier then sees, so the
  // whole path is compared at once.
  const seen = steps.map(([event]) => {
    charge = afterEvent(charge, event as ChargeEvent, event === "started" ? "pi_1" : undefined);
    return [event, charge.next, shownOf(charge)];
  });
  expect(seen).toEqual(steps);
  if (ending) expect(charge.ending).toBe(ending);
});

test.each(cases.taps)("$name", ({ tender, order, open, answer, settled }) => {
  const tap = { tender, names: [order] } as Tap;
  const charges = open.map(({ order, ...charge }) => {
    // The key alone counts as accepted, whatever its value. `next` only completes the type, as
    // `checkTap` does not read it.
    const isAccepted = "isAccepted" in charge;
    return { names: [order], isAccepted, charge: { next: "ask", ...charge } } as OpenCharge;
  });
  expect(checkTap(tap, charges)).toBe(answer);
  if (settled) expect(checkTap(tap, charges, true)).toBe(settled);
});

test.each(cases.starts)("a start: $name", ({ answer, start, find }) => {
  expect([readStart(answer).event, readStart(answer, true).event]).toEqual([start, find]);
});

test("what the card processor and the reader say", () => {
  for (const { status, event } of cases.statuses) expect(readStatus(status)).toBe(event);
  for (const { pay, event } of cases.readers) expect(readPay(pay)).toBe(event);
  expect(['{"approved":true}', "succeeded", "oops"].map(readPay)).toEqual([
    "succeeded",
    "succeeded",
    "declined",
  ]);
  // The third has no tip field above 0, so it is what was paid less the net: 2300 - 2000 = 300.
  const tips = [
    { tipCents: 300, amount: 2000 },
    { tipCents: 0, charge: { amount_details: { tip: 300 } } },
    { tipCents: 0, amount: 2300, netCents: 2000 },
    { tipCents: 0, amount: 2000, netCents: 2000 },
  ].map(readTip);
  expect(tips).toEqual([300, 300, 300, 0]);
});

test("a terminal's payment goes by the charge that its app has made", () => {
  const asked = afterEvent(newCharge(), "started", "pi_1");
  const [own, other] = ["{}", '{"payment_intent_id":"pi_2"}'].map((answer) =>
    afterEvent(asked, "succeeded", readPayIntent(answer)),
  );
  expect([own?.intentId, other?.intentId]).toEqual(["pi_1", "pi_2"]);
});

/** A reader and a guest that do what they like, and a network that loses any answer. */
test("whatever happens in whatever order, a guest who was charged is never told otherwise, and every charge ends", () => {
  const outside: ChargeEvent[] = ["back", "timeout", "stop"];
  for (let seed = 1; seed <= 20_000; seed++) {
    const random = randomOf(seed);
    const cloud = { exists: false, isAtReader: false, isPaid: false };
    let charge: Charge = newCharge();
    for (let step = 0; !charge.end; step++) {
      expect(step).toBeLessThan(60);
      // From step 31 on no answer is lost and nobody interferes, so the charge has to end within
      // the limit of 60.
      const isQuiet = step > 30;
      if (!isQuiet && random() < 0.2) {
        charge = afterEvent(charge, outside[Math.floor(random() * outside.length)] as ChargeEvent);
        continue;
      }
      // This comes before the request is answered, so a cancel can arrive just after the guest has
      // paid.
      if (cloud.isAtReader && random() < 0.2) Object.assign(cloud, { isPaid: true, isAtReader: false });
      const isLost = !isQuiet && random() < 0.4;
      // Half of the lost answers still did their work in the cloud, which the charge cannot tell.
      const isReached = !isLost || random() < 0.5;
      charge = afterEvent(charge, answer(charge, cloud, isReached, isLost), "pi_1");
      if (step > 40 && !charge.ending) charge = afterEvent(charge, "timeout");
    }
    expect(charge.end, `seed ${seed}`).toBe(cloud.isPaid ? "charged" : "none");
    expect(cloud.isAtReader, `seed ${seed}: no card can be taken any more`).toBe(false);
  }
});

interface Cloud {
  exists: boolean;
  isAtReader: boolean;
  isPaid: boolean;
}

function answer({ next }: Charge, cloud: Cloud, isReached: boolean, isLost: boolean): ChargeEvent {
  if (next === "start" || next === "find") {
    // A search that finds nothing creates the charge without showing it at the reader, so no card
    // can be taken for it.
    if (isReached && !cloud.exists) Object.assign(cloud, { exists: true, isAtReader: next === "start" });
    return isLost ? "lost" : "started";
  }
  if (next === "cancel") {
    if (isReached) cloud.isAtReader = false;
    return isLost ? "held" : "released";
  }
  if (isLost) return "unknown";
  return cloud.isPaid ? "succeeded" : "waits";
}

function randomOf(seed: number) {
  // The seed must not be 0, or the state would stay 0. Results lie strictly between 0 and 1, so an
  // index made from them stays in range, and a failing seed can be replayed.
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
