import { serverTimestamp } from "firebase/firestore/lite";
import { messageOf } from "../../../base/text";
import { branchCollection } from "../../cloud/branch";
import { NO_ANSWER } from "../../cloud/client";
import { changeRecords, recordAt } from "../../cloud/records";
import { findHomeBranch } from "../../identity/context";
import { MaybeQueuedError, type PrintJob } from "../rules/job";

type NewJob = Omit<PrintJob, "status" | "requestedAt">;

/**
 * Has another device print something. The id is made before the first try: the same job comes out once, however often it
 * is queued, and from however many pages. Answers whether it is new.
 */
export async function queueJob(id: string, job: NewJob, limit?: number): Promise<boolean> {
  // the other device stands where this one does
  const reference = recordAt(`${branchCollection("printJobs", findHomeBranch()).path}/${id}`);
  let isOnItsWay = false;
  const queue = changeRecords(async (transaction) => {
    if ((await transaction.get(reference)).exists()) return false;
    // the database refuses fields without a value
    const fields = Object.fromEntries(Object.entries(job).filter(([, value]) => value !== undefined));
    transaction.set(reference, { ...fields, status: "pending", requestedAt: serverTimestamp() });
    isOnItsWay = true;
    return true;
  }, limit);
  return queue.catch((error) => {
    if (!isOnItsWay || messageOf(error) !== NO_ANSWER) throw error;
    throw new MaybeQueuedError(NO_ANSWER, { cause: error });
  });
}
