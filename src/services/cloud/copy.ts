import { keysWith, remove, withLock } from "../../base/store";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { getCloud } from "./client";

/** The copy of the database that the kit keeps on the device, read past the kit: before it has begun, or after its end. */

const MEGABYTE = 1_024 * 1_024;

/** So much of it the kit keeps by itself, some 600 orders. It reads all of them for each query, in each window. */
export const COPY_SIZE = 5 * MEGABYTE;

/** The kit takes hours to clean up, and on a full copy it never gets that far: one above this size goes at once. */
const MOST = 2 * COPY_SIZE;

/** A window that uses the copy says so every 4 s. */
const SIGN_OF_LIFE = 30 * SECOND;

/** Keeps this window's work apart from that of others which look at the copy, or take it away. */
export function withCopyLock<T>(work: () => Promise<T>): Promise<T> {
  return withLock("databaseCopy", work);
}

/**
 * For a window that has not used the copy yet: takes it away when it holds the orders of weeks, which would keep the board
 * waiting for a minute. It stays while something in it is unsent, or another window uses it. Fails when it cannot be used.
 */
export function forgetLargeCopy(): Promise<void> {
  return withCopyLock(async () => {
    const copy = await openCopy().catch(console.warn);
    if (!copy) return;
    const isLeft = await isLargeAndLeft(copy).catch(console.warn);
    copy.close();
    if (!isLeft) return;
    // asked for at once: another window that opens the copy comes after that
    await withLimit(answerOf(indexedDB.deleteDatabase(copy.name)), 10 * SECOND);
    // what its windows have told each other of it: each day leaves some
    for (const key of keysWith("firestore_")) remove(key);
  });
}

async function isLargeAndLeft(copy: IDBDatabase): Promise<boolean> {
  const transaction = copy.transaction(["remoteDocumentGlobal", "clientMetadata", "mutations"]);
  const size = await answerOf(transaction.objectStore("remoteDocumentGlobal").get("remoteDocumentGlobalKey"));
  if (!(size?.byteSize > MOST)) return false;
  const windows: KitWindow[] = await answerOf(transaction.objectStore("clientMetadata").getAll());
  return !windows.some(isOpen) && !(await hasUnsent(transaction));
}

interface KitWindow {
  clientId: string;
  updateTimeMs: number;
}

function isOpen({ clientId, updateTimeMs }: KitWindow): boolean {
  // one that was closed has left a mark, as it may not have had the time to sign off
  const isClosed = keysWith("firestore_zombie_").some((key) => key.endsWith(`_${clientId}`));
  return !isClosed && Math.abs(Date.now() - updateTimeMs) < SIGN_OF_LIFE;
}

/**
 * Whether the copy holds changes that the cloud has not taken, of whichever account. The kit tells it of the one that is
 * signed in only.
 */
export async function hasUnsentWrites(): Promise<boolean> {
  const copy = await openCopy();
  if (!copy) return false;
  try {
    return await hasUnsent(copy.transaction("mutations"));
  } finally {
    copy.close();
  }
}

async function hasUnsent(transaction: IDBTransaction): Promise<boolean> {
  const waiting = await answerOf(transaction.objectStore("mutations").getAll());
  return !waiting.every(isSignOfLife);
}

/** Each device says now and then that it is on. Nobody misses that, and a signed-out one would wait with it for good. */
function isSignOfLife({ mutations }: { mutations?: object[] }): boolean {
  return mutations?.length === 1 && JSON.stringify(mutations).includes('"runtimeLastSeenAt"');
}

/** Answers nothing where there is none. */
async function openCopy(): Promise<IDBDatabase | undefined> {
  const { name, options } = getCloud().app;
  // a device that has worked for another project of this address has a copy of that one, too
  const copy = `firestore/${name}/${options.projectId}/main`;
  if (!(await indexedDB.databases()).some((database) => database.name === copy)) return undefined;
  const opening = indexedDB.open(copy);
  // it went in between, and the kit could not use one that is made here
  opening.onupgradeneeded = () => opening.transaction!.abort();
  return answerOf(opening);
}

function answerOf<Answer>(request: IDBRequest<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
