import { parseMoney } from "../../../src/base/money";
import { textOf } from "../../../src/base/text";
import { Refusal } from "../types";

/** More, of either sign, is no money of a restaurant, and could never be taken back by another amount. */
const MOST = 1_000_000;

/** An amount that was sent, if there is one. Nobody guesses what a guest pays: one that cannot be read is refused. */
export function readAmount(value: unknown, what: string): number | undefined {
  const amount = parseMoney(value);
  if (amount === undefined && textOf(value) !== "") {
    throw new Refusal("invalid-argument", `The ${what} "${textOf(value)}" cannot be read.`);
  }
  if (amount !== undefined && Math.abs(amount) > MOST) {
    throw new Refusal("invalid-argument", `The ${what} is too large.`);
  }
  return amount;
}
