/*
 * Puts one ticket before the till "here" in many situations, and checks which state ticketState
 * gives it and whether it is offered there. A row names only what differs: its fields are spread
 * over a fresh grill ticket that waits for "here", and over a till at work that has the grill
 * ticked. A row without changes is thus the plain case, "print". Ages count back from one fixed
 * time, so the limits can be tested from both sides. The last test hands the state on to
 * ticketSentence, to see which till staff are sent to.
 */
import { expect, test } from "vitest";
import { HOUR, MINUTE, SECOND } from "../../../base/time";
import { sanitizeBindings } from "./bindings";
import type { PrintJob } from "./job";
import { sanitizePrinters } from "./printers";
import { ticketSentence } from "./ticket-sentences";
import { type Known, type Till, ticketState } from "./ticket-state";
import type { Counter } from "./who-prints";

/**
 * Eight in the evening, local time: 16 hours before it is four in the morning of the same day.
 */
const NOW = new Date(2026, 0, 18, 20).getTime();

/**
 * The connection decides who can take a ticket over. A till with a print service can reach a
 * printer in the network without having it ticked. The bar's printer has a cable, so it needs a
 * tick, or a till that succeeds the one before.
 */
const network = { connectionType: "network", ipAddress: "10.0.0.1" };
const grill = { id: "grill", groupIds: ["grill"], ...network };
const bar = { id: "bar", groupIds: ["bar"], connectionType: "usb", printerName: "Bar" };
const printers = sanitizePrinters([{ id: "main", ...network }, grill, bar]);

/** A till of the branch with these printers ticked, and a print service. */
function counter(id: string, ticked: readonly { id: string; chosenAt?: number }[], more = {}): Counter {
  // A printer can be passed as it is: its own id becomes the printerId of the binding.
  const bindings = sanitizeBindings({ bindings: ticked.map((own) => ({ ...own, printerId: own.id })) });
  return { id, name: id, bindings, isTill: true, isOff: false, hasPrintService: true, seenAt: NOW, ...more };
}
const [here, back] = [counter("here", [grill]), counter("back", [bar])];
/**
 * It has the id "here" as well, so it takes the place of the usual till in a row and does not
 * stand beside it.
 */
const tablet = counter("here", [], { hasPrintService: false });
const asTablet = { own: tablet.bindings, counters: [tablet, back] };
/**
 * Both tills print the grill here, so a ticket for "back" has a till that could step in. What is
 * passed changes "back" alone, such as isOff.
 */
const grillAt = (more = {}) => ({ counters: [here, counter("back", [grill], more)] });
/**
 * At 46 seconds the ticket would be taken over, but not while the time is in doubt: it is only
 * offered.
 */
const unsure = { ...grillAt(), isTimeKnown: false };
/**
 * Nothing is ticked at "here", as on the tablet, but its counter has a print service.
 */
const fresh = { own: tablet.bindings, counters: [counter("here", []), back] };
const off = counter("back", [], { isOff: true });
/**
 * With "back" off and without printers, "here" is the counter for the bar. It may offer the ticket
 * without a tick, as its print service makes it the successor. The tablet in the same place may
 * not.
 */
const successor = { ...fresh, counters: [counter("here", []), off] };
/**
 * Once "back" has left a ticket for 45 seconds, "next" comes before "here". So at 46 seconds
 * "here" only offers it, and from 50 on it prints without waiting for "next".
 */
const shift = { counters: [counter("back", [grill]), counter("next", [grill]), here] };
/**
 * At 20 seconds the ticket stays with "back", which is on and still prints the grill, though
 * "here" was ticked later.
 */
const tickedSince = { counters: [counter("here", [{ ...grill, chosenAt: NOW }]), counter("back", [grill])] };

const forAny = { targetDeviceId: "", isForAnyTill: true as const };
const forBack = { targetDeviceId: "back" };
const forBar = { kv2PrinterId: "bar" };
/**
 * Rows stand close to the limits in ticketState: 44 and 46 seconds lie around the 45 after which a
 * ticket counts as left lying. 20 seconds is past the 10 that the asked till gets to begin, and
 * two hours is past the hour after which most news is dropped.
 */
const ago = (ms: number) => ({ requestedAt: NOW - ms });
/**
 * The claim is as old as the request. Up to two minutes another till's claim keeps the ticket from
 * being offered: at one minute it is "elsewhere", at three "mayBeOut+". A window that knows the
 * same claimId holds the ticket itself.
 */
const claimed = (claimedByDeviceId: string, ms: number) =>
  ({ status: "printing", claimedByDeviceId, claimedAt: NOW - ms, claimId: "claim", ...ago(ms) }) as const;
/**
 * The help makes this a sure failure. Without it, or with an error such as "Proxy timeout", the
 * ticket may have come out. "Failed to fetch" says that the computer had no way to the printer, so
 * another till may follow.
 */
