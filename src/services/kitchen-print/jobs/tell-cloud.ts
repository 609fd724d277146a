import {
  type DocumentReference,
  deleteField,
  increment,
  serverTimestamp,
  updateDoc,
} from "firebase/firestore";
import * as plain from "firebase/firestore/lite";
import { SECOND } from "../../../base/time";
import { awaitWrite } from "../../cloud/branch";
import { changeRecords, recordAt } from "../../cloud/records";

/** Each part of the kit takes its own marks only. */
export type Marks = Pick<typeof plain, "deleteField" | "increment" | "serverTimestamp">;
const kit: Marks = { deleteField, increment, serverTimestamp };

type News = (marks: Marks) => object;

const PATIENCE = 5 * SECOND;

/**
 * Tells the cloud what has become of a ticket, by a plain request: for the other part of the kit each change is so much work
 * that the next ticket would come later. That part keeps it where there is no connection.
 */
export function tellCloud(reference: DocumentReference, news: News): Promise<void> {
  return tellPlainly(reference, news).catch(() => keepForCloud(reference, news));
}

/**
 * Tells the cloud what has to be known also after a power cut in the next moment, and what follows such news. The part of the
 * kit that keeps them stops for good where it finds no room, or the browser has lost the device's copy.
 */
export function tellCloudForSure(reference: DocumentReference, news: News): Promise<void> {
  return keepForCloud(reference, news).catch(() => tellPlainly(reference, news));
}

const tellPlainly = (reference: DocumentReference, news: News) =>
  changeRecords(async (transaction) => {
    transaction.update(recordAt(reference.path), news(plain));
  }, PATIENCE);

const keepForCloud = async (reference: DocumentReference, news: News) =>
  awaitWrite(updateDoc<object, object>(reference, news(kit)));
