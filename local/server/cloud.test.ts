import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { get as httpGet, type IncomingMessage, request } from "node:http";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { deleteApp, type FirebaseApp, initializeApp } from "firebase/app";
import {
  connectAuthEmulator,
  initializeAuth,
  inMemoryPersistence,
  signInWithEmailAndPassword,
} from "firebase/auth";
import { connectFunctionsEmulator, getFunctions, httpsCallable } from "firebase/functions";
import { connectStorageEmulator, getDownloadURL, getStorage, ref, uploadBytes } from "firebase/storage";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { DAY, readTime } from "../../src/base/time";
import { delay } from "../../src/base/wait";
import { addRestaurant, startTestCloud } from "../../tests/local-cloud";
import { restaurantNameOf } from "../auth/accounts";
import { openBranch, openRestaurant } from "../auth/restaurants";
import { DEVICE_SECRETS } from "../auth/secrets";
import { chargeAtReader } from "../card-reader/charges";
import type { Timestamp } from "../database/types";
import type { Call } from "../http";
import { startServer } from "./server";
import type { RunningLocal } from "./start";

const BOOTSTRAP_PIN = "902135";
const OWNER_PIN = "739120";
const ROOT = "projects/corvanta-local/databases/(default)/documents";

let cloud: RunningLocal;
let now = Date.now();
const apps: FirebaseApp[] = [];

beforeAll(async () => {
  cloud = await startTestCloud({
    now: () => now,
    settings: { bootstrapPin: BOOTSTRAP_PIN, hostedHosts: ["pos.example.com"] },
    ownerPin: OWNER_PIN,
  });
});

afterAll(async () => {
  await Promise.all(apps.map(deleteApp));
  await cloud.close();
});

/** A device, with the real client kit. */
function device() {
  const options = { apiKey: "local", projectId: "corvanta-local", storageBucket: "pictures" };
  const app = initializeApp(options, `device ${apps.length}`);
  apps.push(app);
  const auth = initializeAuth(app, { persistence: inMemoryPersistence });
  connectAuthEmulator(auth, cloud.address, { disableWarnings: true });
  const [functions, storage] = [getFunctions(app), getStorage(app)];
  connectFunctionsEmulator(functions, "localhost", cloud.port);
  connectStorageEmulator(storage, "localhost", cloud.port);
  const call = async (name: string, data: object = {}) =>
    (await httpsCallable(functions, name)(data)).data as Record<string, unknown>;
  return {
    auth,
    storage,
    signIn: (email: string, password: string) => signInWithEmailAndPassword(auth, email, password),
    call,
    /** What the security screen asks for before it changes employees and roles. */
    manageStaff: (pin: string) =>
      call("verifyEmployeePin", { pin, requiredPermissionKey: "manageEmployees" }),
    /** Writes without the client kit, which would refuse much of it itself. */
    async commit(path: string, fields: object, updateMask?: { fieldPaths: string[] }) {
      const headers = { authorization: `Bearer ${await auth.currentUser!.getIdToken()}` };
      const write = { update: { name: `${ROOT}/${path}`, fields }, updateMask };
      const body = JSON.stringify({ writes: [write] });
      return (await fetch(`${cloud.address}/v1/${ROOT}:commit`, { method: "POST", headers, body })).status;
    },
    /** As the access rules see it after a forced refresh. */
    async claims() {
      return (await auth.currentUser!.getIdTokenResult(true)).claims;
    },
  };
}

test("sign-in tells the reasons of a refusal apart", async () => {
  const { email, password } = await addRestaurant(cloud.database);
  const { signIn } = device();
  const refusals = [
    ["nobody@example.com", password, "auth/user-not-found"],
    [email, "wrong", "auth/wrong-password"],
    ["no address", password, "auth/invalid-email"],
  ] as const;
  for (const [address, secret, code] of refusals) {
    await expect(signIn(address, secret)).rejects.toMatchObject({ code });
  }
  const { user } = await signIn(email.toUpperCase(), password);
  expect(user.email).toBe(email);

  await Promise.allSettled(Array.from({ length: 10 }, () => signIn(email, "guess")));
  await expect(signIn(email, password)).rejects.toMatchObject({ code: "auth/too-many-requests" });
  // somebody who guesses keeps nobody else out
  const path = "/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword";
  const options = { port: cloud.port, host: "127.0.0.1", localAddress: "127.0.0.2", method: "POST", path };
  const elsewhere = request(options).end(JSON.stringify({ email, password }));
  const [answer] = (await once(elsewhere, "response")) as [IncomingMessage];
  expect(answer.resume().statusCode).toBe(200);
});

