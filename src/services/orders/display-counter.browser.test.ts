import { expect, test } from "vitest";
import { claimDisplayNumber, takeLocalDisplayNumber } from "./display-counter";

test("orders taken in the same moment in two windows get a number each, and none is left out", async () => {
  localStorage.clear();
  const now = Date.now();
  // neither window has stored its number yet when the other asks
  const claims = await Promise.all([claimDisplayNumber(), claimDisplayNumber()]);
  expect(claims.map((claimed) => takeLocalDisplayNumber(now, claimed))).toEqual(["1", "2"]);
  const [[key, first]] = Object.entries(localStorage) as [[string, string]];
  expect(takeLocalDisplayNumber(now, await claimDisplayNumber())).toBe("3");
  // by a window that had not heard of the later ones
  localStorage.setItem(key, first.replace(/"counter":\d+/, '"counter":1'));
  await expect.poll(() => localStorage.getItem(key), { timeout: 3_000 }).toContain('"counter":3');
});
