import { expect, test } from "vitest";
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
  ["is that of the computer's device, also after a logout", { deviceBranchCode: "HARBOR_ST" }, "Harbor St"],
  ["was chosen there", { chosenBranch: "Harbor St" }, "Harbor St"],
  ["was chosen there for another restaurant", { chosenBranch: "PIER" }, undefined],
  [
    "is not the one into which the reports look",
    { restaurantUid: "owner", restaurantBranch: "MAIN" },
    undefined,
  ],
])("the branch in which a register sells %s", (_, stored, branch) => {
  localStorage.clear();
  Object.assign(localStorage, stored);
  sessionStorage.setItem("chosenBranch", "MAIN");
  expect(knownBranchOf(accountOf("owner", record)!, true)).toBe(branch);
  expect(knownBranchOf(accountOf("owner", record)!, false)).toBe(branch ?? "MAIN");
});
