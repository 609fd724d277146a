/*
 * Checks against the real store that a kept order wins over one begun too early: a record with
 * guest Rosa is written, a walk-in order is begun, and Rosa must still be the guest.
 */
import { expect, test } from "vitest";
import { writeJson } from "../../../base/store";
import { branchKey } from "../../../services/identity/branch-key";
import { prepareAccount } from "../../../services/identity/context";
import { REGISTER_ORDER } from "../../../services/orders/customer-draft";
import { WALK_IN } from "../../../services/orders/rules/customer-info";
import { beginNewOrder, getEditing, goOnEditing, nameWindow } from "./state";

test("the order that was left open goes on, also when New Order is tapped before it is found", async () => {
  const place = { uid: "owner", branch: "MAIN" };
  prepareAccount({ ...place, branchCodes: [place.branch], record: {}, restaurant: "" });
  writeJson(branchKey(REGISTER_ORDER), {
    nonce: "before",
    guest: { ...WALK_IN, name: "Rosa" },
    pickupTime: "",
  });
  // Before goOnEditing this only waits as the early order, so it neither replaces nor overwrites
  // Rosa's record.
  beginNewOrder(WALK_IN, "");
  await nameWindow();
  goOnEditing();
  expect(getEditing()?.guest.name).toBe("Rosa");
});
