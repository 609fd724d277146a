/*
 * Plays the queue by hand against `queueAndWatch`: a task is stored as refused or removed, and the
 * waiting promises must tell the two apart. Edits of order K1 share one task id, so each step
 * builds on what the one before has left in storage.
 */
import { expect, test } from "vitest";
import { taskKey, writeTask } from "../../outbox/entries";
import type { EditWork } from "../../outbox/rules/work";
import { listDeadLetters, listTasks, QUEUES, readTask, removeTask } from "../../outbox/tasks";
import type { OrderItem } from "../rules/order-document";
import { queueEdit } from "./send-edit";
import { queueAndWatch } from "./watched-edit";

const { orderEdits } = QUEUES;
const id = "m2edit_K1";
const line = (lineId: string): OrderItem => ({ lineId, name: lineId, quantity: 1, totalPrice: 5 });
const edit = (...names: string[]): EditWork => ({
  orderId: "K1" as EditWork["orderId"],
  startItems: [line("soup")],
  items: ["soup", ...names].map(line),
  editedReason: "items_updated",
  editedSource: "m2_edit",
});

test("a change that somebody waits for joins the one that waits, and a refusal takes back only the new one", async () => {
  Object.assign(localStorage, { restaurantUid: "ann", restaurantBranch: "MAIN" });
  queueEdit(edit("cake"));
  const watched = queueAndWatch(edit("tea"), 5_000);
  // `queueAndWatch` stores its edit before its first await, so the joined task can be read at
  // once.
  const task = readTask(orderEdits, id)!;
  expect(task.payload.items.map(({ lineId }) => lineId)).toEqual(["soup", "tea", "cake"]);
  writeTask(orderEdits, { ...task, lastError: "Paid.", deadAt: "now", deadReason: "Paid.", isRefused: true });
  await expect(watched).rejects.toThrow("Save failed: Paid.");
  expect(listDeadLetters(orderEdits)).toEqual([]);
  // Soup and cake are left: the task as it stood before tea was put back, without the refusal.
  expect(listTasks(orderEdits)[0]?.payload.items).toHaveLength(2);
  // another window puts more on top, which is refused: this one's part was saved by then, and is sent once more
  const [one, other] = [queueAndWatch(edit("jam"), 5_000), queueAndWatch(edit("nuts"), 5_000)];
  const joined = readTask(orderEdits, id)!;
  writeTask(orderEdits, {
    ...joined,
    lastError: "Paid.",
    deadAt: "now",
    deadReason: "Paid.",
    isRefused: true,
  });
  // The refused task carries the key of the nuts edit, so the watcher of the jam edit passes over
  // it and `one` stays pending.
  await expect(other).rejects.toThrow("Save failed: Paid.");
  const left = readTask(orderEdits, id)!;
  expect(left.payload.items.map(({ lineId }) => lineId)).toEqual(["soup", "jam", "cake"]);
  expect([left.isRefused, left.payload.watchedUntil]).toEqual([undefined, undefined]);
  // A task that is gone counts as saved, which settles `one`.
  removeTask(orderEdits, id);
  expect(await one).toMatchObject({ isInCloud: true });
  const another = queueAndWatch(edit("pie"), 5_000);
  removeTask(orderEdits, id);
  expect(await another).toMatchObject({ isInCloud: true, isWhole: true });
  expect(localStorage.getItem(taskKey(orderEdits, id))).toBeNull();
});
