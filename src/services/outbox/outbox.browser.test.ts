/*
 * Checks, in a browser with its own localStorage, that queued work reaches the cloud, is neither
 * lost nor sent needlessly twice, and stops where the cloud refuses it. A test puts tasks into a
 * queue, lets a LocalOutbox hand them to a handler that plays the cloud, and then compares what
 * the handler saw with the lists of waiting and given-up tasks. The tests share the storage, the
 * window's events and the clock `now`; the storage is emptied before each test, but the clock runs
 * on from one to the next. So an outbox that was started has to be stopped, and work under way
 * should end, before the next test begins.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { MINUTE } from "../../base/time";
import { taskKey, writeTask } from "./entries";
import { NotYetError } from "./failure";
import { LocalOutbox } from "./outbox";
import type { OutboxTask } from "./rules/task";
import type { PaymentWork } from "./rules/work";
import {
  enqueue,
  hurryOrder,
  listDeadLetters,
  listTasks,
  type OutboxEvent,
  patchTask,
  QUEUES,
  removeTask,
  requeueDeadLetters,
} from "./tasks";

const queue = QUEUES.payments;
/**
 * Work belongs to the account and branch that stand here when it is queued, so a second call
 * changes whose work the lists and outboxes see.
 */
const signIn = (uid: string, branch = "MAIN") => {
  localStorage.setItem("restaurantUid", uid);
  localStorage.setItem("restaurantBranch", branch);
};
/**
 * Outboxes read it through a function, so a new value counts at once for those already made. A
 * pause between attempts does not end until a test moves it on.
 */
let now = Date.now();
/** What a task says is its handler's business. */
interface Said {
  amount?: number;
  /**
   * Work with the same value goes out one after the other; work with different values may be under
   * way together.
   */
  orderId?: string;
  items?: string[];
  /**
   * How long a flush waits for the handler. After that the attempt counts as failed, though the
   * handler may still answer.
   */
  timeoutMs?: number;
}
/**
 * Without an id, enqueue has to settle one itself. The cast lets a test leave out whatever its
 * handler does not look at.
 */
const queueWork = (said: Said, id?: string) =>
  enqueue(queue, { id, type: "updateOrderPayment", payload: said as PaymentWork }, now);
/**
 * A second call with the same id replaces what waits under it, which several tests use to change a
 * task.
 */
const pay = (id: string, amount: number) => queueWork({ amount }, id);
/**
 * Not started, so unless a test calls start, work goes out by flush. A chance fixed at 0 keeps
 * runs alike.
 */
const outboxWith = (handler: (id: string, said: Said) => Promise<unknown>) =>
  new LocalOutbox({
    storageKey: queue,
    handler: ({ id, payload }) => handler(id, payload as Said),
    now: () => now,
    chance: () => 0,
  });

beforeEach(() => {
  localStorage.clear();
  signIn("ann");
});
// Done here and not at the end of a test, so that a failed one does not leave the next without
// storage or network.
afterEach(() => vi.restoreAllMocks());

// One task of ann passes through four flushes that must not send it: nobody signed in, bob signed
// in, her other branch, and no network. The last one, as ann with a network, does.
test("work waits for its own account and branch, and for a network", async () => {
  const sent: string[] = [];
  const outbox = outboxWith(async (id) => sent.push(id));
  pay("of ann", 1);
  localStorage.removeItem("restaurantUid");
  await outbox.flush();
  signIn("bob");
  pay("of bob", 2);
  expect(listTasks(queue).map(({ id }) => id)).toEqual(["of bob"]);
  await outbox.flush();
  signIn("ann", "SECOND");
  await outbox.flush();
  expect(sent).toEqual(["of bob"]);
  signIn("ann");
  vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  await outbox.flush();
  // after an attempt nobody could take it back
  expect(listTasks(queue)).toMatchObject([{ id: "of ann", attempts: 0 }]);
  vi.restoreAllMocks();
  await outbox.flush();
  expect(sent).toEqual(["of bob", "of ann"]);
});

