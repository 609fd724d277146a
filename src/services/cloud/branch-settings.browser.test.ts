/*
 * Checks against a test cloud that a settings write touches only what it names, that changes made
 * at the same time both survive, and that a change without an answer is reported by how far it
 * got. The tests share one sign-in and one branch, and each stores its own starting values first.
 */
import {
  disableNetwork,
  doc,
  enableNetwork,
  getDoc,
  getDocFromServer,
  setDoc,
  updateDoc,
} from "firebase/firestore";
import { beforeAll, expect, test } from "vitest";
import { changeTogether, failureText } from "./branch";
import {
  changeBranchSettings,
  entries,
  followBranchSettings,
  readBranchSettings,
  saveBranchSettings,
} from "./branch-settings";
import { type SignedInForTest, signInForTest } from "./test-cloud";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
});

test("rooms share the settings: each changes its own, and nobody undoes another's change", async () => {
  const { cloud, branch } = own;
  const document = doc(cloud.database, `branches/${branch}/settings/config`);
  const soldOut = { "no. 1 soup": { until: 5, by: "Ann" }, "fish/chips": { until: 6 }, cola: { until: 7 } };
  await setDoc(document, {
    taxRate: 8,
    soldOut,
    routes: { kitchen: "grill", bar: "bar" },
    old: 1,
    fees: [1],
  });

  // "bar" goes because a plain value replaces the whole map. Inside `entries` only the named keys
  // change, yet each is itself replaced whole, so the soup loses `by`. Its dot and the slash in
  // "fish/chips" stay part of one key, as each key is its own path segment.
  await saveBranchSettings(branch, {
    routes: { kitchen: "oven" },
    old: undefined,
    soldOut: entries({ "no. 1 soup": { until: 9 }, "fish/chips": undefined }),
  });
  const { updatedAt, ...stored } = (await getDoc(document)).data()!;
  expect(stored).toEqual({
    taxRate: 8,
    soldOut: { "no. 1 soup": { until: 9 }, cola: { until: 7 } },
    routes: { kitchen: "oven" },
    fees: [1],
  });
  expect(updatedAt.toMillis()).toBeGreaterThan(0);

  // two people add to one list at the same time
  const add = (fee: number) =>
    changeBranchSettings(branch, ({ fees }) => ({ fees: [...(fees as number[]), fee].sort() }));
  // Both may read [1]. The slower one is then worked out again from the stored list, and sorting
  // gives [1, 2, 3] whoever wins.
  await Promise.all([add(2), add(3)]);
  expect(await readBranchSettings(branch)).toMatchObject({ taxRate: 8, fees: [1, 2, 3] });

  // without the cloud the device's own copy answers, for as long as a listener keeps one
  const heard: unknown[] = [];
  const stop = followBranchSettings(branch, ({ taxRate }) => heard.push(taxRate));
  await updateDoc(document, { taxRate: 9 });
  // The 9 has to be in the device's copy before the network goes.
  await expect.poll(() => heard.at(-1)).toBe(9);
  await disableNetwork(cloud.database);
  expect(await readBranchSettings(branch)).toMatchObject({ taxRate: 9 });
  stop();
  await enableNetwork(cloud.database);
});

test.each([
  ["had not gone out", { connection: "silent" }, /^It stays at 0%. The cloud does not answer/, 0],
  [
    "was on its way",
    { documents: [{ path: "branches/*/settings/tax", lateMs: 4_000, late: "write" }] },
    /^No answer: this may have been saved/,
    9,
  ],
])("a change without an answer is told as it may be: it %s", async (_, faults, said, stored) => {
  const tax = doc(own.cloud.database, `branches/${own.branch}/settings/tax`);
  await setDoc(tax, { rate: 0 });
  await own.setFaults(faults);
  // A silent cloud leaves the read inside hanging, so nothing was sent and the 0 stays. A write
  // answered after 4 seconds outlasts the limit of 2, but still stores the 9.
  const change = changeTogether(async (transaction) => {
    await transaction.get(tax);
    transaction.set(tax, { rate: 9 });
  }, 2_000);
  expect(await change.catch((error) => failureText(error, "It stays at 0%. "))).toMatch(said);
  await own.setFaults({});
  await expect.poll(async () => (await getDocFromServer(tax)).get("rate")).toBe(stored);
});
