import {
  collection,
  type DocumentSnapshot,
  doc,
  documentId,
  getDocsFromServer,
  type Query,
  type QueryDocumentSnapshot,
  query,
  serverTimestamp,
  setDoc,
  where,
} from "firebase/firestore";
import type { DocumentSnapshot as RecordSnapshot } from "firebase/firestore/lite";
import { pause } from "../../base/pause";
import { SECOND } from "../../base/time";
import { awaitAnswer, awaitWrite } from "../cloud/branch";
import { getCloud } from "../cloud/client";
import { askForDocument } from "../cloud/follow";
import { type CloudRecord, readRecordAt, readRecords } from "../cloud/records";
import type { Place } from "./place";
import { OWN_DOCUMENT } from "./rules/cards/join";

/** The branch's menu documents in the cloud. */

export const viewPathFor = ({ branch, viewId }: Place) => `branches/${branch}/views/${viewId}`;
export const menuPathFor = (place: Place) => `${viewPathFor(place)}/menu/menustate`;
/** The menu of a branch from before it had views. */
export const legacyMenuPathFor = (branch: string) => `branches/${branch}/newmenu/menustate`;
export const quickMenuMetaPathFor = ({ branch, viewId }: Place) =>
  `branches/${branch}/menuMeta/m2QuickMenu:${viewId}`;

/** The submenus of a view that have documents of their own. */
export function findSubmenus(place: Place): Query {
  const beside = collection(getCloud().database, `${viewPathFor(place)}/menu`);
  // "`" follows "_"
  return query(beside, where(documentId(), ">", OWN_DOCUMENT), where(documentId(), "<", "sub_`"));
}

/** A large menu over a slow line takes its time. */
export const READ_LIMIT = 30 * SECOND;

/** Asks the cloud itself: what the kit remembers would make an unknown document a missing one. */
export function readDocument(path: string): Promise<DocumentSnapshot> {
  return awaitAnswer(askForDocument(doc(getCloud().database, path)), READ_LIMIT);
}

/**
 * The same for what a screen starts with, past the row in which the kit does its work: in a window that has just opened beside
 * others it answers ten seconds later.
 */
export function readSoon(path: string, limit = READ_LIMIT): Promise<RecordSnapshot> {
  return awaitAnswer(readRecordAt(path), limit);
}

export async function readCollection(path: string): Promise<QueryDocumentSnapshot[]> {
  const find = collection(getCloud().database, path);
  return (await awaitAnswer(getDocsFromServer(find), READ_LIMIT)).docs;
}

/** Records in a part. */
const PART = 75;

/** Reads a large collection in parts, each in a pause: its records are many, and somebody may be tapping. */
export async function readInPauses(path: string): Promise<CloudRecord[]> {
  const records: CloudRecord[] = [];
  for (;;) {
    await pause(100);
    const part = await awaitAnswer(readRecords(path, PART, records.at(-1)?.id), READ_LIMIT);
    records.push(...part);
    if (part.length < PART) return records;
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
