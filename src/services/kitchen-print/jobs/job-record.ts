import { doc } from "firebase/firestore";
import * as plain from "firebase/firestore/lite";
import { timedId } from "../../../base/ids";
import { messageOf } from "../../../base/text";
import { SECOND } from "../../../base/time";
import { awaitAnswer, branchCollection } from "../../cloud/branch";
import { changeRecords, readRecord, recordAt } from "../../cloud/records";
import { isDone, type PrintJob } from "../rules/job";
import type { OwnClaims } from "../rules/next-step";
import { mayBeOut } from "../rules/ticket-state";
import type { Job } from "./open-jobs";
import { type Marks, tellCloud, tellCloudForSure } from "./tell-cloud";
import { noteTry } from "./tried-again";

/** What whoever prints writes into a job's record: who has it, how it ended, and that it is wanted once more. */

/** What the cloud hears of a print. */
export type Outcome = Pick<PrintJob, "status" | "error" | "result" | "cameOut">;

/** So long a claim waits for its answer: the next one finds out whether it has arrived. */
const CLAIM_LIMIT = 5 * SECOND;

const refOf = ({ id }: Job) => doc(branchCollection("printJobs"), id);

const wasLeft = ({ claimId }: Pick<Job, "claimId">, { leftClaimId }: OwnClaims) =>
  claimId !== undefined && claimId === leftClaimId;

/** Claims a job: one device alone gets it, however many see it at once. */
export async function claim(job: Job, deviceId: string, own: OwnClaims): Promise<boolean> {
  const id = own.claimId ?? timedId("claim");
  const record = recordAt(refOf(job).path);
  // on a slow line no claim is answered within its limit, as it takes two answers: this takes one
  if (own.claimId) {
    const last = await awaitAnswer(readRecord(record.path), CLAIM_LIMIT);
    if (last?.status === "printing" && last.claimId === id) return true;
  }
  return changeRecords(async (transaction) => {
    const stored: Partial<Job> = (await transaction.get(record)).data() ?? {};
    const { status, claimedByDeviceId, claimId, targetDeviceId } = stored;
    // the answer to the last try got lost, not the try
    if (status === "printing" && claimId === id) return true;
    const isFree = status === "pending" && !claimedByDeviceId;
    // the device may have known of the job by older news. A claim that was left gets a new id, so that it is taken up once
    if (!(isFree || (status === "printing" && wasLeft(stored, own))) || targetDeviceId !== job.targetDeviceId)
      return false;
    own.claimId = id;
    transaction.update(record, claimBy(deviceId, id, plain));
    return true;
  }, CLAIM_LIMIT);
}

const claimBy = (deviceId: string, claimId: string, { increment, serverTimestamp }: Marks) => ({
  status: "printing" as const,
  claimedByDeviceId: deviceId,
  claimId,
  claimedAt: serverTimestamp(),
  attempts: increment(1),
  lastAttemptAt: serverTimestamp(),
});

const outcomeGone = ({ deleteField }: Marks) => ({
  error: deleteField(),
  result: deleteField(),
  printedAt: deleteField(),
});

/**
 * Notes that a ticket is tried again: after a power cut somebody has to look whether it came out this time. Nobody waits for
 * the cloud.
 */
export function noteNextTry(job: Job, deviceId: string): void {
  noteTry(job);
  const id = timedId("claim");
  note(job, (marks) => ({ ...claimBy(deviceId, id, marks), ...outcomeGone(marks) }));
}

/** That a ticket is over. One that was asked for again stays so, whatever another till tells of it later. */
export const doneOf = ({ askedAgainAt }: Job): Outcome => ({
  status: "done",
  ...(askedAgainAt !== undefined && { cameOut: true }),
});

/** Nobody wants the ticket any more, or somebody has found it: it ends without another paper. */
export const noteLeftOut = (job: Job) => note(job, (marks) => ({ ...doneOf(job), ...outcomeGone(marks) }));

function note(job: Job, news: (marks: Marks) => object): void {
  tellCloudForSure(refOf(job), news).catch((error) =>
    console.warn("[PRINT JOBS] What became of a ticket was not noted:", messageOf(error)),
  );
}

/** Ends a job that nobody is printing any more, and answers whether it was still open. */
export function giveUp(job: Job, error: string): Promise<boolean> {
  const record = recordAt(refOf(job).path);
  return changeRecords(async (transaction) => {
    const stored = (await transaction.get(record)).data();
    // the answer to the last try got lost, not the try
    if (stored?.status === "error" && stored.error === error) return true;
    if (stored?.status !== job.status) return false;
    transaction.update(record, { status: "error", error, printedAt: plain.serverTimestamp() });
    return true;
  });
}

/**
 * Asks for the same ticket once more, at this device. Two taps, or somebody who was quicker, ask once. Where another till has
 * tried it since, and it may be out, this answers the ticket as it is now: whoever has tapped has to look first.
 */
export function openAgain(job: Job, deviceId: string): Promise<Job | undefined> {
  const record = recordAt(refOf(job).path);
  return changeRecords(async (transaction) => {
    const stored = (await transaction.get(record)).data();
    // the answer to the last try may have got lost: then the ticket waits to be printed already
    if (!stored || isDone(stored) || stored.status !== job.status) return undefined;
    if (mayBeOut(stored) && !mayBeOut(job)) return { ...(stored as PrintJob), id: job.id };
    transaction.update(record, {
      status: "pending",
      targetDeviceId: deviceId,
      // the kitchen's screen may be off by now: its last request says since when
      askedAgainAt: plain.serverTimestamp(),
      claimedByDeviceId: plain.deleteField(),
      claimedAt: plain.deleteField(),
      ...outcomeGone(plain),
    });
    return undefined;
  });
}

/** Tells the cloud how a print has ended. The paper is out, or has failed: nobody waits for the cloud. */
export function finish(job: Job, outcome: Outcome, isAgain: boolean): Promise<void> {
  // that the ticket was tried again has to be told first
  const tell = isAgain ? tellCloudForSure : tellCloud;
  return tell(refOf(job), ({ deleteField, serverTimestamp }) => ({
    // another till may have given the ticket up before it heard of the paper
    error: deleteField(),
    ...outcome,
    printedAt: serverTimestamp(),
  }));
}
