/*
 * Runs the consumer of print jobs in a browser against a branch of a test cloud, and checks that
 * tickets come out once and in order, or are reported. Most tests store job documents, start
 * consumers whose `print` only notes what it was given, and poll those notes and the stored
 * status. They share one sign-in and one branch: the first two tests take whatever is open, while
 * later consumers pick their own jobs by profile, printer or id. The last test shuts down the
 * shared database client, so a test that needs it cannot come after.
 */
import { doc, getDoc, serverTimestamp, setDoc, terminate, updateDoc } from "firebase/firestore";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import { branchCollection } from "../../cloud/branch";
import { changeRecords, readRecord, recordAt } from "../../cloud/records";
import { type SignedInForTest, signInForTest } from "../../cloud/test-cloud";
import { takeKitchenPrinters } from "../printers";
import { consumeJobs, openState } from "./consumer";
import { claim } from "./job-record";
import type { Job } from "./open-jobs";
import { wasTriedSince } from "./tried-again";

let own: SignedInForTest;

beforeAll(async () => {
  // The branch must be known before the first test, since `branchCollection` is given nothing but
  // the collection's name.
  own = await signInForTest();
  Object.assign(localStorage, { restaurantUid: own.uid, restaurantBranch: own.branch });
});
// Takes back the spies on requests, responses and locks, which would otherwise reach into the next
// test. Faults set in the cloud are not covered by this; the tests that set them clear them
// themselves.
afterEach(() => void vi.restoreAllMocks());

/** The cloud does what it is asked for, and nobody hears of it. */
const loseAnswers = (most: number) => () => {
  // Both ways of sending share this count, and only commits raise it. With `most` at 1 the first
  // commit loses its answer (0 < 1) and the second one gets it (1 < 1 is false).
  let lost = 0;
  const isLost = (url: unknown) => String(url).endsWith(":commit") && lost++ < most;
  const { open } = XMLHttpRequest.prototype;
  vi.spyOn(XMLHttpRequest.prototype, "open").mockImplementation(function (this: XMLHttpRequest, method, url) {
    open.call(this, method, url, true);
    // The request itself goes out, so the cloud does carry out the write. A status of 0 on this
    // one instance is what a request shows after a network error.
    if (isLost(url)) Object.defineProperty(this, "status", { value: 0 });
  });
  // one part of the kit sends its requests this way
  const { json } = Response.prototype;
  // The response has arrived by now; rejecting with the error of a failed `fetch` hides it from
  // the caller.
  vi.spyOn(Response.prototype, "json").mockImplementation(async function (this: Response) {
    if (isLost(this.url)) throw new TypeError("Failed to fetch");
    return json.call(this);
  });
};

// A job that starts as pending has to end with one paper, whatever becomes of the answers. One
// that starts as `printing`, claimed by this same till, may have come out before the power went:
// it gets no paper, one report and the status `error`.
test.each([
  { name: "the claim's answer gets lost", before: loseAnswers(1), papers: 1, status: "done", troubles: 0 },
  { name: "no claim is answered", before: loseAnswers(Infinity), papers: 1, status: "done", troubles: 0 },
  { name: "a power cut left it", claimed: true, papers: 0, status: "error", troubles: 1 },
  {
    name: "a power cut left it, and the next answer gets lost",
    before: loseAnswers(1),
    claimed: true,
    papers: 0,
    status: "error",
    troubles: 1,
  },
  {
    name: "a power cut left it, and no answer comes",
    before: loseAnswers(Infinity),
    claimed: true,
    papers: 0,
    status: "error",
    troubles: 1,
  },
])(
  "a ticket comes out once, or is told: $name",
  async ({ name, before, claimed, ...outcome }) => {
    // The name of the case serves as the document's id, so no two cases share a job.
    const job = doc(branchCollection("printJobs"), name.replaceAll(" ", "-"));
    await setDoc(job, {
      kind: "kitchen_ticket",
      orderId: "1",
      orderPayload: {},
      requestedAt: serverTimestamp(),
      ...(claimed ? { status: "printing", claimedByDeviceId: "till" } : { status: "pending" }),
    });
    const heard = { papers: 0, troubles: 0 };
    // Comes after `setDoc`, so that storing the job neither loses its own answer nor uses up the
    // count.
    before?.();
    const consumer = consumeJobs({
      deviceId: "till",
      stateOf: openState("till", () => true),
      async print() {
        heard.papers++;
        return { success: true };
      },
      failed: () => heard.troubles++,
    });
    // Papers, troubles and status are compared as one object, because the status can reach the
    // cloud later than the paper comes out.
    const look = async () => ({ ...heard, status: (await getDoc(job)).get("status") });
    await expect.poll(look, { timeout: 30_000 }).toEqual(outcome);
    consumer.end();
  },
  40_000,
);

