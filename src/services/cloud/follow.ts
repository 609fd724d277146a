import {
  type DocumentReference,
  type DocumentSnapshot,
  doc,
  type getDoc,
  getDocFromServer,
  onSnapshot,
  type Query,
  type QuerySnapshot,
  runTransaction,
} from "firebase/firestore";
import { MINUTE, SECOND } from "../../base/time";
import { getCloud } from "./client";

const MAX_PAUSE = MINUTE;

/**
 * Follows a document, without this screen's own changes that the cloud has not confirmed. A query that fails is
 * opened again, which also reads the document anew.
 */
export function followDocument(
  path: string,
  take: (document: DocumentSnapshot) => void,
  failed: (error: unknown) => void,
): () => void {
  let latest: DocumentSnapshot | undefined;
  const end = keepOpen(failed, (confirmed, broken) =>
    onSnapshot(
      doc(getCloud().database, path),
      // without these a confirmed change that moves no field would not be told
      { includeMetadataChanges: true },
      async (document) => {
        if (!confirmed(document)) return;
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
export function readPastCopy(reference: DocumentReference): Promise<DocumentSnapshot> {
  return runTransaction(getCloud().database, (transaction) => transaction.get(reference));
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

interface News {
  metadata: { fromCache: boolean; hasPendingWrites: boolean };
}

function keepOpen(
  failed: (error: unknown) => void,
  listen: (confirmed: (news: News) => boolean, broken: (error: unknown) => void) => () => void,
): () => void {
  let pause = 2 * SECOND;
  let end: () => void;
  const open = () => {
    end = listen(
      ({ metadata }) => {
        if (metadata.fromCache || metadata.hasPendingWrites) return false;
        pause = 2 * SECOND;
        return true;
      },
      (error) => {
        failed(error);
        const timer = setTimeout(open, pause);
        end = () => clearTimeout(timer);
        pause = Math.min(MAX_PAUSE, 2 * pause);
      },
    );
  };
  open();
  return () => end();
}
