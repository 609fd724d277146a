import {
  deleteField,
  doc,
  increment,
  limit,
  orderBy,
  query,
  serverTimestamp,
  type UpdateData,
  updateDoc,
  where,
} from "firebase/firestore";
import * as plain from "firebase/firestore/lite";
import { currentTime } from "../../../base/clock";
import { timedId } from "../../../base/ids";
import { inOneWindow } from "../../../base/store";
import { messageOf, textOf, wordOf } from "../../../base/text";
import { HOUR, MINUTE, readTime, SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import {
  areWritesSaved,
  awaitAnswer,
  awaitWrite,
  branchCollection,
  changeTogether,
} from "../../cloud/branch";
import { NO_ANSWER } from "../../cloud/client";
import { followQuery } from "../../cloud/follow";
import { changeRecords, readMatches, readRecord, recordAt } from "../../cloud/records";
import type { PrintedOrder } from "../../printing/rules/order";
import { kv2PrinterIdFromJob } from "../rules/bindings";
import { ageOf, type PrintJob } from "../rules/job";
import { withoutTakenBack } from "../rules/late-ticket";

export type Job = PrintJob & { id: string };

/** What a device does about the branch's print jobs. */
export interface JobPolicy {
  deviceId: string;
  /** Whether this device is to print it now. What it cannot say yet it is asked again. */
  takes(job: Job): boolean;
  print(order: PrintedOrder, job: Job): Promise<{ success: boolean; error?: string | null; help?: string }>;
  /** Hears what came out. */
  printed?(job: Job): void;
  /** Hears what did not, and what somebody can do about it. */
  failed?(job: Job, help: string | undefined, error: string): void;
}

/** So many of the last that failed are told of. */
export const MOST_FAILED = 20;

const LOOK_AGAIN = 10 * SECOND;
/** A kitchen that has just ordered a ticket waits for it. */
const ASK_AGAIN = SECOND;
/**
 * A window that opens seconds after a crash hears live news only once the lost one no longer counts as open. Until then the
 * kit passes the device's copy off as the cloud's answer.
 */
const IN_DOUBT = 15 * SECOND;
/** A page that is being left is gone by then. */
const LEAVING = 2 * SECOND;
/** One that comes out sooner has not been overtaken by others of its order. */
const LATE = 10 * SECOND;
/** A ticket that says too much is better than none, and somebody waits for it. */
const PATIENCE = 2 * SECOND;
/** A ticket that old would only be cooked by mistake. */
const GIVEN_UP_AFTER = 12 * HOUR;

/** Follows all jobs that are not done, whoever they are for; on request also the last that failed. */
export function followOpenJobs(take: (jobs: readonly Job[]) => void, withFailed = false): () => void {
  const found = new Map<number, Job[]>();
  const wanted = [
    [where("status", "==", "pending")],
    [where("status", "==", "printing")],
    ...(withFailed
      ? [[where("status", "==", "error"), orderBy("requestedAt", "desc"), limit(MOST_FAILED)]]
      : []),
  ];
  const tell = (at: number, jobs: Job[]) => {
    found.set(at, jobs);
    const timeOf = (job: Job) => readTime(job.requestedAt) ?? 0;
    // one that was asked for besides counts as the live news have it
    const answers = [...found].sort(([one], [other]) => other - one).flatMap(([, answer]) => answer);
    const once = new Map(answers.map((job) => [job.id, job]));
    take([...once.values()].sort((one, other) => timeOf(one) - timeOf(other)));
  };
  const opened = performance.now();
  /** By `performance.now()`. What is missing is told after a minute only, so who wants that need not ask. */
  let askUntil = withFailed ? 0 : Infinity;
  const endings = wanted.map((conditions, at) =>
    followQuery(
      query(branchCollection("printJobs"), ...conditions),
      (result) => {
        if (at === 0) askUntil = Math.min(askUntil, opened + IN_DOUBT);
        tell(
          at,
          result.docs.map((job) => ({ ...(job.data() as PrintJob), id: job.id })),
        );
      },
      (error) => console.warn("[PRINT JOBS] listener error:", messageOf(error)),
    ),
  );
  const askPast = async () => {
    const asked = wanted.length;
    // less and less often: each question costs, also one that is refused all night
    for (let pause = ASK_AGAIN; performance.now() < askUntil; pause = Math.min(MINUTE, 1.1 * pause)) {
      const jobs = await readPending().catch(() => undefined);
      if (jobs && performance.now() < askUntil) tell(asked, jobs);
      await delay(pause);
    }
    found.delete(asked);
  };
  void askPast();
  return () => {
    askUntil = 0;
    for (const end of endings) end();
  };
}

/**
 * Past the live queries: those of a page that has just opened take their turn with all else that it reads, which can take
 * many seconds.
 */
async function readPending(): Promise<Job[]> {
  const found = await readMatches(branchCollection("printJobs").path, { status: "pending" });
  return found.map(({ id, fields }) => ({ ...(fields as unknown as PrintJob), id }));
}

interface Consumer {
  look(): void;
  hasPrinted(job: Job): boolean;
  /** Whether it is this one of the device's windows that prints. */
  isAtWork(): boolean;
  /**
   * For a ticket that did not come out, once somebody has seen to the printer, or that waits for another device. One that
   * is not wanted any more ends without paper, so that no till asks for it.
   */
  printAgain(job: Job, isWanted?: boolean): Promise<void>;
  end(): void;
}

/** What this window knows of a job by itself, before the cloud does. */
interface Known {
  /** By `performance.now()`: until then it is in hand, or the cloud is to say what has become of it. */
  restsUntil: number;
  /** Of a claim that may have arrived, whatever the cloud answered. */
  claimId?: string;
  /**
   * "out" from when it goes to the printer. What has "failed" nobody else has: another try needs no cloud. What the device
   * had "left" half done when it went off, the cloud has still to hear of.
   */
  paper?: "out" | "failed" | "left";
  /** Set once somebody has seen to its printer. */
  again?: Job;
}

/**
 * Prints what others ask this device for. Of its windows one does, so that no ticket comes out twice. `look` goes through
 * the jobs once more: something that it waited for may be known now.
 */
export function consumeJobs(policy: JobPolicy): Consumer {
  let look = () => {};
  let isAtWork = false;
  /** One after the other: else the kitchen reads that a dish is taken back, and then that somebody wants it. */
  let lastOpening = Promise.resolve();
  const known = new Map<string, Known>();
  const knownOf = ({ id }: Job): Known => {
    const own = known.get(id) ?? { restsUntil: 0 };
    known.set(id, own);
    return own;
  };
  const end = inOneWindow(`print-jobs:${policy.deviceId}`, () => {
    let jobs: readonly Job[] = [];
    isAtWork = true;
    /** Each prints one ticket after the other: in their order, and a power cut leaves no more than one in doubt. */
    const busyPrinters = new Set<string>();
    look = () => {
      const again = [...known.values()].flatMap((own) => own.again ?? []);
      for (const job of [...again, ...jobs])
        if (knownOf(job).restsUntil <= performance.now()) void take(job, knownOf(job));
    };
    const take = async (job: Job, own: Known) => {
      const isClaimed = job.status === "printing" && job.claimedByDeviceId === policy.deviceId;
      const isAskedFor = isClaimed && job.claimId !== undefined && job.claimId === own.claimId;
      // another browser may be this device, too, and be at it
      const isLeft = isClaimed && !isAskedFor && currentTime() - (readTime(job.claimedAt) ?? 0) > MINUTE;
      const isTooOld = ageOf(job, currentTime()) > GIVEN_UP_AFTER;
      const isMine =
        job.status === "pending" && !job.claimedByDeviceId && isPrintable(job) && policy.takes(job);
      if (!own.again && !isAskedFor && !isLeft && !isTooOld && !isMine) return;
      const isToPrint = own.again || (!isTooOld && (isMine || isAskedFor));
      const printer = kv2PrinterIdFromJob(job) || wordOf(job.profileId);
      if (isToPrint && busyPrinters.has(printer)) return;
      own.restsUntil = Infinity;
      try {
        if (isToPrint) {
          busyPrinters.add(printer);
          if (own.again) noteNextTry(job, policy.deviceId);
          const outcome = await (own.again ? Promise.resolve(true) : claim(job, policy.deviceId, own))
            .then((isClaimedNow) => (isClaimedNow ? printJob(job, policy, own) : undefined))
            .finally(() => {
              busyPrinters.delete(printer);
              look();
            });
          if (outcome) await finish(job, outcome);
        } else if (isTooOld) await giveUp(job, "Nobody printed it within 12 hours.");
        else {
          // it may have come out just before: then the device still has to say so
          if (!(await areWritesSaved())) throw new Error(NO_ANSWER);
          // without an answer the job may be over, and nobody would hear of it again
          const isBroken = await giveUp(job, BROKEN_OFF).catch(() => true);
          if (isBroken && !own.paper) {
            own.paper = "left";
            policy.failed?.(job, undefined, BROKEN_OFF);
          }
        }
      } catch (error) {
        console.error("[PRINT JOBS] handleJob error:", messageOf(error));
      }
      // for its paper this window need not ask the cloud
      if (!own.paper || own.paper === "left") own.restsUntil = performance.now() + LOOK_AGAIN;
    };
    const endFollowing = followOpenJobs((found) => {
      jobs = found;
      look();
    });
    const timer = setInterval(() => look(), LOOK_AGAIN);
    return () => {
      endFollowing();
      clearInterval(timer);
    };
  });
  return {
    look: () => look(),
    hasPrinted: (job) => Boolean(knownOf(job).paper ?? knownOf(job).again),
    isAtWork: () => isAtWork,
    async printAgain(job, isWanted = true) {
      if (!isWanted) {
        known.set(job.id, { paper: "out", restsUntil: Infinity });
        note(job, { status: "done", ...outcomeGone() });
        return;
      }
      const { paper, again } = knownOf(job);
      if (paper === "failed" || paper === "left") {
        known.set(job.id, { again: job, restsUntil: 0 });
        look();
      }
      // it failed before this window was loaded, or elsewhere
      else if (!paper && !again) {
        const opening = lastOpening.then(() => openAgain(job, policy.deviceId));
        lastOpening = opening;
        // where one does not get through, those behind it wait, too, until somebody taps again
        await opening.finally(() => {
          if (lastOpening === opening) lastOpening = Promise.resolve();
        });
      }
    },
    end,
  };
}

const BROKEN_OFF = "The device went off while it printed.";

const isPrintable = ({ kind }: Job) => ["kitchen_ticket", "order_receipt"].includes(wordOf(kind));

const refOf = ({ id }: Job) => doc(branchCollection("printJobs"), id);

/** Answers what the cloud is to hear of it. */
async function printJob(job: Job, policy: JobPolicy, own: Known): Promise<UpdateData<Partial<PrintJob>>> {
  own.paper = "out";
  const result = await findWanted(job)
    .then(async (wanted) => {
      if (!wanted) return { success: true };
      const order = await findOrder(wanted);
      if (!order) throw new Error(`Order not found: ${job.orderId}`);
      return policy.print(order, job);
    })
    .catch((error) => ({ success: false, error: messageOf(error), help: undefined }));
  // the cloud's database takes no fields without a value
  const plain = JSON.parse(JSON.stringify(result));
  if (result.success) {
    policy.printed?.(job);
    return { status: "done", result: plain };
  }
  // a page that is loaded anew breaks its prints off, and the next one tells of them
  await delay(LEAVING);
  own.paper = "failed";
  const error = result.error || "Print failed";
  policy.failed?.(job, result.help, error);
  return { status: "error", error, result: plain };
}

/** One device alone gets it, however many see it at once. */
function claim(job: Job, deviceId: string, own: Known): Promise<boolean> {
  const id = own.claimId ?? timedId("claim");
  const record = recordAt(refOf(job).path);
  return changeRecords(async (transaction) => {
    const { status, claimedByDeviceId, claimId } = (await transaction.get(record)).data() ?? {};
    // the answer to the last try got lost, not the try
    if (status === "printing" && claimId === id) return true;
    if (status !== "pending" || claimedByDeviceId) return false;
    own.claimId = id;
    transaction.update(record, claimBy(deviceId, id, plain));
    return true;
  });
}

/** Each part of the kit takes its own marks only. */
const claimBy = (deviceId: string, claimId = timedId("claim"), marks = { increment, serverTimestamp }) => ({
  status: "printing" as const,
  claimedByDeviceId: deviceId,
  claimId,
  claimedAt: marks.serverTimestamp(),
  attempts: marks.increment(1),
  lastAttemptAt: marks.serverTimestamp(),
});

const outcomeGone = () => ({ error: deleteField(), result: deleteField(), printedAt: deleteField() });

/** After a power cut somebody has to look whether it came out this time. Nobody waits for the cloud. */
const noteNextTry = (job: Job, deviceId: string) => note(job, { ...claimBy(deviceId), ...outcomeGone() });

function note(job: Job, news: UpdateData<Partial<PrintJob>>): void {
  updateDoc(refOf(job), news).catch((error) =>
    console.warn("[PRINT JOBS] What became of a ticket was not noted:", messageOf(error)),
  );
}

/** Ends a job that nobody is printing any more, and answers whether it was still open. */
function giveUp(job: Job, error: string): Promise<boolean> {
  return changeTogether(async (transaction) => {
    const stored = (await transaction.get(refOf(job))).data();
    // the answer to the last try got lost, not the try
    if (stored?.status === "error" && stored.error === error) return true;
    if (stored?.status !== job.status) return false;
    transaction.update(refOf(job), { status: "error", error, printedAt: serverTimestamp() });
    return true;
  });
}

/** A new request for the same ticket, at this device. Two taps, or somebody who was quicker, ask once. */
function openAgain(job: Job, deviceId: string): Promise<void> {
  return changeTogether(async (transaction) => {
    // the answer to the last try may have got lost: then it waits to be printed
    if ((await transaction.get(refOf(job))).data()?.status !== job.status) return;
    transaction.update(refOf(job), {
      status: "pending",
      targetDeviceId: deviceId,
      // the kitchen's screen may be off by now: its last request says since when
      askedAgainAt: serverTimestamp(),
      claimedByDeviceId: deleteField(),
      claimedAt: deleteField(),
      ...outcomeGone(),
    });
  });
}

/** Without a connection the cloud gets it later: the paper is out. */
function finish(job: Job, outcome: UpdateData<Partial<PrintJob>>): Promise<void> {
  // another till may have given it up before it heard of the paper
  return awaitWrite(
    updateDoc(refOf(job), { error: deleteField(), ...outcome, printedAt: serverTimestamp() }),
  );
}

/** Nothing when all of it was taken back while it waited. */
async function findWanted(job: Job): Promise<Job | undefined> {
  const { requestedAt, orderId, orderPayload } = job;
  const isLate = ageOf({ requestedAt }, currentTime()) > LATE;
  if (!isLate || !orderPayload || kv2PrinterIdFromJob(job) === "") return job;
  const found = await awaitAnswer(
    readMatches(branchCollection("printJobs").path, { orderId }),
    PATIENCE,
  ).catch(() => []);
  const others = found.filter(({ id }) => id !== job.id);
  return withoutTakenBack(
    job,
    others.map(({ fields }) => fields as unknown as PrintJob),
  );
}

async function findOrder({ orderId, orderPayload }: Job): Promise<PrintedOrder | undefined> {
  if (orderPayload) return { id: orderId, ...orderPayload };
  if (textOf(orderId) === "") return undefined;
  const order = await awaitAnswer(readRecord(`${branchCollection("orders").path}/${orderId}`));
  return order && { ...order, id: orderId };
}
