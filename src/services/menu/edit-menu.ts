import {
  deleteField,
  FieldPath,
  serverTimestamp,
  type Timestamp,
  type Transaction,
} from "firebase/firestore/lite";
import { pause } from "../../base/pause";
import { withLock } from "../../base/store";
import { isRecord, messageOf, recordOf, textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { NO_ANSWER } from "../cloud/client";
import { changeRecords, recordAt } from "../cloud/records";
import { isRefused } from "../cloud/rules/refused";
import { legacyMenuPathFor, menuPathFor, viewPathFor } from "./documents";
import { copiesOf, keepMenuDocuments, readMenuDocuments } from "./menus";
import { cloudPlaceOf, type Place } from "./place";
import { changeDocuments, clearOut, documentsOf, moveOut, type Target } from "./rules/cards/changes";
import { type Documents, type Fields, joinMenu, type Menu, OWN_DOCUMENT } from "./rules/cards/join";
import { isSame } from "./rules/same";

/**
 * The one way to change a menu of cards. A change is a function from menu to menu; what it makes different is laid over the
 * documents as the cloud has them by then, in one transaction. Without the cloud nothing is saved.
 */

export interface EditOptions {
  /** Whether changed submenus get documents of their own: when cards are moved, merged, copied or pasted. */
  to?: Target;
  /** The menu from which a form or a question was made. Without it the change gets the newest that the device has. */
  shown?: Menu;
  /** Told when the account may not write submenus' own documents, and the menu's has taken what it could. */
  onFallback?: () => void;
  /** Fields that say of the menu document when and as what it was published. */
  stamp?: Fields;
  /** Writes what holds only together with the change. */
  also?: (transaction: Transaction) => void;
}

export const MAYBE_SAVED = "The cloud does not answer, so it is not known yet whether this was saved.";

/** With the documents of a whole view the cloud takes its time; another window waits a minute for the lock. */
const LIMITS = { few: 10 * SECOND, many: 45 * SECOND };
const MANY = 10;
/** The kit takes its time for each document: between so many of them taps are answered. */
const PART = 5;

/** The change has reached the cloud, as far as is known, and no answer came. The same once more is safe. */
export class MaybeSavedError extends Error {
  override name = "MaybeSavedError";
}

/**
 * Runs the change once, and carries out a device's changes in their order. Answers what was changed here and is gone in the
 * cloud: then nothing is saved, and the person begins again with the menu as it is now. Fails when the cloud refuses or does
 * not answer; after a lost answer the same once more is safe.
 */
export function editMenu(
  place: Partial<Place>,
  change: (menu: Menu) => Menu,
  { to = "there", shown, stamp, also, onFallback }: EditOptions = {},
): Promise<string[]> {
  return inOrder(place, async (where) => {
    const before = shown ?? joinMenu(await readMenuDocuments(where));
    const wanted = change(before);
    const names = documentsOf(before, wanted);
    if (names.length === 0 && !stamp) return [];
    let isSent = false;
    const save = async (isDenied: boolean, until: number) => {
      let hasRead = false;
      const edit = async (transaction: Transaction) => {
        hasRead = false;
        const copies = copiesOf(where);
        const read = await readAll(transaction, where, names);
        hasRead = true;
        const { write, left } = changeDocuments(read, before, wanted, to, isDenied);
        if (stamp && left.length === 0)
          write.menustate = { ...(write.menustate ?? read.menustate), ...stamp };
        const written = await writeAll(transaction, where, read, write);
        if (left.length === 0) also?.(transaction);
        isSent = performance.now() < until;
        // also what others have changed, or a lost answer of this device: whoever begins again has it
        return { left, now: { ...read, ...written }, copies };
      };
      try {
        return await changeRecords(edit, until - performance.now());
      } catch (error) {
        if (isSent && messageOf(error) === NO_ANSWER)
          throw new MaybeSavedError(MAYBE_SAVED, { cause: error });
        // what cannot be read is not written either
        if (isDenied || !hasRead || !isRefused(error)) throw error;
        return undefined;
      }
    };
    const until = performance.now() + (names.length > MANY ? LIMITS.many : LIMITS.few);
    let saved = await save(false, until);
    if (!saved) {
      saved = (await save(true, until))!;
      onFallback?.();
    }
    const { now, left, copies } = saved;
    await keepMenuDocuments(where, now, copies);
    return left;
  });
}

/** Runs an edit anew, with the menu as it is by then, as long as somebody else was faster. */
export async function beginAgain(
  work: () => Promise<string[]>,
  failed = "Somebody else is changing this menu. Try again in a moment.",
): Promise<void> {
  for (let tries = 0; tries < 3; tries++) if ((await work()).length === 0) return;
  throw new Error(failed);
}

/**
 * Gives all submenus documents of their own, which makes room in a menu document that has grown too large. Answers whether
 * the account may do so; else only what nobody reads has gone.
 */
export function moveSubmenusOut(place: Partial<Place>): Promise<boolean> {
  return inOrder(place, async (where) => {
    const clear = (makeRoom: (read: Documents) => Documents) =>
      changeRecords(async (transaction) => {
        const { menustate, older } = await readAll(transaction, where, []);
        const { kioskSubmenus, submenus } = menustate ?? older ?? {};
        const inside = Object.keys(recordOf(kioskSubmenus ?? submenus)).map((id) => OWN_DOCUMENT + id);
        const read = { menustate, older, ...(await readAll(transaction, where, inside)) };
        return writeAll(transaction, where, read, makeRoom(read));
      }, LIMITS.many);
    let hasMoved = true;
    const copies = copiesOf(where);
    const written = await clear(moveOut).catch((error) => {
      if (!isRefused(error)) throw error;
      hasMoved = false;
      return clear(clearOut);
    });
    await keepMenuDocuments(where, written, copies);
    return hasMoved;
  });
}

function inOrder<Answer>(place: Partial<Place>, work: (where: Place) => Promise<Answer>): Promise<Answer> {
  const where = cloudPlaceOf(place);
  return withLock(`edit:${menuPathFor(where)}`, () => work(where));
}

const referenceTo = (place: Place, name: string) => recordAt(`${viewPathFor(place)}/menu/${name}`);

async function readAll(transaction: Transaction, place: Place, names: string[]): Promise<Documents> {
  const read = async (name: string) => [
    name,
    (await transaction.get(referenceTo(place, name))).data() ?? null,
  ];
  const reading: ReturnType<typeof read>[] = [];
  for (const name of new Set(["menustate", ...names])) {
    if (reading.length % PART === PART - 1) await pause(100);
    const document = read(name);
    // it is told below, once all are under way
    document.catch(() => undefined);
    reading.push(document);
  }
  const documents: Documents = Object.fromEntries(await Promise.all(reading));
  if (documents.menustate) return documents;
  const older = await transaction.get(recordAt(legacyMenuPathFor(place.branch)));
  return { ...documents, older: older.data() ?? null };
}

/** Writes what differs from the documents as they were read. Answers them as this device is to keep them. */
async function writeAll(
  transaction: Transaction,
  place: Place,
  read: Documents,
  write: Documents,
): Promise<Documents> {
  const written: Documents = {};
  for (const [at, [name, fields]] of Object.entries(write).entries()) {
    if (at % PART === PART - 1) await pause(100);
    const reference = referenceTo(place, name);
    const before = read[name];
    if (!fields) {
      transaction.delete(reference);
      written[name] = null;
      continue;
    }
    const next = withoutGaps(fields) as Fields;
    const isMenu = name === "menustate";
    const isMark = next._deleted === true;
    if (isMark) Object.assign(next, { _deletedAt: Date.now(), _deletedViewId: place.viewId });
    const time = isMenu ? { updatedAt: serverTimestamp() } : {};
    if (!before) transaction.set(reference, { ...next, ...time });
    else {
      const changes = changesOf(before, next, isMenu);
      for (const [field, value] of Object.entries(time)) changes.push(new FieldPath(field), value);
      const [path, value, ...others] = changes;
      if (path) transaction.update(reference, path as FieldPath, value, ...others);
    }
    // the cloud's own time comes with its news
    written[name] = isMark ? null : { ...next, ...(isMenu && { updatedAt: null }) };
  }
  return written;
}

/** Fields and their values, one after the other. Of the submenus inside a menu document only those that differ. */
function changesOf(before: Fields, next: Fields, isMenu: boolean, above: string[] = []): unknown[] {
  return Object.keys({ ...before, ...next }).flatMap((name) => {
    const [old, value] = [before[name], next[name]];
    if (isSame(old, value) || (isMenu && name === "updatedAt")) return [];
    const path = [...above, name];
    if (isMenu && name === "kioskSubmenus" && isRecord(old) && isRecord(value)) {
      return changesOf(old, value, false, path);
    }
    return [new FieldPath(...path), value === undefined ? deleteField() : value];
  });
}

/** The client kit refuses fields without a value, and the times of its other part. */
function withoutGaps(value: unknown): unknown {
  if (value instanceof Object && "toDate" in value) return (value as Timestamp).toDate();
  if (Array.isArray(value)) return value.map(withoutGaps);
  // references are no plain records
  if (!isRecord(value) || Object.getPrototypeOf(value) !== Object.prototype) return value;
  const fields = Object.entries(value).filter(([, field]) => field !== undefined);
  return Object.fromEntries(fields.map(([name, field]) => [name, withoutGaps(field)]));
}

/** The cloud takes documents of up to 1 MB. */
export function isFirestoreDocSizeExceededError(error: unknown): boolean {
  const size = /resource-exhausted|exceeds the maximum allowed size|cannot be written because its size/i;
  return size.test(`${textOf(recordOf(error).code)} ${messageOf(error)}`);
}
