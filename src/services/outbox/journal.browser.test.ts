/*
 * Checks in a real browser that the journal, an IndexedDB database named "unsent", gives back
 * queue tasks that localStorage lost in a power cut. A test changes a queue, waits until the
 * journal has noted it, puts localStorage back to an earlier snapshot and runs recoverUnsentWork.
 * Other tests make the storage or the journal fail on the way, or let another window or a worker
 * take part. The snapshot in onDisk is shared, and each test starts with a fresh one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openRecords } from "../../base/records";
import { SECOND } from "../../base/time";
import { taskKey } from "./entries";
import { noteChange, notedAt, openJournal, recoverUnsentWork, workFoundLate } from "./journal";
import { enqueue, listTasks, patchTask, QUEUES, removeTask } from "./tasks";

const queue = QUEUES.orders;
/**
 * The id stays the same whatever the dish, so the steps of a test change, remove or retake one and
 * the same task. The result is passed on, as one test chains a removal to it.
 */
const take = (name: string) =>
  enqueue(queue, {
    id: "order",
    type: "placeOrder",
    payload: { clientOrderId: "loc_1", cartItems: [{ name }] },
  });
/** What a power cut leaves of the small store: its state of some seconds ago. */
let onDisk: Record<string, string> = {};
const reachDisk = () => {
  onDisk = { ...localStorage };
};
/**
 * Clearing first matters: keys written after the snapshot have to vanish, not just go back to
 * older texts.
 */
const losePower = () => {
  localStorage.clear();
  Object.assign(localStorage, onDisk);
};
const dishes = () => listTasks(queue).map(({ payload }) => payload.cartItems[0]?.name);
/** Its changes are counted like those of the queues. */
async function tapInCart(): Promise<void> {
  noteChange("cart");
  await expect.poll(() => notedAt("cart")).toBeDefined();
}
/** Each step is one tap, and the journal has it before the next. */
async function noted(): Promise<void> {
  const records = await openRecords("unsent");
  // getItem answers null for a removed task, while its note in the journal holds undefined.
  const text = localStorage.getItem(taskKey(queue, "order")) ?? undefined;
  const notes = async () => [...(await records.read("")).values()];
  // Exactly one note is expected, also after a removal: the note stays and loses its text.
  await expect.poll(notes).toEqual([expect.objectContaining({ text })]);
  records.close();
}

// Empties both stores, as the journal would otherwise bring tasks of the previous test back. The
// last step makes the snapshot one without any task, which is what losePower returns to unless a
// test calls reachDisk itself.
beforeEach(async () => {
  localStorage.clear();
  Object.assign(localStorage, { restaurantUid: "ann", restaurantBranch: "MAIN" });
  const records = await openRecords("unsent");
  await records.remove((await records.read("")).keys());
  records.close();
  reachDisk();
});

test.each<[string, (() => void)[], string[]]>([
  ["taken", [() => take("soup")], ["soup"]],
  [
    "changed",
    [() => take("soup"), reachDisk, () => patchTask(queue, "order", { cartItems: [{ name: "tea" }] })],
    ["tea"],
  ],
  ["sent", [() => take("soup"), reachDisk, () => removeTask(queue, "order")], []],
  [
    "sent, and taken anew",
    [() => take("soup"), reachDisk, () => removeTask(queue, "order"), () => take("tea")],
    ["tea"],
  ],
])("an order that was %s right before a power cut", async (_, steps, left) => {
  for (const step of steps) {
    step();
    await noted();
  }
  losePower();
  // Not awaited yet, so that the tap in the cart falls into the running recovery.
  const recovery = recoverUnsentWork();
  await tapInCart();
  await recovery;
  expect(dishes()).toEqual(left);
  // it may have been on its way
  expect(patchTask(queue, "order", {})).toBe(left.length > 0 ? "sent" : "missing");
  // else its cart would be sold again
  expect(await notedAt(taskKey(queue, "order"))).toBeDefined();
});