test("what changes while it is being sent stays changed", async () => {
  const sent: unknown[] = [];
  // Both tasks change inside their own attempt. Success with amount 1 must not delete the 2 stored
  // meanwhile, and the failure of the removed one must not write it back.
  const outbox = outboxWith(async (id, { amount }) => {
    sent.push(amount);
    if (amount === 1) pay(id, 2);
    if (id === "removed") {
      removeTask(queue, id);
      throw new Error("refused");
    }
  });
  pay("changed", 1);
  pay("removed", 9);
  await outbox.flush();
  await outbox.flush();
  expect(sent).toEqual([1, 9, 2]);
  expect([...listTasks(queue), ...listDeadLetters(queue)]).toEqual([]);
});

test("a late answer ends what was sent, not what has taken its place", async () => {
  let answer = () => {};
  const sent: unknown[] = [];
  const outbox = outboxWith(async (_, { amount }) => {
    sent.push(amount);
    if (amount === 1) await new Promise<void>((resolve) => (answer = resolve));
  });
  // The handler hangs until answer is called, so the flush ends by the limit of 20 ms with the
  // first amount still under way.
  queueWork({ amount: 1, timeoutMs: 20 }, "changed");
  await outbox.flush();
  // An attempt without an answer may have arrived, so even an empty patch is turned down with
  // "sent".
  expect(patchTask(queue, "changed", {})).toBe("sent");
  pay("changed", 2);
  // The answer for amount 1 comes when 2 stands under the same id. Were the task ended by its id
  // alone, 2 would never go out.
  answer();
  await outbox.flush();
  expect(sent).toEqual([1, 2]);
});

test("what was refused can be put right, and goes out anew", async () => {
  const sent: unknown[] = [];
  const outbox = outboxWith(async (_, { amount }) => {
    sent.push(amount);
    // This code is a final refusal: a single attempt moves the task from the waiting list to the
    // dead letters.
    if (amount === 1) throw { code: "functions/invalid-argument", message: "The price is too large." };
  });
  pay("order", 1);
  await outbox.flush();
  expect(listTasks(queue)).toEqual([]);
  expect(patchTask(queue, "order", { amount: 2 } as object)).toBe("stored");
  // The patch is given no time from here, while `now` still stands where earlier steps left it.
  // The device's time keeps the patched task from lying in the future.
  now = Date.now();
  await outbox.flush();
  expect([sent, listDeadLetters(queue)]).toEqual([[1, 2], []]);
});

test("what has failed goes out again by itself", async () => {
  let tries = 0;
  const outbox = new LocalOutbox({
    storageKey: queue,
    flushIntervalMs: 10,
    // Each look at the clock moves it a minute, so pauses that would last minutes pass within a
    // few rounds of 10 ms.
    now: () => (now += MINUTE),
    async handler() {
      // Tries 0, 1 and 2 fail and the fourth succeeds, hence the 4 expected below.
      if (tries++ < 3) throw new Error("refused");
    },
  });
  outbox.start();
  pay("a", 1);
  await expect.poll(() => [tries, listTasks(queue)]).toEqual([4, []]);
  outbox.stop();
});

test("the lines of an order end as they were changed last, also when the first change was late", async () => {
  const cloud = new Map<unknown, unknown>();
  let isLate = true;
  const outbox = outboxWith(async (_, { orderId, items }) => {
    // Says that the work came too early, not that it is wrong, so both changes of K1 must stay
    // while K2 goes through.
    if (isLate && orderId === "K1") throw new NotYetError("late");
    cloud.set(orderId, items);
  });
  const change = (orderId: string, ...items: string[]) => {
    // Gives each change a time of its own, so that it is certain which one came last.
    now++;
    queueWork({ orderId, items });
  };
  change("K1", "soup");
  change("K1", "soup", "tea");
  change("K2", "cake");
  await outbox.flush();
  expect([...cloud]).toEqual([["K2", ["cake"]]]);
  isLate = false;
  // Long enough for the pause after the late attempt to be over, so the next flush tries K1 again.
  now += 60_000;
  await outbox.flush();
  expect([cloud.get("K1"), listTasks(queue)]).toEqual([["soup", "tea"], []]);
});

