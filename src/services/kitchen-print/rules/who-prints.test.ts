/*
 * Checks who is asked to print a station's tickets, what the kitchen is told it lacks, and where
 * the ticket of a deleted printer comes out. One fixed evening and one set of three printers serve
 * all cases, and a case changes only the tills or the printers that matter to it. Printers and
 * ticks go through the real sanitizers first, so the rules see them in the shape that these
 * produce. The order within the lists counts: the main printer stands first, and of tills that are
 * otherwise equal the earlier one wins.
 */
import { expect, test } from "vitest";
import { HOUR, MINUTE } from "../../../base/time";
import { NO_BINDINGS, sanitizeBindings } from "./bindings";
import { sanitizePrinters, withNews } from "./printers";
import { type Counter, canPrint, gapsIn, printersFor, whoPrints } from "./who-prints";

/**
 * Local time, as the sentences under test also show the hour in local time.
 */
const NOW = new Date(2026, 0, 18, 20).getTime();
/**
 * The same day as NOW, so "off since 7:10 PM" comes without a date.
 */
const SEVEN = new Date(2026, 0, 18, 19, 10).getTime();

/**
 * In the network, so any till can stand in for one that is off. The bar's USB printer has no such
 * way out, which is why many cases expect different tills for the two.
 */
const grill = {
  id: "grill",
  name: "Grill",
  connectionType: "network",
  ipAddress: "10.0.0.1",
  groupIds: ["grill"],
};
const bar = { id: "bar", name: "Bar", connectionType: "usb", printerName: "Bar", groupIds: ["bar"] };
const main = { ...grill, id: "main", name: "Main", ipAddress: "10.0.0.9" };
/**
 * The main printer has to come first: a ticket marked as the main one's goes to the first of the
 * list once its own printer is gone.
 */
const printers = sanitizePrinters([main, grill, bar]);

/** A till with these printers ticked under "Device printers". */
function till(name: string, ticked: object[] = [], more: Partial<Counter> = {}): Counter {
  // A tick is found by its printerId, so the printer's id is copied there. The cases count on the
  // sanitizer to take a tick without "enabled" as switched on.
  const bindings = sanitizeBindings({
    bindings: ticked.map((own) => ({ ...own, printerId: (own as typeof bar).id })),
  });
  // A till without ticks has no bindings at all, which the rules read as "nobody has set it up".
  // What a case passes in "more" comes last and wins.
  return { id: name, name, bindings, isTill: true, isOff: false, seenAt: SEVEN, ...more };
}
const off = { isOff: true };
/**
 * As soon as one such till is on, those without the mark are no longer asked by guess. Tills that
 * were ticked for the printer still are.
 */
const proven = { hasPrintService: true };
const all = [main, grill, bar];

// After the tills come the ids expected for the grill and for the bar. With "dead" off and "new"
// never set up, the grill's tickets move to "new" over the network, while the bar's stay with
// "dead", where its cable is.
test.each([
  ["the till that was set up for it", [till("new"), till("front", all)], "front", "front"],
  [
    "the one that was ticked last: a computer came back from repair",
    [
      till("old", all),
      till(
        "new",
        all.map((own) => ({ ...own, chosenAt: SEVEN })),
      ),
    ],
    "new",
    "new",
  ],
  ["one that is on", [till("front", all, off), till("back", all)], "back", "back"],
  [
    "of a network printer the new computer, where the one that was set up has died",
    [till("dead", all, off), till("new")],
    "new",
    "dead",
  ],
  [
    "and where there is no new one, any other till",
    [till("dead", all, off), till("back", [main])],
    "back",
    "dead",
  ],
  [
    "first one that prints already",
    [till("dead", all, off), till("new"), till("back", [main])],
    "back",
    "dead",
  ],
  [
    "last one that was set up without any printer",
    [till("dead", all, off), till("tablet", [{ ...main, enabled: false }]), till("new")],
    "new",
    "dead",
  ],
  [
    "of a network printer any other till, where the only one that nobody has set up is off",
    [till("front", [main]), till("new", [], off)],
    "front",
    "new",
  ],
  ["the first that is on, where nobody has set any up", [till("one", [], off), till("two")], "two", "two"],
  [
    "no till that shows guests the menu by now",
    [till("menu", all, { isTill: false }), till("new")],
    "new",
    "new",
  ],
  [
    "nobody, where no till was set up for it: a menu for guests is no till",
    [till("front", [main]), till("menu", all, { isTill: false }), till("new menu", [], { isTill: false })],
    undefined,
    undefined,
  ],
  [
    "no tablet that only takes orders, unless somebody has ticked it there",
    [till("tablet", [grill]), till("second tablet"), till("front", [main], proven)],
    "tablet",
    undefined,
  ],
  [
    "any, where the one that can print is off",
    [till("front", [main], { ...off, ...proven }), till("tablet")],
    "tablet",
    "tablet",
  ],
  [
    "the successor of a till that has died, also where a tablet is older",
    [till("dead", [], { ...off, ...proven }), till("tablet"), till("new", [], proven)],
    "new",
    "new",
  ],
  [
    "of a network printer, too",
    [till("dead", all, { ...off, ...proven }), till("tablet", [main]), till("new", [], proven)],
    "new",
    "dead",
  ],
])("who prints: %s", (_, counters, ofGrill, ofBar) => {
  // The main printer is left out, so the results stand in the order grill, bar.
  expect(printers.slice(1).map((printer) => whoPrints(printer, counters).counter?.id)).toEqual([
    ofGrill,
    ofBar,
  ]);
});

