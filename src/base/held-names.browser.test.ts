/*
 * Plays two windows within one page and checks that work under a name runs in one of them at a
 * time. Messages between them travel in real time, while the waiting for answers runs on a fake
 * clock that the test moves.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import * as own from "./held-names";

const realTimeout = setTimeout;
/** The windows' words take real time, on a busy machine a lot of it; nobody's patience ends before. */
const answers = async () => {
  await new Promise((resolve) => realTimeout(resolve, 1_000));
  await vi.advanceTimersByTimeAsync(1_000);
};
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout"] }));
afterEach(() => void vi.useRealTimers());

test("without the browser's locks, too, one window has a name until its work ends, also when two ask at once", async () => {
  // The query makes this a second instance of the module, with its own map of names and its own
  // channel.
  const path = `${import.meta.resolve("./held-names.ts")}?other`;
  const other: typeof own = await import(/* @vite-ignore */ path);
  const ran: string[] = [];
  let end = () => {};
  const work = (window: string) => () => {
    ran.push(window);
    return new Promise<void>((resolve) => {
      end = resolve;
    });
  };
  const both = [own.runIfFree("card", work("own")), other.runIfFree("card", work("other"))];
  await answers();
  expect(ran).toHaveLength(1);
  const late = other.runIfFree("card", work("late"));
  await answers();
  await late;
  expect(ran).toHaveLength(1);
  end();
  await Promise.all(both);
  // Without patience this takes the name at once, so the request after it is answered as taken.
  void other.runIfFree("card", work("next"), 0);
  const last = own.runIfFree("card", work("late"));
  await answers();
  await last;
  expect(ran.slice(1)).toEqual(["next"]);
  void own.runInTurn("card", work("waiting"), new AbortController().signal);
  await answers();
  expect(ran).toHaveLength(2);
  end();
  // Each try moves the fake clock on by a second, until the waiting window asks again and hears no
  // answer.
  await expect.poll(() => vi.advanceTimersByTimeAsync(1_000).then(() => ran[2])).toBe("waiting");
});
