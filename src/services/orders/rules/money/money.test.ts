/*
 * Runs each shared money case through `moneyOfAll`, then compares a single order's result with its
 * receipt and its opening entry in the ledger.
 */
import { expect, test } from "vitest";
import { receiptAmounts } from "../../../printing/rules/receipt/amounts";
import { openingOf } from "../ledger/ops";
import { moneyOfAll } from "./money";
import { MONEY_CASES } from "./test-cases";

test.each(MONEY_CASES.map((each) => [each.shows, each] as const))(
  "%s: the same on the board, on paper and in the ledger",
  (_, { rows, money, elsewhere }) => {
    expect(moneyOfAll(rows)).toEqual(money);
    const [row] = rows;
    // Receipt and ledger are asked about one order, so cases with several rows end after the sum.
    if (!row || rows.length > 1) return;

    // What a case lists for paper replaces the board's figure where the two are meant to differ.
    const { subtotal, discount, tax, cash, card, change, tips, due } = { ...money, ...elsewhere.paper };
    const paper = receiptAmounts(row);
    expect([paper.subtotal, paper.discount, paper.tax, paper.tips]).toEqual(
      [subtotal, discount, tax, tips].map((cents) => cents / 100),
    );
    expect([paper.cashPaid, paper.cardPaid, paper.change, paper.due]).toEqual(
      [cash, card, change, due].map((cents) => cents / 100),
    );

    const { totalCents, cashCents = 0, cardPayments = [] } = openingOf(row, 8);
    const inLedger = cardPayments.reduce((sum, { amountCents }) => sum + amountCents, cashCents);
    // The ledger's total stops at zero even where the board's is negative.
    expect([totalCents, inLedger]).toEqual([Math.max(0, money.total), money.paid]);
  },
);