// The first ticket stays in `print` until `letGo` is called. This holds the consumer in the state
// to be checked: one ticket at the grill, the next one claimed, the third untouched, and the bar's
// finished.
test("a printer gets one ticket after the other, the oldest first, and holds up no other one", async () => {
  // the second one was asked of a printer that another one has replaced since
  const takesSince = [{ group: "grill", at: Date.now() }];
  takeKitchenPrinters({
    kitchenPrintV2Printers: [{ id: "main" }, { id: "grill", groupIds: ["grill"], takesSince }],
  });
  // `kv2_former` is no printer of the list above, yet its ticket must take its turn among those of
  // the grill, to which its route leads.
  for (const [id, profileId] of Object.entries({
    third: "kv2_grill",
    second: "kv2_former",
    first: "kv2_grill",
    beer: "bar",
  })) {
    // "third" has index 0 and is asked for now, "second" one second ago, "first" two seconds ago.
    // "beer" is not in the list, so its -1 puts it one second ahead.
    const requestedAt = new Date(Date.now() - ["third", "second", "first"].indexOf(id) * 1_000);
    const job = {
      kind: "kitchen_ticket",
      status: "pending",
      profileId,
      orderId: id,
      orderPayload: { items: [{ name: "Steak", quantity: 1, extraPrinterRoutes: ["grill"] }] },
      requestedAt,
    };
    await setDoc(doc(branchCollection("printJobs"), id), job);
  }
  const papers: string[] = [];
  let letGo = () => {};
  // Started once all four jobs are stored, so that the order comes from `requestedAt` and not from
  // which job was written first.
  const consumer = consumeJobs({
    deviceId: "till",
    stateOf: openState("till", () => true),
    async print(_, { id }) {
      papers.push(id);
      if (id === "first") await new Promise<void>((resolve) => (letGo = resolve));
      return { success: true };
    },
  });
  // Sorted because bar and grill print side by side, and either ticket may be noted first.
  await expect.poll(() => papers.toSorted()).toEqual(["beer", "first"]);
  const statusOf = async (id: string) => (await getDoc(doc(branchCollection("printJobs"), id))).get("status");
  // the next one is claimed meanwhile; by then the one after it would have been, too
  await expect.poll(() => statusOf("second")).toBe("printing");
  await expect.poll(() => statusOf("beer")).toBe("done");
  expect(await statusOf("third")).toBe("pending");
  expect(papers).not.toContain("second");
  letGo();
  await expect.poll(() => papers.filter((id) => id !== "beer")).toEqual(["first", "second", "third"]);
  consumer.end();
});

