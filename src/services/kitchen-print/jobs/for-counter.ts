import { doc } from "firebase/firestore";
import { currentTime, wasClockMoved } from "../../../base/clock";
import { createSignal } from "../../../base/signal";
import { readJson, writeJson } from "../../../base/store";
import { messageOf, textOf, wordOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { branchCollection } from "../../cloud/branch";
import { readRecord } from "../../cloud/records";
import { getStoredDeviceId } from "../../devices/binding";
import { noteLeftTicket } from "../../devices/heartbeat";
import { followOtherComputer, isOtherComputer, otherComputerChanged } from "../../devices/other-computer";
import { branchKey } from "../../identity/branch-key";
import { getDisplayNumber } from "../../orders/rules/numbers";
import { printByContext } from "../../printing/print";
import type { PrintedOrder } from "../../printing/rules/order";
import type { PrintResult } from "../../printing/rules/result";
import { findOwnBindings, followOwnBindings, ownBindingsChanged, printCloudJob } from "../bindings";
import { notePrintService } from "../counters";
import type { TicketResult } from "../print";
import {
  areKitchenPrintersKnown,
  followKitchenPrinters,
  getKitchenPrinters,
  kitchenPrintersChanged,
} from "../printers";
import { kv2PrinterIdFromJob, printsAny } from "../rules/bindings";
import { ageOf, isDone, isKv2CloudPrintJob, isPanelRoutedJob, routeOf } from "../rules/job";
import { failureText, printerName, ticketSentence } from "../rules/ticket-sentences";
import { concernsOthers, isLeft, type Known, mayBeOut, type Till, ticketState } from "../rules/ticket-state";
import { type BranchTills, createBranchTills } from "./branch-tills";
import { BROKEN_OFF, type Consumer, consumeJobs, inDoubt } from "./consumer";
import { followOpenJobs, type Job, MOST_FAILED } from "./open-jobs";
import { tellCloud } from "./tell-cloud";
import { wasTriedSince } from "./tried-again";

export interface TicketTrouble {
  jobId: string;
  /** The order's number, as the kitchen knows it. */
  order: string;
  orderId?: string;
  /** What the ticket tells its station of the order. */
  kind?: "first" | "more" | "taken back";
  /** The id of the printer that was asked for it. */
  printer?: string;
  askedAt?: number;
  /** For whoever stands at the counter: why the kitchen lacks the ticket, and what to do. */
  sentence: string;
  /** It may have come out, and somebody has to look before it is printed again. */
  isInDoubt?: boolean;
  /** Names the try that a till has begun with, and not said how it ended. */
  claimId?: string | undefined;
  /** Set where this device can print the ticket. */
  printAgain?: (isWanted?: boolean) => Promise<void>;
  /** The ticket was for this device. Of all others the next start hears from the cloud, if they are still missing then. */
  isOwn?: boolean;
}

/** Tells of tickets that are missing. Without a sentence, the ticket of that job is no longer. */
export const ticketTroubles = createSignal<TicketTrouble | { jobId: string; sentence?: undefined }>();

/** The counter prints the kitchen's tickets, and every counter says when one is missing. */
export function startPanelPrintJobs(branch: string): () => void {
  const tills = createBranchTills(branch);
  const told: Told = new Map();
  // somebody's own browser is no device of the branch, and has no printers either
  const printing = getStoredDeviceId() === "" ? undefined : printTickets(tills, told);
  const endings = [followKitchenPrinters(branch), watchMissingTickets(tills, told, printing)];
  return () => {
    printing?.end();
    for (const end of endings) end();
  };
}

/** The troubles that stand on the screen, by the tickets' jobs. */
type Told = Map<string, TicketTrouble>;

function tell(told: Told, trouble: TicketTrouble): void {
  told.set(trouble.jobId, trouble);
  ticketTroubles.emit(trouble);
}

function tillFor(job: Job, tills: BranchTills, isAtWork = false): Till {
  const now = currentTime();
  return {
    id: getStoredDeviceId(),
    isAtWork,
    isOtherComputer: isOtherComputer(),
    own: findOwnBindings(),
    printers: areKitchenPrintersKnown() ? getKitchenPrinters() : undefined,
    counters: concernsOthers(job, now) ? tills.find() : [],
    now,
    isTimeKnown: !wasClockMoved(),
  };
}

function printTickets(tills: BranchTills, told: Told): Consumer {
  const consumer = consumeJobs({
    deviceId: getStoredDeviceId(),
    isPrinting: () => printsAny(findOwnBindings()),
    stateOf: (job, known) => ticketState(job, tillFor(job, tills), known).kind,
    print(order, job) {
      // should it fail, "Print again" is to stand here, and not at a till that is off
      if (isLeft(job, tillFor(job, tills)))
        void noteLeftTicket(textOf(job.targetDeviceId)).then(tills.askAnew);
      return printTicket(order, job);
    },
    printed: markPrinted,
    failed(job) {
      const sentence = failureText(job, printerName(job, getKitchenPrinters()));
      const printAgain = (isWanted?: boolean) => consumer.printAgain(job, isWanted);
      tell(told, { ...troubleOf(job, sentence, printAgain), isInDoubt: mayBeOut(job) });
    },
  });
  const news = [tills.changed, otherComputerChanged, kitchenPrintersChanged, ownBindingsChanged];
  const endings = [
    consumer.end,
    notePrintService(),
    followOwnBindings(),
    followOtherComputer(),
    ...news.map((signal) => signal.listen(consumer.look)),
  ];
  return {
    ...consumer,
    end() {
      for (const end of endings) end();
    },
  };
}

async function printTicket(order: PrintedOrder, job: Job): Promise<PrintResult | TicketResult> {
  if (isKv2CloudPrintJob(job) && getKitchenPrinters().length > 0) return printCloudJob(order, job);
  const route = routeOf(job);
  const forceKitchenTicket = wordOf(job.kind) === "kitchen_ticket" && route !== "kitchen";
  const shared = await printByContext(route, order, { forceKitchenTicket, skipDeviceOverride: true });
  if (shared.success || !shared.error.startsWith("Printer disabled")) return shared;
  // where the branch shares no receipt printer, this counter may have one of its own
  return printByContext(route, order, { forceKitchenTicket });
}

const troubleOf = (job: Job, sentence: string, printAgain: TicketTrouble["printAgain"]): TicketTrouble => ({
  jobId: job.id,
  order: numberOf(job),
  orderId: job.orderId,
  kind: kindOf(job),
  printer: kv2PrinterIdFromJob(job),
  askedAt: currentTime() - ageOf(job, currentTime()),
  sentence,
  claimId: job.status === "printing" ? job.claimId : undefined,
  ...(printAgain && { printAgain, isOwn: textOf(job.targetDeviceId) === getStoredDeviceId() }),
});

function kindOf({ orderPayload }: Job): TicketTrouble["kind"] {
  if (orderPayload?.type === "cancel_after_kitchen") return "taken back";
  return orderPayload?.__kitchenAddition ? "more" : "first";
}

/** The order's number as it stands on the ticket and on the board. */
const numberOf = ({ orderNumber, orderPayload, orderId: id }: Job) =>
  getDisplayNumber({ id, ...(orderNumber && { orderNumber }), ...orderPayload });

/**
 * After a minute every counter hears of a ticket that waits or has failed, whoever it is for: that device may be off, or
 * nobody may stand there. Of a receipt only the counter hears that has asked for it, where its guest stands.
 */
function watchMissingTickets(tills: BranchTills, told: Told, printing: Consumer | undefined): () => void {
  let jobs: readonly Job[] = [];
  /**
   * Tickets that stand on the screen and have left `jobs`, each with the time until which a failure is no last word: a device
   * hears of its own changes before the cloud does. Without an end, the cloud would be asked about every failure of the day
   * with each new ticket.
   */
  const gone = new Map<string, number>();
  /** Receipts that were asked for once more since. Nobody hears of their first try again, also after a reload. */
  const key = branchKey("ps:repeatedReceipts:v1");
  const repeated = new Set(readJson(key, (ids) => (Array.isArray(ids) ? ids.map(textOf) : undefined)));
  /** Tickets that have followed their printer to this till. */
  const followed = new Set<string>();
  const knownOf = (job: Job): Known => {
    const before = told.get(job.id);
    return {
      ...printing?.knownOf(job),
      isToldOfOther: before !== undefined && !before.printAgain,
      hasFollowed: followed.has(job.id),
    };
  };
  const look = () => {
    const now = currentTime();
    const news = jobs.flatMap((found) => {
      if (repeated.has(found.id)) return [];
      const isTriedSince = found.status === "error" && wasTriedSince(found);
      const job = isTriedSince ? inDoubt(found, BROKEN_OFF) : found;
      const state = ticketState(job, tillFor(job, tills, printing?.isAtWork()), knownOf(job));
      const printAgain = state.isOffered
        ? (isWanted?: boolean) => printing!.printAgain(found, isWanted)
        : undefined;
      if (state.kind === "follow") {
        followed.add(job.id);
        printAgain?.().catch(() => followed.delete(job.id));
        return [];
      }
      if (ageOf(job, now) < MINUTE) return [];
      const sentence = ticketSentence(job, state, { printers: getKitchenPrinters(), now });
      const before = told.get(job.id);
      const trouble = { ...troubleOf(job, sentence, printAgain), isInDoubt: state.kind === "mayBeOut" };
      // of each try somebody has to look anew
      const isSameTry = !trouble.isInDoubt || before?.claimId === trouble.claimId;
      // right after a start nobody knows yet what this counter prints
      const isKnown = before?.sentence === sentence && !before.printAgain === !printAgain && isSameTry;
      return sentence === "" || isKnown ? [] : [trouble];
    });
    // the last warning covers the others: it is one that somebody can do something about
    const canHelp = ({ printAgain }: TicketTrouble) => Number(printAgain !== undefined);
    for (const trouble of news.sort((one, other) => canHelp(one) - canHelp(other))) tell(told, trouble);
  };
  const takeBack = async (jobId: string) => {
    const job = await readRecord(`${branchCollection("printJobs").path}/${jobId}`).catch(() => undefined);
    if (job && isDone(job) && told.delete(jobId)) ticketTroubles.emit({ jobId });
    const isOver = job?.status === "error" && performance.now() > (gone.get(jobId) ?? 0);
    if (isOver || !told.has(jobId)) gone.delete(jobId);
  };
  const endFollowing = followOpenJobs(
    (found) => {
      for (const { id } of jobs) if (told.has(id)) gone.set(id, performance.now() + MINUTE);
      jobs = found;
      for (const { id } of jobs) gone.delete(id);
      const receipts = new Map<string, string>();
      for (const { id, orderId } of jobs.filter(isPanelRoutedJob)) {
        const before = receipts.get(orderId);
        if (before && !repeated.has(before)) writeJson(key, [...repeated.add(before)].slice(-MOST_FAILED));
        if (before && told.delete(before)) ticketTroubles.emit({ jobId: before });
        receipts.set(orderId, id);
      }
      for (const jobId of gone.keys()) void takeBack(jobId);
      look();
    },
    { isWatch: true },
  );
  const endings = [endFollowing, kitchenPrintersChanged.listen(look), ownBindingsChanged.listen(look)];
  const timer = setInterval(look, 10 * SECOND);
  return () => {
    for (const end of endings) end();
    clearInterval(timer);
  };
}

/** The orders that this till has marked as printed last: each such change is news for every screen of the branch. */
let marked: readonly string[] = [];

/**
 * Notes on the order that its ticket was printed, once for the tickets of all stations. Its time of change stays: reports date
 * part payments by it.
 */
function markPrinted({ orderId }: Job): void {
  if (textOf(orderId) === "" || marked.includes(orderId)) return;
  marked = [...marked.slice(-50), orderId];
  const order = doc(branchCollection("orders"), orderId);
  tellCloud(order, ({ serverTimestamp }) => ({ isPrinted: true, printedAt: serverTimestamp() })).catch(
    (error) => console.warn("[PANEL] Failed to save order isPrinted:", messageOf(error)),
  );
}
