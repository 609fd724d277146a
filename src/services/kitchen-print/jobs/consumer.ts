import { currentTime, wasClockMoved } from "../../../base/clock";
import { inOneWindow } from "../../../base/store";
import { messageOf, textOf, wordOf } from "../../../base/text";
import { HOUR, SECOND } from "../../../base/time";
import { delay } from "../../../base/wait";
import { areWritesSaved, awaitAnswer, branchCollection } from "../../cloud/branch";
import { NO_ANSWER } from "../../cloud/client";
import { type CloudRecord, readMatches, readRecord } from "../../cloud/records";
import type { PrintedOrder } from "../../printing/rules/order";
import { getKitchenPrinters } from "../printers";
import { kv2PrinterIdFromJob } from "../rules/bindings";
import { ageOf, isDone, type PrintJob } from "../rules/job";
import { withoutTakenBack } from "../rules/late-ticket";
import { nextStep } from "../rules/next-step";
import { type Known, mayBeOut, type TicketStateKind } from "../rules/ticket-state";
import { printersFor } from "../rules/who-prints";
import {
  claim,
  doneOf,
  finish,
  giveUp,
  noteLeftOut,
  noteNextTry,
  type Outcome,
  openAgain,
} from "./job-record";
import { leaveClaims, takeLeftClaims } from "./left-claims";
import { followOpenJobs, type Job } from "./open-jobs";
import { forgetTry } from "./tried-again";

/** What a device does about the branch's print jobs. */
export interface JobPolicy {
  deviceId: string;
  /** Whether it prints anything at all. */
  isPrinting?(): boolean;
  /** What this device is to do about an open job. All but the three steps leave it alone, until it is asked again. */
  stateOf(job: Job, known: Known): TicketStateKind | undefined;
  print(order: PrintedOrder, job: Job): Promise<{ success: boolean; error?: string | null; help?: string }>;
  /** Hears what came out. */
  printed?(job: Job): void;
  /** Hears what did not come out. The job says why, and what somebody can do about it. */
  failed?(job: Job): void;
}

/** For a device that prints whatever it was asked for. */
export const openState =
  (id: string, isMine: (job: Job) => boolean): JobPolicy["stateOf"] =>
  (job, known) =>
    nextStep(job, { ...known, id, isMine: isMine(job), now: currentTime(), isTimeKnown: !wasClockMoved() });

const LOOK_AGAIN = 10 * SECOND;
/** After a print that failed: a page that is being left, and so has broken it off, is gone by then. */
const LEAVING = 2 * SECOND;
/** A ticket that comes out sooner has not been overtaken by others of its order. */
const LATE = 10 * SECOND;
/** So long a late ticket waits for the others of its order: one that says too much is better than none. */
const PATIENCE = 2 * SECOND;

export interface Consumer {
  look(): void;
  /** What this window knows of a job by itself, before the cloud does. */
  knownOf(job: Job): Known;
  /** Whether it is this one of the device's windows that prints. */
  isAtWork(): boolean;
  /**
   * Prints a ticket that did not come out, once somebody has seen to the printer, or that waits for another device. One that
   * is not wanted any more ends without paper, so that no till asks for it.
   */
  printAgain(job: Job, isWanted?: boolean): Promise<void>;
  end(): void;
}

/** A job in the hands of this window. */
interface Own extends Known {
  /** By `performance.now()`: until then the job is in hand, or the cloud is to say what has become of it. */
  restsUntil: number;
  /** The job, where it is wanted once more: it has failed, and is among the open ones no longer. */
  again?: Job;
  /** Its claim has failed: what was asked for after it may come out before it. */
  isOvertaken?: boolean;
}

/**
 * Prints what others ask this device for. One of its windows does so, and no ticket comes out twice. `look` goes through the
 * jobs once more: something that one of them waited for may be known now.
 */