test("one slow answer holds up only the work for its own order, which keeps its order", async () => {
  const sent: string[] = [];
  let answer = () => {};
  const slow = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const outbox = outboxWith(async (id, { orderId }) => {
    if (id === "a1") await slow;
    sent.push(`${orderId} ${id}`);
  });
  // The first letter of the id is the order: a has two tasks, b two, c and d one each.
  for (const id of ["a1", "a2", "b1", "c1", "d1", "b2"]) queueWork({ orderId: id[0] }, id);
  const all = outbox.flush();
  // b1, c1, b2 and d1 get through while a1 hangs. a2 may not, or it would overtake a1.
  await expect.poll(() => sent).toHaveLength(4);
  answer();
  await all;
  // b2 comes before d1 although it was queued after it: an order once begun is carried on before a
  // new one is taken up.
  expect(sent).toEqual(["b b1", "c c1", "b b2", "d d1", "a a1", "a a2"]);
});

test("a cloud that answers only after the limit takes several orders at once, and is done with them", async () => {
  const sent: string[] = [];
  let answered = 0;
  const outbox = outboxWith(async (id) => {
    sent.push(id);
    // 60 ms against a limit of 50: every attempt is first taken for failed, and its answer still
    // has to remove the task.
    await new Promise((resolve) => setTimeout(resolve, 60));
    answered++;
  });
  const ids = ["a", "b", "c", "d", "e", "f"];
  for (const id of ids) {
    enqueue(queue, { id, type: "updateOrderPayment", payload: { timeoutMs: 50 } as PaymentWork }, now);
  }
  await outbox.flush();
  await expect.poll(() => listTasks(queue)).toEqual([]);
  // the first late answer may send a second time what is just being answered
  expect([...new Set(sent)]).toEqual(ids);
  // whatever ends has this outbox look for more work, which must not be that of the next test
  await expect.poll(() => answered).toBe(sent.length);
  await outbox.flush();
});

test("a cloud that is silent gets one task each time, once that is known", async () => {
  let underWay = 0;
  const atOnce: number[] = [];
  const outbox = outboxWith(async (id) => {
    // Notes how many attempts are open, this one included, at the moment it begins.
    atOnce.push(++underWay);
    if (id !== "answered") await new Promise(() => {});
  });
  const listen = ({ detail }: WindowEventMap["zel:outbox"]) => {
    // The handler's promise never settles for these tasks, so this event is the one sign that an
    // attempt was given up.
    if (detail.event === "task_failed") underWay--;
  };
  addEventListener("zel:outbox", listen);
  for (const id of ["a", "b", "c", "d", "e", "f"]) {
    enqueue(queue, { id, type: "updateOrderPayment", payload: { timeoutMs: 50 } as PaymentWork }, now);
  }
  await outbox.flush();
  await outbox.flush();
  removeEventListener("zel:outbox", listen);
  // Three go out together while nothing is known of the cloud. After their silence a single one is
  // tried, and the count starts again at 1.
  expect(atOnce).toEqual([1, 2, 3, 1]);
  // each is tried in its turn: the cloud may fail over one of them
  expect(listTasks(queue).map(({ attempts }) => attempts)).toEqual([1, 1, 1, 1, 0, 0]);
  for (const { id } of listTasks(queue)) removeTask(queue, id);
  // This id is answered, so the last thing heard from the cloud is not silence.
  pay("answered", 1);
  await outbox.flush();
});

