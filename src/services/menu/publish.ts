import { serverTimestamp, type Transaction } from "firebase/firestore/lite";
import { currentTime } from "../../base/clock";
import { getCloud } from "../cloud/client";
import { changeRecords, recordAt } from "../cloud/records";
import { isRefused } from "../cloud/rules/refused";
import { quickMenuMetaPathFor, viewPathFor } from "./documents";
import { editMenu } from "./edit-menu";
import type { Place } from "./place";
import { asPublished } from "./rules/cards/published";

/** Says of a view's menu that it is the one to sell from. Devices outside the system may wait for that. */

const FORM = { schemaVersion: 1, systemType: "m2" };

/** Other tills read it once more, in case they have missed a change. */
export async function publishQuickMenu(place: Place): Promise<void> {
  const publish = (hasVersion: boolean) =>
    changeRecords(async (transaction) => {
      note(transaction, place);
      const now = currentTime();
      const version = { menuVersion: now, updatedAtMs: now, updatedAt: serverTimestamp() };
      if (hasVersion) transaction.set(recordAt(quickMenuMetaPathFor(place)), version, { merge: true });
    });
  try {
    await publish(true);
  } catch (error) {
    // an account may be allowed the menu, and not its version
    if (!isRefused(error)) throw error;
    await publish(false);
  }
}

/** A menu of cards also gets the form that other programs read. */
export async function publishCardMenu(place: Place): Promise<void> {
  const also = (transaction: Transaction) => note(transaction, place);
  const left = await editMenu(place, asPublished, { stamp: FORM, also });
  if (left.length > 0) throw new Error("Somebody has changed this menu meanwhile. Publish it again.");
}

function note(transaction: Transaction, place: Place): void {
  const { uid = null, email = null } = getCloud().auth.currentUser ?? {};
  const published = { publishedAt: serverTimestamp(), publishedBy: uid, publishedByEmail: email };
  const reference = recordAt(`${viewPathFor(place)}/menu/meta`);
  transaction.set(reference, { ...FORM, ...published }, { merge: true });
}
