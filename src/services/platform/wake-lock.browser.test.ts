/*
 * Lets the wake lock module run on a simulated `navigator.wakeLock`, where `held` contains the
 * locks granted and not yet released.
 */
import { afterAll, expect, test, vi } from "vitest";
import { disableScreenWakeLock, enableScreenWakeLock } from "./wake-lock";

const held = new Set<EventTarget>();

/** Answers late, as a device does that asks its system first. */
async function request(): Promise<EventTarget> {
  await new Promise((resolve) => setTimeout(resolve, 20));
  const lock = Object.assign(new EventTarget(), {
    async release() {
      held.delete(lock);
      lock.dispatchEvent(new Event("release"));
    },
  });
  held.add(lock);
  return lock;
}

afterAll(() => vi.restoreAllMocks());

test("one lock while it is wanted, also after the system took it back, and none afterwards", async () => {
  vi.spyOn(navigator, "wakeLock", "get").mockReturnValue({ request } as unknown as WakeLock);
  await Promise.all([enableScreenWakeLock(), enableScreenWakeLock()]);
  expect(held.size).toBe(1);

  // Releasing fires the event upon which the module asks again after 500 ms; `held` goes to 0 in
  // between.
  for (const lock of held) (lock as WakeLockSentinel).release();
  await expect.poll(() => held.size).toBe(1);

  await disableScreenWakeLock();
  // Not awaited: switching off has to wait for the pending request, or its lock would arrive
  // afterwards and stay.
  const again = enableScreenWakeLock();
  await disableScreenWakeLock();
  await again;
  expect(held.size).toBe(0);
});
