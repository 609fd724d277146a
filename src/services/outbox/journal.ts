import { readNumber } from "../../base/money";
import { openRecords, type Records } from "../../base/records";
import { createSignal } from "../../base/signal";
import { onStoreChange, readJson, readText, remove, writeJson } from "../../base/store";
import { recordOf } from "../../base/text";
import { DAY, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { decodeTask, OUTBOX, readEntries } from "./entries";
import { writeForSure } from "./headroom";

/**
 * A browser writes the small store to the disk up to half a minute late, so a device that goes off in that time
 * forgets what it had just taken, and what it had just sent. The journal has both on the disk within a moment, and the
 * next start sets the small store right by it.
 */

interface Note {
  /** Counts the changes of all that is noted. */
  change: number;
  /** By the device's own clock. */
  at: number;
  /** Missing when the small store no longer has it: it was sent, or taken back. */
  text?: string | undefined;
  /**
   * A payment that has left the queue. Without a network the next start would show its order as unpaid, and a guest
   * would be asked twice: so it goes out again, and the cloud records it once.
   */
  sent?: string | undefined;
}

/** What the small store has. After a power cut it is behind the journal. */
const CHANGES = "zel:outboxChanges:v1";
interface Changes {
  last: number;
  /** The keys that were changed last: a window that is closed at once has no time for its notes, and others write them. */
  keys: string[];
  /** The last change that the small store knew of at a start, until all later ones are back from the journal. */
  unread?: number | undefined;
}
const MOST_KEYS = 20;
const RETRY_AFTER = 5 * SECOND;

let tellRecovered = () => {};
/** From then on the small store says what stood in it when the device went off. */
export const recovered = new Promise<void>((resolve) => {
  tellRecovered = resolve;
});

let tellRead = () => {};
/** From then on nothing comes back any more that the device had forgotten. */
export const journalRead = new Promise<void>((resolve) => {
  tellRead = resolve;
});

/** Work came back only after the start: before, the device had no room for it, or its journal did not open. */
export const workFoundLate = createSignal();

let journal: Promise<Records> | undefined;
/** The journal, once it is open. */
let opened: Records | undefined;
/** What is still to be noted: its key, with the number of its last change. */
const waiting = new Map<string, number>();
let isWriting = false;

function open(): Promise<Records> {
  journal ??= openRecords("unsent", { durability: "strict" }).then(
    (records) => {
      opened = records;
      return records;
    },
    (error) => {
      journal = undefined;
      throw error;
    },
  );
  return journal;
}

/** For a screen that takes orders: its first one then reaches the disk as soon as the others. */
export function openJournal(): void {
  open().catch((error) => console.error("[OUTBOX] The journal cannot be opened:", error));
}

function decodeChanges(value: unknown): Changes {
  const { last, keys, unread } = recordOf(value);
  // an older version kept the number alone
  return {
    last: Number(last ?? unread ?? value) || 0,
    keys: Array.isArray(keys) ? keys : [],
    unread: readNumber(unread),
  };
}

const readChanges = () => readJson(CHANGES, decodeChanges) ?? decodeChanges(undefined);

/** To be called right after this key of the small store was written or removed, when its loss would cost an order. */
export function noteChange(key: string): void {
  noteLater(key, countChange(key));
}

/**
 * The same for work that only this window knows yet. It is on its way to the disk when this returns, however busy the
 * page is with showing what comes next.
 */
export function noteNew(key: string): void {
  const change = countChange(key);
  if (!opened || waiting.has(key)) {
    noteLater(key, change);
    return;
  }
  opened.put(key, { change, at: Date.now(), text: readText(key) } satisfies Note).catch(() => {
    noteLater(key, change);
  });
}

const writeChanges = (changes: Changes) => writeJson(CHANGES, changes);

function countChange(key: string): number {
  const { last, keys, unread } = readChanges();
  const others = keys.filter((other) => other !== key);
  const store = (latest: string[]) => writeChanges({ last: last + 1, keys: latest, unread });
  // on a full device the number counts more
  if (store([key, ...others].slice(0, MOST_KEYS)) !== "stored") store([]);
  return last + 1;
}

function noteLater(key: string, change: number): void {
  waiting.set(key, Math.max(change, waiting.get(key) ?? 0));
  if (!isWriting) writeNotes();
}

async function writeNotes(): Promise<void> {
  isWriting = true;
  while (waiting.size > 0) {
    const notes = [...waiting];
    waiting.clear();
    try {
      const records = await open();
      await records.updateAll(
        notes.map(([key]) => key),
        // read only now, when no other window can come between: whoever writes last knows the last state
        (current) =>
          notes.map(([key, change]) => {
            const text = readText(key);
            const before = current.get(key) as Note | undefined;
            const last = text === undefined ? (before?.text ?? before?.sent) : undefined;
            const sent = decodeTask(last)?.type === "updateOrderPayment" ? last : undefined;
            return [key, { change, at: Date.now(), text, sent }];
          }),
      );
    } catch (error) {
      console.error("[OUTBOX] Unsent work is not safe from a power cut on this device:", error);
      for (const [key, change] of notes) waiting.set(key, Math.max(change, waiting.get(key) ?? 0));
      await delay(RETRY_AFTER);
    }
  }
  isWriting = false;
}

/**
 * For a start, before anything reads the queues: what the device has forgotten comes back under the same ids, and what
 * it had sent does not go out again. Called before any frame is loaded, as its screen may change something at once. When
 * the journal cannot be read, this fails, and goes on by itself.
 */
export async function recoverUnsentWork(): Promise<void> {
  const { last, keys, unread: known = last } = readChanges();
  // taps go on counting before all is back
  const marked = writeForSure(CHANGES, JSON.stringify({ last, keys, unread: known } satisfies Changes));
  // shorter than what stands there, so it always fits; and where a tap has no room to count on, this stays
  if (marked !== "stored") writeJson(CHANGES, { unread: known } satisfies Partial<Changes>);
  const changed = new Set<string>();
  const endListening = onStoreChange("", ({ key }) => key && changed.add(key));
  const start = { known, changed, endListening };
  try {
    await recover(start);
  } catch (error) {
    recoverLate(start);
    throw error;
  } finally {
    tellRecovered();
  }
}

interface Start {
  /** The last change that the small store had. */
  known: number;
  /** What was stored or removed since then is newer than any note. */
  changed: ReadonlySet<string>;
  endListening(): void;
}

async function recover({ known, changed, endListening }: Start): Promise<void> {
  const records = await open();
  const notes = (await records.read("")) as Map<string, Note>;
  const left = new Map([...notes].filter(([, { change }]) => change > known));
  const latest = Math.max(known, ...[...left.values()].map(({ change }) => change));
  const restoreLeft = () => {
    for (const [key, { text, sent }] of left) {
      if (changed.has(key) || takenBack.has(key) || restore(key, text ?? sent)) left.delete(key);
    }
    if (left.size > 0) return;
    endListening();
    const { last, keys } = readChanges();
    writeChanges({ last: Math.max(latest, last), keys });
  };
  restoreLeft();
  for (const key of new Set([...notes.keys(), ...readEntries().keys(), ...readChanges().keys])) {
    if (notes.get(key)?.text !== readText(key) && !left.has(key)) noteChange(key);
  }
  // the window that made a change may be closed before the disk has it
  onStoreChange(CHANGES, ({ foreign, value = "null" }) => {
    const { last, keys } = decodeChanges(foreign && JSON.parse(value));
    if (keys[0]) noteLater(keys[0], last);
  });
  restoreLater(left, restoreLeft);
  tellRead();
  forgetOld(records, notes);
  // a counter may run for weeks, and its next start reads all that is left
  setInterval(forgetOld, DAY, records);
}

/** Reads a journal that did not answer at the start, as soon as it does. */
async function recoverLate(start: Start): Promise<void> {
  for (;;) {
    await delay(RETRY_AFTER);
    try {
      await recover(start);
      workFoundLate.emit();
      return;
    } catch (error) {
      console.error("[OUTBOX] What was taken before the start cannot be read yet:", error);
    }
  }
}

async function forgetOld(records: Records, known?: ReadonlyMap<string, unknown>): Promise<void> {
  const oldOnes = (notes: ReadonlyMap<string, unknown>) =>
    [...(notes as ReadonlyMap<string, Note>)]
      .filter(([, { at, text }]) => text === undefined && Math.abs(Date.now() - at) > DAY)
      .map(([key]) => key);
  try {
    // by now one of them may have a newer note, without which a power cut would cost its work
    await records.updateAll(oldOnes(known ?? (await records.read(""))), (current) =>
      oldOnes(current).map((key) => [key, undefined]),
    );
  } catch (error) {
    console.error("[OUTBOX] The journal keeps what is long sent:", error);
  }
}

/** Brings a text back into the small store, and answers whether it is there: a full device has no room for it. */
function restore(key: string, text: string | undefined): boolean {
  if (text === undefined) {
    remove(key);
    return true;
  }
  const task = key.startsWith(OUTBOX) ? decodeTask(text) : undefined;
  // nobody knows any more whether it was tried since
  const attempts = task && Math.max(task.attempts, task.refusals + 1);
  const restored = task ? JSON.stringify({ ...task, attempts }) : text;
  return writeForSure(key, restored) === "stored";
}

/** Keys that came back before all else: by now they may say something newer. */
const takenBack = new Set<string>();

const readNote = async (key: string) => (await (await open()).read(key)).get(key) as Note | undefined;

/** Brings back what a start has to know before all else is read. */
export async function recoverText(key: string): Promise<void> {
  const note = await readNote(key);
  if (note && note.change > readChanges().last && restore(key, note.text)) takenBack.add(key);
}

/**
 * When work under this key last came or went, by the device's own clock; nothing when there was none lately. Known also
 * when a power cut took all trace of it from the small store.
 */
export async function notedAt(key: string): Promise<number | undefined> {
  return (await readNote(key))?.at;
}

/** Tries again what found no room: a full device has some once something is sent. */
async function restoreLater(left: ReadonlyMap<string, Note>, restoreLeft: () => void): Promise<void> {
  while (left.size > 0) {
    console.error("[OUTBOX] This device has no room for work that is still to be sent:", ...left.keys());
    await delay(RETRY_AFTER);
    const before = [...left.keys()];
    restoreLeft();
    const found = before.filter((key) => !left.has(key));
    for (const key of found) noteChange(key);
    if (found.length > 0) workFoundLate.emit();
  }
}
