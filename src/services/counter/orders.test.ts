import { expect, test } from "vitest";
import { getOrdersState, noteCloudState } from "./orders";

test("a board without orders calls the day empty only when the cloud has said so", () => {
  const failure = { message: "The cloud does not answer." };
  const day = ["asked", failure, "upToDate", failure] as const;
  const seen = [...day, ...day].map((news) => {
    noteCloudState(news);
    return getOrdersState();
  });
  expect(seen).toEqual(["loading", "failed", "ready", "ready", "loading", "failed", "ready", "ready"]);
});
