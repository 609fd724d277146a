/**
 * The next pause, in which nobody taps anything. Work that takes some milliseconds begins there, and longer work waits
 * for a pause between its parts. A busy till has none and waits for the limit each time: where parts follow each other and
 * somebody waits for the last one, it has to be short.
 */
export function pause(limitMs = 2_000): Promise<void> {
  return new Promise((resolve) => {
    if (typeof requestIdleCallback !== "function") setTimeout(resolve, 50);
    else requestIdleCallback(() => resolve(), { timeout: limitMs });
  });
}

/** Lets taps in between two pieces of work. Unlike a timer it is as fast in a window that nobody looks at. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}
