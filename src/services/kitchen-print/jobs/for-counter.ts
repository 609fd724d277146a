import { doc } from "firebase/firestore";
import { currentTime } from "../../../base/clock";
import { createSignal } from "../../../base/signal";
import { readJson, writeJson } from "../../../base/store";
import { messageOf, recordOf, textOf, wordOf } from "../../../base/text";
import { HOUR, MINUTE, readTime, SECOND } from "../../../base/time";
import { branchCollection } from "../../cloud/branch";
import { readRecord } from "../../cloud/records";
import { getStoredDeviceId } from "../../devices/binding";
import { followOtherComputer, isOtherComputer, otherComputerChanged } from "../../devices/other-computer";
import { branchKey } from "../../identity/branch-key";
import { getDisplayNumber } from "../../orders/rules/numbers";
import { printByContext } from "../../printing/print";
import { hasNoWayToPrinter, mayHavePrinted } from "../../printing/rules/result";
import { findOwnBindings, followOwnBindings, ownBindingsChanged, printCloudJob } from "../bindings";
import { notePrintService } from "../counters";
import {
  areKitchenPrintersKnown,
  followKitchenPrinters,
  getKitchenPrinters,
  kitchenPrintersChanged,
} from "../printers";
import { kv2PrinterIdFromJob, printsAny } from "../rules/bindings";
import { ageOf, isKv2CloudPrintJob, isPanelRoutedJob, normalizeRouteId, waitsForTill } from "../rules/job";
import { canPrint, canTakeOver, isWithoutStation, offSince, printsUnasked } from "../rules/who-prints";
import { BROKEN_OFF, consumeJobs } from "./consumer";
import { counterFinder, type FindCounter } from "./counter-finder";
import { followOpenJobs, type Job, MOST_FAILED } from "./open-jobs";
import { tellCloud } from "./tell-cloud";
import { wasTriedSince } from "./tried-again";

/** By then the till that was asked for a ticket has begun with it, if it can. */
const SOON = 10 * SECOND;

export interface TicketTrouble {
  jobId: string;
  /** The order's number, as the kitchen knows it. */
  order: string;
  orderId?: string;
  /** What the ticket tells its station of the order. */
  kind?: "first" | "more" | "taken back";
  /** The id of the printer that was asked for it. */
  printer?: string;
  /** For whoever stands at the counter: why the kitchen lacks the ticket, and what to do. */
  sentence: string;
  /** It may have come out, and somebody has to look before it is printed again. */
  isInDoubt?: boolean;
  /** Set where this device can print the ticket. */
  printAgain?: (isWanted?: boolean) => Promise<void>;
  /** The ticket was for this device. Of all others the next start hears from the cloud, if they are still missing then. */
  isOwn?: boolean;
}

/** Tells of tickets that are missing. Without a sentence, the ticket of that job is no longer. */
export const ticketTroubles = createSignal<TicketTrouble | { jobId: string; sentence?: undefined }>();

