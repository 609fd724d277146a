import { readSettings } from "./settings";

/**
 * Whether it is worth asking the cloud. A browser says "offline" as soon as the machine has no network, and the local
 * cloud is on this machine, or next to it.
 */
export function isOnline(): boolean {
  return navigator.onLine !== false || readSettings().localCloud !== undefined;
}