// `begun` is at the printer when its window goes, and may be out, so no later window may print it.
// `waiting` has been claimed but has had no paper; its claim is passed on from window to window
// until one prints it.
test("a ticket that waited for its printer when the window was loaded anew comes out in the next one", async () => {
  const papers: string[] = [];
  const openWindow = (isPrinting = () => true) =>
    consumeJobs({
      deviceId: "till",
      isPrinting,
      stateOf: openState("till", ({ profileId }) => profileId === "oven"),
      async print(_, { id }) {
        papers.push(id);
        // the window goes in the middle of it
        if (id === "begun") await new Promise(() => {});
        return { success: true };
      },
    });
  const [begun, waiting] = ["begun", "waiting"].map((id) => doc(branchCollection("printJobs"), id));
  // Adding the index keeps `waiting` behind `begun` even when both are written within the same
  // millisecond.
  for (const [at, job] of [begun!, waiting!].entries()) {
    await setDoc(job, {
      kind: "kitchen_ticket",
      status: "pending",
      profileId: "oven",
      orderId: "1",
      orderPayload: {},
      requestedAt: new Date(Date.now() + at),
    });
  }
  const closed = openWindow();
  // `printing` says only that the ticket is claimed. Its paper still waits, because `begun` holds
  // the one printer that both need.
  await expect.poll(async () => (await getDoc(waiting!)).get("status")).toBe("printing");
  // Has to come before `end`, which removes the listener that leaves the claims for the next
  // window.
  dispatchEvent(new PageTransitionEvent("pagehide"));
  closed.end();
  // loaded anew once more, before that window has heard of any ticket
  const brief = openWindow(() => {
    // This window has done no more than take over the claim, and must leave it once again.
    dispatchEvent(new PageTransitionEvent("pagehide"));
    // The consumer is ended only after the running code has returned, not in the middle of its own
    // question.
    queueMicrotask(brief.end);
    return false;
  });
  const next = openWindow();
  await expect.poll(async () => (await getDoc(waiting!)).get("status")).toBe("done");
  expect(papers).toEqual(["begun", "waiting"]);
  next.end();
});

test("a ticket that did not come out can be printed again at once, also while the cloud is silent", async () => {
  const job = doc(branchCollection("printJobs"), "again");
  await setDoc(job, {
    kind: "kitchen_ticket",
    status: "pending",
    orderId: "1",
    orderPayload: {},
    requestedAt: serverTimestamp(),
  });
  const noPaper = { success: false, error: "The printer has no paper.", help: "Put in a new roll." };
  // One result for each try: twice certainly no paper, then a time-out after which the ticket may
  // be out, then success. `failed` asks again after each failure, which makes four calls of
  // `print`.
  const results = [noPaper, noPaper, { success: false, error: "Proxy timeout" }, { success: true }];
  let papers = 0;
  const areInDoubt: boolean[] = [];
  const consumer = consumeJobs({
    deviceId: "till",
    stateOf: openState("till", ({ id }) => id === "again"),
    async print() {
      return results[papers++]!;
    },
    async failed(failed) {
      // by a fast clock the try seems newer than its own failure, and in an outage the cloud knows only of the one before
      areInDoubt.push(wasTriedSince({ ...failed, printedAt: new Date(Date.now() - 9_000) }));
      // From the second failure on no answer comes, so the last two tries must start from what
      // this window knows by itself.
      if (papers === 2) await own.setFaults({ connection: "silent" });
      await consumer.printAgain(failed);
    },
  });
  await expect.poll(() => papers).toBe(4);
  // One entry for each failure. Having no paper leaves no doubt, so such a try does not count as
  // made; after the time-out it does.
  expect(areInDoubt).toEqual([false, false, true]);
  await own.setFaults({});
  await expect.poll(async () => (await getDoc(job)).get("status")).toBe("done");
  // Checked again once the cloud has answered: catching up on the outage must not bring a fifth
  // paper.
  expect(papers).toBe(4);
  consumer.end();
}, 40_000);

