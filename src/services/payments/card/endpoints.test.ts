/*
 * Runs `callCards` against a stubbed `fetch` under fake timers, to check what a caller learns from
 * a failure and how requests are spaced. The spacing lives in variables of the module, which carry
 * over from one test to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { HOUR, SECOND } from "../../../base/time";
import { readStart } from "../rules/card/answers";
import { callCards } from "./endpoints";

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("location", { href: "https://till.test/" });
  vi.stubGlobal("navigator", { onLine: true });
  // a page without settings
  vi.stubGlobal("document", { getElementById: () => null });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const call = (name: string, method: "GET" | "POST") =>
  callCards({ name, method, branch: "main", isTest: false, fields: {} });

test.each([
  ["fastCardPay", "POST", 503],
  ["getPiStatus", "GET", 401],
] as const)("after a failure of the server, %s by %s ends with %i", async (name, method, http) => {
  // A GET is repeated after the 503 and ends with the 401. A POST must stop at the 503, which may
  // hide a charge.
  const answers = [503, 401];
  vi.stubGlobal("fetch", async () => Response.json({ ok: false }, { status: answers.shift()! }));
  const reply = call(name, method);
  await vi.runAllTimersAsync();
  expect((await reply).http).toBe(http);
});

test("without a network no card can have been charged", async () => {
  vi.stubGlobal("navigator", { onLine: false });
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("Failed to fetch")));
  const reply = call("fastCardPay", "POST");
  await vi.runAllTimersAsync();
  expect([readStart(await reply).event, readStart(await reply, true).event]).toEqual(["refused", "lost"]);
});

test("a clock that is set back keeps no card waiting", async () => {
  vi.stubGlobal("fetch", async () => Response.json({ ok: true }));
  await Promise.all([call("fastCardPay", "POST"), vi.runAllTimersAsync()]);
  // Measured by the wall clock, the half-second gap would now last an hour longer, far past the
  // second advanced below.
  vi.setSystemTime(Date.now() - HOUR);
  const reply = call("fastCardPay", "POST");
  await vi.advanceTimersByTimeAsync(SECOND);
  // A reply that is still pending loses to `undefined`, so the test fails instead of hanging.
  expect(await Promise.race([reply, undefined])).toMatchObject({ http: 200 });
});
