import { currentTime } from "../../base/clock";
import { openRecords, type Records } from "../../base/records";
import { readText, remove, writeJson, writeText } from "../../base/store";
import { DAY } from "../../base/time";
import { OUTBOX, readEntries, readEntry } from "./entries";
import { makeRoom } from "./headroom";
import type { TaskOf } from "./rules/work";

/**
 * A browser writes the small store to the disk up to half a minute late, so a device that goes off in that time
 * forgets what it had just taken, and what it had just sent. The journal has both on the disk within a moment, and the
 * next start sets the queues right by it.
 */

interface Note {
  /** When the work was last changed, or was sent or taken back. */
  at: string;
  /** Missing when it is done. */
  task?: TaskOf;
}

let journal: Promise<Records> | undefined;
const waiting = new Set<string>();
let isWriting = false;

function open(): Promise<Records> {
  journal ??= openRecords("unsent", { durability: "strict" }).catch((error) => {
    journal = undefined;
    throw error;
  });
  return journal;
}

/** Says in the small store that an entry is done, until the journal says so: a window can be closed in between. */
const DONE = "zel:outboxDone:";

/** Notes how the entry with this key stands by now: what it says, or that it is done. */
export function noteEntry(key: string): void {
  if (readEntry(key)) remove(DONE + key);
  else writeText(DONE + key, "1");
  waiting.add(key);
  if (!isWriting) writeNotes();
}

async function writeNotes(): Promise<void> {
  isWriting = true;
  while (waiting.size > 0) {
    const keys = [...waiting];
    waiting.clear();
    try {
      const records = await open();
      // read only now, when no other window can come between: whoever writes last knows the last state
      await records.updateAll(keys, () => keys.map((key) => [key, noteOf(readEntry(key))]));
      for (const key of keys) remove(DONE + key);
    } catch (error) {
      console.error("[OUTBOX] Unsent work is not safe from a power cut on this device:", error);
      // until the next note
      for (const key of keys) waiting.add(key);
      break;
    }
  }
  isWriting = false;
}

function noteOf(task: TaskOf | undefined): Note {
  return { at: task?.updatedAt ?? new Date(currentTime()).toISOString(), task };
}

/**
 * For a start, before anything reads the queues: what the device has forgotten comes back under the same ids, and what
 * it had sent does not go out again.
 */
export async function recoverUnsentWork(): Promise<void> {
  const records = await open();
  const notes = (await records.read(OUTBOX)) as Map<string, Note>;
  for (const [key, { at, task }] of notes) {
    const entry = readEntry(key);
    if (entry && entry.updatedAt >= at) continue;
    if (!task) remove(key);
    else if (readText(DONE + key) === undefined) restore(key, task);
    else noteEntry(key);
  }
  // a window that was closed at once had no time for its notes
  for (const [key, { updatedAt }] of readEntries()) {
    if (updatedAt !== notes.get(key)?.at) noteEntry(key);
  }
  const yesterday = new Date(currentTime() - DAY).toISOString();
  await records.remove([...notes].filter(([, { at, task }]) => !task && at < yesterday).map(([key]) => key));
}

function restore(key: string, task: TaskOf): void {
  // nobody knows any more whether it was tried since
  const restored = { ...task, attempts: Math.max(task.attempts, task.refusals + 1) };
  const isStored = () => writeJson(key, restored) === "stored";
  if (!isStored() && !(makeRoom() && isStored())) {
    console.error("[OUTBOX] This device has no room for work that is still to be sent:", key);
  }
}
