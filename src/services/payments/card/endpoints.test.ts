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
  ["fastCardPay", "POST", 503],
  ["getPiStatus", "GET", 401],
] as const)("after a failure of the server, %s by %s ends with %i", async (name, method, http) => {
  vi.useFakeTimers();
  vi.stubGlobal("location", { href: "https://till.test/" });
  const answers = [503, 401];
  vi.stubGlobal("fetch", async () => Response.json({ ok: false }, { status: answers.shift()! }));
  const reply = callCards({ name, method, branch: "main", isTest: false, fields: {} });
  await vi.runAllTimersAsync();
  expect((await reply).http).toBe(http);
});
