import { doc, serverTimestamp, writeBatch } from "firebase/firestore";
import { currentTime } from "../../base/clock";
import { awaitAnswer } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { quickMenuMetaPathFor, viewPathFor } from "./documents";
import type { Place } from "./place";

/** Says of a view's menu that it is the one to sell from. Devices outside the system may wait for that. */

const SCHEMA_VERSION = 1;

/** Other tills read it once more, in case they have missed a change. */
export async function publishQuickMenu(place: Place): Promise<void> {
  const { database, auth } = getCloud();
  const batch = writeBatch(database);
  const { uid = null, email = null } = auth.currentUser ?? {};
  batch.set(
    doc(database, `${viewPathFor(place)}/menu/meta`),
    {
      ...{ publishedAt: serverTimestamp(), schemaVersion: SCHEMA_VERSION, systemType: "m2" },
      ...{ publishedBy: uid, publishedByEmail: email },
    },
    { merge: true },
  );
  const now = currentTime();
  const version = { menuVersion: now, updatedAtMs: now, updatedAt: serverTimestamp() };
  batch.set(doc(database, quickMenuMetaPathFor(place)), version, { merge: true });
  await awaitAnswer(batch.commit());
}
