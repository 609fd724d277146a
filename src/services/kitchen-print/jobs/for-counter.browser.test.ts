/*
 * Checks, against a signed-in test branch in Firestore, what a counter does with print tickets
 * that wait, fail, are left behind or may already be out. The tests write devices, their ticked
 * printers and a job to the cloud, start the print jobs in this page, and poll until the job's
 * fields or the told trouble settle. Page and branch are shared: what one test stores in
 * localStorage or in a device's document is still there for the next, so tests write the devices
 * they depend on anew and use a job id of their own. Each start has to be stopped, or its consumer
 * would go on taking the tickets of later tests.
 */
import {
  deleteDoc,
  deleteField,
  doc,
  getDoc,
  getDocFromServer,
  serverTimestamp,
  setDoc,
  updateDoc,
} from "firebase/firestore";
import { beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { noteClockSlowBy } from "../../../base/clock";
import { openRecords } from "../../../base/records";
import { MINUTE } from "../../../base/time";
import { branchCollection } from "../../cloud/branch";
import { signInForTest } from "../../cloud/test-cloud";
import { isDeviceAtWork, isSilentDevice } from "../../devices/heartbeat";
import { selectDeviceForSetup } from "../../devices/setup";
import { recoverUnsentWork } from "../../outbox/journal";
import { storeOwnPrinter } from "../../printing/own-printer";
import { completeConfig } from "../../printing/rules/printer-config";
import { takeKitchenPrinters } from "../printers";
import { BROKEN_OFF } from "./consumer";
import { startPanelPrintJobs, type TicketTrouble, ticketTroubles } from "./for-counter";
import { finish } from "./job-record";
import type { Job } from "./open-jobs";
import { noteTry } from "./tried-again";

beforeAll(async () => {
  const { uid, branch } = await signInForTest();
  Object.assign(localStorage, { restaurantUid: uid, restaurantBranch: branch, deviceId: "till" });
});

/** What a till says that is loaded now about a ticket that it was asked for two minutes ago. */
async function loadTill(id: string, { prints, ...fields }: { prints: string; [field: string]: unknown }) {
  // Without a printer id the list is empty rather than holding a binding to "", so the till counts
  // as one where nothing is ticked.
  const bindings = prints === "" ? [] : [{ printerId: prints, connectionType: "network" }];
  await setDoc(doc(branchCollection("devices"), "till", "state", "panelPrintV2"), { version: 1, bindings });
  const job = doc(branchCollection("printJobs"), id);
  // Asked for two minutes ago, the ticket is past the minute in which the watch tells nobody. The
  // given fields come last, so a test can replace any of these defaults, the time included.
  await setDoc(job, {
    kind: "kitchen_ticket",
    profileId: "kv2_grill",
    targetDeviceId: "till",
    orderId: "1",
    orderNumber: "20260118-012",
    orderPayload: { items: [{ name: "Burger" }] },
    requestedAt: new Date(Date.now() - 2 * MINUTE),
    ...fields,
  });
  // The listener changes this object in place. A test can therefore poll `till.told` and see the
  // latest trouble, or undefined once it was taken back.
  const till: { job: typeof job; told?: TicketTrouble } = { job };
  // Listens before the start, so that no early trouble is missed. The listener outlasts `stop`, so
  // a later start in the same page still reaches this object if it tells of the same job.
  ticketTroubles.listen((trouble) => {
    if (trouble.jobId === id) till.told = trouble.sentence === undefined ? undefined : trouble;
  });
  return { till, stop: startPanelPrintJobs(localStorage.restaurantBranch) };
}

test("a ticket of a printer that the till does not print waits, and the till says where to tick it", async () => {
  const { till, stop } = await loadTill("waiting", { prints: "bar", status: "pending" });
  await expect.poll(() => till.told?.sentence).toContain("which does not print it");
  // Still pending means that the till has only told of the ticket and not begun with it.
  expect((await getDoc(till.job)).get("status")).toBe("pending");
  stop();
});

test("a tablet without a print service leaves what is ticked nowhere, and says where to tick it", async () => {
  const front = doc(branchCollection("devices"), "front");
  // Left in place, this device would count as a further counter of the branch in the tests that
  // follow.
  onTestFinished(() => deleteDoc(front));
  await setDoc(front, { type: "register", printServiceAnsweredAt: serverTimestamp() });
  await setDoc(doc(front, "state", "panelPrintV2"), { version: 1, bindings: [{ printerId: "bar" }] });
  const tablet = doc(branchCollection("devices"), "till");
  // Written without merge, this replaces the whole document, so the check for
  // `printServiceAnsweredAt` below cannot meet a value from an earlier test.
  await setDoc(tablet, { type: "register" });
  const { till, stop } = await loadTill("for any", {
    prints: "",
    status: "pending",
    targetDeviceId: "",
    isForAnyTill: true,
  });
  await expect.poll(() => till.told?.sentence).toContain("No counter prints grill. Tick it");
  expect((await getDoc(till.job)).get("status")).toBe("pending");
  expect((await getDoc(tablet)).get("printServiceAnsweredAt")).toBeUndefined();
  stop();
});

// Each case first waits for the trouble that fits it, then ticks the missing printer while the
// till runs. Nobody taps "Print again": the change of bindings alone has to bring the ticket here.
test.each([
  {
    asked: "nobody",
    fields: { targetDeviceId: "", isForAnyTill: true },
    told: "No counter prints grill. Tick it",
  },
  { asked: "a till that no more does", fields: { targetDeviceId: "moved" }, told: "still waiting" },
  {
    asked: "a till that has lost its printer",
    fields: {
      targetDeviceId: "moved",
      claimedByDeviceId: "moved",
      status: "error",
      error: "No printer named Grill",
    },
    told: "has not printed",
  },
])("a ticket that $asked was asked to print comes out where its station is ticked", async (missing) => {
  const moved = doc(branchCollection("devices"), "moved");
  // The plain object stands in the list beside a document reference because the loop needs nothing
  // but an `id`.
  for (const { id } of [moved, { id: "till" }])
    await setDoc(doc(branchCollection("devices"), id), { type: "register" });
  await setDoc(doc(moved, "state", "panelPrintV2"), { version: 1, bindings: [{ printerId: "bar" }] });
  const { asked, fields, told } = missing;
  // The case's fields win over "pending" here: the third case loads the ticket as "error", claimed
  // by the other till, while the second keeps "pending" and changes the target alone.
  const { till, stop } = await loadTill(`for ${asked}`, { prints: "bar", status: "pending", ...fields });
  await expect.poll(() => till.told?.sentence).toContain(told);
  const bindings = [{ printerId: "bar" }, { printerId: "grill" }];
  await setDoc(doc(branchCollection("devices"), "till", "state", "panelPrintV2"), { version: 1, bindings });
  // The job starts without `attempts`, so 1 shows that a try was made, whether or not a printer
  // answered.
  await expect.poll(async () => (await getDoc(till.job)).get("attempts")).toBe(1);
  stop();
});

test.each([
  { name: "it failed before the till was loaded anew", status: "error", targetDeviceId: "till" },
  { name: "it failed where its printer stood before", status: "error", targetDeviceId: "older" },
])("a ticket that is missing can be printed by the till that has its printer: $name", async (missing) => {
  for (const id of ["older", "till"])
    await setDoc(doc(branchCollection("devices"), id), { type: "register" });
  // The name serves as the job's id and is split off, so that only status and target go into the
  // job's fields.
  const { name, ...fields } = missing;
  const { till, stop } = await loadTill(name, { prints: "grill", ...fields });
  await expect.poll(() => till.told?.printAgain).toBeDefined();
  // The order number "20260118-012" is told as "12", without the date and the leading zero.
  expect(till.told).toMatchObject({ order: "12", orderId: "1" });
  await till.told!.printAgain!();
  await expect.poll(async () => (await getDoc(till.job)).get("attempts")).toBe(1);
  stop();
});

test("a till that was switched off has left a ticket: the next one prints it, and the kitchen asks it no more", async () => {
  const off = doc(branchCollection("devices"), "off");
  onTestFinished(() => deleteDoc(off));
  // Last seen a minute ago, while the ticket was asked for two minutes ago: the till went quiet
  // with the ticket still open.
  await setDoc(off, { type: "register", runtimeLastSeenAt: new Date(Date.now() - MINUTE) });
  const { till, stop } = await loadTill("left", {
    prints: "grill",
    status: "pending",
    targetDeviceId: "off",
  });
  await expect.poll(async () => (await getDoc(till.job)).get("attempts")).toBe(1);
  // Asks the server and not the local cache, since the state has to be what other devices of the
  // branch would read.
  const states = async () => {
    const stored = (await getDocFromServer(off)).data()!;
    return { isSilent: isSilentDevice(stored, Date.now()), isAtWork: isDeviceAtWork(stored, Date.now()) };
  };
  await expect.poll(states).toEqual({ isSilent: true, isAtWork: true });
  // From here on the other till is heard of again. A further try of the ticket must not mark it as
  // silent once more.
  await updateDoc(off, { runtimeLastSeenAt: serverTimestamp() });
  expect(await states()).toEqual({ isSilent: false, isAtWork: true });
  // that till is on again, while somebody switches the printer on here
  await expect.poll(() => till.told?.sentence).toContain("The printer is switched off.");
  await till.told!.printAgain!();
  await expect.poll(async () => (await getDoc(till.job)).get("attempts")).toBe(2);
  // Waits until the second try has ended. Compared any earlier, the state could look right merely
  // because the try had not got that far.
  await expect.poll(async () => (await getDoc(till.job)).get("status")).toBe("error");
  expect(await states()).toEqual({ isSilent: false, isAtWork: true });
  stop();
});

test("a ticket that was tried again right before a power cut may be out: the till no longer says that there is no paper", async () => {
  // The copy is taken before the try is noted. Putting it back below drops what the note left in
  // localStorage, as a power cut can, so that only the journal still knows of the try.
  const onDisk = { ...localStorage };
  noteTry({ id: "tried" } as Job);
  const journal = await openRecords("unsent");
  // The journal is written in the background. Without this wait the storage could be emptied
  // before there is anything to recover.
  await expect.poll(async () => [...(await journal.read("")).keys()].join()).toContain("ticketsTriedAgain");
  localStorage.clear();
  Object.assign(localStorage, onDisk);
  await recoverUnsentWork();
  const result = { help: "Grill is out of paper. Put in a new roll, then try again." };
  // The failure is a minute old and the try was noted just now, so the failure says nothing of
  // that try. The till therefore has to doubt it instead of repeating that there is no paper.
  const failed = { status: "error", printedAt: new Date(Date.now() - MINUTE), result };
  const { till, stop } = await loadTill("tried", { prints: "grill", ...failed });
  await expect.poll(() => till.told?.sentence).toContain("Look whether it came out");
  stop();
});

test("a ticket whose print service was slow may be out: it has a notice of its own, which stays dismissed", async () => {
  const result = { help: "Grill did not answer in time. If no ticket has come out, try again." };
  const failed = { prints: "grill", status: "error", error: "Proxy timeout", result };
  const { till, stop } = await loadTill("slow", failed);
  await expect.poll(() => till.told).toMatchObject({ sentence: result.help, isInDoubt: true });
  stop();
  // somebody reads that it has surely not come out, and taps as another till has just tried it again. A terminal says both in
  // the same words
  for (const [id, news] of Object.entries({
    "tried elsewhere": { error: failed.error },
    "left half done elsewhere": { error: BROKEN_OFF, result: deleteField() },
  })) {
    // With "Connection refused" nothing can have come out, so the trouble starts without doubt and
    // a tap would print at once.
    const next = await loadTill(id, { ...failed, error: "Connection refused" });
    await expect.poll(() => next.till.told?.printAgain).toBeDefined();
    expect(next.till.told?.isInDoubt).toBe(false);
    await updateDoc(next.till.job, news);
    // This tap must not print: the job has changed to one that may be out. The status stays
    // "error" and the trouble turns into one in doubt.
    await next.till.told!.printAgain!();
    expect((await getDoc(next.till.job)).get("status")).toBe("error");
    expect(next.till.told?.isInDoubt).toBe(true);
    // once he has looked
    await next.till.told!.printAgain!();
    // One attempt after two taps shows that the first was held back and did not count as a try.
    await expect.poll(async () => (await getDoc(next.till.job)).get("attempts")).toBe(1);
    next.stop();
  }
});

test("the counter that has a receipt printed in the kitchen hears of its failure, until it asks once more", async () => {
  const help = "The kitchen's printer is out of paper. Put in a new roll, then try again.";
  const sent = { profileId: "panel", requestedByMode: "panel", targetDeviceId: "screen", result: { help } };
  const failed = { prints: "grill", status: "error", ...sent };
  // Asked for by another counter, and for another order, so that it is not taken for an earlier
  // try of the receipt below.
  const other = await loadTill("elsewhere", { ...failed, orderId: "2", requestedByDeviceId: "register" });
  other.stop();
  const { till, stop } = await loadTill("receipt", { ...failed, requestedByDeviceId: "till" });
  await expect.poll(() => till.told?.sentence).toBe(help);
  // The stopped load's listener is still on, so this also covers what the second start would tell
  // of that job. The poll before it shows that the watch has already told of failures.
  expect(other.till.told).toBeUndefined();
  // Same order as the failed receipt. Of two receipts for one order the watch keeps the later,
  // remembers the earlier as repeated and takes its trouble back.
  const again = { kind: "kitchen_ticket", status: "pending", orderId: "1", requestedAt: serverTimestamp() };
  await setDoc(doc(branchCollection("printJobs"), "again"), { ...sent, ...again });
  await expect.poll(() => till.told).toBeUndefined();
  stop();
  // it came out, and the till is loaded anew
  await updateDoc(doc(branchCollection("printJobs"), "again"), { status: "done" });
  // Once this new failure is told, the reloaded watch has been through the jobs. That makes the
  // silence about the old receipt, which is remembered across reloads, worth checking.
  const later = await loadTill("later", { ...failed, orderId: "3", requestedByDeviceId: "till" });
  await expect.poll(() => later.till.told?.sentence).toBe(help);
  expect(till.told).toBeUndefined();
  later.stop();
});

test("a receipt that another program asks the till for comes out of the till's own printer, where the branch shares none", async () => {
  // Kept before the stub is set, since the stub hands on whatever is no POST to the print service,
  // Firestore's own requests among them.
  const fetchElsewhere = window.fetch;
  const printed = vi.fn(async () => Response.json({ success: true }));
  vi.stubGlobal("fetch", (address: RequestInfo | URL, options?: RequestInit) =>
    String(address).includes(":17810/") && options?.method === "POST"
      ? printed()
      : fetchElsewhere(address, options),
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  storeOwnPrinter(completeConfig({ enabled: true, ipAddress: "192.168.1.60" }));
  const receipt = { kind: "order_receipt", profileId: "panel", requestedByMode: "kitchen" };
  // The kitchen printer is ticked because a till without any does not count as printing. The
  // receipt itself first tries the branch's printer, gets "Printer disabled", and then goes to the
  // till's own.
  const { till, stop } = await loadTill("receipt here", { prints: "grill", status: "pending", ...receipt });
  // Accepts "error" too, so that a failed print ends the wait and the next check shows the whole
  // job with its reason.
  await expect.poll(async () => (await getDoc(till.job)).get("status")).toMatch(/done|error/);
  expect((await getDoc(till.job)).data()).toMatchObject({ status: "done" });
  expect(printed).toHaveBeenCalledTimes(1);
  stop();

  // it may be out
  printed.mockRejectedValue(new DOMException("No answer in time.", "TimeoutError"));
  // A timeout leaves open whether the paper came out, so the trouble has to be in doubt and not a
  // plain failure.
  const late = await loadTill("receipt is late", { prints: "grill", status: "pending", ...receipt });
  await expect.poll(() => late.till.told).toMatchObject({ isInDoubt: true });
  late.stop();
});

test("a computer that is back from repair leaves new tickets to the one that has its name now", async () => {
  const device = doc(branchCollection("devices"), "till");
  // The name "till" now belongs to another browser, so this page takes itself for the computer
  // that was replaced.
  await setDoc(device, { type: "register", chosenBy: "another browser" });
  const { till: late, stop: stopLate } = await loadTill("left lying", { prints: "grill", status: "pending" });
  const fresh = { prints: "grill", status: "pending", requestedAt: serverTimestamp() };
  const { till, stop } = await loadTill("new", fresh);
  const triesOf = async ({ job }: typeof till) => (await getDoc(job)).get("attempts");
  // The old ticket is tried even so, as it has lain for two minutes. Waiting for it first gives
  // the new one time to be taken wrongly.
  await expect.poll(() => triesOf(late)).toBe(1);
  expect(await triesOf(till)).toBeUndefined();
  expect(till.told, "in its first minute nobody is told").toBeUndefined();
  // that one is a laptop without a print service: what fails there waits for this one
  const failed = { status: "error", claimedByDeviceId: "till", error: "Failed to fetch" };
  const { till: refused, stop: stopRefused } = await loadTill("refused", { ...fresh, ...failed });
  const statusOf = async ({ job }: typeof till) => (await getDoc(job)).get("status");
  await expect.poll(() => statusOf(refused)).toBe("pending");
  // that goes on, but a ticket does not come back a second time
  await updateDoc(refused.job, failed);
  const { till: next, stop: stopNext } = await loadTill("refused next", { ...fresh, ...failed });
  // "refused" failed again before this ticket was written, so once this one is pending, the till
  // has had its chance to take the other back as well.
  await expect.poll(() => statusOf(next)).toBe("pending");
  expect(await statusOf(refused)).toBe("error");
  for (const stop of [stopRefused, stopNext]) stop();
  // Setting this page up as "till" again makes it the owner of the name, and the new ticket that
  // it had left alone gets its first try.
  await selectDeviceForSetup({ id: "till", branchCode: localStorage.restaurantBranch });
  await expect.poll(() => triesOf(till)).toBe(1);
  stopLate();
  stop();
});

test("a ticket that somebody has had printed again is over, whatever the till that had begun with it tells after an outage", async () => {
  const { fetch } = window;
  vi.stubGlobal("fetch", async (address: RequestInfo | URL, options?: RequestInit) =>
    String(address).includes(":17810/") ? Response.json({ success: true }) : fetch(address, options),
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  // With a printer known for the branch, the ticket goes to the kitchen printer itself, and the
  // stubbed answer lets the job end as "done".
  takeKitchenPrinters({ kitchenPrintV2Printers: [{ id: "grill", ipAddress: "192.168.1.60" }] });
  const begun = { status: "printing", claimedAt: new Date(Date.now() - 3 * MINUTE) };
  const { till, stop } = await loadTill("begun elsewhere", {
    prints: "grill",
    ...begun,
    targetDeviceId: "first",
    claimedByDeviceId: "first",
  });
  await expect.poll(() => till.told?.printAgain).toBeDefined();
  await till.told!.printAgain!();
  await expect.poll(async () => (await getDoc(till.job)).get("status")).toBe("done");
  stop();
  const result = { help: "Grill is out of paper. Put in a new roll, then try again." };
  const failed = { status: "error", error: "Out of paper", result } as const;
  // Plays the first till's late report of a failure, which reaches a job that is already done.
  await finish({ id: till.job.id } as Job, failed, true);
  // in its first minute nobody is told
  onTestFinished(() => noteClockSlowBy(0));
  noteClockSlowBy(2 * MINUTE);
  // A second ticket with the same failure does get told. Its notice proves that the watch works,
  // so the silence about the first ticket is no accident of timing.
  const next = await loadTill("failed elsewhere", { prints: "grill", ...failed });
  await expect.poll(() => next.till.told?.sentence).toBe(result.help);
  expect(till.told).toBeUndefined();
  next.stop();
});
