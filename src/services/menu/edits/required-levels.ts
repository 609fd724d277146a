import { doc, serverTimestamp } from "firebase/firestore";
import type { DocumentSnapshot } from "firebase/firestore/lite";
import { changeTogether } from "../../cloud/branch";
import { getCloud } from "../../cloud/client";
import { keepViewConfig, refreshView } from "../configs";
import { viewPathFor } from "../documents";
import { type BrainViewConfig, cloudPlaceOf, getCachedViewConfig, type Place } from "../place";
import type { QuickLevel } from "../rules/menu-types";
import { beginMenu } from "./begin-menu";
import { createEditQueue, type Edit, hasEdit, type Saving } from "./unsent";

/** The one writer of a view's required levels: those of which something has to be chosen for each dish. */

interface Requirement {
  level: QuickLevel;
  isRequired: boolean;
}

const queue = createEditQueue<Requirement>("requiredLevels", {
  title: "Whether a level is required was not saved.",
  send,
  takeBack: (place) => refreshView(place),
});

/** Shows on this device at once. Fails with a sentence when nothing was saved. */
export function requireLevel(
  wanted: Partial<Place>,
  level: QuickLevel,
  isRequired: boolean,
): Promise<Saving> {
  const place = cloudPlaceOf(wanted);
  const change = { level, isRequired };
  return queue.add(place, [change], () => show(place, change));
}

function show(place: Place, change: Requirement): void {
  const copy: BrainViewConfig = getCachedViewConfig(place) ?? { ...place, exists: false, savedAt: 0 };
  const m2RequiredLevels = withRequirement(copy.m2RequiredLevels, change);
  keepViewConfig({ ...copy, m2RequiredLevels, savedAt: Date.now() }, "edit");
}

const withRequirement = (stored: unknown, { level, isRequired }: Requirement): string[] => {
  const others = (Array.isArray(stored) ? stored : []).filter((other) => other !== level);
  return isRequired ? [...others, level] : others;
};

/** What the cloud has, and over it what was changed here and has not arrived there. */
export async function withOwnRequirements(place: Place, view: DocumentSnapshot): Promise<unknown> {
  const own = await queue.missingIn(place, view.get(OWN_EDITS));
  return own.reduce(withRequirement, view.get("m2RequiredLevels"));
}

/** The layouts count theirs in the same document, and their edits arrive by themselves. */
const OWN_EDITS = "lastRequiredLevelEdits";

async function send(edit: Edit<Requirement>): Promise<void> {
  const { change, place, device, number, isTried } = edit;
  const reference = doc(getCloud().database, viewPathFor(place));
  await changeTogether(async (transaction) => {
    const view = await transaction.get(reference);
    // somebody may have taken it back since it arrived
    if (isTried && hasEdit(view.get(OWN_EDITS), edit)) return;
    const begins = await beginMenu(transaction, place);
    begins();
    const m2RequiredLevels = withRequirement(view.get("m2RequiredLevels"), change);
    const fields = { m2RequiredLevels, updatedAt: serverTimestamp(), [OWN_EDITS]: { [device]: number } };
    transaction.set(reference, fields, { merge: true });
  });
}
