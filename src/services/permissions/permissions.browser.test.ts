/*
 * Drives the real PIN dialog in a browser against a test cloud and checks who may open which
 * right, online and in an outage. An outage is one flag that the replaced `fetch` reads at each
 * request, so a test can cut the connection between two PINs. Most steps go through `enter`, which
 * types a PIN and gives back the employee's name or the refusal. What the device learned in one
 * step decides the next, so the steps of a test cannot be reordered; `beforeEach` clears that
 * knowledge and makes Ann an active cashier again.
 */
import { doc, getDocsFromServer, setDoc, updateDoc } from "firebase/firestore";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { HOUR, SECOND } from "../../base/time";
import type { Approval } from "./pin-check";
import type { PermissionKey } from "./rules/rights";

/** The client kit takes `fetch` when it is loaded, so this page's connection must be breakable before. */
let isOffline = false;
/**
 * Kept before the replacement below, which would otherwise call itself.
 */
const connect = window.fetch.bind(window);
window.fetch = (...request) =>
  isOffline ? Promise.reject(new TypeError("Failed to fetch")) : connect(...request);

/**
 * Static imports run before any statement of a module. Loaded this way, the code under test comes
 * after `fetch` was replaced.
 */
const { onStoreChange } = await import("../../base/store");
const { branchCollection } = await import("../cloud/branch");
const { callFunction } = await import("../cloud/client");
const { signInForTest } = await import("../cloud/test-cloud");
const { bindDevice, clearDeviceId } = await import("../devices/binding");
const { promptPinForPermission } = await import("./prompts");
const { psRequirePin } = await import("./shell-gate");
const { forgetDevicePins, forgetPin, keepOnDevice, listKeptPins } = await import("./device-pins");
const { forgetOutdatedPins } = await import("./outdated-pins");
const { ensureEmployeeSession } = await import("./employee-login");
const { readSettings } = await import("../platform/settings");
const { can } = await import("./roles");
const { currentEmployee, forgetEmployeeSessions, saveEmployeeSession } = await import("./session");

const dialog = page.getByRole("dialog");
let bossPin: string;
let setFaults: (faults: object) => Promise<unknown>;
let ann: { branchCode: string; id: string; name: string; roleId: string };

beforeAll(async () => {
  const { branch, cloud, uid, ...restaurant } = await signInForTest();
  ({ bossPin, setFaults } = restaurant);
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
  await callFunction("verifyEmployeePin", { pin: bossPin, requiredPermissionKey: "manageEmployees" });
  // `payOut` holds a text instead of `true`, and the tests expect it to be refused: a right counts
  // only when it is exactly `true`.
  const permissions = { void: true, stock: true, payOut: "yes", manageMenu: true };
  await setDoc(doc(cloud.database, "branches", branch, "roles", "cashier"), { name: "Cashier", permissions });
  ann = { branchCode: branch, id: "ann", name: "Ann", roleId: "cashier" };
  await setDoc(doc(cloud.database, "branches", branch, "roles", "trainee"), { name: "Trainee" });
  await callFunction("upsertEmployee", { ...ann, pin: "ab1234" });
});

// a second try begins like the first, whatever that one has left
beforeEach(async () => {
  // Comes first because the calls to the cloud below need the connection, also after a test that
  // failed while offline.
  isOffline = false;
  vi.useRealTimers();
  forgetEmployeeSessions();
  forgetDevicePins();
  await setFaults({});
  // Without a `pin` in the call Ann keeps the one she has; her role and her active state are set
  // back.
  await callFunction("upsertEmployee", { ...ann, isActive: true });
});

async function type(pin: string): Promise<void> {
  await expect.element(dialog).toBeVisible();
  for (const toast of document.querySelectorAll(".ui-toast")) toast.remove();
  await userEvent.keyboard(`${pin}{Enter}`);
}

/** Whose PIN it was, or why the dialog stays: then somebody cancels it. */
async function enter(pin: string, approval: Promise<Approval | undefined>): Promise<string | undefined> {
  // Two outcomes race: the approval settles, or an alert appears while the dialog stays open. The
  // `catch` turns a wait of 15 seconds without an alert into an empty answer, and keeps the losing
  // wait from failing the test later. After a refusal the dialog has to be cancelled, or it would
  // still be open for the next PIN.
  await type(pin);
  const refusal = vi.waitUntil(() => page.getByRole("alert").query()?.textContent, 15_000).catch(() => "");
  const answer = await Promise.race([approval, refusal]);
  if (typeof answer !== "string") return answer?.employee?.name;
  await page.getByRole("button", { name: "Cancel" }).click();
  expect(await approval).toBeUndefined();
  return answer;
}

