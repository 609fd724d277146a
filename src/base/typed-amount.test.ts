/*
 * Pins how typed text becomes a number, where undefined means refused and an empty field counts as
 * 0.
 */
import { expect, test } from "vitest";
import { readTypedAmount, readTypedRate } from "./typed-amount";

test.each([
  ["", 0],
  ["7.50", 7.5],
  ["7,50", 7.5],
  ["7,5", 7.5],
  [",5", 0.5],
  ["12.", 12],
  ["$12.50", 12.5],
  ["12,50 €", 12.5],
  ["12,-", 12],
  ["1250", 1250],
  ["1,250.00", 1250],
  ["1.250,00", 1250],
  ["1 250,00", 1250],
  ["1\u202f250", 1250],
  ["1'250.50", 1250.5],
  ["٧٫٥٠", 7.5],
  ["７.５０", 7.5],
  ["−0.50", -0.5],
  ["1,250", 1250],
  // either a thousand and more or a dish at 1.25
  ["1.250", undefined],
  ["0,125", undefined],
  ["12 50", undefined],
  ["7.50.", undefined],
  ["1e3", undefined],
  ["free", undefined],
  ["$", undefined],
  [".", undefined],
])("an amount typed as %j", (typed, amount) => {
  // Dots group thousands only before a decimal comma: "1.250,00" is 1250, while "1.250" is
  // refused.
  expect(readTypedAmount(typed)).toBe(amount);
});

test.each([
  ["", 0],
  ["8,875", 8.875],
  ["8.875 %", 8.875],
  ["0.45", 0.45],
  [".5", 0.5],
  ["1,000.5", undefined],
  [".", undefined],
  ["eight", undefined],
])("a rate typed as %j", (typed, rate) => {
  // A rate has no thousands, so the comma in "8,875" becomes the decimal point, and two separators
  // are refused.
  expect(readTypedRate(typed)).toBe(rate);
});
