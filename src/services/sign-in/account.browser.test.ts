/*
 * Checks in a real browser which branch a device, a register and an embedded frame work for. The
 * first two tables fill the storage and then ask accountOf and knownBranchOf; the last test loads
 * a real frame.
 */
import { expect, test } from "vitest";
import { setAccount } from "../identity/context";
import { accountOf, knownBranchOf } from "./account";

/**
 * Two branches are needed, since knownBranchOf answers at once for fewer and looks at no stored
 * choice.
 */
const record = { branchCode: "MAIN", branchCodes: ["MAIN", "Harbor St"] };

test.each([
  ["stays in its branch, written as the cloud does", "owner", "HARBOR_ST", "Harbor St"],
  ["leaves a branch that the account lost", "owner", "CLOSED", "MAIN"],
  ["takes over no branch of another account", "former", "Harbor St", "MAIN"],
])("a device %s", (_, restaurantUid, restaurantBranch, branch) => {
  Object.assign(localStorage, { restaurantUid, restaurantBranch });
  expect(accountOf("owner", record)?.branch).toBe(branch);
});

// The columns are the local storage, the branch expected for a register, and the ordersBranch of
// the tab.
test.each([
  ["is that of the computer's device, also after a logout", { deviceBranchCode: "HARBOR_ST" }, "Harbor St"],
  ["was chosen there", { chosenBranch: "Harbor St" }, "Harbor St"],
  ["was chosen there for another restaurant", { chosenBranch: "PIER" }, undefined],
  [
    "is not the one into which the reports look",
    { restaurantUid: "owner", restaurantBranch: "MAIN" },
    undefined,
  ],
  [
    "was chosen in its tab, whatever another one sells for",
    { chosenBranch: "MAIN" },
    "Harbor St",
    "HARBOR_ST",
  ],
  ["is asked anew after a logout in another tab", {}, undefined, "HARBOR_ST"],
])("the branch in which a register sells %s", (_, stored, branch, ordersBranch = "") => {
  // Rows must not inherit keys from each other. The session needs no clearing, as both of its keys
  // are written anew.
  localStorage.clear();
  Object.assign(localStorage, stored);
  Object.assign(sessionStorage, { chosenBranch: "MAIN", ordersBranch });
  expect(knownBranchOf(accountOf("owner", record)!, true)).toBe(branch);
  // Where a register has to ask, a screen that takes no orders falls back on MAIN, the
  // chosenBranch of the tab.
  expect(knownBranchOf(accountOf("owner", record)!, false)).toBe(branch ?? "MAIN");
});

test("a frame works where the screen around it does, whatever another window has stored", async () => {
  setAccount({ uid: "owner", branch: "Harbor St", branchCodes: [], record: {} });
  localStorage.setItem("restaurantBranch", "MAIN");
  // Listens before the frame is attached, or its message could be missed.
  const heard = new Promise((resolve) => addEventListener("message", ({ data }) => resolve(data)));
  const frame = document.createElement("iframe");
  frame.srcdoc = `<script type="module">
    import { getRestaurantContext } from "/src/services/identity/context.ts";
    parent.postMessage(getRestaurantContext().branch, "*");
  </script>`;
  document.body.append(frame);
  expect(await heard).toBe("Harbor St");
});
