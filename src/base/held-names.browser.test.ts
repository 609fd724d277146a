import { expect, test } from "vitest";
import * as own from "./held-names";

test("without the browser's locks, too, one window has a name until its work ends, also when two ask at once", async () => {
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
  const both = [own.runIfFree("card", work("own"), false), other.runIfFree("card", work("other"), false)];
  await Promise.race(both);
  await expect.poll(() => ran).toHaveLength(1);
  await other.runIfFree("card", work("late"), false);
  expect(ran).toHaveLength(1);
  end();
  await Promise.all(both);
  void other.runIfFree("card", work("next"), true);
  await own.runIfFree("card", work("late"), false);
  expect(ran.slice(1)).toEqual(["next"]);
});