/**
 * Reading and removing still work; each call of setItem fails as it does when the quota is used
 * up.
 */
const fullStore = () =>
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
const brokenJournal = () =>
  vi.spyOn(IDBObjectStore.prototype, "getAllKeys").mockImplementation(() => {
    throw new Error("The disk does not answer");
  });

test.each<[string, () => { mockRestore(): void }, () => void, string[]]>([
  ["a full device has its order back", fullStore, () => {}, ["soup"]],
  ["a journal that could not be read gives the order back", brokenJournal, () => {}, ["soup"]],
  ["what was changed meanwhile holds", fullStore, () => take("tea"), ["tea"]],
  ["what was sent meanwhile stays sent", fullStore, () => take("tea") && removeTask(queue, "order"), []],
])("%s as soon as that is possible after a power cut", async (_, breakDown, meanwhile, left) => {
  take("soup");
  await noted();
  losePower();
  // Faking setTimeout alone lets the test skip the wait before the next attempt, while IndexedDB
  // goes on in real time.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const fault = breakDown();
  // The attempt may reject here, as with the broken journal. What counts is that a later one
  // succeeds.
  await recoverUnsentWork().catch(() => {});
  fault.mockRestore();
  expect(dishes()).toEqual([]);
  noteChange("cart");
  meanwhile();
  // Listens before the clock moves on, or the signal could come before anybody waits for it.
  const told = new Promise<void>((resolve) => workFoundLate.listen(resolve));
  await vi.advanceTimersByTimeAsync(5 * SECOND);
  await told;
  vi.useRealTimers();
  expect(dishes()).toEqual(left);
  await tapInCart();
});

test("a device with not one free character still has its order after a power cut, a tap and a second start", async () => {
  await tapInCart();
  // The snapshot has the tap in the cart but not the order, which is taken after it.
  reachDisk();
  take("soup");
  await expect.poll(() => notedAt(taskKey(queue, "order"))).toBeDefined();
  losePower();
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // Kept from before the spy, which replaces setItem on the prototype: calling it by name from
  // inside would end in the spy again.
  const setItem = Storage.prototype.setItem;
  const full = vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (
    this: Storage,
    key,
    value,
  ) {
    // A text may be replaced by one that is no longer: 10 characters by 10, but not by 11. A new
    // key counts as 0 characters, so it takes nothing but an empty text.
    if (value.length > (this.getItem(key) ?? "").length) throw new DOMException("full", "QuotaExceededError");
    setItem.call(this, key, value);
  });
  await recoverUnsentWork();
  noteChange("cart");
  full.mockRestore();
  vi.useRealTimers();
  // The second start has room again and must still find the order, although the first start and
  // the tap came in between.
  await recoverUnsentWork();
  expect(dishes()).toEqual(["soup"]);
});

test("what a power cut took comes back also when the journal opens only after the start", async () => {
  take("soup");
  await noted();
  localStorage.clear();
  Object.assign(localStorage, onDisk);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // Fails one transaction only, so the first recovery rejects and the attempt after the wait gets
  // through.
  vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementationOnce(() => {
    throw new Error("busy");
  });
  await expect(recoverUnsentWork()).rejects.toThrow("busy");
  // by then the next orders are as many changes as were forgotten
  for (const id of ["tea", "cake"])
    enqueue(queue, { id, type: "placeOrder", payload: { clientOrderId: id, cartItems: [{ name: id }] } });
  await vi.advanceTimersByTimeAsync(5 * SECOND);
  vi.useRealTimers();
  const names = () => listTasks(queue).map(({ id }) => id);
  // The recovered order has to join the two new ones without replacing either; their order in the
  // queue is not tested.
  await expect.poll(() => names().sort()).toEqual(["cake", "order", "tea"]);
});