export function consumeJobs(policy: JobPolicy): Consumer {
  /** In the window that prints. */
  let atWork: { look(): void } | undefined;
  /**
   * Tickets are asked for once more one after the other: else the kitchen reads that a dish is taken back, and then that
   * somebody wants it.
   */
  let lastOpening: Promise<unknown> = Promise.resolve();
  const known = new Map<string, Own>();
  const ownOf = ({ id }: Job): Own => {
    const own = known.get(id) ?? { restsUntil: 0 };
    known.set(id, own);
    return own;
  };
  const end = inOneWindow(`print-jobs:${policy.deviceId}`, () => {
    let jobs: readonly Job[] = [];
    /**
     * Each printer prints one ticket after the other, in their order. The next one is claimed meanwhile, and no other: a power
     * cut leaves no more than these two in doubt.
     */
    const printing = new Map<string, Promise<unknown>>();
    const claiming = new Set<string>();
    for (const [jobId, leftClaimId] of takeLeftClaims(policy.deviceId))
      if (!known.has(jobId)) known.set(jobId, { restsUntil: 0, leftClaimId });
    const leave = () => {
      // also what an earlier window has left, and this one had no time to take up
      const waiting = [...known].flatMap(([jobId, own]): [string, string][] => {
        const claimId = own.claimId ?? own.leftClaimId;
        return claimId && !own.paper ? [[jobId, claimId]] : [];
      });
      leaveClaims(policy.deviceId, waiting);
    };
    addEventListener("pagehide", leave);
    const look = () => {
      const again = [...known.values()].flatMap((own) => own.again ?? []);
      for (const job of [...again, ...jobs])
        if (ownOf(job).restsUntil <= performance.now()) void take(job, ownOf(job));
    };
    atWork = { look };
    const take = async (job: Job, own: Own) => {
      const step = own.again ? "print" : policy.stateOf(job, own);
      if (step !== "print" && step !== "tooOld" && step !== "brokenOff") return;
      const printer = placeOf(job);
      if (step === "print" && claiming.has(printer)) return;
      own.restsUntil = Infinity;
      let pause = LOOK_AGAIN;
      try {
        if (step === "print") {
          const outcome = await printInTurn(job, { own, printer });
          if (outcome) await finish(job, outcome, own.again !== undefined);
        } else if (step === "tooOld") {
          const hours = Math.min(12, Math.floor(ageOf(job, currentTime()) / HOUR));
          await giveUp(job, `Nobody printed it within ${hours} hours.`);
        } else {
          // the ticket may have come out just before: then the device still has to say so
          if (!(await areOwnWritesSaved())) throw new Error(NO_ANSWER);
          // without an answer the job may be over, and nobody would hear of it again
          const isBroken = await giveUp(job, BROKEN_OFF).catch(() => true);
          if (isBroken && !own.paper) {
            own.paper = "left";
            policy.failed?.(inDoubt(job, BROKEN_OFF));
          }
        }
      } catch (error) {
        console.error("[PRINT JOBS] handleJob error:", messageOf(error));
        // the claim was sent into an outage, and somebody waits for the paper
        if (step === "print" && messageOf(error) === NO_ANSWER) pause = SECOND;
        own.isOvertaken = true;
      }
      // what this window has printed itself, it need not ask the cloud about
      if (own.paper !== "out" && own.paper !== "failed") own.restsUntil = performance.now() + pause;
    };
    /** Answers nothing where another device has the ticket. */
    const printInTurn = async (job: Job, { own, printer }: { own: Own; printer: string }) => {
      claiming.add(printer);
      let outcome: Promise<Outcome> | undefined;
      try {
        const isFree = own.again ? true : claim(job, policy.deviceId, own);
        const [isOwn, tickets] = await Promise.all([isFree, readTickets(job, own)]);
        if (!isOwn) return undefined;
        const others = tickets.filter(({ id }) => id !== job.id);
        const stored = tickets.find(({ id }) => id === job.id);
        // the till that had left it may be on again, and print it as well
        if (own.again && stored && isTaken(stored, policy.deviceId)) {
          known.delete(job.id);
          // whoever has tapped looks first: printed here at once, it came out twice
          if (!isDone(stored.fields))
            policy.failed?.(inDoubt({ ...job, ...stored.fields }, "Another till has tried it since."));
          return undefined;
        }
        await printing.get(printer);
        if (own.again) noteNextTry(job, policy.deviceId);
        const out = others.filter((other) => isOut(other, known.get(other.id)));
        outcome = printJob(findWanted(job, out), { job, policy, own });
        printing.set(printer, Promise.allSettled([outcome]));
      } finally {
        claiming.delete(printer);
        look();
      }
      return outcome;
    };
    const endFollowing = followOpenJobs((found) => {
      jobs = found;
      look();
    }, policy);
    const timer = setInterval(look, LOOK_AGAIN);
    return () => {
      endFollowing();
      clearInterval(timer);
      removeEventListener("pagehide", leave);
    };
  });
  return {
    look: () => atWork?.look(),
    knownOf: ownOf,
    isAtWork: () => atWork !== undefined,
    async printAgain(job, isWanted = true) {
      if (!isWanted) {
        known.set(job.id, { paper: "out", restsUntil: Infinity });
        noteLeftOut(job);
        return;
      }
      const { paper } = ownOf(job);
      if (paper === "failed" || paper === "left") {
        known.set(job.id, { paper: "wanted", again: job, restsUntil: 0 });
        atWork?.look();
      }
      // the ticket failed before this window was loaded, or elsewhere
      else if (!paper) {
        const opening = lastOpening.then(() => openAgain(job, policy.deviceId));
        lastOpening = opening;
        // where one request does not get through, those behind it wait, too, until somebody taps again
        const tried = await opening.finally(() => {
          if (lastOpening === opening) lastOpening = Promise.resolve();
        });
        if (tried) policy.failed?.(tried);
      }
    },
    end,
  };
}