test("an own password replaces that of all accounts, and ends what was signed in with the old one", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "password-"));
  const first = await startTestCloud({ dataDir });
  const { email, password } = await addRestaurant(first.database);
  const ask = async ({ address }: RunningLocal, path: string, body: string) => {
    const answer = await fetch(address + path, { method: "POST", body });
    return { isSignedIn: answer.ok, ...((await answer.json()) as { refreshToken?: string }) };
  };
  const signIn = (to: RunningLocal, secret: string) => {
    const body = JSON.stringify({ email, password: secret });
    return ask(to, "/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword", body);
  };
  const { refreshToken } = await signIn(first, password);
  const refresh = (to: RunningLocal, token = refreshToken) =>
    ask(to, "/securetoken.googleapis.com/v1/token", `refresh_token=${token}`);
  expect((await refresh(first)).isSignedIn).toBe(true);
  await first.close();

  const own = "only we know it";
  const second = await startTestCloud({
    dataDir,
    // a power cut has emptied the clock's battery
    now: () => Date.now() - 4_000 * DAY,
    settings: { password: own },
  });
  const answers = await Promise.all([signIn(second, password), signIn(second, own), refresh(second)]);
  expect(answers.map(({ isSignedIn }) => isSignedIn)).toEqual([false, true, false]);
  expect((await refresh(second, answers[1]!.refreshToken)).isSignedIn).toBe(true);
  expect(await (await fetch(`${second.address}/payment.html`)).text()).not.toContain(own);
  await second.close();
  await rm(dataDir, { recursive: true });
});

test("a token ends after an hour, is renewed, and cannot be forged", async () => {
  const { email, password, branch } = await addRestaurant(cloud.database);
  const { auth, call, signIn } = device();
  await signIn(email, password);
  const check = () => call("verifyEmployeePin", { pin: "1", branchCode: branch });
  const token = await auth.currentUser!.getIdToken();
  const [header, claims = "", signature] = token.split(".");
  const longer = { ...JSON.parse(Buffer.from(claims, "base64url").toString()), exp: now };
  const forged = [header, Buffer.from(JSON.stringify(longer)).toString("base64url"), signature].join(".");
  const answer = await fetch(`${cloud.address}/p/us-central1/verifyEmployeePin`, {
    method: "POST",
    headers: { authorization: `Bearer ${forged}` },
    body: "{}",
  });
  expect(await answer.json()).toMatchObject({ error: { status: "UNAUTHENTICATED" } });

  now += 3_601_000;
  await expect(check()).rejects.toMatchObject({ code: "functions/unauthenticated" });
  // a page that is loaded in that moment stays signed in
  await auth.currentUser!.reload();
  // said before the first write: the kit renews only what is refused then, and else sends the same for ever
  const stream = `${cloud.address}/google.firestore.v1.Firestore/Write/channel`;
  const hello = { headers: `Authorization:Bearer ${token}`, req0___data__: '{"database":"any"}' };
  const opened = await fetch(stream, { method: "POST", body: new URLSearchParams(hello) });
  const [, id] = /"c","([^"]+)"/.exec(await opened.text()) ?? [];
  expect(await (await fetch(`${stream}?SID=${id}&CI=1`)).text()).toContain("UNAUTHENTICATED");
  await auth.currentUser!.getIdToken(true);
  expect(await check()).toMatchObject({ valid: false });
});

test("an account works in its own branches only", async () => {
  const [own, other] = [await addRestaurant(cloud.database), await addRestaurant(cloud.database)];
  const { call, manageStaff, signIn } = device();
  await signIn(own.email, own.password);
  await manageStaff(own.bossPin);
  const upsert = (branchCode: string) => call("upsertEmployee", { branchCode, name: "Eve", roleId: "boss" });
  await expect(upsert(other.branch)).rejects.toMatchObject({ code: "functions/permission-denied" });
  await expect(call("noSuchThing")).rejects.toThrow("There is no cloud function noSuchThing.");
  await upsert(own.branch);
});

test("a value that would break the client kit of every screen is not stored; many at once are, and soon", async () => {
  const { email, password, branch } = await addRestaurant(cloud.database);
  const { call, commit, signIn } = device();
  await signIn(email, password);
  const store = (odd: object, updateMask?: { fieldPaths: string[] }) =>
    commit(`branches/${branch}/orders/odd`, { odd }, updateMask);
  expect(await store({ timestampValue: "2026-12-23T10:00:00Z" })).toBe(200);
  expect(await store({ timestampValue: "+012026-12-23T10:00:00Z" })).toBe(400);
  const payout = { branchCode: branch, amount: 5, idempotencyKey: "odd" };
  await expect(call("createPayout", { ...payout, note: "x".repeat(1_100_000) })).rejects.toMatchObject({
    code: "functions/invalid-argument",
  });
  // taken out at a till whose clock has lost its battery
  await call("createPayout", { ...payout, takenAt: Date.UTC(2015, 0, 1) });
  const { createdAt } = cloud.database.get(`branches/${branch}/payouts/odd`)!.fields;
  expect(readTime(createdAt)).toBeGreaterThan(Date.now() - 60_000);
  expect(await store({ geoPointValue: { latitude: 91, longitude: 0 } })).toBe(400);
  expect(await store({ referenceValue: `${ROOT}/orders//` })).toBe(400);
  // the access rules would find the field there and not miss it in the document
  expect(await store({ nullValue: null }, { fieldPaths: ["odd", "__proto__.odd"] })).toBe(400);
  let nested: object = { nullValue: null };
  for (let level = 0; level < 100; level++) nested = { mapValue: { fields: { nested } } };
  expect(await store(nested)).toBe(400);
  const many = Array.from({ length: 16_000 }, (_, index) => [`f${index}`, { nullValue: null }]);
  const fieldPaths = many.map(([name]) => `odd.${name}`);
  expect(await store({ mapValue: { fields: Object.fromEntries(many) } }, { fieldPaths })).toBe(200);
});

