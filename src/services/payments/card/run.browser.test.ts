import { expect, test, vi } from "vitest";
import { MINUTE, SECOND } from "../../../base/time";
import { notedAt } from "../../outbox/journal";
import type { EditWork } from "../../outbox/rules/work";
import { enqueue, listTasks, QUEUES, removeTask } from "../../outbox/tasks";
import { hasOwnReader } from "./android";
import { clearTheWay, endCharge, takeUpCharges } from "./run";
import { cards, chargeFor, standInForCards, until } from "./test-cards";

standInForCards();

let orders = 0;
const charge = (order = `loc_${++orders}`, ...names: string[]) => chargeFor(order, ...names);
const tap = () => ({ tender: "card" as const, names: [`loc_${orders}`] });
/**
 * Lists the whole queue, so that comparing it with `PAID` also fails when one charge is booked
 * twice.
 */
const booked = () =>
  listTasks(QUEUES.payments).map(({ id, payload }) => {
    const { tipCents } = "paymentDetails" in payload ? payload.paymentDetails! : {};
    return `${id}, tip ${tipCents}`;
  });
const PAID = ["pi_1, tip 200"];

test("a guest who pays while the reader does not take the cancel has paid", async () => {
  const run = charge();
  expect(() => charge(`loc_${orders}`)).toThrow("already processing");
  await until(() => cards.isAtReader);
  // Function names are in lower case here because `addressOf` lowers them for the request.
  cards.outOfOrder = "cancelreaderaction";
  endCharge(run, "back");
  await vi.advanceTimersByTimeAsync(MINUTE);
  cards.isPaid = true;
  await until(() => run.attempt.charge.end);
  // the rest of the bill can be paid with another card
  expect([booked(), await clearTheWay(tap())]).toEqual([PAID, "take"]);
});

test("a guest whose card was asked for by a start without an answer has paid, too", async () => {
  cards.isAnswerLost = true;
  const run = charge();
  await until(() => cards.isAtReader);
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  // Answers arrive again only from here on. The search for the lost start repeats its idempotency
  // key, so it can lead back to the charge at the reader instead of making a second one.
  Object.assign(cards, { isPaid: true, isAnswerLost: false });
  await until(() => run.attempt.charge.end);
  expect(booked()).toEqual(PAID);
});

test("a guest who never comes leaves the reader to the next, and another window leaves it to the guest", async () => {
  const run = charge();
  await until(() => cards.isAtReader);
  // The query gives the module another address, so it is evaluated anew with variables of its own,
  // like a second window, while `localStorage` stays shared.
  const other: typeof import("./run") = await import(
    /* @vite-ignore */ `${import.meta.resolve("./run.ts")}?other`
  );
  other.takeUpCharges();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(cards.isAtReader).toBe(true);
  await until(() => run.attempt.charge.end);
  expect([cards.isAtReader, await clearTheWay(tap()), booked()]).toEqual([false, "take", []]);
});

test("a full device charges nobody, and books what was charged by then before anybody pays again", async () => {
  const room = vi.spyOn(Storage.prototype, "setItem");
  const full = () => {
    throw new DOMException("full", "QuotaExceededError");
  };
  room.mockImplementation(full);
  expect(() => charge()).toThrow("storage is full");
  room.mockRestore();
  const run = charge();
  await until(() => cards.isAtReader);
  // Storage fills up only now: the charge had to be on record before the reader was asked, or it
  // would have been refused like the first one.
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(full);
  cards.isPaid = true;
  await until(() => run.failure);
  expect(await clearTheWay(tap())).not.toBe("take");
  vi.restoreAllMocks();
  // The order in the array matters: `clearTheWay` is awaited first and books the charge, and only
  // then does `booked` read the queue.
  expect([await clearTheWay(tap()), booked()]).toEqual(["charged", PAID]);
});

