/*
 * Runs the notices of missing kitchen tickets against a test cloud and a real page. One set-up
 * serves all tests: it signs in, makes this browser a till that prints for the grill, and starts
 * the print jobs once. The tests before the last write jobs into the cloud and wait for the notice
 * that follows; the last emits troubles itself, to choose their kind and order exactly. Cloud,
 * storage and clock offset outlive a test, so order numbers are not used by two tests, and the
 * clock is set back after use.
 */
import { doc, getDoc, setDoc, updateDoc } from "firebase/firestore";
import { beforeAll, expect, test, vi } from "vitest";
import { type Locator, page } from "vitest/browser";
import { noteClockSlowBy } from "../../base/clock";
import { HOUR, MINUTE } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { type SignedInForTest, signInForTest } from "../cloud/test-cloud";
import { type TicketTrouble, ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { TodayOrdersStore } from "../orders/today";
import { tellOfLateOrders } from "./notices/late-orders";
import { initPanelWarningBanner } from "./notices/warning-banner";
import { showOrders } from "./orders";
import { startPrintJobs } from "./print-jobs";

let own: SignedInForTest;

beforeAll(async () => {
  own = await signInForTest();
  const { uid, branch } = own;
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch, deviceId: "till" });
  const till = doc(branchCollection("devices"), "till");
  await setDoc(till, { type: "register" });
  await setDoc(doc(till, "state", "panelPrintV2"), { version: 1, bindings: [{ printerId: "grill" }] });
  // Has to come before `startPrintJobs`, which sets its round of 30 seconds there. Only intervals
  // are faked: the cloud's timeouts and the polling of `expect` go on in real time.
  vi.useFakeTimers({ toFake: ["setInterval"] });
  startPrintJobs(branch);
});

/** A ticket that this till was asked for, and that has failed before it was loaded. */
async function failTicket(orderNumber: string, result: { help: string }, more: object = {}) {
  // The order number is also the job's id, so a test can reach the same job again by its number.
  const job = doc(branchCollection("printJobs"), orderNumber);
  await setDoc(job, {
    kind: "kitchen_ticket",
    profileId: "kv2_grill",
    status: "error",
    targetDeviceId: "till",
    orderId: orderNumber,
    orderNumber,
    orderPayload: { items: [{ name: "Burger" }] },
    requestedAt: new Date(Date.now() - 2 * MINUTE),
    result,
    ...more,
  });
  // Reads anew at each call, so that it can be polled until a till has written its answer.
  return async () => (await getDoc(job)).data();
}

/** The till starts with the notice's text alone, and takes it away by itself. */
async function expectEndAfterStart(notice: Locator, kept: object) {
  // `kept` is the storage from when the notice still stood. A minute makes two rounds, in which
  // `endOld` or `endPrinted` has to end a notice that no trouble of this start stands for.
  Object.assign(localStorage, kept);
  initPanelWarningBanner(document.body);
  await expect.element(notice).toBeVisible();
  vi.advanceTimersByTime(MINUTE);
  await expect.element(notice).not.toBeInTheDocument();
}

test("a ticket for which somebody has looked is over for all tills, and one that is surely not out is not", async () => {
  const dismiss = page.getByRole("button", { name: "Dismiss" });
  const missing = await failTicket("10", { help: "Grill is out of paper." });
  await expect.element(page.getByText("Order #10: Grill is out of paper.")).toBeVisible();
  await dismiss.click();
  // another till had begun with it, and may tell after an outage that there was no paper
  const more = { error: "Proxy timeout", askedAgainAt: new Date(Date.now() - 2 * MINUTE) };
  // These fields put the ticket in doubt. Dismissing it therefore calls `printAgain(false)`, which
  // reports it as out, while dismissing order 10 must leave its job failed.
  const late = await failTicket("11", { help: "Grill did not answer in time." }, more);
  await expect.element(page.getByText("Order #11: Grill did not answer in time.")).toBeVisible();
  await dismiss.click();
  await expect.poll(late).toMatchObject({ status: "done", cameOut: true });
  expect(await missing()).toMatchObject({ status: "error" });
});

