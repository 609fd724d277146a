import { expect, test } from "vitest";
import { signInForTest } from "../cloud/test-cloud";
import { followTaxRate, getTaxRate, saveTaxRate, taxRateChanged } from "./tax-rate";

test("a new tax rate holds once the branch has it, and a refused one nowhere", async () => {
  const { uid, branch, setFaults } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  followTaxRate(branch);
  const heard: number[] = [];
  taxRateChanged.listen(() => heard.push(getTaxRate()));
  await expect.poll(() => heard).toEqual([8]);

  await saveTaxRate(7.25);
  expect(getTaxRate()).toBe(7.25);
  await setFaults({ documents: [{ path: `branches/${branch}/settings/config`, refuse: "write" }] });
  await expect(saveTaxRate(0)).rejects.toThrow();
  expect(getTaxRate()).toBe(7.25);
  expect(heard).toEqual([8, 7.25]);
});
