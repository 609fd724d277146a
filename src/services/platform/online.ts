import { readSettings } from "./settings";

/**
 * Whether it is worth asking the cloud. A browser says "offline" as soon as the machine has no network, and the local
 * cloud is on this machine, or next to it.
 */
export function isOnline(): boolean {
  return navigator.onLine !== false || readSettings().localCloud !== undefined;
}

let toldAt = Number.NEGATIVE_INFINITY;

/**
 * A browser tells when the network is back, not when the Internet behind it is. Whoever gets an answer after a time
 * without tells it to this screen and those in its frames, in the browser's own way: the cloud kit would leave its live
 * queries closed for up to a minute. `lastSilence`, by `performance.now()`, is when there was none yet.
 */
export function tellOfReturn(lastSilence: number): void {
  // somebody else has noticed it, too: each time the live queries begin anew
  if (toldAt > lastSilence) return;
  toldAt = performance.now();
  dispatchEvent(new Event("online"));
  for (let at = 0; at < frames.length; at++) {
    try {
      frames[at]!.dispatchEvent(new Event("online"));
    } catch {
      // a frame that is not ours, as browser extensions make them
    }
  }
}