const failed = (claimedByDeviceId: string, error = "The printer is out of paper.") =>
  ({ status: "error", claimedByDeviceId, error, result: { help: "Put in a new roll." } }) as const;
/**
 * Who asked for it is left to the row: the till that did sees "receipt", and any other one
 * "settled".
 */
const receipt = { kv2PrinterId: "", profileId: "panel", requestedByMode: "panel", targetDeviceId: "kitchen" };
const fries = { items: [{ lineId: "a", name: "Fries", quantity: 1, extraPrinterRoutes: ["fryer"] }] };
/**
 * No printer in the list has the id or the group "fryer", so nobody takes the dish. That is told
 * for an hour, then the ticket is settled.
 */
const ofDeleted = { kv2PrinterId: "fryer", orderPayload: { ...fries, __kitchenMain: false } };

/**
 * A row can also take something away: printers set to undefined replaces the list, as if it was
 * not read yet. What this till prints is read from own, and what the branch knows of it from
 * counters, so a row that changes one leaves the other as it is.
 */
const atHere: Till = {
  id: "here",
  isAtWork: true,
  isOtherComputer: false,
  own: here.bindings,
  printers,
  counters: [here, back],
  now: NOW,
  isTimeKnown: true,
};
/** A ticket for the grill, which this till was asked for two seconds ago. */
const ticket = (job: Partial<PrintJob>) => {
  const asked = { kind: "kitchen_ticket", kv2PrinterId: "grill", status: "pending", targetDeviceId: "here" };
  // The row comes last, so its own age replaces the two seconds.
  return { ...asked, ...ago(2 * SECOND), ...job } as PrintJob;
};

