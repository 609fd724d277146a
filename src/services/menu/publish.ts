import { doc, serverTimestamp } from "firebase/firestore";
import { currentTime } from "../../base/clock";
import { changeTogether } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { quickMenuMetaPathFor, viewPathFor } from "./documents";
import type { Place } from "./place";

/** Says of a view's menu that it is the one to sell from. Devices outside the system may wait for that. */

const SCHEMA_VERSION = 1;

/** Other tills read it once more, in case they have missed a change. */
export function publishQuickMenu(place: Place): Promise<void> {
  const { database, auth } = getCloud();
  const { uid = null, email = null } = auth.currentUser ?? {};
  return changeTogether(async (transaction) => {
    const published = {
      ...{ publishedAt: serverTimestamp(), schemaVersion: SCHEMA_VERSION, systemType: "m2" },
      ...{ publishedBy: uid, publishedByEmail: email },
    };
    transaction.set(doc(database, `${viewPathFor(place)}/menu/meta`), published, { merge: true });
    const now = currentTime();
    const version = { menuVersion: now, updatedAtMs: now, updatedAt: serverTimestamp() };
    transaction.set(doc(database, quickMenuMetaPathFor(place)), version, { merge: true });
  });
}
