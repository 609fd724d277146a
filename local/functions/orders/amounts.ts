import { fromCents, MOST_MONEY, parseMoney } from "../../../src/base/money";
import { textOf } from "../../../src/base/text";
import { Refusal } from "../types";

/** An amount that was sent, if there is one. Nobody guesses what a guest pays: one that cannot be read is refused. */
export function readAmount(value: unknown, what: string): number | undefined {
  const amount = parseMoney(value);
  if (amount === undefined && textOf(value) !== "") {
    throw new Refusal("invalid-argument", `The ${what} "${textOf(value)}" cannot be read.`);
  }
  if (amount !== undefined && Math.abs(amount) > fromCents(MOST_MONEY)) {
    throw new Refusal("invalid-argument", `The ${what} is too large.`);
  }
  return amount;
}