test("tickets that failed before the till was loaded anew come out in their order, however slow the first one is", async () => {
  // Both are stored as failed and this consumer has never printed them, so `printAgain` has to
  // open them in the cloud instead of going by its own memory.
  const [taken, takenBack] = ["taken", "taken back"].map((id, at) => ({
    id,
    kind: "kitchen_ticket",
    status: "error",
    profileId: "wok",
    orderId: "1",
    orderPayload: {},
    requestedAt: new Date(Date.now() - 60_000 + at),
  })) as unknown as [Job, Job];
  for (const { id, ...job } of [taken, takenBack]) await setDoc(doc(branchCollection("printJobs"), id), job);
  const papers: string[] = [];
  const consumer = consumeJobs({
    deviceId: "till",
    stateOf: openState("till", ({ profileId }) => profileId === "wok"),
    async print(_, { id }) {
      papers.push(id);
      return { success: true };
    },
  });
  // Only the first document is slow. If both were opened side by side, "taken back" could overtake
  // "taken", and the kitchen would read them the wrong way round.
  await own.setFaults({ documents: [{ path: `branches/${own.branch}/printJobs/taken`, lateMs: 500 }] });
  await Promise.all([taken, takenBack].map((job) => consumer.printAgain(job)));
  await expect.poll(() => papers).toEqual(["taken", "taken back"]);
  await own.setFaults({});
  consumer.end();
});

test("a till that knows of a ticket by older news leaves it to the one that was asked since", async () => {
  const job = { id: "asked since", status: "pending", targetDeviceId: "bar" } as Job;
  await setDoc(doc(branchCollection("printJobs"), job.id), job);
  // The copy in hand still names `till`, while the stored job names `bar`. The claim must go by
  // the stored one, and being refused must leave the ticket free for `bar` to claim next.
  expect(await claim({ ...job, targetDeviceId: "till" }, "till", {})).toBe(false);
  expect(await claim(job, "bar", {})).toBe(true);
});

test.each([
  ["here", { status: "done" }],
  ["elsewhere, which its first till did not know", { cameOut: true }],
])(
  "a ticket that failed and has come out since is not printed again, whatever an older notice offers: %s",
  async (place, news) => {
    // This is the older notice, which still says `error`; the stored document has the news on top
    // of it.
    const failed = { id: `out ${place}`, kind: "kitchen_ticket", status: "error" } as Job;
    const job = doc(branchCollection("printJobs"), failed.id);
    await setDoc(job, { ...failed, ...news });
    const consumer = consumeJobs({
      deviceId: "till",
      // Takes up no job by itself, so a change to the document could come only from `printAgain`.
      stateOf: () => undefined,
      print: async () => ({ success: true }),
    });
    await consumer.printAgain(failed);
    // Compares the whole document, since a refused try must not leave even an extra field behind.
    expect((await getDoc(job)).data()).toEqual({ ...failed, ...news });
    consumer.end();
  },
);

test.each([
  ["another till has tried since", { claimedByDeviceId: "bar" }, ["Another till has tried it since."]],
  ["has come out since", { cameOut: true }, []],
])("what failed here, and %s, is not printed here as well", async (since, news, told) => {
  const jobs = branchCollection("printJobs");
  const ticket = { kind: "kitchen_ticket", status: "pending", kv2PrinterId: "fryer", orderPayload: {} };
  // A minute is more than the ten seconds after which a ticket counts as late. Only for a late one
  // does the consumer read the order's stored tickets before printing, and so learn what has
  // happened since.
  const requestedAt = new Date(Date.now() - 60_000);
  const ask = (id: string) => setDoc(doc(jobs, id), { ...ticket, orderId: id, requestedAt });
  const papers: string[] = [];
  const troubles: Job[] = [];
  const consumer = consumeJobs({
    deviceId: "till",
    // Without the check for `pending`, the ticket would also be taken up after it had failed, and
    // not only when somebody asks for it again.
    stateOf: (job) => (job.kv2PrinterId === "fryer" && job.status === "pending" ? "print" : undefined),
    async print(_, { id }) {
      papers.push(id);
      // The ticket has already been noted, so the first print fails (1 > 1 is false) and those
      // after it succeed.
      return { success: papers.length > 1 };
    },
    async failed(job) {
      // `push` returns the new length: only the first trouble goes on to the second try, and later
      // ones are just kept for the checks below.
      if (troubles.push(job) > 1) return;
      await updateDoc(doc(jobs, job.id), news);
      await consumer.printAgain(job);
      // Goes to the same printer behind the second try. Once it is out, a wrong second paper of
      // the first ticket would stand before it in `papers`.
      await ask(`after what ${since}`);
    },
  });
  await ask(since);
  await expect.poll(() => papers.at(-1)).toBe(`after what ${since}`);
  expect(papers).toEqual([since, `after what ${since}`]);
  // The first trouble is the failed print itself; the rest is what the second try has reported.
  const [, ...later] = troubles;
  expect(later.map(({ error }) => error)).toEqual(told);
  // by now somebody has
  for (const job of later) await consumer.printAgain(job);
  // Where a doubt was reported, asking once more does print the ticket. Where it had come out,
  // nothing was reported, and both sides are empty.
  await expect.poll(() => papers.slice(2)).toEqual(later.map(() => since));
  consumer.end();
});

