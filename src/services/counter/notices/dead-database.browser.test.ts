import { doc, setDoc } from "firebase/firestore";
import { expect, test, vi } from "vitest";
import { branchCollection } from "../../cloud/branch";
import { startOfflineCloud } from "../../cloud/offline";
import { signInForTest } from "../../cloud/test-cloud";
import { endDeadDatabase } from "./dead-database";

test("a device that has lost its copy of the data says so, where a new start has not helped", async () => {
  const { uid, branch } = await signInForTest(startOfflineCloud);
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch });
  sessionStorage.setItem("ps:startedAnewAt:v1", `${Date.now()}`);
  endDeadDatabase();
  const change = () => setDoc(doc(branchCollection("devices"), "till"), { name: "Till" });
  await change();
  // as a browser does that has closed it while the device slept
  const { transaction } = IDBDatabase.prototype;
  const lost = vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(function (
    this: IDBDatabase,
    ...request
  ) {
    if (!this.name.startsWith("firestore/")) return transaction.apply(this, request);
    throw new DOMException("Connection to Indexed Database server lost.", "UnknownError");
  });
  // whoever changes something goes on without it, and the page looks as if all were well
  await change().catch(() => {});
  lost.mockRestore();
  expect(document.querySelector(".warning-banner")?.textContent).toContain("This device gets no news.");
});