/**
 * Gives the printers after the bar's was changed, and saved once more a minute later. The second
 * save must not date the replacement anew: a till that chose the new printer at NOW + 1 would
 * otherwise count as outdated.
 */
const replaced = (next: object) => {
  const news = sanitizePrinters([main, grill, bar].map((each) => ({ ...each, ...(each === bar && next) })));
  // somebody has saved again since, for another reason
  return withNews(news, withNews(news, printers, NOW), NOW + MINUTE);
};

// Each case overrides part of a kitchen without gaps and names the exact text. Where "front" has
// only the main printer and "new" is off, the grill is no gap, as "front" reaches it over the
// network. The bar gives two sentences: nobody has ticked it, and the till guessed for it is off.
test.each([
  ["all is well", {}, ""],
  [
    "a station was added again under another name",
    { groups: ["grill", "bar", "cold_station"] },
    'No printer takes what the menu sends to "Cold Station": tick it at one.',
  ],
  [
    "an older menu has its name without a space",
    { groups: ["icecream"], printers: sanitizePrinters([main, { ...grill, groupIds: ["ice_cream"] }]) },
    "",
  ],
  [
    "a station is new, and the menu sends nothing there",
    { named: ["grill"] },
    'No dish goes to "Bar" yet: tick it under "Extra Printers" in the dish\'s or its category\'s form.',
  ],
  ["one printer makes it all", { groups: ["bar"], printers: sanitizePrinters([main]) }, ""],
  [
    "a printer was replaced by one with another name",
    { printers: replaced({ printerName: "Bar 2" }) },
    'front still prints "Bar" on "Bar": choose the new one under "Device printers".',
  ],
  [
    "or with another cable",
    { printers: replaced({ connectionType: "network", ipAddress: "10.0.0.7" }) },
    'front still prints "Bar" on "Bar": choose the new one under "Device printers".',
  ],
  [
    "the new one was chosen there",
    {
      printers: replaced({ printerName: "Bar 2" }),
      counters: [till("front", [main, grill, { ...bar, printerName: "POS", chosenAt: NOW + 1 }])],
    },
    "",
  ],
  [
    "a till was ticked without saying on which printer",
    { counters: [till("front", [main, grill, { ...bar, printerName: "" }])] },
    'front has no printer for "Bar" yet: pick one.',
  ],
  [
    "a new computer knows the printer by another name",
    { counters: [till("front", all, { installed: ["Bar (Copy 1)"] })] },
    'front prints "Bar" on "Bar", which is not installed there: check the cable, or choose another one under "Device printers".',
  ],
  [
    "the till has died in which it is plugged in",
    { counters: [till("front", all, off), till("new")] },
    'front, which has been off since 7:10 PM, is to print "Bar". To print it elsewhere, plug it in there and tick it under "Device printers".',
  ],
  [
    "nobody has ticked two of them, and the till is off that would print them",
    { counters: [till("front", [main]), till("new", [], off)] },
    'No counter prints "Bar" yet: tick it under "Device printers". new, which has been off since 7:10 PM, is to print "Bar". To print it elsewhere, plug it in there and tick it under "Device printers".',
  ],
  ["the restaurant is closed", { counters: [till("front", all, off), till("back", [], off)] }, ""],
  [
    "no till was set up for two of them",
    { counters: [till("front", [main])] },
    'No counter prints "Grill", "Bar" yet: tick it under "Device printers".',
  ],
])("what the kitchen lacks: %s", (_, kitchen, said) => {
  // Without "groups" or "named" in a case, the menu's side is not checked.
  expect(gapsIn({ printers, counters: [till("front", all)], now: NOW, ...kitchen })).toBe(said);
});

test("a ticket of a printer that was deleted waits until its dishes go elsewhere, and comes out there, unless that has one of its own", () => {
  const items = [{ lineId: "a", name: "Cola", quantity: 1, extraPrinterRoutes: ["bar"] }];
  const job = { kv2PrinterId: "bar", requestedAt: NOW, orderPayload: { items } };
  // The grill takes over the bar's group an hour after the ticket was asked for.
  const joined = withNews(
    sanitizePrinters([main, { ...grill, groupIds: ["grill", "bar"] }]),
    printers,
    NOW + HOUR,
  );
  const left = sanitizePrinters([main, grill]);
  // False keeps the ticket waiting. It hangs on the mark being exactly false: without it, a ticket
  // for which no printer is found counts as printable, which ends it.
  expect(canPrint({ ...job, orderPayload: { items, __kitchenMain: false } }, left, NO_BINDINGS)).toBe(false);
  const idsFor = (ticket: typeof job) => printersFor(ticket, joined).map(({ id }) => id);
  expect(idsFor(job)).toEqual(["grill"]);
  // Asked for at two hours, after the grill took over at one: the grill got a ticket of its own by
  // then, so this one comes out nowhere.
  expect(idsFor({ ...job, requestedAt: NOW + 2 * HOUR })).toEqual([]);
  // A main ticket follows the main printer, whatever its dishes are.
  expect(idsFor({ ...job, orderPayload: { items, __kitchenMain: true } } as typeof job)).toEqual(["main"]);
});

test("asked for a ticket, a till prints what it can reach", () => {
  const jobs = [{ kv2PrinterId: "grill" }, { kv2PrinterId: "bar" }];
  // Only the main printer is ticked here. The grill is reached through the network all the same,
  // the bar's USB printer is not.
  expect(jobs.map((job) => canPrint(job, printers, till("front", [main]).bindings))).toEqual([true, false]);
});
