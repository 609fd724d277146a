import { currentTime, wasClockMoved } from "../../base/clock";
import { readJson, writeJson } from "../../base/store";
import { messageOf, textOf } from "../../base/text";
import { SECOND } from "../../base/time";
import { branchCollection } from "../cloud/branch";
import { readRecord } from "../cloud/records";
import { describeDevice } from "../devices/binding";
import { isOtherComputer, otherComputerChanged } from "../devices/other-computer";
import { branchKey } from "../identity/branch-key";
import { startPanelPrintJobs, type TicketTrouble, ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { isDone } from "../kitchen-print/rules/job";
import { isTooOldToCook } from "../kitchen-print/rules/next-step";
import { installKitchenPrint } from "../kitchen-print/window";
import { isCancelled } from "../orders/rules/state";
import { showPanelFriendlyMessage } from "./notices/messages";
import { endWarnings, namesInWarnings, showPanelWarningBanner } from "./notices/warning-banner";
import { findOrder } from "./orders";
import { watchKitchen } from "./silent-kitchen";

const MOST_SEEN = 50;

/**
 * This counter prints what the kitchen asks it for. A ticket that is missing must stay in view. `inWordsFor` is for a screen
 * that has other settings than the board.
 */
export function startPrintJobs(branch: string, inWordsFor = (sentence: string) => sentence): void {
  installKitchenPrint();
  /** By what is wrong, the tickets that it holds up: a printer without paper holds up many. */
  const troubles = new Map<string, { tickets: Map<string, TicketTrouble>; takeAway: () => void }>();
  /** Where somebody has to look first, each order has a notice with a button of its own: the others may be out. */
  const keyOf = ({ sentence, isInDoubt, orderId }: TicketTrouble) =>
    isInDoubt ? `${sentence} ${orderId}` : sentence;
  /** Tickets, and tries of them, of which somebody has looked whether they came out. The cloud still has them as failed. */
  const seenKey = branchKey("ps:ticketsSeenTo:v1");
  const seen = new Set(readJson(seenKey, (ids) => (Array.isArray(ids) ? ids.map(textOf) : undefined)));
  const storeSeen = () => writeJson(seenKey, [...seen].slice(-MOST_SEEN));
  /** By first ticket that has surely not come out, its cancelled order and printer: nobody there has to take anything back. */
  const unheard = new Map<string, string>();
  const placeOf = ({ orderId, printer }: TicketTrouble) => `${orderId} ${printer}`;
  const noteUnheard = (ticket: TicketTrouble) => {
    if (ticket.kind === "first" && !ticket.isInDoubt) unheard.set(ticket.jobId, placeOf(ticket));
  };
  const show = (key: string, tickets: Map<string, TicketTrouble>) => {
    troubles.get(key)?.takeAway();
    troubles.delete(key);
    const inOrder = new Intl.Collator("en", { numeric: true }).compare;
    const [first] = tickets.values();
    if (!first) return;
    const sentence = inWordsFor(first.sentence);
    const orders = [...tickets.values()].map(({ order }) => order);
    const numbers = [...new Set(orders)].sort(inOrder).map((number) => `#${number}`);
    // of a long line the end is cut off
    const text =
      numbers.length === 1 ? `Order ${numbers[0]}: ${sentence}` : `${sentence} Orders ${numbers.join(", ")}`;
    const canPrint = canPrintAny(tickets);
    const takeAway = showPanelWarningBanner(text, {
      persist: [...tickets.values()].some(({ isOwn }) => isOwn),
      about: { trouble: "ticket missing", names: [...tickets.keys()] },
      // only the notice on top has its button
      isLast: !canPrint && [...troubles.values()].some((other) => canPrintAny(other.tickets)),
      dismissed() {
        troubles.delete(key);
        const inDoubt = [...tickets.values()].filter((ticket) => ticket.isInDoubt);
        for (const { jobId, claimId } of inDoubt) for (const id of [jobId, claimId]) if (id) seen.add(id);
        storeSeen();
        // where it came out, the other tills need not tell of it any more. They do of one that another till was asked for
        for (const { isOwn, printAgain } of inDoubt) if (isOwn) void printAgain?.(false);
      },
      action: canPrint ? { label: "Print again", work: () => printAgain(key) } : undefined,
    });
    troubles.set(key, { tickets, takeAway });
  };
  const add = (trouble: TicketTrouble) => {
    const tickets = troubles.get(keyOf(trouble))?.tickets ?? new Map<string, TicketTrouble>();
    show(keyOf(trouble), tickets.set(trouble.jobId, trouble));
  };
  /** What is of last night leaves its notice: it would be cooked in the morning. */
  const endOld = () => {
    // somebody has set the clock, or the device has slept: for some seconds no ticket is known to be old
    if (wasClockMoved()) return;
    for (const [key, { tickets }] of troubles) {
      const left = [...tickets].filter(([, ticket]) => !isOld(ticket));
      if (left.length < tickets.size) show(key, new Map(left));
    }
    endWarnings("ticket missing", ({ at }) => isTooOldToCook(at, currentTime()));
  };
  /** What was told before this start may have come out since, here or at another till: the cooks would make it twice. */
  const endPrinted = async () => {
    const isTold = (jobId: string) => [...troubles.values()].some(({ tickets }) => tickets.has(jobId));
    const left = namesInWarnings("ticket missing").filter((jobId) => !isTold(jobId));
    const jobs = await Promise.all(
      left.map((jobId) => readRecord(`${branchCollection("printJobs").path}/${jobId}`)),
    );
    const printed = left.filter((_, at) => isDone(jobs[at] ?? {}));
    endWarnings("ticket missing", ({ names }) => names.every((jobId) => printed.includes(jobId)));
  };
  /** Those that do not come out this time either are told again. */
  const printAgain = (key: string) => {
    const all = [...(troubles.get(key)?.tickets ?? [])];
    for (const { order } of all.map(([, ticket]) => ticket).filter(isOld))
      showPanelFriendlyMessage(`Order #${order} is of last night: its ticket is not printed.`);
    const tickets = all.filter(([, ticket]) => !isOld(ticket));
    // whoever taps has looked anew, and the next doubt is another one
    for (const [jobId] of tickets) if (seen.delete(jobId)) storeSeen();
    // those of other counters are still missing
    show(key, new Map(all.filter(([, ticket]) => !ticket.printAgain || isOld(ticket))));
    endOld();
    for (const [, ticket] of tickets) if (isForNobody(ticket)) noteUnheard(ticket);
    const unheardPlaces = new Set(unheard.values());
    for (const [, ticket] of tickets) {
      const isGone = isForNobody(ticket);
      if (isGone)
        showPanelFriendlyMessage(`Order #${ticket.order} was cancelled: its ticket is not printed.`);
      const isWanted = !isGone && !(ticket.kind === "taken back" && unheardPlaces.has(placeOf(ticket)));
      ticket.printAgain?.(isWanted).catch((error) => {
        add(ticket);
        showPanelFriendlyMessage(`The ticket was not printed. ${messageOf(error)}`, "error");
      });
    }
  };
  ticketTroubles.listen((trouble) => {
    for (const [key, { tickets }] of troubles) if (tickets.delete(trouble.jobId)) show(key, tickets);
    unheard.delete(trouble.jobId);
    // it was tried again since, and the next doubt is another one. A window that prints nothing has no doubts of the same try
    const isNews = trouble.sentence !== undefined && !trouble.isInDoubt && !seen.has(trouble.claimId ?? "");
    if (isNews && seen.delete(trouble.jobId)) storeSeen();
    // this till may have been off while it was tried again
    if (trouble.sentence === undefined || (trouble.isInDoubt && seen.has(trouble.claimId ?? trouble.jobId)))
      return;
    if (!isForNobody(trouble)) add(trouble);
    else noteUnheard(trouble);
  });
  tellOfOtherComputer();
  startPanelPrintJobs(branch);
  endOld();
  const lookAtKitchen = watchKitchen();
  setInterval(() => {
    endOld();
    for (const look of [endPrinted, lookAtKitchen])
      look().catch((error) => console.warn("[KITCHEN]", messageOf(error)));
  }, 30 * SECOND);
}

const canPrintAny = (tickets: ReadonlyMap<string, TicketTrouble>) =>
  [...tickets.values()].some(({ printAgain }) => printAgain);

const isOld = ({ askedAt }: TicketTrouble) => askedAt !== undefined && isTooOldToCook(askedAt, currentTime());

/** A repaired computer goes on selling, and its tickets are no longer its own. */
function tellOfOtherComputer(): void {
  let takeAway = () => {};
  otherComputerChanged.listen(() => {
    takeAway();
    if (!isOtherComputer()) return;
    takeAway = showPanelWarningBanner(
      `${describeDevice()} is another computer now: this one prints only tickets that have waited for a minute. To work as ${describeDevice()} here, log out and in again.`,
      { persist: false, isLast: true },
    );
  });
}

/** The kitchen has read by now that the order is cancelled, and would cook what it reads next. */
function isForNobody({ orderId, kind }: TicketTrouble): boolean {
  const order = orderId && kind !== "taken back" ? findOrder({ orderId }) : undefined;
  return order !== undefined && isCancelled(order);
}
