import {
  type PersistentLocalCache,
  persistentLocalCache,
  persistentMultipleTabManager,
  persistentSingleTabManager,
} from "firebase/firestore";
import { isServedHere } from "../platform/place";
import { startSwitches } from "../platform/start-settings";
import { type Cloud, startCloud } from "./client";
import { COPY_SIZE, tidyCopy } from "./copy";

/**
 * Connects a screen that has to work without the network: the database keeps a copy on the device. The shell and
 * its frames call it before anything else asks for the cloud. Where no copy can be kept, the kit says so at the
 * console and goes on without.
 */
export function startOfflineCloud(): Cloud {
  // a browser that runs out of room may otherwise forget a whole site, with orders that were never sent; at a plain address it cannot be asked
  navigator.storage?.persist().catch(() => undefined);
  const tabManager = sharesCopy() ? persistentMultipleTabManager() : persistentSingleTabManager({});
  const localCache = persistentLocalCache({ tabManager, cacheSizeBytes: COPY_SIZE });
  const cloud = startCloud({
    localCache,
    // what the desktop host puts between its pages and the network holds back answers that stay open
    experimentalForceLongPolling: isServedHere(),
  });
  // while the page still loads what it will ask the database for
  openAfter(tidyCopy().catch(console.warn), localCache);
  return cloud;
}

/** The kit's own opener of the copy, as far as it is used here. */
interface KitCopy {
  _offlineComponentProvider: { initialize(configuration: unknown): Promise<void> };
}

/** What the page asks of the database waits for this work, and nothing else of the page does. */
function openAfter(work: Promise<unknown>, localCache: PersistentLocalCache): void {
  const opener = (localCache as unknown as KitCopy)._offlineComponentProvider;
  const open = opener.initialize.bind(opener);
  opener.initialize = async (configuration) => {
    await work;
    return open(configuration);
  };
}

/** All windows and frames of the device use one copy, unless they are told to leave it to the first. */
function sharesCopy(): boolean {
  const wishes = startSwitches("firestoreSyncTabs", "ps:firestoreSyncTabs");
  return wishes.find((wish) => wish !== undefined) ?? location.protocol !== "file:";
}
