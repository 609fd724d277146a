import { beforeAll, expect, test } from "vitest";
import { openOtherWindow, type SignedInForTest, signInForTest } from "./test-cloud";

let own: SignedInForTest;

/** This window has no copy itself. */
beforeAll(async () => {
  own = await signInForTest();
});

const openWindow = (code: string) =>
  openOtherWindow(own.branch, `const order = kit.doc(database, branch, "orders/1"); ${code}`);

/** What the kit has counted itself when it keeps so much. */
async function growCopy(byteSize: number): Promise<void> {
  const name = (await indexedDB.databases())
    .map((each) => each.name!)
    .find((each) => /^firestore/.test(each))!;
  const opening = indexedDB.open(name);
  await new Promise((resolve) => opening.addEventListener("success", resolve));
  const transaction = opening.result.transaction("remoteDocumentGlobal", "readwrite");
  transaction.objectStore("remoteDocumentGlobal").put({ byteSize }, "remoteDocumentGlobalKey");
  await new Promise((resolve) => transaction.addEventListener("complete", resolve));
  opening.result.close();
}

const WEEKS = 11_000_000;

test.each([
  ["of some days stays", 9_000_000, "", true, "kept"],
  ["of weeks stays while another window uses it", WEEKS, "", false, "kept"],
  ["of weeks goes before a window opens it", WEEKS, "", true, "gone"],
  [
    "of weeks stays with a change that was never sent",
    WEEKS,
    "await kit.disableNetwork(database); kit.updateDoc(order, { total: 2 }); await kit.getDocFromCache(order);",
    true,
    "kept",
  ],
])("a copy %s", async (_, byteSize, change, isClosed, found) => {
  const before = await openWindow(`
    await kit.setDoc(order, { total: 1 });
    await kit.getDoc(order);
    ${change}
    say("done");`);
  await expect.poll(() => before).toEqual(["done"]);
  await growCopy(byteSize);
  if (isClosed) document.querySelector("iframe")!.remove();
  const next = await openWindow(`kit.getDocFromCache(order).then(() => say("kept"), () => say("gone"));`);
  await expect.poll(() => next).toEqual([found]);
  for (const frame of document.querySelectorAll("iframe")) frame.remove();
});
