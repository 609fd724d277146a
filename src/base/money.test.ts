/*
 * Checks that amounts become exact cents, and that absent or unreadable ones give undefined and
 * not 0.
 */
import { expect, test } from "vitest";
import { parseMoney, readCents, roundToCents, toCents } from "./money";

test.each([
  ["half a cent goes up", 1.005, 101],
  ["also below zero", -1.005, -101],
  ["the sum of a dime and two", 0.1 + 0.2, 30],
  ["a long day", 123_456.785, 12_345_679],
  ["never minus zero", -0.001, 0],
])("%s", (_, amount, cents) => {
  // `toBe` tells -0 from 0, so the last case fails if a rounded -0.001 keeps its sign.
  expect(toCents(amount)).toBe(cents);
  expect(roundToCents(amount)).toBe(cents / 100);
});

test("an absent amount is not 0", () => {
  expect([undefined, null, "", "abc", Number.NaN].map(readCents)).toEqual(Array(5).fill(undefined));
  expect([0, "0", "2.50"].map(readCents)).toEqual([0, 0, 250]);
});

test("typed and stored amounts are read as meant", () => {
  const texts = [
    "$5.99",
    "1,234.50",
    " 5.99 ",
    "-$4.25",
    "5-3",
    7.5,
    "",
    "free",
    null,
    [3],
    "9,50",
    "1.234,50",
  ];
  // "5-3" gives 5, as parsing stops at the second sign; "9,50" gives nothing, as its comma groups
  // no thousands.
  expect(texts.map(parseMoney)).toEqual([5.99, 1234.5, 5.99, -4.25, 5, 7.5, ...Array(6).fill(undefined)]);
});
