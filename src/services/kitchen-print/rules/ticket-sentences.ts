/*
 * Turns the state of a ticket into the one text that a till shows for it, or into an empty string
 * where staff need not act. ticketSentence adds the printer's name and the time to the state and
 * picks a function by its kind. The table must have an entry for each kind, so a new kind does not
 * compile until it has a text. The advice for a failed ticket is worded for the till that prints
 * it, and failedSentence turns it to another counter where needed.
 */
import { textOf } from "../../../base/text";
import { kv2PrinterIdFromJob } from "./bindings";
import { helpOf, isPanelRoutedJob, type PrintJob, routeOf } from "./job";
import type { KitchenPrintV2Printer } from "./printers";
import type { TicketState, TicketStateKind } from "./ticket-state";
import { offSince } from "./who-prints";

/** What a till says of a ticket that is missing: why, and what to do. */

const LOOK = "Look whether it came out";
const TICK = 'Tick it in Settings, Printer Setup, under "Device printers".';

interface Missing extends TicketState {
  job: PrintJob;
  /** The name of its printer. */
  printer: string;
  /**
   * Only elsewhereSentence reads it, and hands it to offSince.
   */
  now: number;
}

const late = ({ printer }: Missing) => `The ticket for ${printer} is late. This till is about to print it.`;
const nothing = () => "";

const SENTENCES: Record<TicketStateKind, (missing: Missing) => string> = {
  print: late,
  inHand: late,
  failed: failedSentence,
  // This kind comes both for a failed ticket and for one that another till has claimed and not
  // ended. Only the first has an error to quote.
  mayBeOut: (missing) =>
    missing.job.status === "error"
      ? failedSentence(missing)
      : `The ticket for ${missing.printer} was in hand at another till, which may have gone off. ${LOOK}, and print it again if not.`,
  elsewhere: elsewhereSentence,
  notTicked: ({ printer }) => `The ticket for ${printer} is for this till, which does not print it. ${TICK}`,
  nobodys: ({ printer, isOffered }) =>
    `No counter prints ${printer}. ${TICK} ${isOffered ? "Until then its tickets can be printed here." : "Tell the kitchen."}`,
  stationGone: () =>
    "The printer for this ticket was deleted, and no other takes its dishes. Tell the kitchen, and tick their group at a printer in Settings, Printer Setup.",
  receipt: () =>
    "The receipt that the kitchen is to print is still waiting. See whether the kitchen's device is on and online.",
  follow: nothing,
  tooOld: nothing,
  brokenOff: nothing,
  settled: nothing,
};

/** Empty where nobody has to hear of the ticket. */
export function ticketSentence(
  job: PrintJob,
  state: TicketState,
  { printers, now }: { printers: readonly KitchenPrintV2Printer[]; now: number },
): string {
  return SENTENCES[state.kind]({ ...state, job, printer: printerName(job, printers), now });
}

function elsewhereSentence({ job, printer, isOffered, counter, now }: Missing): string {
  if (isOffered)
    return "Kitchen tickets still wait at another till, which may be off. They can be printed here.";
  // A ticket that was claimed has the status "printing" and gets the last sentence, even when its
  // till is off: that till may have begun with it.
  if (job.status === "pending" && counter?.isOff)
    return `The ticket for ${printer} waits for ${offSince(counter, now)}. Tell the kitchen. To print it here, plug ${printer} in and tick it in Settings, Printer Setup, under "Device printers".`;
  return `The ticket for ${printer} is still waiting. Tell the kitchen, and see whether ${counter?.name ?? "the device that prints it"} is on and online.`;
}

function failedSentence({ job, printer, isOffered, counter }: Missing): string {
  const help = failureText(job, printer);
  // "Print again" stands at another counter; for a receipt it is the board's own button
  if (isOffered || isPanelRoutedJob(job)) return help;
  const place = counter?.name ?? "the counter that prints it";
  // Only a phrase in the last sentence is replaced, as no full stop may follow it but the closing
  // one. "Put in a new roll, then try again." ends in "then tap Print again at Bar." A text
  // without the phrase or the closing stop stays as it is. The replacement is a function so that a
  // "$" in a counter's name is taken literally.
  return help.replace(/(try again|print it again)(?=[^.]*\.$)/, () => `tap Print again at ${place}`);
}

/** Why a ticket has failed, and what to do at the till that prints it. */
export const failureText = (job: PrintJob, printer: string) =>
  helpOf(job) ||
  `${printer} has not printed its ticket. ${textOf(job.error).replace(/\.?$/, ".")} ${LOOK}, and print it again if not.`;

export function printerName(job: PrintJob, printers: readonly KitchenPrintV2Printer[]): string {
  if (isPanelRoutedJob(job)) return "The kitchen's printer";
  const id = kv2PrinterIdFromJob(job);
  // A printer that is no longer in the list is called by its id, and a ticket without an id by its
  // route.
  return printers.find((printer) => printer.id === id)?.name ?? (id || routeOf(job));
}
