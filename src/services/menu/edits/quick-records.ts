import { FirebaseError } from "firebase/app";
import { deleteField, doc, serverTimestamp, type Transaction, type UpdateData } from "firebase/firestore";
import { currentTime } from "../../../base/clock";
import { centsOf, moneyText } from "../../../base/money";
import { firstText, joinNames, messageOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { changeTogether } from "../../cloud/branch";
import { getCloud } from "../../cloud/client";
import { menuPathFor, quickMenuMetaPathFor, readDocument } from "../documents";
import { cloudPlaceOf, type Place } from "../place";
import {
  getM2QuickMenu,
  readQuickMenuAnew,
  refreshM2QuickMenuFromFirestore,
  showMissingChanges,
  showQuickChanges,
} from "../quick-menu";
import {
  isOvertaken,
  needsStored,
  type QuickChange,
  type QuickRecords,
  quickChangesOf,
  withQuickChange,
} from "../rules/quick/quick-changes";
import { beginMenu } from "./begin-menu";
import { createEditQueue, type Edit, EditRefused, hasEdit, isLate, isRefusal, type Saving } from "./unsent";

/**
 * The one writer of quick records: the dishes, options and categories of a quick menu. This device shows a change at
 * once; other tills take it over by the menu's version, which goes with it.
 */

/** One batch. While more of them follow, other tills keep the menu that they have. */
interface Batch {
  changes: QuickChange[];
  isLast: boolean;
}

const queue = createEditQueue<Batch>("quick", {
  title: "A change of the menu was not saved.",
  nameOf({ place, change: { changes } }) {
    const [first, ...others] = changes;
    if (!first) return "";
    const shown = getM2QuickMenu(place)?.[first.kind].find(({ id }) => id === first.id);
    const { title, name } = "made" in first ? first.made : { name: "", ...shown };
    return firstText(title, name, first.id) + (others.length > 0 ? ` and ${others.length} more` : "");
  },
  send,
  showAgain(edits) {
    const places = new Map(edits.map(({ place }) => [quickMenuMetaPathFor(place), place]));
    for (const [path, place] of places) {
      const own = edits.filter((edit) => quickMenuMetaPathFor(edit.place) === path);
      showMissingChanges(
        place,
        own.flatMap(({ change }) => change.changes),
      );
    }
  },
  takeBack: readQuickMenuAnew,
});

/**
 * Changes the quick menu of a view (that of this screen when none is named). `change` answers the menu as it is to be, in
 * which records that it leaves alone are the same objects. Fails with a sentence when nothing was saved.
 */
export async function editQuickMenu(
  wanted: Partial<Place>,
  change: (menu: QuickRecords) => QuickRecords,
): Promise<Saving> {
  const place = cloudPlaceOf(wanted);
  // of another view this device may have no copy yet
  if (!getM2QuickMenu(place)) await refreshM2QuickMenuFromFirestore(place);
  const shown = getM2QuickMenu(place) ?? { items: [], customizations: [] };
  return saveQuickChanges(place, quickChangesOf(shown, change(shown)));
}

/** Until the cloud's menu is read again, this device shows what that does not have. */
export function changeOnlyHere(wanted: Partial<Place>, change: (menu: QuickRecords) => QuickRecords): void {
  const place = cloudPlaceOf(wanted);
  const shown = getM2QuickMenu(place);
  if (shown) showQuickChanges(place, quickChangesOf(shown, change(shown)));
}

/** The cloud takes 500 writes at once. */
const BATCH = 400;
/** How long other tills keep their menu while the next batch does not get through. */
const WAITED_FOR = 10 * MINUTE;

/** The same for who has read the records himself. */
export function saveQuickChanges(place: Place, changes: readonly QuickChange[]): Promise<Saving> {
  const now = currentTime();
  const stamped = changes.map((change): QuickChange => {
    if ("made" in change) return { ...change, made: { createdAt: now, ...change.made, updatedAt: now } };
    return "to" in change ? { ...change, to: { ...change.to, updatedAt: now } } : change;
  });
  const batches: Batch[] = [];
  for (let at = 0; at < stamped.length; at += BATCH) {
    batches.push({ changes: stamped.slice(at, at + BATCH), isLast: at + BATCH >= stamped.length });
  }
  return queue.add(place, batches, () => showQuickChanges(place, stamped));
}

/** What an earlier start has left goes out. */
export const sendQuickChanges = queue.begin;

/** What lies over a copy of the cloud that has these edits of each device. */
export async function unsentQuickChanges(place: Place, lastEdits: unknown): Promise<QuickChange[]> {
  return (await queue.missingIn(place, lastEdits)).flatMap(({ changes }) => changes);
}

/** As this device has it, with its own changes, else as the cloud does. */
export async function readQuickRecord(
  place: Place,
  kind: keyof QuickRecords,
  id: string,
): Promise<Record<string, unknown> | undefined> {
  const copy = getM2QuickMenu(place)?.[kind].find((record) => record.id === id);
  return copy ? { ...copy } : (await readDocument(`${menuPathFor(place)}/${PATHS[kind]}/${id}`)).data();
}

const PATHS = { items: "m2QuickItems", customizations: "m2QuickCustomizations" };

/** Of many records each has to be read by itself where lists are joined; still below the minute of a lock. */
const LIMIT = 45 * SECOND;

/** One record that the cloud refuses takes no others with it: then those are sent in halves, and it is named. */
async function send(edit: Edit<Batch>): Promise<void> {
  const { changes } = edit.change;
  const refused: QuickChange[] = [];
  const overtaken: string[] = [];
  let reason = "";
  const sendPart = async (part: QuickChange[]): Promise<void> => {
    try {
      overtaken.push(...(await sendBatch({ ...edit, change: { changes: part, isLast: false } }, true)));
    } catch (error) {
      if (!isRefusal(error)) throw error;
      reason = messageOf(error);
      if (part.length === 1) refused.push(...part);
      else await sendHalves(part);
    }
  };
  const sendHalves = async (all: QuickChange[]) => {
    const middle = Math.ceil(all.length / 2);
    await sendPart(all.slice(0, middle));
    await sendPart(all.slice(middle));
  };
  try {
    overtaken.push(...(await sendBatch(edit)));
  } catch (error) {
    // without the right to one there is none to the others
    const isForAll = error instanceof FirebaseError && error.code === "permission-denied";
    if (changes.length === 1 || isForAll || !isRefusal(error)) throw error;
    await sendHalves(changes);
    await sendBatch({ ...edit, change: { ...edit.change, changes: [] } });
  }
  if (refused.length === 0 && overtaken.length === 0) return;
  if (refused.length === 0)
    throw new EditRefused(`Another till has changed it since, and that stays: ${joinNames(overtaken)}.`);
  const names = refused.map(
    (change) => ("made" in change && firstText(change.made.title, change.made.name)) || change.id,
  );
  const others = `All others are saved${overtaken.length > 0 ? `, but for what another till has changed since: ${joinNames(overtaken)}` : ""}.`;
  throw new Error(`❌ The cloud refused ${joinNames(names)}. ${others} ${reason}`);
}

/** What the cloud has said to the try before. */
type Answered = "nothing" | "one is gone" | "no right to the version";

/** Answers what others have changed since, of a change that comes late. */
async function sendBatch(edit: Edit<Batch>, isPart = false): Promise<string[]> {
  const write = (answered: Answered) =>
    changeTogether(
      (transaction) => writeBatch(transaction, edit, { answered, isPart }),
      edit.change.changes.length > 20 ? LIMIT : undefined,
    );
  try {
    return await write("nothing");
  } catch (error) {
    const code = error instanceof FirebaseError ? error.code : "";
    // somebody has deleted one of them: the others are changed all the same
    if (code === "not-found") return await write("one is gone");
    // an account may be allowed the menu, and not its version
    if (code === "permission-denied") return await write("no right to the version");
    throw error;
  }
}

async function writeBatch(
  transaction: Transaction,
  edit: Edit<Batch>,
  { answered, isPart }: { answered: Answered; isPart: boolean },
): Promise<string[]> {
  const { place } = edit;
  const { changes } = edit.change;
  const late = { isLate: isLate(edit) };
  const hasVersion = answered !== "no right to the version";
  // then the answer got lost; parts are noted nowhere
  const isThere = hasVersion && !isPart && (await hasArrived(transaction, edit));
  if (isThere && !late.isLate) return [];
  const begins = await beginMenu(transaction, place);
  const readsAll = answered === "one is gone" || late.isLate || changes.length === 1;
  const found = await Promise.all(
    changes.map(async (change) => {
      const reference = doc(getCloud().database, `${menuPathFor(place)}/${PATHS[change.kind]}/${change.id}`);
      const isRead = "to" in change && (readsAll || needsStored(change));
      return { change, reference, stored: isRead ? await transaction.get(reference) : undefined };
    }),
  );
  const left = found.filter(({ stored }) => !stored || stored.exists());
  const overtaken = left.flatMap(({ change, stored }) => {
    const record = stored?.data();
    return late.isLate && record && isOvertaken(record, change) ? [nameOf(record, change.id)] : [];
  });
  if (isThere) return overtaken;
  if (left.length === 0 && changes.length > 0) throw new Error("This was deleted on another device.");
  begins();
  for (const { change, reference, stored } of left) {
    if ("removed" in change) transaction.delete(reference);
    else if ("made" in change) transaction.set(reference, defined(change.made));
    else {
      const next = stored ? (withQuickChange(stored.data(), change, late) ?? {}) : change.to;
      const fields = Object.keys(change.to).map((name) => [name, next[name] ?? deleteField()]);
      transaction.update(reference, Object.fromEntries(fields) as UpdateData<object>);
    }
  }
  if (hasVersion) writeVersion(transaction, edit, isPart);
  return overtaken;
}

const versionOf = ({ place }: Edit<Batch>) => doc(getCloud().database, quickMenuMetaPathFor(place));

async function hasArrived(transaction: Transaction, edit: Edit<Batch>): Promise<boolean> {
  return edit.isTried === true && hasEdit((await transaction.get(versionOf(edit))).get("lastEdits"), edit);
}

/** By which other tills hear that the menu has changed. */
function writeVersion(transaction: Transaction, edit: Edit<Batch>, isPart: boolean): void {
  const now = currentTime();
  const version = {
    menuVersion: now,
    updatedAtMs: now,
    updatedAt: serverTimestamp(),
    changingUntilMs: edit.change.isLast ? 0 : now + WAITED_FOR,
    ...(!isPart && { lastEdits: { [edit.device]: edit.number } }),
  };
  transaction.set(versionOf(edit), version, { merge: true });
}

/** With the price that guests pay. */
function nameOf({ title, name, price }: Record<string, unknown>, id: string): string {
  const called = firstText(title, name, id);
  return typeof price === "number" ? `${called}, ${moneyText(centsOf(price))}` : called;
}

const defined = (fields: object) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