test("what has waited for an order goes as soon as the cloud has it, from whichever queue", async () => {
  const edits = QUEUES.orderEdits;
  let isCreated = false;
  let answer = () => {};
  const late = new Promise<void>((resolve) => (answer = resolve));
  const waits = async ({ id }: OutboxTask) => {
    // Taken when the attempt begins. The payment starts before the order exists, so it fails even
    // though the order is there by the time it ends.
    const isThere = isCreated;
    // still under way when the order gets there
    if (id === "payment") await late;
    if (!isThere) throw new NotYetError("The order comes first");
  };
  const others = [queue, edits].map(
    (storageKey) => new LocalOutbox({ storageKey, handler: waits, now: () => now }),
  );
  for (const other of others) other.start();
  pay("other order", 1);
  queueWork({ orderId: "loc_1" }, "payment");
  const why = { editedReason: "items_updated", editedSource: "m2_edit" };
  // The edit names the order by the cloud's id K1, the payment by the device's loc_1. The answer
  // to the order below ties the two together, so both have to be woken.
  enqueue(edits, { id: "edit", type: "m2EditSave", payload: { orderId: "K1", items: [], ...why } }, now);
  const attempts = () => [...listTasks(queue), ...listTasks(edits)].map((task) => task.attempts);
  // The payment still hangs here, yet shows 1: an attempt is counted when it begins, not when it
  // ends.
  await expect.poll(attempts).toEqual([1, 1, 1]);
  const orders = new LocalOutbox({
    storageKey: QUEUES.orders,
    now: () => now,
    async handler() {
      isCreated = true;
      return { orderId: "K1" };
    },
  });
  enqueue(QUEUES.orders, { type: "placeOrder", payload: { clientOrderId: "loc_1", cartItems: [] } }, now);
  await orders.flush();
  // Now the payment's early attempt fails after the news of its order has passed. It must go again
  // at once, as a pause would last for ever with this clock.
  answer();
  // the pause between two attempts never ends here
  await expect
    .poll(() => [...listTasks(queue), ...listTasks(edits)].map(({ id }) => id))
    .toEqual(["other order"]);
  for (const other of others) other.stop();
});

test.each([
  ["success", "", () => pay("c", 3)],
  ["refusal", "c", () => pay("c", 3)],
  ["line that works again", "", () => dispatchEvent(new Event("online"))],
])("after a time without the cloud, its first sign sends all that waits: a %s", async (_, refused, sign) => {
  let isCut = true;
  const sent: string[] = [];
  const outbox = outboxWith(async (id) => {
    // Stands for a cloud that cannot be reached: the task stays in the queue and pauses.
    if (isCut) throw Object.assign(new Error("internal"), { code: "functions/internal" });
    sent.push(id);
    if (id === refused) {
      // A refusal is an answer too, so it shows that the cloud is back and must wake a and b just
      // as a success does.
      throw Object.assign(new Error("It is paid."), { code: "functions/failed-precondition" });
    }
  });
  outbox.start();
  pay("a", 1);
  pay("b", 2);
  await expect.poll(() => listTasks(queue).map(({ attempts }) => attempts)).toEqual([1, 1]);
  isCut = false;
  // Listens before the sign is given, or the event could be missed. In the first two cases the
  // test sends no such event itself, so it has to follow from the cloud's answer.
  const isTold = new Promise((resolve) => addEventListener("online", resolve, { once: true }));
  // the pause between two attempts never ends here
  sign();
  await expect.poll(() => listTasks(queue).filter(({ id }) => id !== refused)).toEqual([]);
  expect(sent).toEqual(expect.arrayContaining(["a", "b"]));
  await isTold;
  outbox.stop();
});

