/*
 * Runs `changeRecords()` against a rival write that lands between its read and its commit, for a
 * document that exists and for one that does not.
 */
import { doc, getDoc, setDoc } from "firebase/firestore";
import { beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { changeRecords, recordAt } from "./records";
import { type SignedInForTest, signInForTest } from "./test-cloud";

let own: SignedInForTest;
beforeAll(async () => {
  own = await signInForTest();
});

test.each([
  ["changes", { count: 1 }],
  ["makes", undefined],
])("who %s a document while somebody else does begins again with theirs at once", async (does, before) => {
  const path = `branches/${own.branch}/views/${does}`;
  const document = doc(own.cloud.database, path);
  if (before) await setDoc(document, before);
  // a pause would take minutes
  vi.spyOn(Math, "random").mockReturnValue(1_000);
  onTestFinished(() => void vi.restoreAllMocks());
  let tries = 0;
  await changeRecords(async (transaction) => {
    const read = await transaction.get(recordAt(path));
    // Only the first try is overtaken: it has read 1 or nothing, so its commit is refused. The
    // second reads 5 and writes 6, hence 6 and 2 below.
    if (++tries === 1) await setDoc(document, { count: 5 });
    transaction.set(recordAt(path), { count: (read.get("count") ?? 0) + 1 });
  });
  expect([(await getDoc(document)).get("count"), tries]).toEqual([6, 2]);
});