test("the shell's actions open offline for the PINs that the cloud has accepted here", async () => {
  // Only `Date` is faked: it stands still until a test moves it, while real timers go on serving
  // the dialog and the requests.
  vi.useFakeTimers({ toFake: ["Date"] });
  const gate = (pin: string, key: PermissionKey) => enter(pin, psRequirePin(key));
  const unknown = (name: string) =>
    `This PIN was not used for "${name}" on this device in the last six hours. That needs the connection once.`;
  // Each row builds on what the rows before it left. The boss's PIN is bound with `void` alone;
  // Ann's later approvals replace or add grants but leave that binding as it is. So the boss is
  // refused `stock` offline: its grant is Ann's, and his binding lists only `void`.
  const steps: [string, "online" | "offline", PermissionKey, string][] = [
    [bossPin, "offline", "void", "PIN setup requires one successful online verification."],
    ["1", "online", "void", "Invalid PIN."],
    [bossPin, "online", "void", "Boss"],
    ["47-11", "offline", "void", "Boss"],
    [bossPin, "offline", "cashDrawer", unknown("Cash Drawer")],
    ["1", "online", "void", "Invalid PIN."],
    ["ab1234", "online", "payOut", "Not allowed."],
    // an owner's right, which no role can be given
    ["ab1234", "online", "manageMenu", "Not allowed."],
    ["ab1234", "online", "void", "Ann"],
    ["ab1234", "offline", "void", "Ann"],
    // what one person may opens for nobody else
    ["ab1234", "online", "stock", "Ann"],
    [bossPin, "offline", "stock", unknown("Stock")],
    // letters are not dropped
    ["1234", "offline", "void", unknown("Void")],
  ];
  for (const [pin, connection, key, answer] of steps) {
    isOffline = connection === "offline";
    expect(await gate(pin, key), `${pin} for ${key}, ${connection}`).toBe(answer);
  }
  isOffline = true;
  // A grant still opens at exactly six hours, hence the extra millisecond. Ann had nothing but
  // grants, so she is refused; the boss's binding has no end.
  vi.setSystemTime(Date.now() + 6 * HOUR + 1);
  expect(await gate("ab1234", "void")).toBe(unknown("Void"));
  expect(await gate(bossPin, "void")).toBe("Boss");
  vi.useRealTimers();

  expect(JSON.stringify({ ...localStorage })).not.toMatch(/4711|ab1234/);
  forgetDevicePins();
  expect(await gate(bossPin, "void")).toBe("PIN setup requires one successful online verification.");
});

test("what a register knew of PINs before it was a device opens there offline, and at no other device", async () => {
  const gate = (key: PermissionKey) => enter(bossPin, psRequirePin(key));
  const become = (id: string) => bindDevice({ id, branchCode: ann.branchCode }, "");
  const refused = "PIN setup requires one successful online verification.";
  // the computer was one of another restaurant
  for (const before of [{}, { deviceId: "former", deviceBranchCode: "FOREIGN" }]) {
    forgetDevicePins();
    clearDeviceId();
    Object.assign(localStorage, before);
    expect(await gate("cashDrawer")).toBe("Boss");
    // the id comes in the midst of what the device notes of the second PIN
    const end = onStoreChange("ps:v2:localPin:v1", () => {
      // Unsubscribes first, since taking over the records writes under the same prefix and would
      // call this again. The binding is written before the grants, so the id arrives between the
      // two: the grants still land under the key without a device, and the next look at the store
      // has to move them.
      end();
      become("own");
    });
    expect(await gate("void")).toBe("Boss");
    isOffline = true;
    expect([await gate("cashDrawer"), await gate("void")]).toEqual(["Boss", "Boss"]);
    // The records now belong to "own", and nothing is left under the key without a device that
    // "next" could take over.
    become("next");
    expect(await gate("void")).toBe(refused);
    isOffline = false;
  }
  // also when nobody has entered one in between
  forgetDevicePins();
  clearDeviceId();
  expect(await gate("void")).toBe("Boss");
  // Finds the binding only, as the key of the grants has a further ending. It is put back at the
  // end as a leftover.
  const early = Object.entries({ ...localStorage }).find(([key]) => key.endsWith("unknown_device"))!;
  // No PIN is entered between the two ids, so the change of the id alone must hand the records to
  // "own".
  for (const id of ["own", "next"]) become(id);
  isOffline = true;
  expect(await gate("void")).toBe(refused);
  // older versions left it there, and he has left the restaurant since
  become("own");
  // Empties the grants but leaves their record. Grants without a binding tell the device that it
  // lost the binding, so the old one put back next is dropped and not adopted.
  await forgetPin(listKeptPins()[0]!.employee.id);
  localStorage.setItem(...early);
  expect(await gate("void")).toBe(refused);
  clearDeviceId();
});

