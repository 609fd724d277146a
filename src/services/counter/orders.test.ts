/*
 * Checks when the board's state changes and when listeners hear of it, on module state that the
 * tests share.
 */
import { expect, test, vi } from "vitest";
import { coverBoard, getOrdersState, noteCloudState, ordersChanged } from "./orders";

test("a board without orders calls the day empty only when the cloud has said so", () => {
  const failure = { message: "The cloud does not answer." };
  const day = ["asked", failure, "upToDate", failure] as const;
  // The second round starts from "ready": "asked" must drop that and the old failure, or
  // yesterday's answer would count for today.
  const seen = [...day, ...day].map((news) => {
    noteCloudState(news);
    return getOrdersState();
  });
  expect(seen).toEqual(["loading", "failed", "ready", "ready", "loading", "failed", "ready", "ready"]);
});

test("an overlay has its first moment to itself, also when it follows another one", async () => {
  vi.useFakeTimers();
  let count = 0;
  const stop = ordersChanged.listen(() => count++);
  const change = () => noteCloudState(getOrdersState() === "ready" ? "asked" : "upToDate");
  const leaveFirst = coverBoard();
  change();
  await vi.advanceTimersByTimeAsync(200);
  expect(count).toBe(0);
  leaveFirst();
  expect(count).toBe(1);
  const leaveNext = coverBoard();
  change();
  // The wait begun under the first overlay ends 50 ms after this one opened, and has to start
  // over.
  await vi.advanceTimersByTimeAsync(240);
  expect(count).toBe(1);
  await vi.advanceTimersByTimeAsync(1_000);
  expect(count).toBe(2);
  leaveNext();
  expect(count).toBe(2);
  stop();
  vi.useRealTimers();
});
