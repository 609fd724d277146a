import { afterEach, expect, test, vi } from "vitest";
import { callCards } from "./endpoints";

vi.mock("../../platform/settings", () => ({
  readSettings: () => ({ cardFunctions: "https://cards.test/{function}" }),
}));

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ["fastCardPay", 503],
  ["createPi", 503],
  ["getPiStatus", 401],
])("after a failure of the server, %s ends with %i", async (name, http) => {
  vi.useFakeTimers();
  vi.stubGlobal("location", { href: "https://till.test/" });
  const answers = [503, 401];
  vi.stubGlobal("fetch", async () => Response.json({ ok: false }, { status: answers.shift()! }));
  const reply = callCards({ name, branch: "main", isTest: false, fields: {} });
  await vi.runAllTimersAsync();
  expect((await reply).http).toBe(http);
});
