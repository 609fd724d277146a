/**
 * The next pause, in which nobody taps anything. Work that takes some milliseconds begins there, and longer work waits
 * for a pause between its parts.
 */
export function pause(limitMs = 2_000): Promise<void> {
  return new Promise((resolve) => {
    if (typeof requestIdleCallback !== "function") setTimeout(resolve, 50);
    else requestIdleCallback(() => resolve(), { timeout: limitMs });
  });
}
