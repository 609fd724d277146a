/*
 * Prints receipts of a counter against a signed-in test branch, and follows them either into the
 * branch's print jobs or to a printer. The first test cuts the cloud off at different moments and
 * counts the jobs stored for each order. The second runs the kitchen's side as well, with an
 * imitated printer service. Both go by the settings stored before the first test; the second
 * changes the device alone, so its consumer passes over jobs left for "screen".
 */
import { getDocs } from "firebase/firestore";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import { branchCollection } from "../../cloud/branch";
import { type SignedInForTest, signInForTest } from "../../cloud/test-cloud";
import { setRouteCopyCount } from "../../printing/routes";
import { helpOf } from "../rules/job";
import { startKitchenPanelPrintJobs } from "./for-kitchen";
import { printCounterReceipt, setPanelPrintViaKitchenSettings } from "./via-kitchen";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
  Object.assign(localStorage, { restaurantUid: own.uid, restaurantBranch: own.branch });
  setPanelPrintViaKitchenSettings({ enabled: true, deviceId: "screen" });
});
// A failed expectation skips the restoring inside the test, and the next case would still lose its
// answers.
afterEach(() => void vi.restoreAllMocks());

/** What is written to the cloud next arrives, and then it falls silent. */
function cutAfterNextWrite(): void {
  const { json } = Response.prototype;
  vi.spyOn(Response.prototype, "json").mockImplementation(async function (this: Response) {
    // By the time a commit's answer is read, the job is stored. Losing the answer here leaves the
    // sender in doubt, which has to end as "Kitchen timeout" and not as a second print.
    if (!this.url.endsWith(":commit")) return json.call(this);
    await own.setFaults({ connection: "silent" });
    throw new TypeError("Failed to fetch");
  });
}

// this counter has no printer of its own, and says so when it is asked to print
test.each([
  { name: "the cloud works", break: () => {}, error: undefined, jobs: 1 },
  { name: "it is silent", break: () => own.setFaults({ connection: "silent" }), error: /disabled/i, jobs: 0 },
  { name: "it fell silent with the job", break: cutAfterNextWrite, error: /^Kitchen timeout$/, jobs: 1 },
])(
  "a receipt prints in the kitchen or here, never at both: $name",
  async ({ name, break: breakIt, error, jobs }) => {
    await breakIt();
    // The case's name is the order's id, so jobs can be counted for each case though all share a
    // branch.
    const result = await printCounterReceipt("customer", { id: name, items: [] });
    expect(result.success ? undefined : result.error).toEqual(error && expect.stringMatching(error));
    vi.restoreAllMocks();
    // The count below asks the same cloud, which has to answer again first.
    await own.setFaults({});
    const found = async () =>
      (await getDocs(branchCollection("printJobs"))).docs.map((job) => job.get("orderId"));
    await expect.poll(async () => (await found()).filter((id) => id === name).length).toBe(jobs);
  },
  60_000,
);

test("the kitchen prints it on the printer that stands there, and says so where none does", async () => {
  const { fetch } = window;
  // `installed` is read anew at each request, so a name pushed later is a printer that has just
  // been installed. `heard` takes help texts and printer names in the order they come.
  const [installed, heard]: string[][] = [[], []];
  vi.stubGlobal("fetch", async (address: string, options?: RequestInit) => {
    if (!String(address).includes(":17810/")) return fetch(address, options);
    if (options?.method === "POST") heard!.push(JSON.parse(String(options.body)).printerName);
    return Response.json({ success: true, printers: installed });
  });
  setPanelPrintViaKitchenSettings({ deviceId: "kitchen" });
  const end = startKitchenPanelPrintJobs("kitchen", { failed: (job) => heard!.push(helpOf(job)) });
  await printCounterReceipt("customer", { id: "early", items: [] });
  // The first job has to fail before the printer appears, or it could still find one.
  await expect
    .poll(() => heard, { timeout: 20_000 })
    .toEqual([expect.stringContaining("has no receipt printer")]);
  installed!.push("Receipt");
  setRouteCopyCount("panel", 2);
  await printCounterReceipt("customer", { id: "late", items: [] });
  // The first entry is the help text of the early receipt; the two copies of the late one follow.
  await expect.poll(() => heard!.slice(1), { timeout: 20_000 }).toEqual(["Receipt", "Receipt"]);
  end();
  vi.unstubAllGlobals();
}, 60_000);
