import {
  type DocumentReference,
  type DocumentSnapshot,
  doc,
  getDoc,
  getDocFromServer,
  onSnapshot,
  type Query,
  type QuerySnapshot,
  runTransaction,
} from "firebase/firestore";
import { messageOf } from "../../base/text";
import { MINUTE, SECOND } from "../../base/time";
import { getCloud, NO_ANSWER } from "./client";

const MAX_PAUSE = MINUTE;

type Take = (document: DocumentSnapshot) => void;
type Failed = (error: unknown) => void;

/**
 * Follows a document, without this screen's own changes that the cloud has not confirmed. A query that fails is
 * opened again, which also reads the document anew.
 */
export function followDocument(path: string, take: Take, failed: Failed): () => void {
  return followNews(path, take, failed, (_, isConfirmed) => isConfirmed);
}

/**
 * Follows a document as this device knows it: at once, also without a connection, and with its own changes that the cloud
 * has not taken yet. Tells nothing of one that it has never seen.
 */
export function followOwnCopy(path: string, take: Take, failed: Failed): () => void {
  return followNews(path, take, failed, (document) => document.exists() || !document.metadata.fromCache);
}

function followNews(
  path: string,
  take: Take,
  failed: Failed,
  isNews: (document: DocumentSnapshot, isConfirmed: boolean) => boolean,
): () => void {
  let latest: DocumentSnapshot | undefined;
  const end = keepOpen(failed, (confirmed, broken) =>
    onSnapshot(
      doc(getCloud().database, path),
      // without these a confirmed change that moves no field would not be told
      { includeMetadataChanges: true },
      async (document) => {
        if (!isNews(document, confirmed(document))) return;
        latest = document;
        const found = document.exists() ? document : await readPastCopy(document.ref).catch(() => document);
        if (latest === document) take(found);
      },
      broken,
    ),
  );
  return () => {
    latest = undefined;
    end();
  };
}

/**
 * As the cloud has it, whatever this device's copy says. The kit loses news that comes in while another window takes the
 * copy over; it then takes a document for deleted, and says so until somebody changes it.
 */
export async function readPastCopy(reference: DocumentReference): Promise<DocumentSnapshot> {
  let found: DocumentSnapshot | undefined;
  const read = runTransaction(getCloud().database, async (transaction) => {
    found = await transaction.get(reference);
    // its commit would only ask whether the document is still so, and take as long again
    throw new Error("Nothing to write");
  });
  return read.catch((error) => {
    if (found) return found;
    throw error;
  });
}

/**
 * A document as the cloud has it, for what "none" would lead astray. Fails without its answer. With `getDoc` the device's
 * copy will do, as long as it has one.
 */
export async function askForDocument(
  reference: DocumentReference,
  read: typeof getDoc = getDocFromServer,
): Promise<DocumentSnapshot> {
  const document = await read(reference);
  return document.exists() ? document : readPastCopy(reference);
}

/**
 * The same for a first step that somebody waits for. The live channel takes several trips to open, which a slow cloud makes
 * half a minute; a plain request takes one, but knows nothing without the connection.
 */
export async function askForDocumentSoon(reference: DocumentReference): Promise<DocumentSnapshot> {
  const asked = [askForDocument(reference, getDoc), readPastCopy(reference)];
  return Promise.any(asked).catch(() => asked[0]!);
}

/** Follows all documents that a query finds, likewise. */
export function followQuery(
  find: Query,
  take: (result: QuerySnapshot) => void,
  failed: (error: unknown) => void,
): () => void {
  return keepOpen(failed, (confirmed, broken) =>
    onSnapshot(find, { includeMetadataChanges: true }, (result) => confirmed(result) && take(result), broken),
  );
}

/** The same as plain records in no order, each as `read` makes it. One stays the same record until its document changes. */
export function followRecords<Stored extends { id: string }>(
  find: Query,
  read: (stored: Stored) => Stored,
  take: (records: Stored[]) => void,
  failed: (error: unknown) => void,
): () => void {
  return keepOpen(failed, (confirmed, broken) => {
    const records = new Map<string, Stored>();
    const hear = (result: QuerySnapshot) => {
      for (const { type, doc: document } of result.docChanges()) {
        if (type === "removed") records.delete(document.id);
        else records.set(document.id, read({ ...document.data(), id: document.id } as Stored));
      }
      if (confirmed(result)) take([...records.values()]);
    };
    return onSnapshot(find, { includeMetadataChanges: true }, hear, broken);
  });
}

interface News {
  metadata: { fromCache: boolean; hasPendingWrites: boolean };
}

/** Opens again what the cloud has ended, such as a query that it refused for a moment. */
export function keepOpen(
  failed: (error: unknown) => void,
  listen: (confirmed: (news: News) => boolean, broken: (error: unknown) => void) => () => void,
): () => void {
  let pause = 2 * SECOND;
  let end: () => void;
  const confirmed = ({ metadata }: News) => {
    if (metadata.fromCache || metadata.hasPendingWrites) return false;
    pause = 2 * SECOND;
    return true;
  };
  const openLater = (error: unknown) => {
    failed(error);
    const timer = setTimeout(open, pause);
    end = () => clearTimeout(timer);
    pause = Math.min(MAX_PAUSE, 2 * pause);
  };
  const open = () => {
    try {
      end = listen(confirmed, openLater);
    } catch (error) {
      // a kit that has given up fails at once, and the rest of the page goes on
      openLater(error);
    }
  };
  open();
  return () => end();
}

/**
 * For what must not wait for the live news, which a busy page can hear minutes late. Asks each second at first, and when the
 * line is back; ever more rarely where the cloud refuses, perhaps all night.
 */
export function askOften(ask: () => Promise<void>): () => void {
  let pause = SECOND;
  let timer: ReturnType<typeof setTimeout>;
  /** Counts how often the asking began anew: what was asked before goes on no more. */
  let turn = 0;
  const goOn = async (own: number) => {
    const begin = performance.now();
    const isRefused = await ask().then(
      () => false,
      (error) => messageOf(error) !== NO_ANSWER,
    );
    if (own !== turn) return;
    pause = Math.min(isRefused ? MAX_PAUSE : 10 * SECOND, 1.3 * pause);
    timer = setTimeout(() => goOn(own), Math.max(SECOND, begin + pause - performance.now()));
  };
  const begin = () => {
    clearTimeout(timer);
    pause = SECOND;
    void goOn(++turn);
  };
  addEventListener("online", begin);
  begin();
  return () => {
    turn++;
    clearTimeout(timer);
    removeEventListener("online", begin);
  };
}