/** The counter prints the kitchen's tickets, and every counter says when one is missing. */
export function startPanelPrintJobs(branch: string): () => void {
  const endings = [followKitchenPrinters(branch)];
  const deviceId = getStoredDeviceId();
  /** The troubles that stand on the screen, by the tickets' jobs. */
  const told = new Map<string, TicketTrouble>();
  const tell = (trouble: TicketTrouble) => {
    told.set(trouble.jobId, trouble);
    ticketTroubles.emit(trouble);
  };
  let lookAgain = () => {};
  const { findCounter, findAsked } = counterFinder(branch, () => lookAgain());
  let isSeenTo = (_: Job) => false;
  let isAboutToPrint = (_: Job) => false;
  let findPrintAgain: OwnJobs["findPrintAgain"] = () => undefined;
  // somebody's own browser is no device of the branch, and has no printers either
  if (deviceId !== "") {
    const isPrintedHere = (job: Job) =>
      !isPanelRoutedJob(job) &&
      (areKitchenPrintersKnown() || !isKv2CloudPrintJob(job)) &&
      canPrint(job, getKitchenPrinters(), findOwnBindings());
    /** The other computer that is this device now has its printers: this one takes what is left lying there. */
    const isLeftLying = (job: Job) => ageOf(job, currentTime()) > MINUTE;
    const isSetUp = () => findOwnBindings()?.bindings.length !== 0;
    /** Whoever was asked is off, no till any more, or prints the station no more, and somebody has ticked the station here. */
    const isLeftToThis = (job: Job) => {
      const age = ageOf(job, currentTime());
      if (job.status !== "pending" || !isSetUp() || age < SOON || age > HOUR) return false;
      const isHere = findCounter(job)?.id === deviceId;
      const asked = findAsked(job);
      const isAtWork = asked?.isTill && !asked.isOff;
      return isHere && !(isAtWork && printsUnasked(job, getKitchenPrinters(), asked.bindings));
    };
    const isForThis = (job: Job) =>
      textOf(job.targetDeviceId) === deviceId ||
      (printsUnasked(job, getKitchenPrinters(), findOwnBindings()) &&
        // a till that nobody has set up may be a tablet without any way to a printer
        ((waitsForTill(job, currentTime()) && (isSetUp() || findCounter(job)?.id === deviceId)) ||
          isLeftToThis(job)));
    const takes = (job: Job) =>
      isForThis(job) && isPrintedHere(job) && (isOtherComputer() === false || isLeftLying(job));
    /** No other till has begun with the ticket, or one that has gone off for good: after a start it would have said so. */
    const isLeftElsewhere = (job: Job) =>
      (job.status === "pending" || currentTime() - (readTime(job.claimedAt) ?? 0) > 2 * MINUTE) &&
      !isForThis(job) &&
      canTakeOver(job, getKitchenPrinters(), findOwnBindings());
    const isHere = (job: Job) => (findCounter(job)?.id ?? textOf(job.targetDeviceId)) === deviceId;
    const consumer = consumeJobs({
      deviceId,
      isPrinting: () => printsAny(findOwnBindings()),
      takes,
      print: async (order, job) => {
        if (isKv2CloudPrintJob(job) && getKitchenPrinters().length > 0) return printCloudJob(order, job);
        const isTicket = wordOf(job.kind) === "kitchen_ticket";
        const route = normalizeRouteId(job.profileId, isTicket ? "kitchen" : "panel");
        const forceKitchenTicket = isTicket && route !== "kitchen";
        const shared = await printByContext(route, order, { forceKitchenTicket, skipDeviceOverride: true });
        if (shared.success || !shared.error.startsWith("Printer disabled")) return shared;
        // where the branch shares no receipt printer, this counter may have one of its own
        return printByContext(route, order, { forceKitchenTicket });
      },
      printed: markPrinted,
      failed: (job, help, error) =>
        tell({
          ...troubleOf(job, help ?? failureText(job, error), printAgainOf(job)),
          isInDoubt: mayBeOut({ error, result: { help } }),
        }),
    });
    const printAgainOf = (job: Job) => (isWanted?: boolean) => consumer.printAgain(job, isWanted);
    /** Another till was to print it when that was said. */
    const isToldWithoutHelp = ({ id }: Job) => told.has(id) && !told.get(id)?.printAgain;
    lookAgain = consumer.look;
    isSeenTo = (job) =>
      consumer.hasPrinted(job) && (job.status !== "error" || (isHere(job) && !isToldWithoutHelp(job)));
    isAboutToPrint = takes;
    findPrintAgain = (job) =>
      consumer.isAtWork() &&
      isPrintedHere(job) &&
      (job.status === "error" ? isHere(job) : isLeftElsewhere(job))
        ? printAgainOf(job)
        : undefined;
    endings.push(
      consumer.end,
      notePrintService(),
      followOwnBindings(),
      followOtherComputer(),
      otherComputerChanged.listen(consumer.look),
      kitchenPrintersChanged.listen(consumer.look),
      ownBindingsChanged.listen(consumer.look),
    );
  }
  endings.push(watchMissingTickets({ told, tell, findCounter, isSeenTo, isAboutToPrint, findPrintAgain }));
  return () => {
    for (const end of endings) end();
  };
}

