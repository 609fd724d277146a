import { type DocumentData, getDocsFromServer, type Query } from "firebase/firestore";
import { messageOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { LateError, withLimit } from "../../base/wait";
import { awaitAnswer } from "../../services/cloud/branch";
import { NO_ANSWER } from "../../services/cloud/client";
import { showMessage } from "../../ui/overlays/dialog";
import { showToast } from "../../ui/overlays/toast";

/** How this screen waits for the cloud: never for ever, and with a sentence for the person when it fails. */

export const ANSWER_LIMIT = 8 * SECOND;

export interface Found {
  id: string;
  fields: DocumentData;
}

/** Only the cloud knows that there is nothing: without a connection the client kit says so of everything. */
export async function readAll(wanted: Query): Promise<Found[]> {
  const { docs } = await answered(getDocsFromServer(wanted));
  return docs.map((document) => ({ id: document.id, fields: document.data() }));
}

/** The first query, or the second where the first is refused, as for want of an index. */
export async function readOrdered(ordered: Query, unordered: Query): Promise<Found[]> {
  try {
    return await readAll(ordered);
  } catch (error) {
    if (messageOf(error) === NO_ANSWER) throw error;
    return readAll(unordered);
  }
}

export function answered<Answer>(work: Promise<Answer>): Promise<Answer> {
  return awaitAnswer(work, ANSWER_LIMIT);
}

/**
 * Waits for a write to a document; `landed` runs once the cloud has it. Without a connection a write neither fails
 * nor ends, but waits in this window: the answer then says so to the person, who can go on and hears how it ended.
 */
export async function written(write: Promise<void>, landed = () => {}): Promise<string | undefined> {
  try {
    await withLimit(write, ANSWER_LIMIT);
    landed();
    return undefined;
  } catch (error) {
    if (!(error instanceof LateError)) throw error;
    write.then(
      () => {
        // the corner of the toasts is that of the main button
        showToast("The connection is back, your change is saved.", "success", { place: "top" });
        landed();
      },
      (refusal) => showMessage(`Your change was not saved: ${messageOf(refusal)}`),
    );
    return STILL_WAITING;
  }
}

const STILL_WAITING =
  "The cloud does not answer. Your change will be saved once the connection is back; leave this window open until then.";
