import { type DocumentSnapshot, doc, onSnapshot } from "firebase/firestore";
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
  let pause = 2 * SECOND;
  let end: () => void;
  const open = () => {
    end = onSnapshot(
      doc(getCloud().database, path),
      // without these a confirmed change that moves no field would not be told
      { includeMetadataChanges: true },
      (document) => {
        if (document.metadata.fromCache || document.metadata.hasPendingWrites) return;
        pause = 2 * SECOND;
        take(document);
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