test("a manager's sign-in is tied to one restaurant, another device's is not", async () => {
  const [north, south] = [await addRestaurant(cloud.database), await addRestaurant(cloud.database)];
  const managerRestaurants = [north, south].map(({ uid, branch }) => ({ uid, branchCode: branch }));
  const manager = await addRestaurant(cloud.database, { accountType: "manager", managerRestaurants });
  const [one, other] = [device(), device()];
  const pin = { pin: north.bossPin, requiredPermissionKey: "void" };
  for (const { signIn } of [one, other]) await signIn(manager.email, manager.password);
  await expect(one.call("verifyEmployeePin", pin)).rejects.toThrow("no branch");

  await one.call("setManagerSessionScope", { restaurantUid: north.uid });
  await other.call("setManagerSessionScope", { restaurantUid: south.uid });
  expect((await one.claims()).managerBranchCodes).toEqual([north.branch]);
  expect(await one.call("verifyEmployeePin", pin)).toMatchObject({ valid: true, hasPermission: true });
  const foreign = one.call("verifyEmployeePin", { ...pin, branchCode: south.branch });
  await expect(foreign).rejects.toMatchObject({ code: "functions/permission-denied" });
  await expect(one.call("setManagerSessionScope", { restaurantUid: manager.uid })).rejects.toThrow(
    "not one of yours",
  );

  await cloud.database.transaction((transaction) =>
    transaction.merge(`restaurants/${manager.uid}`, { managerRestaurants: managerRestaurants.slice(1) }),
  );
  await expect(one.call("verifyEmployeePin", pin)).rejects.toThrow("no branch");
  expect((await other.claims()).managerBranchCodes).toEqual([south.branch]);

  // a logout's last call
  await one.call("clearManagerSessionScope");
  await expect(one.claims()).rejects.toMatchObject({ code: "auth/user-token-expired" });
  expect((await other.claims()).managerBranchCodes).toEqual([south.branch]);
});

test("PINs open what their roles allow, and there is always somebody who can open everything", async () => {
  const { email, password, branch, bossPin } = await addRestaurant(cloud.database);
  const { call, manageStaff, signIn } = device();
  await signIn(email, password);
  await manageStaff(bossPin);
  await cloud.database.transaction((transaction) => {
    transaction.set(`branches/${branch}/roles/cashier`, {
      name: "Cashier",
      permissions: { void: true, pay: "yes" },
    });
  });
  const ask = (pin: string, requiredPermissionKey: string | null = null) =>
    call("verifyEmployeePin", { pin, requiredPermissionKey, action: "test" });
  const save = (employee: object) =>
    call("upsertEmployee", { branchCode: branch, isActive: true, ...employee });

  const ann = { name: "Ann", roleId: "cashier", pin: "ab1234" };
  const { employeeId } = await save(ann);
  expect(await ask("ab1234")).toMatchObject({
    valid: true,
    employeeId,
    employeeName: "Ann",
    roleId: "cashier",
  });
  const rights = [];
  for (const key of ["void", "pay", "manageMenu"]) rights.push((await ask("ab1234", key)).hasPermission);
  expect(rights).toEqual([true, false, false]);
  const payOut = (employeePin: string, amount = 5) =>
    call("createPayout", { branchCode: branch, amount, idempotencyKey: "payout_1", employeePin });
  await expect(payOut("ab1234")).rejects.toThrow("may not take cash out");
  // in the evening cash would be missing that never was in the drawer
  await expect(payOut(bossPin, -5)).rejects.toThrow("more than $0.00");
  expect(await payOut(bossPin)).toEqual({ success: true });
  const order = `branches/${branch}/orders/eaten`;
  await cloud.database.transaction((transaction) => transaction.set(order, { total: 12, amountPaid: 12 }));
  const remove = (pin: string) => call("deleteOrderByPin", { branchCode: branch, orderId: "eaten", pin });
  await expect(remove("ab1234")).rejects.toThrow("Not allowed.");
  expect(cloud.database.get(order)).toBeDefined();
  await remove(bossPin);
  expect(cloud.database.get(order)).toBeUndefined();
  // what waited in a till's queue
  const boss = await ask(bossPin);
  for (const [by, mark, name] of [
    [boss.employeeId, boss.pinMark, "Boss"],
    [boss.employeeId, "guessed", "Ann (not confirmed)"],
    // her own PIN, which does not allow it
    [employeeId, (await ask("ab1234")).pinMark, "Ann (not confirmed)"],
  ]) {
    const payout = { branchCode: branch, amount: 5, employeeId: by, employeeName: "Ann", pinMark: mark };
    await call("createPayout", { ...payout, idempotencyKey: `late ${mark}` });
    const { createdBy } = cloud.database.get(`branches/${branch}/payouts/late ${mark}`)!.fields;
    expect(createdBy).toBe(name);
  }
  expect(await ask(bossPin, "manageMenu")).toMatchObject({ hasPermission: true });
  expect(await ask(BOOTSTRAP_PIN, "void")).toMatchObject({ valid: false, error: "Invalid PIN." });
  const grouped = `${OWNER_PIN.slice(0, 2)}-${OWNER_PIN.slice(2)}`;
  expect(await ask(grouped)).toMatchObject({ valid: true, roleId: "boss" });

  for (const [employee, reason] of [
    [{ pin: bossPin }, "taken"],
    [{ pin: "a-12" }, "at least four digits"],
    [{ roleId: "deleted" }, "choose a role"],
    [{ id: "../roles/cashier" }, "slash"],
  ] as const) {
    await expect(save({ name: "Bob", roleId: "cashier", ...employee })).rejects.toThrow(reason);
  }
  await save({ ...ann, id: employeeId, pin: null, isActive: false });
  expect(await ask("ab1234")).toMatchObject({ valid: false });
  for (const change of [{ roleId: "cashier" }, { roleId: "boss", isActive: false }]) {
    const demoted = { id: boss.employeeId, name: "Boss", ...change };
    await expect(save(demoted)).rejects.toThrow("needs an active employee");
  }
  expect(await ask(bossPin, "manageMenu")).toMatchObject({ hasPermission: true });

  const log = cloud.database.query({ collection: `branches/${branch}/securityLogs` });
  expect(log.map(({ fields }) => [fields.requestedPermissionKey, fields.approved]).sort()).toEqual([
    ["deleteOrder", false],
    ["deleteOrder", true],
    // what was deleted
    ["deleteOrder", true],
    ["manageEmployees", true],
    // two changes
    ["manageEmployees", true],
    ["manageEmployees", true],
    ["manageMenu", false],
    ["manageMenu", true],
    ["manageMenu", true],
    ["pay", false],
    ["void", false],
    ["void", true],
  ]);
  expect(JSON.stringify(log)).toContain("$12.00 paid");
  expect(JSON.stringify(log)).not.toContain("ab1234");
});

