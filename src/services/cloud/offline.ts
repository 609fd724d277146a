import {
  persistentLocalCache,
  persistentMultipleTabManager,
  persistentSingleTabManager,
} from "firebase/firestore";
import { readText } from "../../base/store";
import { textOf } from "../../base/text";
import { isServedHere } from "../platform/place";
import { type Cloud, startCloud } from "./client";

const SYNC_TABS = "firestoreSyncTabs";

/**
 * Connects a screen that has to work without the network: the database keeps a copy on the device. The shell and
 * its frames call it before anything else asks for the cloud. Where no copy can be kept, the kit says so at the
 * console and goes on without.
 */
export function startOfflineCloud(): Cloud {
  const tabManager = sharesCopy() ? persistentMultipleTabManager() : persistentSingleTabManager({});
  return startCloud({
    localCache: persistentLocalCache({ tabManager }),
    // what the desktop host puts between its pages and the network holds back answers that stay open
    experimentalForceLongPolling: isServedHere(),
  });
}

/** All windows and frames of the device use one copy, unless they are told to leave it to the first. */
function sharesCopy(): boolean {
  const asked = new URLSearchParams(location.search).get(SYNC_TABS);
  const wish = [asked, readText(`ps:${SYNC_TABS}`)]
    .map(textOf)
    .find((text) => /^(0|1|false|true)$/i.test(text));
  return wish ? /^(1|true)$/i.test(wish) : location.protocol !== "file:";
}