test("an order reaches the disk while the page is still busy with what comes next", async () => {
  openJournal();
  await notedAt("");
  // Goes to the worker as source text, so it can use nothing from the scope around it.
  const watch = async () => {
    const open = indexedDB.open("unsent");
    await new Promise((resolve) => {
      open.onsuccess = resolve;
    });
    postMessage("watching");
    // Counts again and again until the first record is there, then reports the time at which it
    // was seen.
    for (let count = 0; count === 0; ) {
      const request = open.result.transaction("records").objectStore("records").count();
      await new Promise((resolve) => {
        request.onsuccess = resolve;
      });
      count = request.result;
    }
    open.result.close();
    postMessage(Date.now());
  };
  const worker = new Worker(URL.createObjectURL(new Blob([`(${watch})()`])));
  const next = () =>
    new Promise<MessageEvent>((resolve) => {
      worker.onmessage = resolve;
    });
  await next();
  // The handler is set before the order is taken, so that the worker's answer is not missed.
  const found = next();
  take("soup");
  const end = Date.now() + 1_500;
  // Blocks the page for 1.5 seconds, during which none of its callbacks can run. The worker must
  // have seen the record before the end, so the write cannot depend on a later callback of the
  // page.
  while (Date.now() < end);
  expect((await found).data).toBeLessThan(end);
  worker.terminate();
});

test("cash that was sent right before a power cut goes out again, as no copy of its order shows it yet", async () => {
  const payload = {
    clientOrderId: "loc_1",
    paymentStatus: "paid",
    paymentType: "cash",
    paymentDetails: {},
  } as const;
  enqueue(QUEUES.payments, { id: "cash", type: "updateOrderPayment", payload });
  const records = await openRecords("unsent");
  const last = async () => [...(await records.read("")).values()].at(-1);
  await expect.poll(last).toMatchObject({ text: expect.stringContaining("loc_1") });
  removeTask(QUEUES.payments, "cash");
  await expect.poll(last).toMatchObject({ text: undefined });
  const { change } = (await last()) as { change: number };
  // the other windows note it, too
  removeTask(QUEUES.payments, "cash");
  // Removing a task that is already gone is still noted, as the next change of the same note.
  await expect.poll(last).toMatchObject({ change: change + 1 });
  records.close();
  losePower();
  await recoverUnsentWork();
  // Unlike a sent order, which stays away, a sent cash payment returns with its whole payload.
  expect(listTasks(QUEUES.payments)).toMatchObject([{ id: "cash", payload }]);
});

test("what a window took back right before it was closed stays so", async () => {
  take("soup");
  await noted();
  const records = await openRecords("unsent");
  const notes = await records.read("");
  removeTask(queue, "order");
  reachDisk();
  await noted();
  // Puts the notes from before the removal back, as if the window had closed before the journal
  // heard of it. localStorage then knows of the removal and the journal still has the order; the
  // removal must win.
  await records.updateAll([...notes.keys()], () => [...notes]);
  records.close();
  losePower();
  await recoverUnsentWork();
  expect(listTasks(queue)).toEqual([]);
});

test("what a window marked right before it was closed is noted by the next one", async () => {
  localStorage.mark = "1";
  noteChange("mark");
  await expect.poll(() => notedAt("mark")).toBeDefined();
  const records = await openRecords("unsent");
  // Takes the note away while the mark stays in localStorage, so the next start has to note it
  // again.
  await records.remove(["mark"]);
  records.close();
  await recoverUnsentWork();
  await expect.poll(() => notedAt("mark")).toBeDefined();
});

test("what another window marks is noted here, too, as that one may be closed or without room", async () => {
  await recoverUnsentWork();
  // A frame of the same origin shares localStorage, and its writes raise storage events in this
  // window, which a window's own writes do not.
  const { contentWindow } = document.body.appendChild(document.createElement("iframe"));
  const other = contentWindow!.localStorage;
  other.mark = "1";
  other["zel:outboxChanges:v1"] = JSON.stringify({ last: 7, keys: ["mark"] });
  await expect.poll(() => notedAt("mark")).toBeDefined();
});
