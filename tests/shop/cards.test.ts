/*
 * Plays a random day at the shop's tills and checks that card money and orders agree. The test
 * draws a step and a device, lets the clock run for a while, and repeats this 20 to 80 times or
 * so. Steps that deal with a bill find it through `pickUnpaid`, act through the till's `counter`,
 * and tell the shop's log what happened. Faults gather in `shop.faults`, both from the check after
 * each step and from the comparison with the cloud at the end, and the test passes only if that
 * list is empty.
 */
import { expect, test } from "vitest";
import { createRandom } from "../../local/demo/random";
import { moneyText, toCents } from "../../src/base/money";
import { MINUTE, SECOND } from "../../src/base/time";
import type { TodayOrderRow } from "../../src/services/orders/today";
import type { Device, Till } from "./browser/device";
import { checkPayments } from "./checks/boards";
import { boardOf, ordersInCloud } from "./checks/words";
import { begin, NOON, type Run } from "./day";
import { seeds } from "./seeds";
import * as failures from "./steps/failures";
import * as staff from "./steps/staff";

/** Guests pay by card while everything fails around them. Each order is paid at the till that took it. */

type Step = (run: Run, device: Device) => void | Promise<void>;

/**
 * A step is drawn from this list, so its share of the entries sets how often it comes up: 5 of 21
 * ask for a card, and 6 of 21 deal with one at a reader.
 */
const STEPS: Step[] = [
  staff.takeOrder,
  staff.takeOrder,
  ...Array<Step>(5).fill(payByCard),
  ...Array<Step>(6).fill(holdCard),
  addDish,
  goBack,
  payInCash,
  failures.loseNetwork,
  failures.losePower,
  failures.haveTrouble,
  failures.fillStorage,
  restart,
];

test.each(seeds(30, [630, 1256, 41352, 43606]))(
  "a guest is charged once, and the charge stands on the order, seed %i",
  async (seed) => {
    // Steps, devices and waits all draw from this one generator. One more draw anywhere shifts
    // those that follow, and a seed then plays a different day.
    const random = createRandom(seed);
    const run = await begin(random, { start: NOON, clockErrors: [0, 0] });
    const { shop } = run;
    await shop.clock.turn(SECOND);
    for (let count = random.whole(20, 80); count > 0; count--) {
      await random.pick(STEPS)(run, random.pick(shop.devices));
      // The upper bound is drawn first, so short waits are frequent and steps often fall into the
      // middle of a payment.
      await shop.clock.turn(random.whole(0, random.pick([SECOND, 10 * SECOND, 2 * MINUTE])));
      checkPayments(shop);
    }
    // nobody stands at a reader any more, and what waited has been sent
    await shop.clock.turn(30 * MINUTE);
    const orders = ordersInCloud(shop);
    const charged = shop.cloud.charges().filter(({ status }) => status === "succeeded");
    for (const { id, amountCents } of charged) {
      // Counts payments, not orders: a charge booked twice on one order gives 2 and is a fault,
      // just like one that stands nowhere and gives 0.
      const found = orders.flatMap(({ payments = [] }) =>
        payments.filter(({ paymentId }) => paymentId === id),
      );
      if (found.length !== 1)
        shop.fault("a guest", `paid ${moneyText(amountCents)} (${id}) for ${found.length} orders`);
    }
    for (const { clientOrderId, payments = [], total = 0, paymentStatus } of orders) {
      // Each amount becomes cents before it is added. With a total of 1500, payments of 1000 and
      // 500 are right, 1600 is a fault, and 1000 alone is right unless the order is called paid.
      const paid = payments.reduce((sum, { amount = 0 }) => sum + toCents(amount), 0);
      // what was added after a card had paid is still due
      const isRight = paid < toCents(total) ? paymentStatus !== "paid" : paid === toCents(total);
      if (!isRight) {
        shop.fault(
          "the cloud",
          `has ${clientOrderId} ${paymentStatus}, ${moneyText(paid)} of ${moneyText(toCents(total))}`,
        );
      }
    }
    expect(shop.faults, `${shop.lines.join("\n")}\n`).toEqual([]);
  },
);

/** The guest wants something more, perhaps while a card is at the reader. */
function addDish(run: Run, device: Device): void {
  const { till, row } = pickUnpaid(run, device) ?? {};
  const order = run.book.find(({ id }) => id === row?.clientOrderId);
  if (till && row && order) staff.editLine(run, till, { row, order });
}