const LOOK = "Look whether it came out";

const troubleOf = (job: Job, sentence: string, printAgain: TicketTrouble["printAgain"]): TicketTrouble => ({
  jobId: job.id,
  order: numberOf(job),
  orderId: job.orderId,
  kind: kindOf(job),
  printer: kv2PrinterIdFromJob(job),
  sentence,
  ...(printAgain && { printAgain, isOwn: textOf(job.targetDeviceId) === getStoredDeviceId() }),
});

function kindOf({ orderPayload }: Job): TicketTrouble["kind"] {
  if (orderPayload?.type === "cancel_after_kitchen") return "taken back";
  return orderPayload?.__kitchenAddition ? "more" : "first";
}

/** The order's number as it stands on the ticket and on the board. */
const numberOf = ({ orderNumber, orderPayload, orderId: id }: Job) =>
  getDisplayNumber({ id, ...(orderNumber && { orderNumber }), ...orderPayload });

function printerOf(job: Job): string {
  if (isPanelRoutedJob(job)) return "The kitchen's printer";
  const id = kv2PrinterIdFromJob(job);
  return getKitchenPrinters().find((printer) => printer.id === id)?.name ?? (id || job.profileId);
}

const failureText = (job: Job, error: string) =>
  `${printerOf(job)} has not printed its ticket. ${error.replace(/\.?$/, ".")} ${LOOK}, and print it again if not.`;

/** Of a ticket that failed without advice nobody knows what became of it. */
const mayBeOut = ({ error = "", result }: Pick<Job, "error" | "result">) =>
  mayHavePrinted({ error }) || textOf(recordOf(result).help) === "";

/** The ticket failed at another computer, which has no way to its printer. Two can be the same till. */
const hasNoPrinter = ({ status, error, claimedByDeviceId }: Job) =>
  status === "error" &&
  (textOf(claimedByDeviceId) !== getStoredDeviceId() || isOtherComputer() === true) &&
  hasNoWayToPrinter({ error });

/** The kitchen asked this till for the ticket, and somebody has set the till up without its printer. */
function isLeftAlone(job: Job): boolean {
  const own = findOwnBindings();
  const isOwn = getStoredDeviceId() !== "" && textOf(job.targetDeviceId) === getStoredDeviceId();
  return isOwn && own !== undefined && !canPrint(job, getKitchenPrinters(), own);
}

/** What this window knows of a job by itself. */
interface OwnJobs {
  told: Map<string, TicketTrouble>;
  tell: (trouble: TicketTrouble) => void;
  findCounter: FindCounter;
  /** The ticket came out here, or failed here, and that was told. */
  isSeenTo: (job: Job) => boolean;
  isAboutToPrint: (job: Job) => boolean;
  /** Prints a ticket that this window has not tried: it failed before, or another till has it and does not print it. */
  findPrintAgain: (job: Job) => TicketTrouble["printAgain"];
}

/**
 * After a minute every counter hears of a ticket that waits or has failed, whoever it is for: that device may be off, or
 * nobody may stand there. Of a receipt only the counter hears that has asked for it, where its guest stands.
 */