test("what a till opened by itself is logged once, and it hears when the PIN no longer counts", async () => {
  const { email, password, branch, bossPin } = await addRestaurant(cloud.database);
  const { call, manageStaff, signIn } = device();
  await signIn(email, password);
  await manageStaff(bossPin);
  const save = (employee: object) =>
    call("upsertEmployee", { branchCode: branch, name: "Ann", roleId: "boss", ...employee });
  const { employeeId: id } = await save({ pin: "5555" });
  const report = async (approvalId: string, pin: string, more: object = {}) => {
    const { employeeId, pinMark } = await call("verifyEmployeePin", { pin });
    return async () => {
      const approval = {
        employeeId,
        pinMark,
        requiredPermissionKey: "cashDrawer",
        reason: "Drawer",
        ...more,
      };
      return (await call("logPinApproval", { branchCode: branch, approvalId, ...approval })).isValid;
    };
  };
  const first = await report("first", "5555", { agoMs: 3_600_000 });
  expect([await first(), await first()]).toEqual([true, true]);
  const [changed, owner] = [await report("changed", "5555"), await report("owner", OWNER_PIN)];
  await save({ id, pin: "6666" });
  expect([await changed(), await owner()]).toEqual([false, true]);
  const dismissed = await report("dismissed", "6666");
  await save({ id, isActive: false });
  expect(await dismissed()).toBe(false);
  expect(await (await report("boss", bossPin, { requiredPermissionKey: "manageMenu" }))()).toBe(true);

  const log = cloud.database.query({ collection: `branches/${branch}/securityLogs` });
  const reported = log.filter(({ fields }) => fields.requestedPermissionKey !== "manageEmployees");
  expect(reported.map(({ path }) => path.split("/").at(-1)).sort()).toEqual([
    "boss",
    "changed",
    "dismissed",
    "first",
    "owner",
  ]);
  const entry = (name: string) => log.find(({ path }) => path.endsWith(name))!.fields;
  expect(now - (entry("first").createdAt as Timestamp).toMillis()).toBeGreaterThan(3_500_000);
  const names = ["first", "dismissed"].map((name) => entry(name).employeeName);
  expect(names).toEqual(["Ann", "Ann (not confirmed)"]);
});