test("two browsers that were set up as the same till print each ticket once", async () => {
  // each browser has locks of its own
  const request = async (_name: string, _options: object, work: () => unknown) => work();
  // A lock that is granted to everybody at once lets both consumers work in this one page. Only
  // their claims in the cloud can then keep them apart.
  vi.spyOn(navigator, "locks", "get").mockReturnValue({ request } as unknown as LockManager);
  const heard = { papers: 0, troubles: 0 };
  const tills = ["one", "other"].map(() =>
    consumeJobs({
      deviceId: "till",
      stateOf: openState("till", ({ profileId }) => profileId === "twice"),
      async print() {
        heard.papers++;
        // For this second the other consumer can see a job claimed under its own device id. It
        // must neither print it nor report it as broken off.
        await new Promise((resolve) => setTimeout(resolve, 1_000));
        return { success: true };
      },
      failed: () => heard.troubles++,
    }),
  );
  const jobs = ["t1", "t2", "t3"].map((id) => doc(branchCollection("printJobs"), id));
  for (const job of jobs) {
    await setDoc(job, {
      kind: "kitchen_ticket",
      status: "pending",
      profileId: "twice",
      orderId: "1",
      orderPayload: {},
      requestedAt: serverTimestamp(),
    });
  }
  const areDone = async () =>
    (await Promise.all(jobs.map((job) => getDoc(job)))).every((job) => job.get("status") === "done");
  await expect.poll(areDone).toBe(true);
  expect(heard).toEqual({ papers: 3, troubles: 0 });
  for (const till of tills) till.end();
}, 30_000);

test("a till whose live news have ended prints its tickets all the same, and the cloud hears of it", async () => {
  const papers: string[] = [];
  // Started while the database client still works, so that its live news break off instead of
  // never beginning.
  const consumer = consumeJobs({
    deviceId: "till",
    stateOf: openState("till", ({ profileId }) => profileId === "deaf"),
    async print(_, { id }) {
      papers.push(id);
      return { success: true };
    },
  });
  const path = `${branchCollection("printJobs").path}/unheard`;
  // as where the browser has lost the device's copy of the data: the kit does nothing any more
  await terminate(own.cloud.database);
  // After `terminate` the kit's `setDoc` and `getDoc` are of no use, so the job is written and
  // read by way of the record functions.
  await changeRecords(async (transaction) => {
    const job = { kind: "kitchen_ticket", status: "pending", profileId: "deaf", orderId: "1" };
    transaction.set(recordAt(path), { ...job, orderPayload: {}, requestedAt: new Date() });
  });
  const statusOf = async () => (await readRecord(path))?.status;
  // Reaching `done` shows that the claim and the result also get to the cloud without the kit.
  await expect.poll(statusOf, { timeout: 30_000 }).toBe("done");
  expect(papers).toEqual(["unheard"]);
  consumer.end();
}, 40_000);
