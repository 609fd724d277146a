import {
  collection,
  type DocumentReference,
  doc,
  getDoc,
  getDocFromCache,
  getDocs,
  getDocsFromCache,
} from "firebase/firestore";
import { withLimit } from "../../../base/wait";
import { getCloud } from "../../cloud/client";

export interface StoredDocument {
  id: string;
  fields: Record<string, unknown>;
}

/** The document as the cloud has it, else as this device last saw it. */
export async function findDocument(path: string, limitMs: number): Promise<StoredDocument | undefined> {
  const reference: DocumentReference = doc(getCloud().database, path);
  const found = await withLimit(getDoc(reference), limitMs)
    .catch(() => getDocFromCache(reference))
    .catch(() => undefined);
  return found?.exists() ? { id: found.id, fields: found.data() } : undefined;
}

/** All documents of a collection, likewise; none when neither has any. */
export async function findCollection(path: string, limitMs: number): Promise<StoredDocument[]> {
  const reference = collection(getCloud().database, path);
  const found = await withLimit(getDocs(reference), limitMs)
    .catch(() => getDocsFromCache(reference))
    .catch(() => undefined);
  return (found?.docs ?? []).map((document) => ({ id: document.id, fields: document.data() }));
}
