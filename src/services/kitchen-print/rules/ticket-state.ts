import { textOf } from "../../../base/text";
import { HOUR, MINUTE, readTime, SECOND } from "../../../base/time";
import { hasNoWayToPrinter, mayHavePrinted } from "../../printing/rules/result";
import type { PanelPrintV2DeviceConfig } from "./bindings";
import { ageOf, helpOf, isKv2CloudPrintJob, isPanelRoutedJob, type PrintJob, waitsForTill } from "./job";
import { nextStep, type OwnClaims } from "./next-step";
import { isInNetwork, type KitchenPrintV2Printer } from "./printers";
import {
  type Counter,
  canPrint,
  counterFor,
  isWithoutStation,
  printsUnasked,
  stationsFor,
  tillsThatPrint,
} from "./who-prints";

/** How a ticket stands at a till. What the till prints, says and offers to print again goes by this alone. */
export interface TicketState {
  kind: TicketStateKind;
  /** Somebody here can have it printed: "Print again". */
  isOffered: boolean;
  /** Who has it in hand, or else prints its station, where that is known. */
  counter?: Counter | undefined;
}

export type TicketStateKind =
  /** This till prints it now. */
  | "print"
  /** It failed at a computer without a way to the printer. This till has one, and prints it by itself. */
  | "follow"
  /** Nobody has printed it in time, and nobody is to cook it any more. */
  | "tooOld"
  /** This till went off with the ticket in hand, and has to say so. */
  | "brokenOff"
  /** Another window of this till has it. */
  | "inHand"
  /** It may have come out: somebody has to look before it is printed again. */
  | "mayBeOut"
  /** It has surely not come out. */
  | "failed"
  /** Another till is to print it. */
  | "elsewhere"
  /** This till was asked for it, and does not print its station. */
  | "notTicked"
  /** No till prints its station. */
  | "nobodys"
  /** Its printer was deleted, and no other one takes its dishes yet. */
  | "stationGone"
  /** A receipt that this till has asked the kitchen for. */
  | "receipt"
  /** There is nothing to do about it here, or staff have been told. */
  | "settled";

/** The till that looks at the ticket. */
export interface Till {
  /** Empty for somebody's own browser, which is no device of the branch and has no printers. */
  id: string;
  /** Whether it is this one of its windows that prints. */
  isAtWork: boolean;
  /** Whether another computer works as this till by now; nothing until the cloud has said so. */
  isOtherComputer: boolean | undefined;
  /** What it prints; nothing until that was read. */
  own: PanelPrintV2DeviceConfig | undefined;
  /** The kitchen's printers; nothing until the branch's settings were read. */
  printers: readonly KitchenPrintV2Printer[] | undefined;
  /** All tills of the branch; none until they were read. */
  counters: readonly Counter[];
  now: number;
  /** Somebody has set the clock, or the device has slept: for some seconds no ticket is known to be old. */
  isTimeKnown: boolean;
}

/** What the window knows of the ticket by itself, before the cloud does. */
export interface Known extends OwnClaims {
  /**
   * "wanted" once somebody has seen to its printer, "out" from when it goes there. One that has "failed" nobody else has:
   * another try needs no cloud. Of one that the till had "left" half done when it went off, the cloud has still to hear.
   */
  paper?: "wanted" | "out" | "failed" | "left";
  /** Staff have read here that another till is to print it. */
  isToldOfOther?: boolean;
  /** It has followed its printer to this till once. */
  hasFollowed?: boolean;
}

/** By then the till that was asked for a ticket has begun with it, if it can. */
const SOON = 10 * SECOND;
/**
 * One that has not even begun by then is off, whatever the cloud knows of it. Sooner it may have a long queue, and later staff
 * would be told of the ticket first.
 */
const LEFT_AFTER = 45 * SECOND;

/** Whether the other tills matter for a ticket. Most come out at once, and nobody has to ask. */
export const concernsOthers = (job: PrintJob, now: number) =>
  job.status === "error" ? ageOf(job, now) < HOUR : job.isForAnyTill === true || ageOf(job, now) > SOON;

/** Of the states that fit a ticket the first one holds. */
export function ticketState(job: PrintJob, till: Till, known: Known = {}): TicketState {
  const { id, own, printers = [], counters, now } = till;
  const { paper, isToldOfOther = false, hasFollowed = false } = known;
  const counter = counterFor(job, printers, tillsFor(job, counters));
  const age = ageOf(job, now);
  // where a till went off in the middle of a ticket, only the next ones go to another
  const isInHand = job.status === "printing";
  const named = isInHand ? counters.find((each) => each.id === job.claimedByDeviceId) : counter;
  const be = (kind: TicketStateKind, isOffered = false): TicketState => ({
    kind,
    isOffered,
    counter: named,
  });
  const isAnothersReceipt = isPanelRoutedJob(job) && textOf(job.requestedByDeviceId) !== id;

  if (job.status === "error") {
    const isHere = (counter?.id ?? textOf(job.targetDeviceId)) === id;
    const isTold = paper !== undefined && isHere && !isToldOfOther;
    if (isAnothersReceipt || isTold || age > HOUR) return be("settled");
    const isOffered = till.isAtWork && isHere && reachesPrinter(job, till);
    const isOfOther = textOf(job.claimedByDeviceId) !== id || till.isOtherComputer === true;
    // of older ones the cooks have heard in another way
    const canFollow = isOffered && isOfOther && !hasFollowed && age < 10 * MINUTE;
    if (canFollow && hasNoWayToPrinter(job)) return be("follow", true);
    return be(mayBeOut(job) ? "mayBeOut" : "failed", isOffered);
  }

  if (paper !== undefined && paper !== "left") return be("settled");
  const isForThis = isToPrint(job, till, counter);
  // the other computer that works as this till has its printers: this one takes what is left lying there
  const isFree = till.isOtherComputer === false || age > MINUTE;
  const isMine = isForThis && isFree && reachesPrinter(job, till);
  const step = nextStep(job, { ...till, ...known, isMine });
  if (step) return be(step);
  const isStationGone = isWithoutStation(job, printers);
  const isNobodys = isStationGone || (job.isForAnyTill && !job.targetDeviceId);
  if (isAnothersReceipt || paper === "left" || (isNobodys && age > HOUR)) return be("settled");
  if (isPanelRoutedJob(job)) return be("receipt");
  if (isStationGone) return be("stationGone");
  if (isMine) return be("inHand");
  if (isForThis && own && !canPrint(job, printers, own)) return be("notTicked");
  const isOffered =
    till.isAtWork && !isForThis && reachesPrinter(job, till) && canTakeOver(job, till, counter);
  if (waitsForTill(job, now) && !counter) return be("nobodys", isOffered);
  return be(isOffered && job.status === "printing" ? "mayBeOut" : "elsewhere", isOffered);
}

