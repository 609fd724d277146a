import { expect, test } from "vitest";
import { accountOf } from "./account";

const record = { branchCode: "MAIN", branchCodes: ["MAIN", "Harbor St"] };

test.each([
  ["stays in its branch, written as the cloud does", "owner", "HARBOR_ST", "Harbor St"],
  ["leaves a branch that the account lost", "owner", "CLOSED", "MAIN"],
  ["takes over no branch of another account", "former", "Harbor St", "MAIN"],
])("a device %s", (_, restaurantUid, restaurantBranch, branch) => {
  Object.assign(localStorage, { restaurantUid, restaurantBranch });
  expect(accountOf("owner", record)?.branch).toBe(branch);
});
