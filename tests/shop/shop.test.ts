/*
 * Plays whole simulated days, each from a seed, and expects no faults; a second check plays one
 * seed twice.
 */
import { expect, test } from "vitest";
import { playDay } from "./day";
import { seeds } from "./seeds";

/** Days on which something was wrong once. */
const KNOWN = [
  20478, 50234, 1000055, 1000216, 3100179, 910188, 40362, 2116, 1060050, 8101043, 8102156, 8501440, 9300183,
  9300295, 9700011, 11000326, 24000850, 37000618, 34000054, 44000369, 46001514, 51000133, 61000594,
];

// Without settings in the environment, these are the known seeds and then 1 to 24.
test.each(seeds(24, KNOWN))("each order is everywhere once, with its money, seed %i", async (seed) => {
  const { faults, lines } = await playDay(seed);
  expect(faults, `${lines.join("\n")}\n`).toEqual([]);
});

test("the same seed gives the same run", async () => {
  const [one, other] = [await playDay(3), await playDay(3)];
  expect(other.lines).toEqual(one.lines);
});