/**
 * The tills, of which only those that can print count as on for a ticket that found no print service: a tablet that has taken
 * the name of a computer is asked for all that was ticked there.
 */
function tillsFor(job: PrintJob, counters: readonly Counter[]): readonly Counter[] {
  if (job.status !== "error" || !hasNoWayToPrinter(job)) return counters;
  const able = tillsThatPrint(counters.filter(({ isTill }) => isTill));
  return counters.map((each) => (able.includes(each) ? each : { ...each, isOff: true }));
}

/** Of a ticket that failed without advice nobody knows what became of it. */
export const mayBeOut = ({ error, result }: Pick<PrintJob, "error" | "result">) =>
  mayHavePrinted({ error }) || helpOf({ result }) === "";

/** As soon as the till knows what the kitchen has and what it prints of that itself. */
const reachesPrinter = (job: PrintJob, { id, own, printers }: Till) =>
  id !== "" &&
  !isPanelRoutedJob(job) &&
  (printers !== undefined || !isKv2CloudPrintJob(job)) &&
  canPrint(job, printers ?? [], own);

/** Whether the ticket is this till's: it was asked for it, nobody was, or whoever was is off or prints the station no more. */
function isToPrint(job: PrintJob, till: Till, counter: Counter | undefined): boolean {
  const { id, own, printers = [], counters, now } = till;
  if (id !== "" && textOf(job.targetDeviceId) === id) return true;
  if (job.status !== "pending") return false;
  const isUnasked = printsUnasked(job, printers, own);
  const isTicked = own?.bindings.length !== 0;
  const isHere = counter?.id === id;
  // a till that nobody has set up may be a tablet without any way to a printer
  if (waitsForTill(job, now)) return isUnasked && (isTicked || isHere);
  const age = ageOf(job, now);
  if (age < SOON || age > HOUR) return false;
  const asked = counters.find((each) => each.id === job.targetDeviceId);
  const isAtWork = asked?.isTill && !asked.isOff && printsUnasked(job, printers, asked.bindings);
  return (isUnasked && isTicked && isHere && !isAtWork) || takesOver(job, till);
}

/** Whether this till is to print what another one has left lying, and surely can. */
function takesOver(job: PrintJob, { id, own, printers = [], counters, now, isTimeKnown }: Till): boolean {
  const age = ageOf(job, now);
  const here = counters.find((each) => each.id === id && each.isTill);
  if (!here || !isTimeKnown || age < LEFT_AFTER) return false;
  const left = counters.map((each) => (each.id === job.targetDeviceId ? { ...each, isOff: true } : each));
  // at the end of a shift the next one may have been switched off, too
  const isNext = age >= LEFT_AFTER + 5 * SECOND || counterFor(job, printers, left)?.id === id;
  return (
    isNext &&
    stationsFor(job, printers).every(
      (station) => isTickedIn(own, station.id) || (here.hasPrintService === true && isInNetwork(station)),
    )
  );
}

/** Whether another till was asked for a ticket that it can print, and has left it lying. */
export function isLeft(job: PrintJob, { id, printers = [], counters, now }: Till): boolean {
  const asked = counters.find((each) => each.id === job.targetDeviceId && each.id !== id);
  const isWaiting = job.status === "pending" && ageOf(job, now) >= LEFT_AFTER;
  return isWaiting && canPrint(job, printers, asked?.bindings);
}

const isTickedIn = (own: PanelPrintV2DeviceConfig | undefined, printerId: string) =>
  own?.bindings.some((each) => each.enabled && each.printerId === printerId) === true;

/**
 * Whether a till can print a ticket that another one was asked for. For a printer with a cable it has to be ticked there, or it is
 * the successor of a till that has died, and gets the next tickets.
 */
function canTakeOver(job: PrintJob, till: Till, counter: Counter | undefined): boolean {
  const { id, own, printers = [], counters, now } = till;
  // another one has begun with it. After a start it would have said that it went off
  const isInHand = job.status === "printing" && now - (readTime(job.claimedAt) ?? 0) <= 2 * MINUTE;
  const tills = counters.filter((each) => each.isTill || each.id === id);
  const isProven = tills.length === 0 || tillsThatPrint(tills).some((each) => each.id === id);
  const isSuccessor = counter?.id === id && counter.hasPrintService === true;
  return (
    !isInHand &&
    (isSuccessor ||
      stationsFor(job, printers).every(
        (station) => isTickedIn(own, station.id) || (isProven && isInNetwork(station)),
      ))
  );
}
