/*
 * Checks when a task is tried again, held back or given up, with a fixed time and fixed chances so
 * that each result is exact. The cases spread one shared task into variants, and the rules answer
 * with new objects, so no case changes what the next one starts from.
 */
import { expect, test } from "vitest";
import { afterFailure, dueTasks, type OutboxTask, revived } from "./task";

const NOW = Date.parse("2026-01-18T12:00:00Z");
const task: OutboxTask = {
  id: "pay_1",
  type: "updateOrderPayment",
  payload: {},
  uid: "u",
  branch: "B",
  createdAt: "2026-01-18T11:00:00.000Z",
  updatedAt: "2026-01-18T11:00:00.000Z",
  attempts: 0,
  refusals: 0,
  nextAttemptAt: 0,
  lastError: null,
};

test("each failure doubles the wait, spread by chance, up to a minute", () => {
  const waits = [1, 2, 5, 7, 500].map((attempts) =>
    [0, 0.999].map((chance) => {
      const failure = { message: "no", unanswered: true };
      return afterFailure({ ...task, attempts }, failure, NOW, chance).nextAttemptAt - NOW;
    }),
  );
  // Second try: 4,000 ms times 0.7 is 2,800. The first would get 1,400 but is raised to the floor
  // of 2,000; from the seventh on even the lowest chance passes the cap.
  expect(waits).toEqual([
    [2_000, 2_598],
    [2_800, 5_197],
    [22_400, 41_580],
    [60_000, 60_000],
    [60_000, 60_000],
  ]);
});

test("a clock that was set back holds up nothing", () => {
  const waiting = [59_000, 3_600_000].map((wait) => ({ ...task, nextAttemptAt: NOW + wait }));
  // No pause is ever set longer than a minute, so an hour can only come from a changed clock and
  // counts as due.
  expect(dueTasks(waiting, NOW)).toEqual([waiting[1]]);
});

test.each([
  ["new lines", { items: [] }],
  ["money", { paymentDetails: {} }],
])("%s for an order wait until the older ones are there", (_, work) => {
  const taskFor = (payload: object, nextAttemptAt = 0) => {
    return { ...task, payload: { ...work, ...payload }, nextAttemptAt };
  };
  // Not due itself, yet it still holds back the newer one, which shares only the name K1 with it.
  const older = taskFor({ orderId: "K1" }, NOW + 2_000);
  const newer = taskFor({ clientOrderId: "loc_1", cloudOrderId: "K1" });
  // Another order, and work on K1 with neither lines nor money: neither takes turns.
  const others = [taskFor({ orderId: "K2" }), { ...task, payload: { orderId: "K1" } }];
  expect(dueTasks([older, newer, ...others], NOW)).toEqual(others);
});

test("only what was refused 200 times is given up; a day without Internet gives up nothing", () => {
  const fail = (from: OutboxTask, times: number, unanswered: boolean) => {
    let failed = from;
    for (let count = 0; count < times; count++) {
      const sending = { ...failed, attempts: failed.attempts + 1 };
      failed = afterFailure(sending, { message: "Order is closed", unanswered }, NOW, 0);
    }
    return failed;
  };
  const offline = fail(task, 1_440, true);
  expect(offline.deadAt).toBeUndefined();
  expect(fail(offline, 199, false).deadAt).toBeUndefined();
  // The unanswered tries left refusals at 0, so it takes exactly 200 more.
  const dead = fail(offline, 200, false);
  expect(dead).toMatchObject({ deadAt: "2026-01-18T12:00:00.000Z", deadReason: "Order is closed" });
  expect(dead.isRefused).toBeFalsy();
  // 1,640 attempts less 200 refusals: the unanswered ones may have arrived and still count.
  expect(revived(dead, NOW)).toMatchObject({ attempts: 1_440, refusals: 0 });
  const decided = { message: "It is paid", unanswered: false, isFinal: true };
  const refused = afterFailure(task, decided, NOW, 0);
  expect(refused).toMatchObject({ deadReason: "It is paid", isRefused: true });
  expect(revived(refused, NOW).isRefused).toBeFalsy();
});
