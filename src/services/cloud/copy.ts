import { keysWith, remove } from "../../base/store";
import { SECOND } from "../../base/time";
import { getCloud } from "./client";

/** The copy of the database that the kit keeps on the device, read past the kit: before it has begun, or after its end. */

/**
 * Some 400 orders. The kit reads all of them for each query, in each window: with more, to ask the cloud anew is faster. The
 * kit cleans up above this size, but takes hours for it, and on a full copy it never gets that far.
 */
export const COPY_SIZE = 3 * 1_024 * 1_024;

/** A window that uses the copy says so every 4 s. One that has been hidden for minutes gets to work once a minute. */
const SIGN_OF_LIFE = 90 * SECOND;

const SIZE = "remoteDocumentGlobal";
const WINDOWS = "clientMetadata";
const QUERIES = "targets";
const DOCUMENTS = ["remoteDocumentsV14", "targetDocuments"];

/**
 * For a window that has not used the copy yet: takes out of it what keeps growing. The orders of weeks would keep the board
 * waiting for a minute. What is unsent stays. While another window uses the copy nothing happens, as the kit there knows what
 * is in it.
 */
export async function tidyCopy(): Promise<void> {
  const copy = await openCopy();
  if (!copy) return;
  try {
    const transaction = copy.transaction([SIZE, WINDOWS, QUERIES, ...DOCUMENTS], "readwrite");
    const windows: KitWindow[] = await answerOf(transaction.objectStore(WINDOWS).getAll());
    if (windows.some(isOpen)) return;
    // what windows tell each other of their queries: each day leaves some
    for (const key of keysWith("firestore_targets_")) remove(key);
    const size = transaction.objectStore(SIZE);
    const { byteSize } = await answerOf(size.get(`${SIZE}Key`));
    if (byteSize <= COPY_SIZE) return;
    for (const name of DOCUMENTS) transaction.objectStore(name).clear();
    size.put({ byteSize: 0 }, `${SIZE}Key`);
    // a query that goes on where it stopped is told only what is new: these begin anew
    const never = { seconds: 0, nanoseconds: 0 };
    const anew = { resumeToken: "", readTime: never, lastLimboFreeSnapshotVersion: never };
    const queries = transaction.objectStore(QUERIES);
    for (const query of await answerOf(queries.getAll())) queries.put({ ...query, ...anew });
  } finally {
    // it stays open until all is written
    copy.close();
  }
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
    const waiting = await answerOf(copy.transaction("mutations").objectStore("mutations").getAll());
    return !waiting.every(isToldAnew);
  } finally {
    copy.close();
  }
}

/**
 * Each device says now and then that it is on, and reports what its queues have given up, anew after each login. Nobody misses
 * that, and a signed-out device would wait with it for good.
 */
function isToldAnew({ mutations }: { mutations?: object[] }): boolean {
  if (mutations?.length !== 1) return false;
  const change = JSON.stringify(mutations);
  const isReport = /"name":"[^"]*\/deadLetterTasks\//.test(change);
  // a new device says that it is on, too
  return isReport || (change.includes('"runtimeLastSeenAt"') && !change.includes('"createdAt"'));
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
