import { doc, serverTimestamp } from "firebase/firestore";
import { branchCollection, changeTogether } from "../../cloud/branch";
import type { PrintJob } from "../rules/job";

export type NewJob = Omit<PrintJob, "status" | "requestedAt">;

/**
 * Has another device print something. The id is made before the first try: the same job comes out once, however often it
 * is queued, and from however many pages. Answers whether it is new.
 */
export function queueJob(id: string, job: NewJob): Promise<boolean> {
  const reference = doc(branchCollection("printJobs"), id);
  return changeTogether(async (transaction) => {
    if ((await transaction.get(reference)).exists()) return false;
    // the database refuses fields without a value
    const fields = Object.fromEntries(Object.entries(job).filter(([, value]) => value !== undefined));
    transaction.set(reference, { ...fields, status: "pending", requestedAt: serverTimestamp() });
    return true;
  });
}
