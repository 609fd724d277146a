/*
 * Compares the cloud's payouts with the booked ones, then each till's report with sums worked out
 * from the book. The cloud's orders supply only the allowances: how many cents rounding may hide,
 * and which cash the figures leave out. The reports are asked for first and compared once the
 * clock has turned.
 */
import { centsOf, moneyText, toCents } from "../../../src/base/money";
import { DAY, dateText } from "../../../src/base/time";
import type { ReportOrder } from "../../../src/screens/reports/figures/dates";
import type { Figures } from "../../../src/screens/reports/figures/summary";
import { drawerGapsOf } from "../../../src/screens/reports/figures/test-drawer";
import { rangeOf } from "../../../src/screens/reports/run";
import { type BookedPayout, sumOf } from "../book";
import { BRANCH } from "../cloud/cloud";
import { NOON, type Run } from "../day";
import { compare, ordersInCloud, tillsOf } from "./words";

/** At night each till's report says what staff have put into the drawers and taken by card, or names what it leaves out. */
export async function checkReports({ shop, book, payouts }: Run): Promise<void> {
  const recorded = shop.cloud.find({ collection: `branches/${BRANCH}/payouts` }).map(({ fields }) => fields);
  const nameOf = ({ note, cents }: BookedPayout) => `${note} ${moneyText(cents)}`;
  const found = recorded.map(({ note, amount }) => `${note} ${moneyText(centsOf(amount))}`);
  // A payout that was never confirmed may still have been recorded, so it is expected only if the
  // cloud has one with the same note and amount.
  const out = payouts.filter((payout) => payout.isDone || found.includes(nameOf(payout)));
  compare(shop, "the cloud", { found, expected: out.map(nameOf) });

  const documents: ReportOrder[] = ordersInCloud(shop);
  const payments = book.flatMap((order) => (order.isGone ? [] : order.payments));
  const takenBy = (tender: string) => sumOf(payments.filter((payment) => payment.tender === tender));
  const drawers = takenBy("cash") - out.reduce((sum, { cents }) => sum + cents, 0);
  // a cent more than an order costs counts as rounded, also when it grows or shrinks later
  const rounded = documents.filter(({ amountPaid = 0, total = 0, payments = [] }) => {
    const listed = payments.reduce((sum, { amountCents = 0 }) => sum + amountCents, 0);
    const paid = toCents(amountPaid);
    // With 1001 cents listed and paid on a total of 1000, the second test gives 1001 - 1000 = 1;
    // with 1001 listed and 1000 paid, the first one does.
    return listed - paid === 1 || Math.max(listed, paid) - Math.min(paid, toCents(total)) === 1;
  });
  // A report may fall short by one cent per rounded order but never exceed what was taken: with
  // two such orders and 5000 taken, 4998 to 5000 passes.
  const isRight = (said: number, taken: number) => said <= taken && taken <= said + rounded.length;

  // some runs begin right before midnight
  const days = { start: dateText(NOON), end: dateText(NOON + DAY) };
  const gaps = drawerGapsOf(documents, rangeOf(days)).reduce((sum, { cents }) => sum + cents, 0);
  const reports = new Map<string, Figures>();
  for (const { device, counter } of tillsOf(shop)) {
    // Not awaited, because the clock stands still until the turn below, and an answer waiting on
    // it could not arrive before.
    counter.readReport(days).then(
      (figures) => reports.set(device.name, figures),
      (error) => shop.fault(device.name, `has no report: ${error.message}`),
    );
  }
  await shop.clock.turn(10_000);
  for (const [name, { cashOnHand, card }] of reports) {
    // The gaps are added back so that cash the report leaves out does not look missing.
    const cash = cashOnHand + gaps;
    if (!isRight(cash, drawers))
      shop.fault(name, `reports ${moneyText(cash)} in cash, and the drawers have ${moneyText(drawers)}`);
    if (!isRight(card, takenBy("card")))
      shop.fault(name, `reports ${moneyText(card)} by card, and ${moneyText(takenBy("card"))} were taken`);
  }
}