/** A window was closed while its guest stood at the reader. */
async function closeWindow(): Promise<void> {
  const run = charge();
  await until(() => cards.isAtReader);
  const { key } = run.attempt;
  const left = Object.entries(localStorage).find(([name]) => name.includes(key))!;
  // a power cut leaves it, too
  await expect.poll(() => notedAt(left[0])).toBeDefined();
  endCharge(run, "back");
  await until(() => run.attempt.charge.end);
  // The key stands both in the storage name and in the stored JSON, and the two have to agree.
  const [name, text] = left.map((part) => part.replace(key, `closed_${orders}`));
  localStorage.setItem(name!, text!);
  // Ending the charge has freed the reader, but the guest of the closed window is still standing
  // there.
  cards.isAtReader = true;
}

test("the next guest can pay by card at once when a window was closed during a card payment", async () => {
  await closeWindow();
  cards.isPaid = true;
  let answer = "";
  // Awaiting this here would stop the test before `until`, so the answer is collected in a
  // variable.
  clearTheWay({ tender: "card", names: ["loc_next"] }).then((found) => {
    answer = found;
  });
  await until(() => answer);
  // The charge belongs to another order than `loc_next`, so it is booked and the next card may
  // still be taken. For its own order the answer is "charged", as in the next test.
  expect([answer, booked()]).toEqual(["take", PAID]);
});

test("a card that has paid in a window which was closed is found before anybody pays again", async () => {
  await closeWindow();
  // Without a status nobody can tell whether the card has paid. The reader is let go all the same,
  // and the charge has to stay findable until the question is answered.
  cards.outOfOrder = "getpistatus";
  takeUpCharges();
  await until(() => !cards.isAtReader);
  Object.assign(cards, { isPaid: true, outOfOrder: "" });
  let answer = "";
  clearTheWay(tap()).then((found) => {
    answer = found;
  });
  await until(() => answer);
  expect([answer, booked()]).toEqual(["charged", PAID]);
});

test("a frame on Android takes cards on a reader of its own only with the app, or its reader, around it", () => {
  localStorage.setItem("ps:panelApkMode", "1");
  // Nothing around the frame, then the app without a reader, then the reader itself. The stored
  // flag alone is not enough, as the first case shows.
  const around = [{}, { Capacitor: { getPlatform: () => "android" } }, { StripeTerminalM2Bridge: {} }];
  const seen = around.map((entries) => {
    Object.assign(top!, entries);
    const has = hasOwnReader();
    // Each case must see only its own entries, or the app of the second would still be there in
    // the third.
    for (const name of Object.keys(entries)) Reflect.deleteProperty(top!, name);
    return has;
  });
  expect(seen).toEqual([false, true, true]);
});

test("the cloud books a card by itself only once it has what was changed on the order", async () => {
  const payload = { orderId: "K1", items: [{ lineId: "soup" }] } as EditWork;
  enqueue(QUEUES.orderEdits, { id: "edit", type: "m2EditSave", payload });
  // a guest has ordered it on the website
  charge("online_1", "K1");
  await until(() => cards.isAtReader);
  // Ten seconds give a link that ignores the waiting edit time to show itself.
  await vi.advanceTimersByTimeAsync(10 * SECOND);
  expect(cards.linkedTo).toBe("");
  removeTask(QUEUES.orderEdits, "edit");
  await until(() => cards.linkedTo);
  expect(cards.linkedTo).toBe("K1");
});

test("a guest was quicker than a change of the order, and the first request to link the two got lost", async () => {
  const payload = { orderId: "K2", items: [{ lineId: "soup" }] } as EditWork;
  enqueue(QUEUES.orderEdits, { id: "edit", type: "m2EditSave", payload });
  const { fetch } = window;
  let asked = 0;
  vi.stubGlobal("fetch", async (address: URL, request: RequestInit) => {
    // Fails only the first request to link, the way a browser reports a lost one; the rest go on
    // to the `fetch` that was in place before.
    if (address.pathname === "/linkpitoorder" && asked++ === 0) throw new TypeError("Failed to fetch");
    return fetch(address, request);
  });
  charge("K2");
  cards.isPaid = true;
  await until(() => booked().length > 0);
  // The payment is booked on the device without waiting for the link, which is held back until the
  // edit is gone.
  expect(asked).toBe(0);
  removeTask(QUEUES.orderEdits, "edit");
  await until(() => cards.linkedTo);
});