export const BROKEN_OFF = "The device went off while it printed.";

/** A ticket of which nobody knows whether it came out. */
export const inDoubt = (job: Job, error: string): Job => ({
  ...job,
  status: "error",
  error,
  result: undefined,
});

let question: Promise<boolean> | undefined;

/** One question for all tickets that were never confirmed: an answer takes up to ten seconds. */
function areOwnWritesSaved(): Promise<boolean> {
  question ??= areWritesSaved().finally(() => {
    question = undefined;
  });
  return question;
}

/** Where the ticket comes out. Another printer may stand there since it was asked for, with tickets of its own. */
function placeOf(job: Job): string {
  const [printer] = printersFor(job, getKitchenPrinters());
  return printer?.id ?? (kv2PrinterIdFromJob(job) || wordOf(job.profileId));
}

/** Prints what is still wanted of a ticket, and answers what the cloud is to hear. */
async function printJob(
  wanted: Job | undefined,
  { job, policy, own }: { job: Job; policy: JobPolicy; own: Own },
): Promise<Outcome> {
  own.paper = "out";
  const print = async () => {
    if (!wanted) return { success: true };
    const order = await findOrder(wanted);
    if (!order) throw new Error(`Order not found: ${job.orderId}`);
    return policy.print(order, job);
  };
  const result = await print().catch((error) => ({
    success: false,
    error: messageOf(error),
    help: undefined,
  }));
  // the cloud's database takes no fields without a value
  const plain = JSON.parse(JSON.stringify(result));
  if (result.success) {
    policy.printed?.(job);
    return { ...doneOf(job), result: plain };
  }
  // a page that is loaded anew breaks its prints off, and the next one tells of them
  await delay(LEAVING);
  own.paper = "failed";
  const outcome = { status: "error", error: result.error || "Print failed", result: plain } as const;
  // the cloud may know only of the failure before: after a try that may be out nobody is to go by that
  if (own.again && !mayBeOut(outcome)) forgetTry(job);
  // "Print again" brings it back, and it is no ticket that another till has just left lying
  policy.failed?.({ ...job, ...outcome });
  return outcome;
}

/** What has just failed here, or was claimed and has still to come out, the cloud takes for one that is printing. */
const isOut = ({ fields }: CloudRecord, own?: Own) =>
  isDone(fields) || (own?.paper ? own.paper !== "failed" : !own?.claimId || own.claimId !== fields.claimId);

/** Whether somebody has asked another device for it, or wants it no more. */
const isTaken = ({ fields }: CloudRecord, deviceId: string) =>
  isDone(fields) || fields.claimedByDeviceId !== deviceId;

/** All tickets of its order, for one that may come out after the others. */
async function readTickets(job: Job, { isOvertaken }: Own): Promise<CloudRecord[]> {
  const { requestedAt, orderId, orderPayload } = job;
  const isLate = isOvertaken || ageOf({ requestedAt }, currentTime()) > LATE;
  if (!isLate || !orderPayload || kv2PrinterIdFromJob(job) === "") return [];
  const reading = readMatches(branchCollection("printJobs").path, { orderId });
  return awaitAnswer(reading, PATIENCE).catch(() => []);
}

/** What is still wanted of a ticket; nothing when all of it was taken back while it waited. */
function findWanted(job: Job, others: readonly CloudRecord[]): Job | undefined {
  const jobs = others.map(({ fields }) => fields as unknown as PrintJob);
  return withoutTakenBack(job, jobs, getKitchenPrinters());
}

async function findOrder({ orderId, orderPayload }: Job): Promise<PrintedOrder | undefined> {
  if (orderPayload) return { id: orderId, ...orderPayload };
  if (textOf(orderId) === "") return undefined;
  const order = await awaitAnswer(readRecord(`${branchCollection("orders").path}/${orderId}`));
  return order && { ...order, id: orderId };
}