function watchMissingTickets({
  told,
  tell,
  findCounter,
  isSeenTo,
  isAboutToPrint,
  findPrintAgain,
}: OwnJobs): () => void {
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
  const sentenceOf = (job: Job, canPrint: boolean) => {
    if (job.status === "error") {
      const help = wasTriedSince(job)
        ? failureText(job, BROKEN_OFF)
        : textOf(recordOf(job.result).help) || failureText(job, textOf(job.error));
      // "Print again" stands at another counter; for a receipt it is the board's own button
      return canPrint || isPanelRoutedJob(job)
        ? help
        : help.replace(
            /(try again|print it again)(?=[^.]*\.$)/,
            () => `tap Print again at ${findCounter(job)?.name ?? "the counter that prints it"}`,
          );
    }
    if (isPanelRoutedJob(job))
      return "The receipt that the kitchen is to print is still waiting. See whether the kitchen's device is on and online.";
    if (isWithoutStation(job, getKitchenPrinters()))
      return "The printer for this ticket was deleted, and no other takes its dishes. Tell the kitchen, and tick their group at a printer in Settings, Printer Setup.";
    if (isLeftAlone(job)) {
      return `The ticket for ${printerOf(job)} is for this till, which does not print it. Tick it in Settings, Printer Setup, under "Device printers".`;
    }
    if (waitsForTill(job, currentTime()) && !isAboutToPrint(job) && !findCounter(job)) {
      const place = `No counter prints ${printerOf(job)}. Tick it in Settings, Printer Setup, under "Device printers".`;
      return canPrint ? `${place} Until then its tickets can be printed here.` : `${place} Tell the kitchen.`;
    }
    if (canPrint && job.status === "printing")
      return `The ticket for ${printerOf(job)} was in hand at another till, which may have gone off. ${LOOK}, and print it again if not.`;
    if (canPrint)
      return "Kitchen tickets still wait at another till, which may be off. They can be printed here.";
    if (isAboutToPrint(job))
      return `The ticket for ${printerOf(job)} is late. This till is about to print it.`;
    const counter = findCounter(job);
    if (counter?.isOff)
      return `The ticket for ${printerOf(job)} waits for ${offSince(counter, currentTime())}. Tell the kitchen. To print it here, plug ${printerOf(job)} in and tick it in Settings, Printer Setup, under "Device printers".`;
    return `The ticket for ${printerOf(job)} is still waiting. Tell the kitchen, and see whether ${counter?.name ?? "the device that prints it"} is on and online.`;
  };
  /** Tickets that failed where the station's printer stood before. Somebody has plugged it in here, and they follow it once. */
  const movedHere = new Set<string>();
  const look = () => {
    const news = jobs.flatMap((job) => {
      const age = ageOf(job, currentTime());
      const isNobodys =
        (job.isForAnyTill && !job.targetDeviceId) || isWithoutStation(job, getKitchenPrinters());
      const isHistory = (job.status === "error" || isNobodys) && age > HOUR;
      const isElsewhere = isPanelRoutedJob(job) && textOf(job.requestedByDeviceId) !== getStoredDeviceId();
      if (isElsewhere || repeated.has(job.id) || isHistory || isSeenTo(job)) return [];
      // of older ones the cooks have heard in another way
      const isFollowing = hasNoPrinter(job) && age < 10 * MINUTE && !movedHere.has(job.id);
      const printHere = isFollowing ? findPrintAgain(job) : undefined;
      if (printHere) {
        movedHere.add(job.id);
        printHere().catch(() => movedHere.delete(job.id));
        return [];
      }
      // asked now, the cloud has said after a minute who is to print the ticket
      if (age > MINUTE / 2) findCounter(job);
      if (age < MINUTE) return [];
      const printAgain = findPrintAgain(job);
      const sentence = sentenceOf(job, printAgain !== undefined);
      const before = told.get(job.id);
      // right after a start nobody knows yet what this counter prints
      const isKnown = before?.sentence === sentence && !before.printAgain === !printAgain;
      const isInDoubt =
        job.status === "error"
          ? wasTriedSince(job) || mayBeOut(job)
          : job.status === "printing" && !!printAgain;
      return isKnown ? [] : [{ ...troubleOf(job, sentence, printAgain), isInDoubt }];
    });
    // the last warning covers the others: it is one that somebody can do something about
    const canHelp = ({ printAgain }: TicketTrouble) => Number(printAgain !== undefined);
    for (const trouble of news.sort((one, other) => canHelp(one) - canHelp(other))) tell(trouble);
  };
  const takeBack = async (jobId: string) => {
    const job = await readRecord(`${branchCollection("printJobs").path}/${jobId}`).catch(() => undefined);
    if (job?.status === "done" && told.delete(jobId)) ticketTroubles.emit({ jobId });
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
