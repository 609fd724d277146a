/*
 * Runs stored documents through `readCosts` and `expensesOf`; a case lists `total`, `net` and
 * whichever other expenses are not 0.
 */
import { expect, test } from "vitest";
import cases from "./cases.json";
import { expensesOf, readCosts } from "./costs";

const NOTHING = { rent: 0, labor: 0, utilities: 0, food: 0, foodLoss: 0, cardFee: 0 };

test.each(cases)("$shows", ({ stored, weekdays, salesBase, card, expenses }) => {
  const days = weekdays.map((weekday) => ({ weekday, part: 1 }));
  expect(expensesOf(readCosts(stored), { days, salesBase, card })).toEqual({ ...NOTHING, ...expenses });
});
