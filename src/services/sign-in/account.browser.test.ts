import { expect, test } from "vitest";
import { setAccount, storedBranchOf } from "../identity/context";
import { accountOf, knownBranchOf } from "./account";

const record = { branchCode: "MAIN", branchCodes: ["MAIN", "Harbor St"] };

test.each([
  ["stays in its branch, written as the cloud does", "owner", "HARBOR_ST", "Harbor St"],
  ["leaves a branch that the account lost", "owner", "CLOSED", "MAIN"],
  ["takes over no branch of another account", "former", "Harbor St", "MAIN"],
])("a device %s", (_, restaurantUid, restaurantBranch, branch) => {
  Object.assign(localStorage, { restaurantUid, restaurantBranch });
  expect(accountOf("owner", record)?.branch).toBe(branch);
});

test.each([
  ["after a logout is that of its device", {}, "HARBOR_ST", "Harbor St"],
  [
    "is not the one that the reports took there",
    { restaurantUid: "owner", restaurantBranch: "MAIN" },
    "",
    undefined,
  ],
])("the branch of a computer %s", (_, account, deviceBranchCode, branch) => {
  localStorage.clear();
  Object.assign(localStorage, { ...account, deviceBranchCode });
  expect(knownBranchOf(accountOf("owner", record)!)).toBe(branch);
});

test("a screen without a device follows the branch that the device's own screen has gone to", () => {
  localStorage.clear();
  const account = { uid: "owner", branch: "MAIN", branchCodes: record.branchCodes, record };
  setAccount(account);
  localStorage.setItem("restaurantBranch", "Harbor St");
  expect([accountOf("owner", record)?.branch, storedBranchOf(account)]).toEqual(["MAIN", "Harbor St"]);
});
