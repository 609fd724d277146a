import { doc, setDoc } from "firebase/firestore";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { HOUR, MINUTE } from "../../base/time";
import type { Approval } from "./pin-check";
import type { PermissionKey } from "./rules/rights";

/** The client kit takes `fetch` when it is loaded, so this page's connection must be breakable before. */
let isOffline = false;
const connect = window.fetch.bind(window);
window.fetch = (...request) =>
  isOffline ? Promise.reject(new TypeError("Failed to fetch")) : connect(...request);

const { callFunction } = await import("../cloud/client");
const { signInForTest } = await import("../cloud/test-cloud");
const { promptPinForPermission, requirePermission } = await import("./prompts");
const { psRequirePin } = await import("./shell-gate");
const { forgetDevicePins } = await import("./device-pins");
const { ensureEmployeeSession } = await import("./employee-login");
const { readSettings } = await import("../cloud/settings");
const { can } = await import("./roles");
const { currentEmployee, forgetEmployeeSessions, saveEmployeeSession } = await import("./session");

const dialog = page.getByRole("dialog");
let bossPin: string;

beforeAll(async () => {
  const { branch, cloud, uid, ...restaurant } = await signInForTest();
  bossPin = restaurant.bossPin;
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
  const permissions = { void: true, payOut: "yes" };
  await setDoc(doc(cloud.database, "branches", branch, "roles", "cashier"), { name: "Cashier", permissions });
  await callFunction("upsertEmployee", { branchCode: branch, name: "Ann", roleId: "cashier", pin: "ab1" });
});

beforeEach(() => {
  isOffline = false;
  forgetEmployeeSessions();
  forgetDevicePins();
});

async function type(pin: string): Promise<void> {
  await expect.element(dialog).toBeVisible();
  for (const toast of document.querySelectorAll(".ui-toast")) toast.remove();
  await userEvent.keyboard(`${pin}{Enter}`);
}

async function enter(pin: string, approval: Promise<Approval | undefined>): Promise<string | undefined> {
  await type(pin);
  return (await approval)?.employee?.name;
}

const said = () => document.querySelector(".ui-toast-text")?.textContent;

test("the shell's actions open offline for the PINs that the cloud has accepted here", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const gate = (pin: string, key: PermissionKey) => enter(pin, psRequirePin(key));
  const steps: [string, "online" | "offline", PermissionKey, string | undefined, string?][] = [
    [bossPin, "offline", "void", undefined, "PIN setup requires one successful online verification."],
    [bossPin, "online", "void", "Boss", "Local PIN synced for this device."],
    ["47-11", "offline", "void", "Boss"],
    [bossPin, "offline", "cashDrawer", undefined, "Invalid PIN. (The cloud cannot be reached.)"],
    ["1", "online", "void", undefined, "Invalid PIN."],
    ["ab1", "online", "payOut", undefined, "Invalid PIN."],
    ["ab1", "online", "void", "Ann"],
    ["ab1", "offline", "void", "Ann"],
    // letters are not dropped
    ["1", "offline", "void", undefined],
  ];
  for (const [pin, connection, key, name, toast] of steps) {
    isOffline = connection === "offline";
    expect(await gate(pin, key), `${pin} for ${key}, ${connection}`).toBe(name);
    if (toast) expect(said()).toBe(toast);
  }
  isOffline = true;
  vi.setSystemTime(Date.now() + 6 * HOUR + 1);
  expect(await gate("ab1", "void")).toBeUndefined();
  expect(await gate(bossPin, "void")).toBe("Boss");
  vi.useRealTimers();

  expect(JSON.stringify({ ...localStorage })).not.toMatch(/4711|ab1\b/);
  forgetDevicePins();
  expect(await gate(bossPin, "void")).toBeUndefined();
});

test("ten wrong PINs close the device for a minute, for the right one too", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const gate = (pin: string) => enter(pin, psRequirePin("void"));
  expect(await gate(bossPin)).toBe("Boss");
  isOffline = true;
  for (let guess = 0; guess < 10; guess++) {
    await gate(String(guess));
    // whoever has a PIN gets no more guesses by it
    if (guess === 5) expect(await gate(bossPin)).toBe("Boss");
  }
  expect(await gate(bossPin)).toBeUndefined();
  expect(said()).toContain("Wait a minute");
  vi.setSystemTime(Date.now() + MINUTE);
  expect(await gate(bossPin)).toBe("Boss");
  vi.useRealTimers();
});

test("each of two prompts at once takes its own PIN, and the second employee is then at work", async () => {
  const prompts = [promptPinForPermission("refund"), promptPinForPermission("void", { reason: "Void item" })];
  expect(await enter(bossPin, prompts[0]!)).toBe("Boss");
  await expect.element(dialog).toHaveTextContent("Void item");
  expect(await enter("ab1", prompts[1]!)).toBe("Ann");
  expect([currentEmployee()?.name, await can("void"), await can("payOut")]).toEqual(["Ann", true, false]);
  expect((await requirePermission("void"))?.employee?.name).toBe("Ann");
  expect(await enter("ab1", requirePermission("refund"))).toBeUndefined();
  expect(said()).toBe("Not allowed.");
  expect(await enter(bossPin, requirePermission("refund"))).toBe("Boss");
  expect(currentEmployee()?.name).toBe("Ann");
});

test("nobody at work is the owner, and an owner's role passes everything", async () => {
  expect(await can("factoryReset")).toBe(true);
  saveEmployeeSession({ id: "x", name: "", roleId: " Admin " });
  expect(await can("factoryReset")).toBe(true);
  saveEmployeeSession({ id: "x", name: "", roleId: "deleted" });
  expect(await can("void")).toBe(false);
  expect(() => saveEmployeeSession({ id: "y", name: "", roleId: " " })).toThrow("Invalid employee session");
  expect(currentEmployee()?.id).toBe("x");
});

test("where a login is demanded, only an owner's PIN ends that", async () => {
  readSettings().employeeLogin = true;
  expect(await can("void")).toBe(false);
  const login = ensureEmployeeSession();
  await type("ab1");
  expect([await login, currentEmployee()?.name]).toEqual([true, "Ann"]);

  forgetEmployeeSessions();
  for (const [pin, isOwner] of [
    ["ab1", false],
    [bossPin, true],
  ] as const) {
    const start = ensureEmployeeSession({ allowOwnerFallback: true });
    await page.getByRole("button", { name: "Cancel" }).click();
    await page.getByRole("button", { name: "OK" }).click();
    await type(pin);
    expect([await start, await can("void")]).toEqual([isOwner, isOwner]);
  }
});