test("what another window has just taken back is not woken with the rest", () => {
  pay("withdrawn", 1);
  pay("waits", 1);
  // Lists both first, so that whatever the queue remembers still includes the one about to vanish.
  expect(listTasks(queue)).toHaveLength(2);
  // the news of it is still on its way
  localStorage.removeItem(taskKey(queue, "withdrawn"));
  // Without an order named, it wakes all that waits. Writing a remembered task back here would
  // undo the other window's removal.
  hurryOrder();
  expect(localStorage.getItem(taskKey(queue, "withdrawn"))).toBeNull();
  expect(listTasks(queue)).toMatchObject([{ id: "waits" }]);
});

test("a cloud that fails at one task and denies others is not asked without a pause", async () => {
  const asked: string[] = [];
  const outbox = outboxWith(async (id) => {
    asked.push(id);
    // A denial proves that the cloud answers. If each one ended the pause of a, the two would set
    // each other off without end.
    const code = id === "a" ? "internal" : "permission-denied";
    throw Object.assign(new Error("Not this account."), { code: `functions/${code}` });
  });
  const all = ["a", "b", "c"];
  for (const id of all) pay(id, 1);
  outbox.start();
  await expect.poll(() => outbox.flush().then(() => asked.length)).toBe(all.length);
  // what was woken would go out now
  await new Promise((resolve) => setTimeout(resolve, 50));
  await outbox.flush();
  outbox.stop();
  // One request for each task, although flushes were repeated: the clock stands still, so no pause
  // has run out.
  expect(asked.sort()).toEqual(all);
});

test.each([
  ["a start", (outbox: LocalOutbox) => outbox.start(), ["pausing", "spent"]],
  ["a success", (outbox: LocalOutbox) => pay("new", 1) && outbox.flush(), ["new", "spent"]],
])(
  "%s begins anew with what only ran out of attempts, a start also with what pauses; never with what the cloud has refused",
  async (_, begin, all) => {
    const sent: string[] = [];
    const outbox = outboxWith(async (id) => sent.push(id));
    // the first answer after an outage would end all pauses
    pay("before", 1);
    await outbox.flush();
    // Forgets the task that merely opened the way, so that the list holds what `begin` sets off.
    sent.length = 0;
    for (const id of ["refused", "spent"]) {
      // The two dead tasks differ in isRefused alone, which decides whether one may come back by
      // itself.
      const dead = { deadAt: "2026-01-18T12:00:00.000Z", deadReason: "no", isRefused: id === "refused" };
      writeTask(queue, { ...queueWork({}, id), ...dead });
    }
    // as an outage leaves it that is over by now
    writeTask(queue, { ...queueWork({}, "pausing"), attempts: 9, nextAttemptAt: now + MINUTE / 2 });
    begin(outbox);
    // The pausing task is due half a minute from now and the clock does not move. It goes out
    // after a start, but not after a mere success.
    await expect.poll(() => sent.toSorted()).toEqual(all);
    outbox.stop();
    expect(listDeadLetters(queue)).toMatchObject([{ id: "refused" }]);
  },
);

test("two pages that own one queue send each task once, and hear of new ones", async () => {
  // a pass under way goes on after the test, and must not find the work of the next one
  const storageKey = QUEUES.orders;
  const sent: string[] = [];
  const handler = async ({ id }: OutboxTask) => {
    // Leaves the other page time to reach for the same task while this one is still sending it.
    await new Promise((resolve) => setTimeout(resolve, 5));
    sent.push(id);
  };
  const pages = [1, 2].map(() => new LocalOutbox({ storageKey, handler, flushIntervalMs: MINUTE }));
  for (const page of pages) page.start();
  for (const id of ["a", "b", "c"]) {
    enqueue(storageKey, { id, type: "placeOrder", payload: { clientOrderId: id, cartItems: [] } });
  }
  // Copied before anything could be sent, as a task is gone from the storage once it is done. The
  // text of c is needed again below.
  const left = { ...localStorage };
  await expect.poll(() => sent.length).toBe(3);
  const [key, task] = Object.entries(left).find(([name]) => name === taskKey(storageKey, "c"))!;
  // A frame of the same origin shares the storage, and what it writes raises a storage event in
  // this window. A write by the window itself would raise none here.
  const frame = document.body.appendChild(document.createElement("iframe"));
  frame.contentWindow!.localStorage.setItem(key, task);
  await expect.poll(() => sent.length).toBe(4);
  frame.remove();
  await Promise.all(pages.map((page) => page.flush()));
  for (const page of pages) page.stop();
  // Two pages, yet a and b went once. The second c is the one that the frame put back.
  expect(sent).toEqual(["a", "b", "c", "c"]);
});

