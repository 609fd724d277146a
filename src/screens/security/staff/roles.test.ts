import { expect, test } from "vitest";
import { allPermissions, slugifyRoleId, usualRole } from "./roles";

test.each([
  [" Shift  Lead (night) ", "shift_lead_night"],
  ["Admin", "admin"],
  ["Küche - 2", "kche_-_2"],
  ["-a_ _b-", "a_b"],
  ["☕", "role_5"],
])("the role %s gets the id %s", (name, id) => {
  expect(slugifyRoleId(name, 5)).toBe(id);
});

test("the first employee is the boss, a later one is what most others are", () => {
  const names = ["boss", "books", "cashier", "manager"];
  const roles = names.map((id) => ({ id, name: id, isFull: ["boss", "manager"].includes(id) }));
  const staff = (...ids: string[]) => ids.map((roleId) => ({ roleId, isActive: true }));
  const former = staff("books", "books").map((employee) => ({ ...employee, isActive: false }));
  expect(usualRole(roles, [])).toBe("boss");
  expect(usualRole(roles, staff("boss"))).toBe("books");
  expect(usualRole(roles, [...former, ...staff("boss", "manager", "manager", "cashier")])).toBe("cashier");
});

test("a role keeps what other versions have stored in it, and an owner's role has all", () => {
  const stored = { void: true, pay: "yes", manageTables: true };
  expect(allPermissions("cashier", stored)).toMatchObject({ ...stored, refund: false });
  expect(allPermissions(" Boss ", stored)).toMatchObject({ pay: true, refund: true });
  expect(allPermissions("cashier", "all")).toMatchObject({ void: false });
});