test("nobody becomes boss without a boss's PIN, and the log names whose it was", async () => {
  const { email, password, branch, bossPin } = await addRestaurant(cloud.database);
  const [till, other] = [device(), device()];
  for (const { signIn } of [till, other]) await signIn(email, password);
  const promote = async ({ call, commit }: typeof till) => {
    const employee = { branchCode: branch, name: "Eve", roleId: "boss", pin: "5678" };
    const saved = await call("upsertEmployee", employee).then(
      () => "saved",
      ({ code }) => code,
    );
    const rights = { permissions: { mapValue: { fields: { refund: { booleanValue: true } } } } };
    return [saved, await commit(`branches/${branch}/roles/cashier`, rights)];
  };
  const refused = ["functions/permission-denied", 403];
  expect(await promote(till)).toEqual(refused);
  await till.call("verifyEmployeePin", { pin: bossPin, requiredPermissionKey: "void" });
  expect(await promote(till)).toEqual(refused);
  await till.manageStaff(bossPin);
  expect(await promote(other)).toEqual(refused);
  expect(await promote(till)).toEqual(["saved", 200]);
  // the clock is set back, and put right again
  for (const minutes of [-60, 75]) {
    now += minutes * 60_000;
    expect(await promote(till)).toEqual(refused);
  }
  await till.manageStaff(bossPin);
  await till.call("endStaffChanges");
  expect(await promote(till)).toEqual(refused);

  const log = cloud.database.query({ collection: `branches/${branch}/securityLogs` });
  const changes = log.filter(({ fields }) => fields.type === "staff_change");
  expect(changes.map(({ fields }) => [fields.employeeName, fields.reason]).sort()).toEqual([
    ["Boss", "Eve: boss, new PIN"],
    ["Boss", "Role cashier saved"],
  ]);

  // she is demoted or dismissed at another till, where nobody has to wait until her minutes are over
  await other.manageStaff("5678");
  const { employeeId: id } = await till.manageStaff(bossPin);
  const change = { branchCode: branch, id, name: "Boss" };
  for (const standing of [{ roleId: "cashier" }, { roleId: "boss", isActive: false }]) {
    await other.call("upsertEmployee", { ...change, ...standing });
    expect(await promote(till)).toEqual(refused);
  }
});

test("dishes and tax that somebody takes off a cooked order with a browser's tools are in the log", async () => {
  const { email, password, branch } = await addRestaurant(cloud.database);
  const { call, commit, signIn } = device();
  await signIn(email, password);
  const items = [{ itemId: "soup", name: "Soup", quantity: 2, path: [], price: 5 }];
  const { orderId } = await call("placeOrder", { items, clientOrderId: "loc_soup" });
  const path = `branches/${branch}/orders/${orderId}`;
  const less = { items: { arrayValue: {} }, taxExempt: { booleanValue: true } };
  expect(await commit(path, less, { fieldPaths: Object.keys(less) })).toBe(200);
  const log = cloud.database.query({ collection: `branches/${branch}/securityLogs` });
  // nobody was asked for a PIN
  const till = [undefined, `A device signed in as ${email}`];
  expect(log.map(({ fields }) => [fields.approved, fields.employeeName, fields.reason]).sort()).toEqual([
    [...till, "Order #1: dishes changed after the kitchen had them, $10.00 less"],
    [...till, "Order #1: made tax free after the kitchen had it, $0.80 less"],
  ]);
});

test("a PIN is not found by trying, not even by somebody who has one", async () => {
  const { email, password, branch, bossPin } = await addRestaurant(cloud.database);
  const [{ auth, call, manageStaff, signIn }, other] = [device(), device()];
  await signIn(email, password);
  await manageStaff(bossPin);
  await other.signIn(email, password);
  const ask = async (pin: string) => (await call("verifyEmployeePin", { pin })).valid;
  await call("upsertEmployee", { branchCode: branch, name: "Ann", roleId: "boss", pin: "ab1234" });
  for (let round = 0; round < 2; round++) {
    await Promise.all(["1", "2", "3", "4", "5", "6"].map(ask));
    await ask("ab1234");
  }
  expect(await ask(bossPin)).toBe(false);
  // another sign-in on the same device brings no new guesses
  expect(await other.call("verifyEmployeePin", { pin: bossPin })).toMatchObject({ valid: false });
  // nor does a page's script that passes itself off as somebody else
  const forged = await fetch(`${cloud.address}/p/us-central1/verifyEmployeePin`, {
    method: "POST",
    headers: {
      authorization: `Bearer ${await auth.currentUser!.getIdToken()}`,
      "x-forwarded-for": "203.0.113.9",
    },
    body: JSON.stringify({ data: { pin: bossPin } }),
  });
  expect(await forged.json()).toMatchObject({ result: { valid: false } });
  const log = cloud.database.query({ collection: `branches/${branch}/securityLogs` });
  expect(log.filter(({ fields }) => fields.action === "too_many_pins")).toHaveLength(1);
  now += 60_000;
  expect(await ask(bossPin)).toBe(true);
});

