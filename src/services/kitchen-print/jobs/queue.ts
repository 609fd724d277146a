import { serverTimestamp, type Transaction } from "firebase/firestore/lite";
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
  return (await queueJobs(new Map([[id, job]]), limit))?.length === 0;
}

/**
 * The same for several jobs: all of them, or none. Answers the ids of those that had been queued before; then it is none.
 * Answers nothing, and queues none, when `isOutdated` finds in the cloud that what they go by is no longer so.
 */
export async function queueJobs(
  jobs: ReadonlyMap<string, NewJob>,
  limit?: number,
  isOutdated: (transaction: Transaction) => Promise<boolean> = async () => false,
): Promise<string[] | undefined> {
  // the other devices stand where this one does
  const { path } = branchCollection("printJobs", findHomeBranch());
  let areOnTheirWay = false;
  const queue = changeRecords(async (transaction) => {
    const [isLate, ...found] = await Promise.all([
      isOutdated(transaction),
      ...[...jobs.keys()].map((id) => transaction.get(recordAt(`${path}/${id}`))),
    ]);
    if (isLate) return undefined;
    const known = found.filter((document) => document.exists()).map(({ id }) => id);
    if (known.length > 0) return known;
    for (const [id, job] of jobs) {
      // the database refuses fields without a value
      const fields = Object.fromEntries(Object.entries(job).filter(([, value]) => value !== undefined));
      const times = { status: "pending", requestedAt: serverTimestamp() };
      transaction.set(recordAt(`${path}/${id}`), { ...fields, ...times });
    }
    areOnTheirWay = true;
    return [];
  }, limit);
  return queue.catch((error) => {
    if (!areOnTheirWay || messageOf(error) !== NO_ANSWER) throw error;
    throw new MaybeQueuedError(NO_ANSWER, { cause: error });
  });
}
