import {
  collection,
  type DocumentSnapshot,
  doc,
  documentId,
  getDocFromServer,
  getDocsFromServer,
  limit,
  type QueryDocumentSnapshot,
  query,
  serverTimestamp,
  setDoc,
  where,
} from "firebase/firestore";
import { pause } from "../../base/pause";
import { SECOND } from "../../base/time";
import { awaitAnswer, awaitWrite } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import type { Place } from "./place";

/** The branch's menu documents in the cloud. */

export const viewPathFor = ({ branch, viewId }: Place) => `branches/${branch}/views/${viewId}`;
export const menuPathFor = (place: Place) => `${viewPathFor(place)}/menu/menustate`;
/** The menu of a branch from before it had views. */
export const legacyMenuPathFor = (branch: string) => `branches/${branch}/newmenu/menustate`;
export const quickMenuMetaPathFor = ({ branch, viewId }: Place) =>
  `branches/${branch}/menuMeta/m2QuickMenu:${viewId}`;

/** A large menu over a slow line takes its time. */
const READ_LIMIT = 30 * SECOND;

/** Asks the cloud itself: what the kit remembers would make an unknown document a missing one. */
export function readDocument(path: string): Promise<DocumentSnapshot> {
  return awaitAnswer(getDocFromServer(doc(getCloud().database, path)), READ_LIMIT);
}

export async function readCollection(path: string): Promise<QueryDocumentSnapshot[]> {
  const reading = getDocsFromServer(collection(getCloud().database, path));
  return (await awaitAnswer(reading, READ_LIMIT)).docs;
}

/** For each document the kit takes 0.1 ms, on a slow till 0.4. */
const PART = 50;

/** Reads a large collection in parts, each in a pause: read at once, 2,000 dishes keep the screen from hearing a tap. */
export async function readInPauses(path: string): Promise<QueryDocumentSnapshot[]> {
  const documents: QueryDocumentSnapshot[] = [];
  for (;;) {
    await pause();
    const last = documents.at(-1);
    const after = last ? [where(documentId(), ">", last.id)] : [];
    const part = query(collection(getCloud().database, path), ...after, limit(PART));
    const { docs } = await awaitAnswer(getDocsFromServer(part), READ_LIMIT);
    documents.push(...docs);
    if (docs.length < PART) return documents;
  }
}

/**
 * Writes these fields and leaves the others. With `merge` records inside them are joined with those that are there;
 * without it each field is replaced whole, which is the way to take something out of one. Devices notice a change by
 * the time that every write sets.
 */
export function writeFields(path: string, fields: object, merge: boolean): Promise<void> {
  const stamped = { ...fields, updatedAt: serverTimestamp() };
  const options = merge ? { merge } : { mergeFields: Object.keys(stamped) };
  return awaitWrite(setDoc(doc(getCloud().database, path), stamped, options));
}