test("a PIN is not found from many addresses either, and tills go on meanwhile", async () => {
  const { email, password, branch, bossPin } = await addRestaurant(cloud.database);
  const { auth, signIn } = device();
  await signIn(email, password);
  const ask = async (pin: string, address: string) => {
    const authorization = `Bearer ${await auth.currentUser!.getIdToken(true)}`;
    const headers = { host: "pos.example.com", authorization, "x-forwarded-for": address };
    const path = "/p/us-central1/verifyEmployeePin";
    const sent = request({ port: cloud.port, method: "POST", path, headers }).end(
      JSON.stringify({ data: { pin } }),
    );
    const [answer] = (await once(sent, "response")) as [IncomingMessage];
    return JSON.parse(await text(answer)).result as { valid: boolean; error?: string };
  };
  const till = "203.0.113.9:50123";
  expect(await ask(bossPin, till)).toMatchObject({ valid: true });
  // one line of the Internet has more addresses than there are PINs
  for (let host = 1; host <= 10; host++) await ask("0", `2001:db8::${host}`);
  expect(await ask(bossPin, "2001:db8::ffff")).toMatchObject({ error: expect.stringContaining("minute") });
  for (let line = 1; line <= 40; line++) await ask("0", `2001:db8:0:${line}::1`);
  expect(await ask(bossPin, "2001:db8:0:99::1")).toMatchObject({ error: expect.stringContaining("hour") });
  expect(await ask(bossPin, "203.0.113.9:50124")).toMatchObject({ valid: true });
  const log = cloud.database.query({ collection: `branches/${branch}/securityLogs` });
  const reasons = log.map(({ fields }) => String(fields.reason));
  expect(reasons.filter((reason) => reason.startsWith("50 wrong PINs"))).toHaveLength(1);
  now += 60 * 60_000;
  expect(await ask(bossPin, "2001:db8:0:99::1")).toMatchObject({ valid: true });
});

test("a new branch has a PIN until it has a boss who can use one", async () => {
  const { email, password } = await addRestaurant(cloud.database, { branchCode: "NEW", branchCodes: [] });
  const { call, manageStaff, signIn } = device();
  await signIn(email, password);
  const ask = () => manageStaff(BOOTSTRAP_PIN);
  await ask();
  await call("upsertEmployee", { name: "Without a PIN", roleId: "boss" });
  expect(await ask()).toMatchObject({ hasPermission: true, employeeId: "bootstrap", roleId: "boss" });
  await call("upsertEmployee", { name: "Boss", roleId: " Boss ", pin: "1234" });
  expect(await ask()).toMatchObject({ valid: false });
});

test("an owner opens a restaurant, and one further branch however often he says so", async () => {
  const account = { name: "Café on 5th", email: "ana@bluedoor.example" };
  const password = (await openRestaurant(cloud.database, account))!;
  expect(await openRestaurant(cloud.database, account)).toBeUndefined();
  const { call, signIn } = device();
  await signIn(account.email, password);
  const harbour = { ...account, name: "Harbour" };
  expect([await openBranch(cloud.database, harbour), await openBranch(cloud.database, harbour)]).toEqual([
    "HARBOUR",
    undefined,
  ]);
  for (const branchCode of ["CAFE_ON_5TH", "HARBOUR"])
    expect(await call("verifyEmployeePin", { pin: BOOTSTRAP_PIN, branchCode })).toMatchObject({
      valid: true,
    });
  // guests who order online read at which one
  const west = (await openBranch(cloud.database, { ...account, name: "Café on 5th West" }))!;
  const said = ["CAFE_ON_5TH", "HARBOUR", west].map((branch) => restaurantNameOf(cloud.database, branch));
  expect(said).toEqual(["Café on 5th", "Café on 5th, Harbour", "Café on 5th West"]);
  const south = "Golden Dragon Restaurant South";
  const names = [south.replace("South", "North"), south, "東京", "大阪", "大阪"];
  const codes: unknown[] = [];
  for (const name of names) codes.push(await openBranch(cloud.database, { ...account, name }));
  expect(codes.map(Boolean)).toEqual([true, true, true, true, false]);
  expect(new Set(codes).size).toBe(names.length);
  await expect(openBranch(cloud.database, { ...harbour, email: "bob@example.com" })).rejects.toThrow(
    "no restaurant",
  );
});

test("a device keeps its secret, also when the answer got lost", async () => {
  const { email, password, branch } = await addRestaurant(cloud.database);
  await cloud.database.transaction((transaction) => {
    transaction.set(`branches/${branch}/devices/till`, { type: "register" });
  });
  const { call, signIn } = device();
  await signIn(email, password);
  const secret = async (rotate = false) =>
    (await call("generateDeviceSecret", { deviceId: "till", rotate })).deviceSecret;
  const first = await secret();
  cloud.switches.set({ calls: [{ name: "generateDeviceSecret", loseAnswer: true, times: 1 }] });
  await expect(secret(true)).rejects.toMatchObject({ code: "functions/internal" });
  const second = await secret();
  expect(second).not.toBe(first);
  expect(await secret()).toBe(second);
});

test("of two computers that share a card reader, each takes back its own charge alone", async () => {
  const { branch } = await addRestaurant(cloud.database);
  await cloud.database.transaction((transaction) => {
    transaction.set(`${DEVICE_SECRETS}/${branch}:till`, { secret: "shared" });
  });
  const ask = async (name: string, fields: object = {}) => {
    const headers = { authorization: "Bearer shared" };
    const body = JSON.stringify({ deviceId: "till", branchCode: branch, ...fields });
    const answer = await fetch(`${cloud.address}/cards/${name}`, { method: "POST", headers, body });
    return (await answer.json()) as { payment_intent?: { id: string } };
  };
  const pay = async (order: string) => {
    const sent = { idempotencyKey: order, localOrderRef: order, amountCents: 1_000 };
    return (await ask("fastcardpay", sent)).payment_intent?.id;
  };
  const [first, second] = [await pay("loc_1"), await pay("loc_2")];
  const atReader = () => chargeAtReader(cloud.database, branch, "till")?.id;
  expect(await ask("cancelreaderaction", { paymentIntentId: first })).toEqual({ ok: true });
  expect(atReader()).toBe(second);
  await ask("cancelreaderaction");
  expect(atReader()).toBeUndefined();
});