test("a long order finds room where copies of menus stand", () => {
  localStorage.setItem("zel:menuBundle:v1:menu", "x".repeat(3_000_000));
  // a small one would still fit
  localStorage.setItem("settings", "x".repeat(2_222_000));
  // The two texts take 5,222,000 characters. Where a browser holds 5,242,880, some 20,000 are
  // left, too few for this id of 30,000, so the menu has to give way and the settings must not.
  queueWork({ orderId: "x".repeat(30_000) });
  expect(listTasks(queue)).toHaveLength(1);
  expect(localStorage.getItem("settings")).toHaveLength(2_222_000);
});

test("a full device asks once for what the cloud refuses, and keeps the answer", async () => {
  pay("refused", 1);
  // Tries 4,000,000 characters, then 2,000,000 and so on down to 1, each under its own key, until
  // hardly a character is free.
  for (let length = 4_000_000; length >= 1; length = Math.floor(length / 2)) {
    try {
      localStorage.setItem(`zel:menuBundle:v1:${length}`, "x".repeat(length));
    } catch {
      // half of it may fit
    }
  }
  let tries = 0;
  const outbox = outboxWith(async () => {
    tries++;
    throw Object.assign(new Error("It is paid."), { code: "functions/failed-precondition" });
  });
  await outbox.flush();
  // A refusal that had not been kept would leave the task waiting, and it could be due again by
  // now.
  now += MINUTE;
  await outbox.flush();
  expect([tries, listDeadLetters(queue)]).toMatchObject([1, [{ deadReason: "It is paid." }]]);
});

test("a device without room says so, and loses nothing that it had", async () => {
  const told: OutboxEvent["event"][] = [];
  const listen = ({ detail }: WindowEventMap["zel:outbox"]) => told.push(detail.event);
  addEventListener("zel:outbox", listen);
  const outbox = outboxWith(async (id) => {
    // Two kinds of failure: the first waits for something else and may go on for ever, the second
    // uses up its attempts.
    throw id === "waits" ? new NotYetError("The order comes first") : new Error("refused");
  });
  pay("waits", 1);
  pay("refused", 1);
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  // Whoever queues the work has to learn that it was not kept, so this throws instead of failing
  // silently.
  expect(() => pay("new", 2)).toThrow("storage is full");
  // No result can be written during these flushes, and still neither task may drop out of the
  // list.
  for (let attempt = 0; attempt < 3; attempt++) await outbox.flush();
  expect(listTasks(queue).map(({ id }) => id)).toEqual(["refused", "waits"]);
  vi.restoreAllMocks();
  // 200 rounds a minute apart are enough for "refused" to run out of attempts, while "waits" is
  // still in the queue at the end.
  for (let attempt = 0; attempt < 200; attempt++) {
    now += 60_000;
    await outbox.flush();
  }
  removeEventListener("zel:outbox", listen);
  expect(listDeadLetters(queue)).toMatchObject([{ id: "refused", deadReason: "refused" }]);
  // Giving up is told once, however many flushes follow it.
  expect(told.filter((event) => event === "task_dead_lettered")).toHaveLength(1);
  expect(requeueDeadLetters(queue)).toBe(1);
  expect(listTasks(queue).map(({ id }) => id)).toEqual(["refused", "waits"]);
});
