import { expect, test } from "vitest";
import { allPermissions, slugifyRoleId } from "./roles";

test.each([
  [" Shift  Lead (night) ", "shift_lead_night"],
  ["Admin", "admin"],
  ["Küche - 2", "kche_-_2"],
  ["-a_ _b-", "a_b"],
  ["☕", "role_5"],
])("the role %s gets the id %s", (name, id) => {
  expect(slugifyRoleId(name, 5)).toBe(id);
});

test("a role keeps what other versions have stored in it, and an owner's role has all", () => {
  const stored = { void: true, pay: "yes", manageTables: true };
  expect(allPermissions("cashier", stored)).toMatchObject({ ...stored, refund: false });
  expect(allPermissions(" Boss ", stored)).toMatchObject({ pay: true, refund: true });
  expect(allPermissions("cashier", "all")).toMatchObject({ void: false });
});
