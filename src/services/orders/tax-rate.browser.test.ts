/*
 * Takes one branch's tax rate through saves that succeed, fail and unset it, and collects every
 * announcement in one list, so that a missing or surplus signal shows as well as a wrong rate.
 */
import { expect, test } from "vitest";
import { saveBranchSettings } from "../cloud/branch-settings";
import { signInForTest } from "../cloud/test-cloud";
import { followTaxRate, getTaxRate, isTaxRateMissing, saveTaxRate, taxRateChanged } from "./tax-rate";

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

  await setFaults({});
  await saveBranchSettings(branch, { taxRate: undefined });
  await expect.poll(isTaxRateMissing).toBe(true);
  await saveTaxRate(8);
  // The last 8 is announced although the rate stays 8: it turns from the default into one that was
  // set, and take compares both.
  expect([heard, isTaxRateMissing()]).toEqual([[8, 7.25, 8, 8], false]);
});