test("ten wrong PINs close the device for a minute, for the right one too", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const gate = (pin: string) => enter(pin, psRequirePin("void"));
  expect(await gate(bossPin)).toBe("Boss");
  isOffline = true;
  // Nine guesses fall at 0 seconds and the tenth at 50. At 80 the device is still closed, although
  // more than a minute has passed since the first; at 110, a full minute after the last, it opens.
  // The boss's PIN in between neither counts as a guess nor clears the earlier ones.
  for (let guess = 0; guess < 10; guess++) {
    // the minute begins with the last guess, however slowly they came
    if (guess === 9) vi.setSystemTime(Date.now() + 50 * SECOND);
    await gate(String(guess));
    // whoever has a PIN gets no more guesses by it
    if (guess === 5) expect(await gate(bossPin)).toBe("Boss");
  }
  vi.setSystemTime(Date.now() + 30 * SECOND);
  expect(await gate(bossPin)).toContain("Wait a minute");
  vi.setSystemTime(Date.now() + 30 * SECOND);
  expect(await gate(bossPin)).toBe("Boss");
  vi.useRealTimers();
});

test("what the device opens by itself reaches the log, and a PIN that no longer counts opens once", async () => {
  expect(await enter("ab1234", psRequirePin("void", { action: "first" }))).toBe("Ann");
  await callFunction("upsertEmployee", { ...ann, isActive: false });
  isOffline = true;
  expect(await enter("ab1234", psRequirePin("void", { action: "dismissed" }))).toBe("Ann");
  isOffline = false;
  const log = async () => {
    const { docs } = await getDocsFromServer(branchCollection("securityLogs"));
    return docs.map((entry) => entry.get("action"));
  };
  await expect.poll(log).toEqual(expect.arrayContaining(["first", "dismissed"]));
  // Polled because the log entry exists before the cloud's answer is back, and only that answer
  // makes the device forget the PIN.
  await expect.poll(() => enter("ab1234", psRequirePin("void"))).toBe("Invalid PIN.");
  const tryAs = async (change: object) => {
    await callFunction("upsertEmployee", { ...ann, ...change });
    return enter("ab1234", psRequirePin("void"));
  };
  // not even once, as soon as the cloud answers in time: by its reports the device would learn it afterwards. On a busy machine
  // that may take a while
  const patient = { timeout: 60_000 };
  // With reports refused, the device cannot learn of the change through them, so the refusals
  // below must come from the check of the PIN itself.
  await setFaults({ calls: [{ name: "logPinApproval", refuse: "No reports." }] });
  // Each round first lets Ann in, so that the device knows her PIN when she is switched off. A
  // retry repeats the pair, not just its second half.
  const dismiss = async () => [await tryAs({}), await tryAs({ isActive: false })];
  await expect.poll(dismiss, patient).toEqual(["Ann", "Invalid PIN."]);
  const demote = async () => [await tryAs({}), await tryAs({ roleId: "trainee" })];
  await expect.poll(demote, patient).toEqual(["Ann", "Not allowed."]);
  const role = doc(branchCollection("roles"), ann.roleId);
  const takeRight = async () => {
    await updateDoc(role, { "permissions.void": true });
    const before = await tryAs({});
    await updateDoc(role, { "permissions.void": false });
    return [before, await tryAs({})];
  };
  await expect.poll(takeRight, patient).toEqual(["Ann", "Not allowed."]);
  // `beforeEach` does not restore roles, and later tests need this right.
  await updateDoc(role, { "permissions.void": true });
  await setFaults({});
  expect(await tryAs({})).toBe("Ann");
  await forgetPin(ann.id);
  isOffline = true;
  expect(await enter("ab1234", psRequirePin("void"))).not.toBe("Ann");
  isOffline = false;
});