test("a picture is stored for one's own branch and opens without a sign-in", async () => {
  const [own, other] = [await addRestaurant(cloud.database), await addRestaurant(cloud.database)];
  const { signIn, storage } = device();
  await signIn(own.email, own.password);
  const picture = Buffer.from([0x89, 0x50, 0x0d, 0x0a, 0x0d, 0x0a, 0x2d, 0x2d, 0]);
  const upload = (branch: string, contentType = "image/png") =>
    uploadBytes(ref(storage, `kiosk-starter-photos/${branch}/1_a.png`), picture, { contentType });
  await expect(upload(other.branch)).rejects.toMatchObject({ code: "storage/unauthorized" });
  await expect(upload(own.branch, "text/html")).rejects.toThrow();
  const answer = await fetch(await getDownloadURL((await upload(own.branch)).ref));
  expect(answer.headers.get("content-type")).toBe("image/png");
  expect(Buffer.from(await answer.arrayBuffer())).toEqual(picture);
});

test("an unreachable cloud signs nobody out, and the pages still come", async () => {
  const { email, password } = await addRestaurant(cloud.database);
  const { auth, signIn } = device();
  await signIn(email, password);
  cloud.switches.set({ connection: "closed" });
  const code = "auth/network-request-failed";
  await expect(auth.currentUser!.getIdToken(true)).rejects.toMatchObject({ code });
  expect(auth.currentUser?.email).toBe(email);
  expect((await fetch(`${cloud.address}/m2.html`)).status).toBe(200);
  cloud.switches.set({});
  await auth.currentUser!.getIdToken(true);
});

test("pages carry their settings, and nothing outside their folder is served", async () => {
  const get = async (path: string, headers: Record<string, string> = {}) => {
    // fetch would tidy the path up
    const request = httpGet({ port: cloud.port, path, headers });
    const [response] = (await once(request, "response")) as [IncomingMessage];
    return { status: response.statusCode, headers: response.headers, body: await text(response) };
  };
  const page = await get("/payment.html");
  const settings = /id="settings">([^<]+)</.exec(page.body)?.[1] ?? "";
  expect(JSON.parse(settings).localCloud.ports.payment).toBeGreaterThan(0);
  const script = /src="(\/assets\/[^"]+)"/.exec(page.body)?.[1] ?? "";
  expect(page.headers["cache-control"]).toBe("no-cache");
  expect((await get(script)).headers["cache-control"]).toContain("immutable");
  expect((await get("/payment.html", { "if-none-match": page.headers.etag! })).status).toBe(304);
  cloud.switches.set({ desktopUpdate: "</script><script>alert()" as "works" });
  expect((await get("/payment.html")).body).not.toContain("<script>alert");
  cloud.switches.set({});
  for (const path of ["/../local/main.js", "/..%2flocal%2fmain.js", "/assets/%00", "/%"]) {
    expect([path, (await get(path)).status]).toEqual([path, 404]);
  }
  const { status, headers } = await get("/payment?order=1");
  expect([status, headers.location]).toEqual([302, "payment.html?order=1"]);
  for (const [asked, expected, path = "/payment.html"] of [
    [{ origin: "http://example.com" }, 403],
    [{ origin: "http://example.com" }, 403, "//example.com/payment.html"],
    // a site whose name its owner has made to lead here
    [{ host: "example.com" }, 403],
    [{ host: "example.com:80", origin: "http://example.com" }, 403],
    // longer than any key of the database, in which such names are looked up
    [{ host: `${"a".repeat(9_000)}.com` }, 403],
    [{ host: "pos.example.com", origin: "https://pos.example.com" }, 200],
    [{ host: "192.168.1.5:8080" }, 200],
    [{ host: "[::1]:8080" }, 200],
    [{ host: "till-pc.local", origin: `http://till-pc.local:${cloud.port}` }, 200],
    // another program of this machine serves that page
    [{ host: "localhost", origin: "http://localhost:5000" }, 403],
    [{ host: "till-pc" }, 200],
    // whoever opens this one pays for others, also through a server of this machine
    [{ host: "localhost" }, 200, "/reader"],
    [{ host: "localhost", "x-forwarded-for": "203.0.113.9" }, 403, "/reader"],
    [{ host: "192.168.1.5:8080" }, 200, "/switches"],
    [{ host: "pos.example.com" }, 404, "/switches"],
  ] as const) {
    expect([asked, (await get(path, asked)).status]).toEqual([asked, expected]);
  }
});

