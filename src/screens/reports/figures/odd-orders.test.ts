/*
 * Builds 3,000 orders out of random fields and ill-fitting values, and runs them through the
 * report, the drawer count and the sorting of each column. The figures must stay finite numbers;
 * the drawer count and the sorting only have to get through without an exception.
 */
import { expect, test } from "vitest";
import { createRandom } from "../../../../local/demo/random";
import { withSoundLists } from "../../../services/orders/rules/today/sound-lists";
import type { ReportOrder } from "./dates";
import { COLUMN_KEYS, sortOrders } from "./sorting";
import { reportOf } from "./summary";
import { drawerGapsOf } from "./test-drawer";

const FIELDS = [
  ...[
    "id",
    "orderNumber",
    "displayNumber",
    "type",
    "orderType",
    "source",
    "status",
    "orderStatus",
    "sentMode",
  ],
  ...[
    "subtotal",
    "tax",
    "total",
    "taxRate",
    "discountValue",
    "discountAmount",
    "originalTotal",
    "serviceFees",
  ],
  ...["payments", "paymentsV2", "addons", "items", "amountPaid", "cashPaid", "paidCents", "paymentStatus"],
  ...[
    "paymentType",
    "paymentNote",
    "refundMethod",
    "refundAmount",
    "refundTicketIds",
    "splitInto",
    "mergedFrom",
  ],
  ...[
    "cancellationReason",
    "cancellationEvents",
    "noshow",
    "createdAt",
    "createdAtClient",
    "paidAt",
    "updatedAt",
  ],
  ...["scheduledFor", "sentAt", "editedAt", "noshowAt", "branch", "parentOrderId", "tipAmount", "orderoutId"],
];
const VALUES = [
  ...[null, "", " ", "12.50", "twelve", "كاش", "refund", "cancelled", true, false, 0, -3, 1e12, Number.NaN],
  ...[{}, { seconds: "x" }, { seconds: 1_767_225_600 }, "1767225600", [], [null], [{}], ["a"], [[]]],
  ...[[{ refunds: "x", quantity: "2", voided: 1, path: "x" }], [{ amount: "5", method: 3, at: {} }]],
];

test("whatever an old order holds, the others are in the report", () => {
  const random = createRandom(7);
  const odd = Array.from({ length: 3_000 }, (_, place) => {
    // A field can be drawn twice; the last value wins, so an order may have fewer odd fields than
    // pairs drawn.
    const fields = Array.from({ length: random.whole(1, 9) }, () => [
      random.pick(FIELDS),
      random.pick(VALUES),
    ]);
    // The id comes last and overwrites a drawn one. It has to be a text of its own for each order:
    // shownNumber slices it, and drawerGapsOf finds orders by it.
    return withSoundLists({ ...Object.fromEntries(fields), id: `odd${place}` }) as ReportOrder;
  });
  const range = { start: 0, end: Number.POSITIVE_INFINITY };
  // The payout's amount is an object on purpose: it goes into payout and cashOnHand, which must be
  // finite too.
  const report = reportOf(odd, [{ amount: {} }], range);
  for (const [name, amount] of Object.entries(report.figures))
    expect([name, Number.isFinite(amount)]).toEqual([name, true]);
  drawerGapsOf(odd, range);
  const orders = sortOrders(report, true);
  // One row is enough, since the whole column is sorted before the first row is picked.
  for (const key of COLUMN_KEYS) orders.rows("all", { key, isDescending: true }, 0, 1);
});