test("a PIN that was replaced elsewhere, and the deployment's, make room for the next one", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const gate = (pin: string) => enter(pin, psRequirePin("void"));
  const owner = { id: "bootstrap", name: "Owner", roleId: "boss" };
  // Kept as a grant only, which leaves the binding free for Ann, the next to enter a PIN.
  await keepOnDevice("9999", "void", { employee: owner, pinMark: "owner" });
  expect(await gate("ab1234")).toBe("Ann");
  await callFunction("upsertEmployee", { ...ann, pin: "cd1234" });
  expect(await forgetOutdatedPins()).toBe(true);
  isOffline = true;
  expect(await gate("ab1234")).not.toBe("Ann");
  isOffline = false;
  expect(await gate("cd1234")).toBe("Ann");
  await callFunction("upsertEmployee", { ...ann, isActive: false });
  // the cloud accepts the boss: only now the device looks who has left
  expect(await gate(bossPin)).toBe("Boss");
  // One name is from the binding and one from the grant for `void`: the boss has taken both places
  // from Ann.
  await expect
    .poll(async () => listKeptPins().map(({ employee }) => employee.name))
    .toEqual(["Boss", "Boss"]);
  // Later tests type this PIN again, and `beforeEach` would not bring it back. Nothing kept here
  // is Ann's any more, so the next line expects `false`.
  await callFunction("upsertEmployee", { ...ann, pin: "ab1234" });
  expect(await forgetOutdatedPins()).toBe(false);
  isOffline = true;
  vi.setSystemTime(Date.now() + 6 * HOUR + 1);
  const answers = [await gate("9999"), await gate("cd1234"), await gate(bossPin)];
  expect(answers).toEqual([expect.stringContaining("not used"), expect.stringContaining("not used"), "Boss"]);
  vi.useRealTimers();
});

test("whoever has a smaller role by now keeps none of the old one's rights in an outage", async () => {
  await setDoc(doc(branchCollection("roles"), "runner"), { permissions: { stock: true } });
  expect(await enter("ab1234", psRequirePin("void"))).toBe("Ann");
  await callFunction("upsertEmployee", { ...ann, roleId: "runner" });
  expect(await enter("ab1234", psRequirePin("stock"))).toBe("Ann");
  // The two entries are the new binding and the grant for `stock`. Had the old grant for `void`
  // survived, a third would stand here with the role "cashier".
  await expect
    .poll(() => listKeptPins().map(({ employee }) => employee.roleId))
    .toEqual(["runner", "runner"]);
  isOffline = true;
  expect(await enter("ab1234", psRequirePin("void"))).toContain("not used");
  isOffline = false;
  expect(await enter("ab1234", psRequirePin("stock"))).toBe("Ann");
  await callFunction("upsertEmployee", ann);
});

test("each of two prompts at once takes its own PIN, and the second employee is then at work", async () => {
  // Both are asked before either is answered, so the second has to wait for its turn with its own
  // text.
  const prompts = [
    promptPinForPermission("changeView"),
    promptPinForPermission("void", { reason: "Void item" }),
  ];
  expect(await enter(bossPin, prompts[0]!)).toBe("Boss");
  await expect.element(dialog).toHaveTextContent("Void item");
  expect(await enter("ab1234", prompts[1]!)).toBe("Ann");
  expect([currentEmployee()?.name, await can("void"), await can("payOut")]).toEqual(["Ann", true, false]);
});

test("nobody at work is the owner, and an owner's role passes everything", async () => {
  expect(await can("factoryReset")).toBe(true);
  saveEmployeeSession({ id: "x", name: "", roleId: " Admin " });
  expect(await can("factoryReset")).toBe(true);
  // No such role exists, and an employee whose role cannot be found may do nothing.
  saveEmployeeSession({ id: "x", name: "", roleId: "deleted" });
  expect(await can("void")).toBe(false);
  expect(() => saveEmployeeSession({ id: "y", name: "", roleId: " " })).toThrow("Invalid employee session");
  // The rejected session has not replaced the one before it.
  expect(currentEmployee()?.id).toBe("x");
});

test("where a login is demanded, only an owner's PIN ends that", async () => {
  readSettings().employeeLogin = true;
  expect(await can("void")).toBe(false);
  // Not awaited yet: it settles only after the PIN below is typed.
  const login = ensureEmployeeSession();
  await type("ab1234");
  expect([await login, currentEmployee()?.name]).toEqual([true, "Ann"]);

  forgetEmployeeSessions();
  const start = ensureEmployeeSession({ allowOwnerFallback: true });
  await page.getByRole("button", { name: "Cancel" }).click();
  await page.getByRole("button", { name: "OK" }).click();
  await type("ab1234");
  await expect.element(dialog).toHaveTextContent("Not allowed.");
  // Agreeing to go on as owner is not enough; the demand ends only once a PIN has passed for
  // `manageEmployees`.
  expect(await can("void")).toBe(false);
  await type(bossPin);
  expect([await start, await can("void")]).toEqual([true, true]);
});