test("what a stranger sends is not read, or costs little", async () => {
  const { email } = await addRestaurant(cloud.database);
  const password = `a${"\u0301\u0316".repeat(4_000)}`;
  const brackets = "[".repeat(1_000_000);
  type Case = [path: string, body: string | URLSearchParams, answer: string];
  // seconds each, if it were prepared for its hash
  const guesses = Array<Case>(8).fill([
    "/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword",
    JSON.stringify({ email, password }),
    "INVALID_PASSWORD",
  ]);
  const cases: Case[] = [
    ...guesses,
    [`/v1/${ROOT}:commit`, "not even JSON", "PERMISSION_DENIED"],
    ["/p/us-central1/placeOrder", "not even JSON", "UNAUTHENTICATED"],
    [
      "/google.firestore.v1.Firestore/Listen/channel",
      new URLSearchParams({ count: "1e9", ofs: "0" }),
      '[[0,["c",',
    ],
    ["/google.firestore.v1.Firestore/Write/channel", `req0___data__=${brackets}`, "more than"],
    ["/securetoken.googleapis.com/v1/token", brackets, "more than"],
    ["/google.firestore.v1.Firestore/Write/channel", "a&".repeat(100_000), "too many fields"],
    ["/identitytoolkit.googleapis.com/v1/accounts:lookup", brackets.slice(0, 20_000), "too deeply"],
    ["/cards/terminalping", brackets.slice(0, 20_000), "too deeply"],
  ];
  for (const [path, body, answer] of cases) {
    expect(await (await fetch(cloud.address + path, { method: "POST", body })).text()).toContain(answer);
  }
});

test("one device cannot keep all others waiting", async () => {
  const { email, password, branch } = await addRestaurant(cloud.database);
  const { auth, call, signIn } = device();
  await signIn(email, password);
  await expect(call("syncOrderOps", { ops: Array(201).fill({}) })).rejects.toThrow("200 operations");
  const items = Array(1_001).fill({ name: "Tea", price: 2, quantity: 1 });
  await expect(call("calculateOrderTotal", { items })).rejects.toThrow("too many lines");
  const headers = { authorization: `Bearer ${await auth.currentUser!.getIdToken()}` };
  for (const body of ["1".repeat(2_200_000), "[".repeat(1_000_000)]) {
    const answer = await fetch(`${cloud.address}/p/us-central1/syncOrderOps`, {
      method: "POST",
      headers,
      body,
    });
    expect(answer.status).toBe(413);
  }
  const values = Array.from({ length: 600 }, (_, entry) => ({ integerValue: String(entry) }));
  const updateTransforms = ["a", "b"].map((fieldPath) => ({ fieldPath, appendMissingElements: { values } }));
  const update = { name: `${ROOT}/branches/${branch}/settings/lists`, fields: {} };
  const body = JSON.stringify({ writes: [{ update, updateTransforms }] });
  const answer = await fetch(`${cloud.address}/v1/${ROOT}:commit`, { method: "POST", headers, body });
  expect(await answer.text()).toContain("At most 1000 entries");
});

test("whoever asks for much and reads no answer has one answer waiting, and gets all once he reads", async () => {
  const asked: string[] = [];
  const content = Buffer.alloc(10 * 1024 * 1024);
  const answer = ({ url, response }: Call) => {
    asked.push(url.pathname);
    response.end(content);
  };
  const server = await startServer(0, [{ name: "files", takes: () => true, answer }]);
  const paths = Array.from({ length: 20 }, (_, number) => `/${number}`);
  const ask = (path: string) => `GET ${path} HTTP/1.1\r\nhost: localhost\r\n\r\n`;
  const socket = connect(server.port);
  socket.write(paths.map(ask).join(""));
  await delay(300);
  // the system itself takes some megabytes off the server's hands
  expect(asked.length).toBeLessThan(5);
  socket.resume();
  await vi.waitFor(() => expect(asked).toEqual(paths), 10_000);
  socket.destroy();
  // nobody honest asks for that much ahead, and each of a thousand connections could
  const greedy = connect(server.port);
  greedy.on("error", () => {}).resume();
  greedy.write(ask("/more").repeat(1_000));
  await once(greedy, "close");
  await server.close();
});

test("a browser that closes in the middle of a request is no failure of the cloud", async () => {
  const error = vi.spyOn(console, "error");
  const socket = connect(cloud.port);
  const path = "/identitytoolkit.googleapis.com/v1/accounts:signInWithPassword";
  socket.write(`POST ${path} HTTP/1.1\r\nhost: localhost\r\ncontent-length: 1000\r\n\r\n{"email"`);
  await delay(100);
  socket.destroy();
  await delay(100);
  expect(error).not.toHaveBeenCalled();
  error.mockRestore();
});

test("a second program gets neither the port nor the data", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "claimed-"));
  await expect(startTestCloud({ dataDir, port: cloud.port })).rejects.toMatchObject({ code: "EADDRINUSE" });
  const first = await startTestCloud({ dataDir });
  await expect(startTestCloud({ dataDir })).rejects.toThrow("in use");
  await first.close();
  // other devices' pages stay open meanwhile, and know only the ports that they had
  const next = await startTestCloud({ dataDir });
  expect(next.pageSettings).toEqual(first.pageSettings);
  await next.close();
  await rm(dataDir, { recursive: true });
});