/** The whole of what the till shows as due. */
async function payByCard(run: Run, device: Device): Promise<void> {
  const { shop } = run;
  const { till, row, due } = pickUnpaid(run, device) ?? {};
  if (!till || !row || !due) return;
  const name = `${row.clientOrderId}, ${moneyText(due)}`;
  // Not awaited, so the step ends at once and others can come between while the card is asked for.
  // A refusal is only told, not counted as a fault.
  till.counter
    .payByCard(row, () => dueOf(till, row))
    .then(
      (isStarted) =>
        shop.tell(device.name, isStarted ? `asks for a card for ${name}` : `may not charge ${name} now`),
      (error) => shop.tell(device.name, `charges nothing for ${name}: ${error.message}`),
    );
}

/**
 * Compares devices, not tills, so an order is still found after the till that took it was
 * reloaded. One row is drawn before its amount is looked at: if it has less than 50 cents due, the
 * step does nothing.
 */
function pickUnpaid({ random, shop, book, lastTaps }: Run, device: Device) {
  const till = pickTill(device, shop.clock.now());
  const mine = book.filter(({ taken }) => taken.till.device === device).map(({ id }) => id);
  const row =
    till && random.pick(boardOf(till).filter(({ clientOrderId = "" }) => mine.includes(clientOrderId)));
  const due = row?.balanceDueCents ?? row?.totalCents ?? 0;
  if (!till || !row || due < 50) return undefined;
  lastTaps.set(device, { at: shop.clock.now(), till });
  return { till, row, due };
}

function goBack(run: Run, device: Device): void {
  const { till, row } = pickUnpaid(run, device) ?? {};
  if (till && row && till.counter.leaveCard(row))
    run.shop.tell(device.name, `goes back from ${row.clientOrderId}`);
}

/** All that is still due, when the cashier has looked for what a card has paid. */
function payInCash(run: Run, device: Device): void {
  const { till, row } = pickUnpaid(run, device) ?? {};
  if (!till || !row) return;
  const { clientOrderId = "" } = row;
  const id = `cash_${++run.lastNumber}`;
  // Runs only after the counter has answered, and the order may have changed by then. So the
  // amount is read anew: if a card has paid all 2000 cents meanwhile, 0 is due and no cash is
  // taken.
  const take = () => {
    const cents = dueOf(till, row);
    if (cents <= 0 || !till.counter.isFreeForCash(row)) return;
    till.counter.payOrder(rowNow(till, row), { id, tender: "cash", cents });
    run.shop.tell(device.name, `takes ${moneyText(cents)} in cash for ${clientOrderId}`);
    run.lastTaps.set(device, { at: run.shop.clock.now(), till });
  };
  const say = (error: Error) => run.shop.tell(device.name, `takes no cash: ${error.message}`);
  till.counter
    .mayTakeCash(row)
    .then((isFree) => isFree && take())
    .catch(say);
}

/** The guest at the reader pays, and sometimes another card is refused first. */
async function holdCard({ random, shop }: Run, device: Device): Promise<void> {
  const charge = shop.cloud
    .charges()
    .find(({ deviceId, isAtReader }) => isAtReader && deviceId === device.name);
  if (!charge) return;
  if (random.chance(0.2)) {
    shop.tell(device.name, `refuses a card (${charge.id})`);
    return shop.cloud.declineCard(charge.id);
  }
  shop.tell(device.name, `is paid ${moneyText(charge.amountCents)} by card (${charge.id})`);
  await shop.cloud.tapCard(charge.id);
}

const rowNow = (till: Till, row: TodayOrderRow) =>
  boardOf(till).find(({ clientOrderId }) => clientOrderId === row.clientOrderId) ?? row;

/**
 * A balance of 0 counts as nothing due. Only a row without a balance falls back on its total.
 */
function dueOf(till: Till, row: TodayOrderRow): number {
  const { balanceDueCents, totalCents = 0 } = rowNow(till, row);
  return balanceDueCents ?? totalCents;
}

function restart(run: Run, device: Device): void {
  const till = pickTill(device, run.shop.clock.now());
  if (!till) return;
  run.shop.tell(device.name, "is reloaded");
  device.closeTill(till);
  failures.openTill(run, device);
}

function pickTill({ tills }: Device, now: number): Till | undefined {
  // A till counts once it has its orders, and again from the very moment its freeze ends.
  return tills.find(({ shell, frozenUntil }) => shell.findOrders() && frozenUntil <= now);
}