test("where somebody has looked, the ticket is in doubt no more until it is tried again, also once this till has not printed its station for a while", async () => {
  const tick = (...bindings: object[]) =>
    setDoc(doc(branchCollection("devices"), "till", "state", "panelPrintV2"), { version: 1, bindings });
  const left = { claimedAt: new Date(Date.now() - 5 * MINUTE) };
  // Claimed by another till five minutes ago and never finished: nobody can tell from here whether
  // the paper came out.
  const claim = { claimedByDeviceId: "bar", claimId: "first", ...left };
  await failTicket("15", { help: "" }, { status: "printing", targetDeviceId: "bar", ...claim });
  const doubt = page.getByText("Order #15: The ticket for grill was in hand at another till");
  await expect.element(doubt).toBeVisible();
  await page.getByRole("button", { name: "Dismiss" }).click();
  // Without bindings this till no longer prints for the grill, and the same try is told as
  // waiting. That must not wipe out that somebody has looked: a claim in `seen` is no news.
  await tick();
  const waiting = page.getByText("Order #15: The ticket for grill is still waiting.");
  await expect.element(waiting).toBeVisible();
  await tick({ printerId: "grill" });
  await expect.element(waiting).not.toBeInTheDocument();
  await expect.element(doubt).not.toBeInTheDocument();
  const job = doc(branchCollection("printJobs"), "15");
  const dismiss = page.getByRole("button", { name: "Dismiss" });
  // this till was off when it began
  await updateDoc(job, { claimId: "second", ...left });
  await expect.element(doubt).toBeVisible();
  await dismiss.click();
  await updateDoc(job, { claimId: "third", claimedAt: new Date() });
  await expect.element(page.getByText("Order #15:")).toBeVisible();
  await updateDoc(job, { status: "error", error: "Proxy timeout" });
  await expect.element(page.getByText("Order #15: grill has not printed its ticket.")).toBeVisible();
  await dismiss.click();
});

test("a ticket that did not come out last night is not offered in the morning, when somebody would cook it", async () => {
  await failTicket("12", { help: "Grill is switched off." });
  const notice = page.getByText("Order #12: Grill is switched off.");
  const again = page.getByRole("button", { name: "Print again" });
  await expect.element(again).toBeVisible();
  // At two hours the ticket can still be cooked, so the two rounds that follow must leave its
  // notice alone.
  noteClockSlowBy(2 * HOUR);
  vi.advanceTimersByTime(MINUTE);
  await expect.element(notice).toBeVisible();

  // Copied while the notice stands, as the storage of a till that is switched off now.
  const kept = { ...localStorage };
  noteClockSlowBy(13 * HOUR);
  // No round has run since the clock went on, so the tap itself has to find out that the ticket is
  // too old.
  await again.click();
  expect(document.body.textContent).toContain("Order #12 is of last night: its ticket is not printed.");
  await expect.element(notice).not.toBeInTheDocument();
  // a till that was off over night has only its text
  await expectEndAfterStart(notice, kept);
  const job = await getDoc(doc(branchCollection("printJobs"), "12"));
  expect(job.get("askedAgainAt"), "nobody has asked for it").toBeUndefined();
  noteClockSlowBy(0);
});

// Either field alone counts as come out: in the second case the status stays "error".
test.each([
  ["13", { status: "done" }],
  ["14", { cameOut: true }],
])("a notice from before the start goes where its ticket has come out since: %s", async (number, news) => {
  await failTicket(number, { help: "Grill has no power." });
  const notice = page.getByText(`Order #${number}: Grill has no power.`);
  await expect.element(notice).toBeVisible();
  const kept = { ...localStorage };
  await setDoc(doc(branchCollection("printJobs"), number), news, { merge: true });
  // Here the running till hears the news. The restart below has only the text, and must read the
  // job from the cloud.
  await expect.element(notice).not.toBeInTheDocument();
  await expectEndAfterStart(notice, kept);
});

