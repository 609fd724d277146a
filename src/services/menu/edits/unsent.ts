import { FirebaseError } from "firebase/app";
import { randomUuid } from "../../../base/ids";
import { openRecords, type Records } from "../../../base/records";
import { withLock } from "../../../base/store";
import { messageOf, recordOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { showToast } from "../../../ui/overlays/toast";
import { getCloud } from "../../cloud/client";
import { isDeadDatabase, isLikelyTransientNetworkError } from "../../cloud/rules/connection";
import { findRestaurantContext } from "../../identity/context";
import { isOnline } from "../../platform/online";
import type { Place } from "../place";

/**
 * Changes of a menu on their way to the cloud, in the order in which this device has made them. They stand in the large
 * store, on the disk within a moment, where neither a refresh of the menu nor a full small store takes them away. Any
 * window sends them, one at a time; one that has gone stays for a while, as an older copy can still come in.
 */

export interface Edit<Change> {
  /** Which device's edit it is, and the how manieth: a document notes the last one that it has of each device. */
  device: string;
  number: number;
  uid: string;
  place: Place;
  change: Change;
  /** It may have arrived although nobody heard so. */
  isTried?: boolean;
  sentAt?: number;
  /** Until then somebody waits to hear how it ends, unless the window was closed. */
  awaitedUntil?: number;
  refused?: string;
}

/**
 * Where an edit stands. After "sent" it stays for a while, as an older copy of the menu can still come in. "refused": whoever
 * made it waits to hear why; "unheard": nobody does any more.
 */
type EditState = "waits" | "sent" | "longSent" | "refused" | "unheard";

function stateOf(edit: Pick<Edit<unknown>, "sentAt" | "refused" | "awaitedUntil">): EditState {
  const { sentAt, refused, awaitedUntil = 0 } = edit;
  if (refused !== undefined) return awaitedUntil > Date.now() ? "refused" : "unheard";
  if (!sentAt) return "waits";
  return sentAt < Date.now() - KEPT_FOR ? "longSent" : "sent";
}

/** Whoever made it was told that it is saved later, or has left: others may have changed the same since. */
export function isLate({ awaitedUntil = 0 }: Pick<Edit<unknown>, "awaitedUntil">): boolean {
  return awaitedUntil <= Date.now();
}

/** In a document stands, by device, the number of its last edit. */
export function hasEdit(
  lastEdits: unknown,
  { device, number }: Pick<Edit<unknown>, "device" | "number">,
): boolean {
  return Number(recordOf(lastEdits)[device] ?? 0) >= number;
}

/** Kept on the device, it will be saved once the connection is back. What is not saved at all fails with a sentence. */
export type Saving = "saved" | "later";

export { SAVED_LATER } from "../../cloud/branch";

interface EditQueue<Change> {
  /** What an earlier start has left goes out. */
  begin(): void;
  /** Keeps the changes and sends them. `show` runs as soon as they are safe, before the cloud is asked. */
  add(place: Place, changes: readonly Change[], show: () => void): Promise<Saving>;
  /** Those that a document with these last edits does not have yet, the oldest first. */
  missingIn(place: Place, lastEdits: unknown): Promise<Change[]>;
}

export interface EditWork<Change> {
  /** What people read before the reason when an edit is refused after they have gone on. */
  title: string;
  /** What it was about, for who has to do it again. */
  nameOf?(edit: Edit<Change>): string;
  send(edit: Edit<Change>): Promise<void>;
  /** Those that an earlier start has left: its copy of the menu may have been stored without them. */
  showAgain?(edits: readonly Edit<Change>[]): void;
  /** The cloud has refused an edit that the device shows already. */
  takeBack(place: Place): Promise<void>;
}

const RETRY_AFTER = 15 * SECOND;
/** No reading of a menu takes longer, nor does anybody wait longer for an answer. */
const KEPT_FOR = 5 * MINUTE;

let opened: Promise<Records> | undefined;

function open(): Promise<Records> {
  opened ??= openRecords("menuEdits", { durability: "strict" }).catch((error) => {
    // whoever asks meanwhile hears so at once: a menu waits for no storage that hangs
    setTimeout(() => {
      opened = undefined;
    }, MINUTE);
    throw error;
  });
  return opened;
}

const COUNTER = "counter";

interface Counter {
  device: string;
  last: number;
}

/** Its sentence may name a dish, which can be called like a lost connection. */
export class EditRefused extends Error {}

/**
 * What asking again will not change. All else is a cloud that does not answer as it should, or others who were faster each time,
 * and is tried again. Where the database kit has given up, that is once the page was started anew.
 */
const REFUSALS = /^(permission-denied|not-found|invalid-argument|out-of-range)$/;

export function isRefusal(error: unknown): boolean {
  if (error instanceof EditRefused) return true;
  if (error instanceof FirebaseError) return REFUSALS.test(error.code);
  return !isLikelyTransientNetworkError(error) && !isDeadDatabase(error);
}

export const NOT_ALLOWED = "This account may not change the menu.";

function reasonOf(error: unknown): string {
  if (!(error instanceof FirebaseError)) return messageOf(error);
  return error.code === "permission-denied" ? NOT_ALLOWED : `The cloud refused it: ${error.message}`;
}

/** The account for which this device works: the kit itself knows it only some seconds after a start. */
const ownUid = () => findRestaurantContext()?.uid ?? signedInUid() ?? "";
const signedInUid = () => getCloud().auth.currentUser?.uid;

/** An older version left out the account of what was changed right after a start. */
const isOf = (uid: string, edit: Pick<Edit<unknown>, "uid">) => edit.uid === uid || edit.uid === "";

const isIn = ({ branch, viewId }: Place) => {
  return ({ place }: Edit<unknown>) => place.branch === branch && place.viewId === viewId;
};

/** How many changes of menus wait for the account of this device, of whichever kind. */
export async function countUnsentEdits(): Promise<number> {
  const all = (await (await open()).read("")) as Map<string, Edit<unknown> | Counter>;
  const uid = ownUid();
  return [...all.values()].filter((one) => "number" in one && isOf(uid, one) && stateOf(one) === "waits")
    .length;
}

const keyOf = (queue: string, number: number) => `${queue}/${String(number).padStart(12, "0")}`;

async function keep<Change>(
  queue: string,
  place: Place,
  changes: readonly Change[],
): Promise<Edit<Change>[]> {
  const uid = ownUid();
  let edits: Edit<Change>[] = [];
  await (await open()).updateAll([COUNTER], (current) => {
    const { device = randomUuid(), last = 0 } = recordOf(current.get(COUNTER)) as Partial<Counter>;
    edits = changes.map((change, at) => {
      const awaitedUntil = Date.now() + KEPT_FOR;
      // by account: whoever signs in next on this device counts on, and the cloud knows only the latest number
      return { device: `${device}-${uid}`, number: last + at + 1, uid, place, change, awaitedUntil };
    });
    const counter: Counter = { device, last: last + changes.length };
    return [[COUNTER, counter], ...edits.map((edit): [string, unknown] => [keyOf(queue, edit.number), edit])];
  });
  return edits;
}

/** One round at a time. Who asks during one gets another, and after a failure the next one comes by itself. */
function inRounds(round: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  let isAsked = false;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const run = async () => {
    clearTimeout(retry);
    try {
      while (isAsked) {
        isAsked = false;
        await round();
      }
    } catch (error) {
      console.warn("[MENU] Changes are still on their way:", error);
      retry = setTimeout(ask, RETRY_AFTER);
    } finally {
      running = undefined;
    }
  };
  const ask = () => {
    isAsked = true;
    running ??= run();
    return running;
  };
  return ask;
}

export function createEditQueue<Change>(name: string, work: EditWork<Change>): EditQueue<Change> {
  type Own = Edit<Change>;
  let hasBegun = false;

  /** Ends when all is sent, or when the cloud does not answer. */
  const send = inRounds(async () => {
    while (await withLock(`menuEdits:${name}`, sendNext));
    await tidyUp();
  });

  const keyIn = ({ number }: Own) => keyOf(name, number);
  const readAll = async () => (await (await open()).read(`${name}/`)) as Map<string, Own>;
  const note = async (edit: Own, patch: Partial<Own>) =>
    (await open()).update(keyIn(edit), (stored) => stored && { ...(stored as Own), ...patch });

  /** Those of the device's account that stand so, the oldest first. */
  async function list(...states: EditState[]): Promise<Own[]> {
    const edits = [...(await readAll()).values()];
    const uid = ownUid();
    return edits.filter((edit) => isOf(uid, edit) && states.includes(stateOf(edit)));
  }

  function begin(): void {
    if (hasBegun) return;
    hasBegun = true;
    addEventListener("online", send);
    getCloud()
      .auth.authStateReady()
      .then(open)
      .then(({ changes }) => {
        // the window in which somebody changes something may be closed before the cloud has heard of it
        changes.listen((keys) => {
          if (keys.includes(COUNTER)) setTimeout(send, RETRY_AFTER);
        });
        return list("waits");
      })
      .then((edits) => {
        work.showAgain?.(edits);
        return send();
      })
      .catch((error) => console.warn("[MENU] This device cannot keep changes of the menu:", error));
  }

  /** Answers whether there was one. Fails when the cloud is silent. */
  async function sendNext(): Promise<boolean> {
    const [next] = await list("waits");
    if (!next) return false;
    const uid = ownUid();
    if (!isOnline()) throw new Error("No network");
    if (signedInUid() !== uid) throw new Error("Not signed in yet");
    if (!next.isTried) await note(next, { isTried: true });
    try {
      await work.send(next);
      await note(next, { sentAt: Date.now() });
    } catch (error) {
      // whoever is signed out in the middle of it may change nothing: that is no answer to the change
      if (!isRefusal(error) || signedInUid() !== uid) throw error;
      await note(next, { refused: reasonOf(error) });
      await tidyUp();
      await work
        .takeBack(next.place)
        .catch((failure) => console.warn("[MENU] Still shown as refused:", failure));
    }
    return true;
  }

  /** Takes away what nobody needs any more, and tells why an edit was refused where nobody waits for it. */
  async function tidyUp(): Promise<void> {
    const edits = [...(await readAll()).values()];
    const unheard = edits.filter((edit) => stateOf(edit) === "unheard");
    for (const edit of unheard) {
      const about = work.nameOf?.(edit);
      const text = `${work.title} ${about ? `${about}: ` : ""}${edit.refused}`;
      showToast(text, "error", { ttlMs: -1 });
    }
    const over = edits.filter((edit) => stateOf(edit) === "longSent");
    await (await open()).remove([...unheard, ...over].map(keyIn));
  }

  /** For whoever asks once more for what the device shows already: whether the cloud has it. */
  async function endOfEarlier(place: Place): Promise<Saving> {
    // a device that cannot keep edits has none
    const left = (await list("waits").catch(() => [])).filter(isIn(place));
    if (left.length === 0) return "saved";
    await send();
    const after = await readAll();
    const ends = left.map((edit) => after.get(keyIn(edit))).map((edit) => edit && stateOf(edit));
    if (ends.every((end) => end === "sent")) return "saved";
    if (ends.every((end) => end === "sent" || end === "waits")) return "later";
    throw new Error("The cloud has refused it.");
  }

  return {
    begin,
    async add(place, changes, show) {
      if (changes.length === 0) return endOfEarlier(place);
      begin();
      const edits = await keep(name, place, changes).catch((error) => {
        throw new Error("This device could not keep the change. Nothing was saved.", { cause: error });
      });
      show();
      await send();
      const keys = edits.map(keyIn);
      const ends: Own[] = [];
      // nobody waits for them any more
      await (await open()).updateAll(keys, (stored) => {
        ends.push(...(stored.values() as Iterable<Own>));
        return ends.map((edit) => [
          keyIn(edit),
          edit.refused === undefined ? { ...edit, awaitedUntil: 0 } : undefined,
        ]);
      });
      const refused = ends.find((edit) => edit.refused)?.refused;
      if (refused === NOT_ALLOWED) throw new FirebaseError("permission-denied", refused);
      if (refused) throw new Error(refused);
      return ends.every((edit) => edit.sentAt) ? "saved" : "later";
    },
    async missingIn(place, lastEdits) {
      begin();
      // a device that cannot keep edits has none
      const edits = await list("waits", "sent").catch(() => []);
      return edits
        .filter(isIn(place))
        .filter((edit) => !hasEdit(lastEdits, edit))
        .map(({ change }) => change);
    },
  };
}
