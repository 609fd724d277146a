/*
 * Saves costs from outdated copies to the test cloud and checks that they merge.
 */
import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import { loadCosts, saveCosts } from "./expenses";

test("two owners who change the costs at the same time keep what both have entered", async () => {
  const { branch } = await signInForTest();
  const read = await loadCosts(branch);
  await saveCosts(branch, { ...read, rentAmount: 3_000 }, ["rentAmount"]);
  // each has read them before the others saved
  for (const day of [1, 2]) {
    // Both copies come from the same `read`, so the second lacks the first's 200 for day 1; it
    // names only its own day and leaves that one alone.
    const wages = { ...read, laborByDayOfWeek: read.laborByDayOfWeek.with(day, 200) };
    await saveCosts(branch, wages, [`laborByDayOfWeek.${day}`]);
  }
  expect(await loadCosts(branch)).toEqual({
    ...read,
    rentAmount: 3_000,
    laborByDayOfWeek: [0, 200, 200, 0, 0, 0, 0],
  });
});
