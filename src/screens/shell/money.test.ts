/*
 * Holds the shell's views of an order's money together: footer, card, tabs and payment box must
 * agree with the shared money cases. A case may name exceptions for single places, which override
 * what its state implies.
 */
import { expect, test } from "vitest";
import type { MoneyState } from "../../services/orders/rules/money/money";
import { MONEY_CASES } from "../../services/orders/rules/money/test-cases";
import { factsOf } from "./board/card/order-facts";
import { isOnTab } from "./board/tabs";
import { footerLocks } from "./panel/footer/footer-state";
import { shownMoney } from "./panel/payment-box";

/**
 * Midday, well away from a change of day, which could alter what the tabs show.
 */
const now = new Date(2026, 0, 18, 12).getTime();

/** Cancelled, replaced and priceless orders stand on neither tab, and only what is due or has no price yet can be paid. */
const STATES: { [State in MoneyState]?: { tab?: "paid" | "unpay"; canPay?: boolean } } = {
  unpaid: { tab: "unpay", canPay: true },
  "partly-paid": { tab: "unpay", canPay: true },
  free: { canPay: true },
  paid: { tab: "paid" },
  overpaid: { tab: "paid" },
  "cancelled-paid": { tab: "paid" },
};

test.each(MONEY_CASES.map((each) => [each.shows, each] as const))(
  "%s: the same on card, tabs, footer and in the panel",
  (_, { rows, money, elsewhere }) => {
    // Later spreads win: the state gives the default, the case overrides it, and its footer entry
    // comes last. A state not in the table has no tab and cannot be paid.
    const { tab, canPay = false } = { ...STATES[money.state], ...elsewhere, ...elsewhere.footer };
    expect(footerLocks(rows).pay === undefined).toBe(canPay);
    // The footer takes several rows at once, but card, tabs and payment box show one order, so the
    // rest needs exactly one row.
    const [row] = rows;
    if (!row || rows.length > 1) return;
    const facts = factsOf(row, "all");
    expect(facts).toMatchObject({ total: money.total, due: money.due });
    // money of a replaced order stands on the new tickets
    expect(facts.over !== "").toBe(["overpaid", "cancelled-paid"].includes(money.state));
    // Rows without items get an empty one, and the creation time is set to the test's own day, so
    // that money alone decides the tab.
    const shown = { ...row, items: row.items ?? [{}], createdAt: now };
    const tabs = (["paid", "unpay"] as const).filter((each) => isOnTab(shown, { tab: each }, now));
    expect(tabs).toEqual(tab ? [tab] : []);
    const { subtotal, tax, total, cash, card, change, due } = { ...money, ...elsewhere.paymentBox };
    expect(shownMoney(row)).toMatchObject({ subtotal, tax, total, cash, card, change, due });
  },
);