test("once there is paper again, nothing is printed for an order that was cancelled meanwhile", async () => {
  const { uid, branch } = own;
  const store = await TodayOrdersStore.open({ uid, branch });
  const createdAt = new Date().toISOString();
  const cancelled = ["unheard", "told late", "heard", "heard elsewhere", "in doubt"];
  const takeOrders = (more = {}) =>
    store.upsertFromCloudList([
      { id: "stands", createdAt },
      ...cancelled.map((id) => ({ id, createdAt, ...more })),
    ]);
  takeOrders();
  showOrders(store);
  const printed: string[] = [];
  const fail = (orderId: string, kind: NonNullable<TicketTrouble["kind"]>, more = {}) => {
    const jobId = `${orderId}: ${kind}`;
    // Without `isOwn` and `claimId`, unless `more` adds them, and all with one sentence: they
    // share one notice and one button.
    ticketTroubles.emit({
      jobId,
      order: "1",
      orderId,
      kind,
      sentence: "Out of paper.",
      // Also called with false for what is not wanted; only what would be printed is noted.
      printAgain: async (isWanted) => void (isWanted && printed.push(jobId)),
      ...more,
    });
  };
  fail("stands", "first");
  fail("unheard", "first");
  fail("heard", "more");
  fail("heard elsewhere", "first", { printer: "fryer" });
  // From here on `findOrder` gives cancelled orders, but the tickets told before still stand in
  // the notice.
  takeOrders({ status: "cancelled" });
  for (const id of cancelled) fail(id, "taken back");
  // Not shown any more, but it counts as unheard: the kitchen never got this order, so its "taken
  // back" is dropped too.
  fail("told late", "first");
  fail("in doubt", "first", { isInDoubt: true });
  const again = () => document.querySelector<HTMLButtonElement>(".warning-banner-action");
  await expect.poll(again).not.toBeNull();
  again()!.click();
  // "heard" had only a later ticket missing, so the kitchen knows the order. For "heard elsewhere"
  // the fryer missed it, not the printer of the "taken back". A first ticket in doubt may be out.
  // These three must be taken back.
  expect(printed).toEqual([
    "stands: first",
    ...["heard", "heard elsewhere", "in doubt"].map((id) => `${id}: taken back`),
  ]);

  const doubtful = { isInDoubt: true, sentence: "Look whether it came out." };
  // In doubt, the order's id is part of the key, so the same sentence makes two notices and a tap
  // prints only the one on top.
  for (const order of ["8", "9"]) {
    const printAgain = async () => void printed.push(order);
    ticketTroubles.emit({ ...doubtful, jobId: order, order, orderId: order, printAgain });
  }
  await expect.element(page.getByText("Order #9: Look")).toBeVisible();
  again()!.click();
  await expect.element(page.getByText("Order #8: Look")).toBeVisible();
  expect(printed.slice(4), "the other one may be out").toEqual(["9"]);
  // This `printAgain` notes each call, whatever it is given. Without `isOwn` the dismissal must
  // not call it.
  await page.getByRole("button", { name: "Dismiss" }).click();
  expect(printed.slice(4), "the till that was asked for it has still to tell of it").toEqual(["9"]);
  ticketTroubles.emit({ ...doubtful, jobId: "8", order: "8", orderId: "8" });
  expect(document.querySelector(".warning-banner"), "somebody has looked").toBeNull();
  const seen = () => Object.entries(localStorage).find(([key]) => key.includes("ticketsSeenTo"))![1];
  expect(seen()).toContain('"8"');
  const printAgain = async () => void printed.push("8");
  // A trouble with a claim is looked up by the claim, not by the job: "8" is seen, "next try" is
  // not. The tap then forgets "8", so the next doubt without a claim shows again.
  ticketTroubles.emit({ ...doubtful, jobId: "8", order: "8", claimId: "next try", printAgain });
  await expect.poll(again).not.toBeNull();
  again()!.click();
  expect(printed.slice(4)).toEqual(["9", "8"]);
  // its answer got lost
  ticketTroubles.emit({ ...doubtful, jobId: "8", order: "8", orderId: "8" });
  await expect.element(page.getByText("Order #8: Look")).toBeVisible();
  await page.getByRole("button", { name: "Dismiss" }).click();
  // A plain failure settles the doubt, so the "8" that the dismissal had stored is dropped.
  ticketTroubles.emit({ jobId: "8", order: "8", sentence: "Out of paper." });
  expect(seen(), "the next start tells of a new doubt").not.toContain('"8"');
  ticketTroubles.emit({ jobId: "8" });

  const ofAnotherTill = { jobId: "of another till", printAgain: async () => {} };
  ticketTroubles.emit({ ...ofAnotherTill, order: "2", sentence: "Still waiting." });
  await expect.element(page.getByText("Order #2: Still waiting.")).toBeVisible();
  expect(JSON.stringify(localStorage), "by the next start it may be out").not.toContain("Still waiting.");
  // It cannot be printed from here, so it goes below the notice with the button, which would be
  // hidden otherwise.
  ticketTroubles.emit({ jobId: "printed elsewhere", order: "3", sentence: "Tap Print again at the bar." });
  await expect.element(page.getByText("1 more notice")).toBeVisible();
  expect(again(), "what this till can print stays on top").not.toBeNull();
  // two counters had given out its number in an outage
  const createdAtClient = Date.now() - 5 * MINUTE;
  // Its two numbers differ, 7 and 8, which gives a notice of another kind. That one must not cover
  // the button either.
  store.upsertFromCloudList([
    { id: "renumbered", createdAtClient, createdAt, localDisplayNumber: "7", displayNumber: "8" },
  ]);
  tellOfLateOrders();
  await expect.element(page.getByText("2 more notices")).toBeVisible();
  expect(again()).not.toBeNull();
});