/** "+" where it can be printed here by a tap. */
test.each<[what: string, state: string, job: Partial<PrintJob>, till?: Partial<Till>, known?: Known]>([
  ["it waits for this till", "print", {}],
  ["the branch's printers are not known yet", "elsewhere", {}, { printers: undefined }],
  ["nobody knows yet which computer is this till", "elsewhere", {}, { isOtherComputer: undefined }],
  ["another computer is this till now", "elsewhere", {}, { isOtherComputer: true }],
  ["and has left it lying", "print", ago(2 * MINUTE), { isOtherComputer: true }],
  ["this till does not print the station", "notTicked", forBar],
  ["somebody's own browser looks", "elsewhere", forAny, { id: "" }],
  ["that was a till once, without its printer", "elsewhere", { ...forAny, ...forBar }, { id: "" }],

  ["nobody was asked, and it is ticked here", "print", forAny],
  ["nobody was asked, and it is ticked nowhere", "nobodys", { ...forAny, ...forBar }, { counters: [here] }],
  ["this is a tablet without a print service", "nobodys", forAny, asTablet],
  ["no till has a print service", "print", forAny, { ...asTablet, counters: [tablet] }],
  ["nobody has printed the station for an hour", "settled", { ...forAny, ...forBar, ...ago(2 * HOUR) }],

  ["another till is to print it", "elsewhere+", forBack, grillAt()],
  ["that is off, and nobody knows whether it has begun", "elsewhere+", forBack, grillAt({ isOff: true })],
  ["that is off", "print", { ...forBack, ...ago(20 * SECOND) }, grillAt({ isOff: true })],
  ["that does not print the station any more", "print", { ...forBack, ...ago(20 * SECOND) }],
  ["that does, and it was ticked here since", "elsewhere+", { ...forBack, ...ago(20 * SECOND) }, tickedSince],
  ["that has left it lying", "print", { ...forBack, ...ago(46 * SECOND) }, grillAt()],
  ["it may only have a long queue", "elsewhere+", { ...forBack, ...ago(44 * SECOND) }, grillAt()],
  [
    "it seems so, as somebody has set the clock here",
    "elsewhere+",
    { ...forBack, ...ago(46 * SECOND) },
    unsure,
  ],
  [
    "a printer in the network, which is ticked there alone",
    "print",
    { ...forBack, ...ago(46 * SECOND) },
    { ...grillAt(), own: back.bindings },
  ],
  [
    "a tablet cannot take it over",
    "elsewhere",
    { ...forBack, ...ago(52 * SECOND) },
    { own: tablet.bindings, counters: [tablet, counter("back", [grill])] },
  ],
  ["nor can another till without the cable", "elsewhere", { ...forBack, ...forBar, ...ago(52 * SECOND) }],
  ["the next one may still print it", "elsewhere+", { ...forBack, ...ago(46 * SECOND) }, shift],
  ["that has left it lying, too", "print", { ...forBack, ...ago(52 * SECOND) }, shift],
  ["it is too late to print it unasked", "elsewhere+", { ...forBack, ...ago(2 * HOUR) }],
  ["its printer has a cable to the other till", "elsewhere", { ...forBack, ...forBar }],
  ["so it has, and nobody has set this till up", "elsewhere", { ...forBack, ...forBar }, fresh],
  ["it had, and this till is the successor", "elsewhere+", { ...forBack, ...forBar }, successor],
  [
    "a tablet is no successor",
    "elsewhere",
    { ...forBack, ...forBar },
    { ...successor, counters: [tablet, off] },
  ],
  ["it has one here, too", "elsewhere+", { ...forBack, ...forBar }, { own: back.bindings }],
  ["a tablet cannot help", "elsewhere", forBack, asTablet],
  ["another window prints", "elsewhere", forBack, { ...grillAt(), isAtWork: false }],

  ["this window has claimed it", "print", claimed("here", SECOND), {}, { claimId: "claim" }],
  ["the window before it had", "print", claimed("here", SECOND), {}, { leftClaimId: "claim" }],
  ["another window of this till has it", "inHand", claimed("here", SECOND)],
  ["this till went off with it", "brokenOff", claimed("here", 2 * MINUTE)],
  ["the cloud has still to hear of that", "brokenOff", claimed("here", 2 * MINUTE), {}, { paper: "left" }],
  ["since then another till was asked", "settled", forBack, grillAt(), { paper: "left" }],
  ["it comes out right now", "settled", claimed("here", SECOND), {}, { claimId: "claim", paper: "out" }],
  ["another till has begun with it", "elsewhere", { ...forBack, ...claimed("back", MINUTE) }],
  ["and has not ended it", "mayBeOut+", { ...forBack, ...claimed("back", 3 * MINUTE) }],
  ["it is of last night", "tooOld", ago(16 * HOUR)],
  ["it seems so, as somebody has set the clock", "settled", ago(16 * HOUR), { isTimeKnown: false }],

  ["its printer was deleted", "stationGone", ofDeleted],
  ["that is long ago", "settled", { ...ofDeleted, ...ago(2 * HOUR) }],
  ["this till has asked the kitchen for a receipt", "receipt", { ...receipt, requestedByDeviceId: "here" }],
  ["another one has", "settled", { ...receipt, requestedByDeviceId: "back" }],

  ["there was no paper", "failed+", failed("here")],
  ["nobody knows the other tills yet", "failed+", failed("here"), { counters: [] }],
  ["there was none at the other till", "failed", { ...forBack, ...failed("back") }, grillAt()],
  ["the print service was slow", "mayBeOut+", failed("here", "Proxy timeout")],
  ["nobody knows why", "mayBeOut+", { ...failed("here"), result: undefined }],
  ["that was told", "settled", failed("here"), {}, { paper: "failed" }],
  ["another till was to print it", "failed+", failed("here"), {}, { paper: "failed", isToldOfOther: true }],
  [
    "it was tried at the other till since",
    "failed",
    { ...forBack, ...failed("back") },
    grillAt(),
    { paper: "failed" },
  ],
  ["that was long ago", "settled", { ...failed("here"), ...ago(2 * HOUR) }],

  ["its printer stands here by now", "follow+", { ...forBack, ...failed("back", "No printer named Grill") }],
  [
    "a laptop of the same name has failed",
    "follow+",
    failed("here", "Failed to fetch"),
    { isOtherComputer: true },
  ],
  ["its print service was slow", "mayBeOut+", { ...forBack, ...failed("back", "GDI proxy timeout") }],
  ["this computer has failed itself", "failed+", failed("here", "Failed to fetch")],
  [
    "it came here before",
    "failed+",
    { ...forBack, ...failed("back", "Failed to fetch") },
    {},
    { hasFollowed: true },
  ],
  [
    "the cooks have heard of it",
    "failed+",
    { ...forBack, ...failed("back", "Failed to fetch"), ...ago(MINUTE * 11) },
  ],
  [
    "a tablet works as the other till, and this one reaches its printer",
    "follow+",
    { ...forBack, ...failed("back", "Failed to fetch") },
    {
      own: back.bindings,
      counters: [counter("here", [bar]), counter("back", [grill], { hasPrintService: false })],
    },
  ],
  [
    "only the other till prints the station",
    "failed",
    { ...forBack, ...failed("back", "Failed to fetch") },
    grillAt(),
  ],
])("%s: %s", (_, state, job, till, known) => {
  const { kind, isOffered } = ticketState(ticket(job), { ...atHere, ...till }, known);
  expect(kind + (isOffered ? "+" : "")).toBe(state);
});

test("of a ticket that is in hand the till is named that has it, also once the next ones go to another", () => {
  const job = ticket({ ...forBack, ...claimed("back", MINUTE) });
  // "back" is off, so the next grill tickets go to "here". This one was claimed a minute ago, and
  // its counter is looked up by claimedByDeviceId, which still gives "back".
  const state = ticketState(job, { ...atHere, ...grillAt({ isOff: true }) });
  const sentence = ticketSentence(job, state, { printers, now: NOW });
  expect(sentence).toContain("is still waiting. Tell the kitchen, and see whether back is on");
});
