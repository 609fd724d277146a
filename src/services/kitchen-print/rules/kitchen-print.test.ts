/*
 * Checks the kitchen printing rules with Vitest on plain data, with no printer or database. The
 * printers in stations and the fixture order feed the cases, which spread changes over them. Where
 * the paper matters, ticketFor picks a station's part, and the print engine turns it into bytes
 * that are read back as text. Where the course of an order matters, createKitchen keeps its orders
 * and jobs from call to call and feeds its own tickets back to missingTickets, so the order of
 * cook calls within such a test counts. The last tests cover device bindings, stored printers,
 * menu groups and the queue of open jobs.
 */
import { expect, test } from "vitest";
import { HOUR, MINUTE } from "../../../base/time";
import type { BillSource } from "../../orders/rules/billing/bill";
import { mergeOrders } from "../../orders/rules/billing/merge";
import { cancelUnits } from "../../orders/rules/edits/cancel";
import { type OrderRow, orderIdOf } from "../../orders/rules/order-row";
import type { PrintedOrder } from "../../printing/rules/order";
import { readPaper } from "../../printing/rules/paper/drawing/paper";
import { toBytes, toEscPos } from "../../printing/rules/paper/escpos";
import { layOut } from "../../printing/rules/receipt/build";
import { newestOf } from "./answers";
import { mayPrintJob, printerOnDevice, sanitizeBindings } from "./bindings";
import { normalizeRouteId, type PrintJob, sanitizeTicketForPrintJob } from "./job";
import { withoutTakenBack } from "./late-ticket";
import { nextStep } from "./next-step";
import { catalogOf, groupsAnywhereIn, groupsOf, groupsToPrint, withRoutes } from "./print-groups";
import {
  defaultAdvanceForExtraPrinter,
  engineProfile,
  type KitchenPrintV2Printer,
  mergePrinters,
  sanitizePrinters,
  withNews,
} from "./printers";
import { ticketFor } from "./ticket";
import { missingTickets } from "./to-cook";

const station = {
  connectionType: "network",
  ipAddress: "192.168.1.51",
  languageMode: "both",
  advance: defaultAdvanceForExtraPrinter(),
};
/**
 * The input is untidy, and later cases rely on what sanitizePrinters makes of it: "Fryer " with
 * its space still matches the route "fryer", 9 copies become 5, and a left shift of -3 becomes 0.
 * The kitchen names no groups and yet gets the dishes that have no route.
 */
const stations = sanitizePrinters([
  { id: "kitchen", name: "Kitchen", ipAddress: "192.168.1.50", connectionType: "network" },
  { id: "fryer", name: "Fryer", ...station, groupIds: ["Fryer "] },
  { id: "bar", name: "Bar", ...station, groupIds: ["bar"], copies: 9, leftShiftChars: -3 },
]);
/**
 * The exclamation mark only quiets the type checker: an unknown id would give undefined. It
 * returns the object from the list itself, not a copy, which a toBe check on the bar further down
 * depends on.
 */
const named = (id: string) => stations.find((printer) => printer.id === id)!;

/**
 * One dish is wanted elsewhere only for an option, one is routed itself and partly cancelled (3
 * ordered, 1 cancelled, 2 active), and one is voided. The date is built from local parts with
 * month 0 for January, so the paper reads 03:07 PM in whatever time zone the tests run.
 */
const order: PrintedOrder = {
  id: "o1",
  orderNumber: "20260118-012",
  createdAt: new Date(2026, 0, 18, 15, 7),
  orderType: "pickup",
  notes: "In a hurry",
  items: [
    {
      lineId: "a",
      name: "Cheeseburger",
      quantity: 2,
      basePrice: 10,
      pathPrices: 4.95,
      path: [
        { id: "o:done", label: "Well done" },
        {
          id: "o:meal",
          label: "Fries and soda",
          price: 4.95,
          extraPrinterRoutes: ["fryer", "bar"],
          printToKitchenSecondLanguage: "Papas y refresco",
        },
      ],
    },
    {
      lineId: "b",
      name: "Onion Rings",
      quantity: 3,
      activeQty: 2,
      cancelledQty: 1,
      totalPrice: 9.5,
      extraPrinterRoutes: ["fryer"],
      printToKitchenSecondLanguage: "Aros de cebolla",
      path: [{ id: "o:dip", label: "Ranch", extraPrinterRoutes: ["fryer"] }],
    },
    { lineId: "c", name: "Cola", quantity: 1, totalPrice: 2, voided: true, extraPrinterRoutes: ["bar"] },
  ],
};

/**
 * Takes a ticket the whole way to paper and back: layOut makes steps, toEscPos and toBytes make
 * printer data, and readPaper reads the text out of it. A station with nothing to make has no
 * ticket and gives an empty list.
 */
function paperOf(ticket: PrintedOrder | undefined, printer: KitchenPrintV2Printer): string[] {
  if (!ticket) return [];
  // The ticket holds its language mode under one key and layOut is given it under another. It is
  // spread after the ticket, so it replaces a value that may already stand there.
  const mode = { __printRouteLanguageMode: ticket.__forcedRouteLanguageMode };
  const steps = layOut({ ...ticket, ...mode }, engineProfile(printer, { restaurantName: "Harbour Grill" }));
  // Trimming loses the indentation, and lines that are empty or consist only of dashes and equals
  // signs are dropped. The snapshots therefore check words and their order, not the ruling of the
  // receipt.
  return readPaper(toBytes(toEscPos(steps)))
    .flatMap((line) => (line.kind === "text" ? [line.text.trim()] : []))
    .filter((text) => text !== "" && !/^[-=]+$/.test(text));
}

test("each station reads what it makes: its dishes with all that is on them, and its part of others", () => {
  // The main printer shows prices: 2 x (10 + 4.95) is 29.90, and with 9.50 for the rings the
  // subtotal is 39.40. The rings count 2, the active units, and the voided Cola is missing.
  expect(paperOf(ticketFor(order, named("kitchen")), named("kitchen"))).toMatchInlineSnapshot(`
    [
      "KITCHEN",
      "Harbour Grill",
      "01/18/2026    03:07 PM",
      "#12",
      "Pickup",
      "In a hurry",
      "2  Cheeseburger                           $29.90",
      "Well done",
      "Fries and soda $4.95",
      "2  Onion Rings                             $9.50",
      "Ranch",
      "Subtotal: $39.40",
      "Balance Due: $39.40",
      "Payment: UNPAID",
    ]
  `);
  // Of the Cheeseburger the fryer gets only the option routed to it, with the second language
  // first and no "Well done". The Onion Rings are routed as a dish, so Ranch stays beneath them
  // instead of becoming an item of its own, although it has the same route.
  expect(paperOf(ticketFor(order, named("fryer")), named("fryer"))).toMatchInlineSnapshot(`
    [
      "FRYER",
      "Harbour Grill",
      "01/18/2026    03:07 PM",
      "#12",
      "Pickup",
      "In a hurry",
      "2  Papas y refresco",
      "Fries and soda",
      "2  Aros de cebolla",
      "Ranch",
      "Onion Rings",
      "Ranch",
    ]
  `);
  // The only other thing routed to the bar is the Cola, and that is voided, so one option is all
  // that is left.
  expect(paperOf(ticketFor(order, named("bar")), named("bar"))).toMatchInlineSnapshot(`
    [
      "BAR",
      "Harbour Grill",
      "01/18/2026    03:07 PM",
      "#12",
      "Pickup",
      "In a hurry",
      "2  Papas y refresco",
      "Fries and soda",
    ]
  `);
  const soup = { name: "Soup", quantity: 2 };
  const options = ["Ranch", "//For the guest"].map((label) => ({
    id: label,
    label,
    count: 2,
    extraPrinterRoutes: ["bar"],
  }));
  const voided = { ...soup, voided: true, extraPrinterRoutes: ["bar"] };
  // A case without a third element expects no ticket at all: an unrouted dish and a voided one
  // give the bar nothing. An option multiplies with its dish, 2 x 2 = 4 Ranch, while the one whose
  // label begins with two slashes makes no item. "Bar Printer" as a route meets the group
  // "bar_printer".
  const cases: [items: object[], printer: KitchenPrintV2Printer, expected?: string[]][] = [
    [[soup], named("bar")],
    [[voided], named("bar")],
    [[{ ...soup, path: options }], named("bar"), ["4 Ranch"]],
    [[soup], { ...named("bar"), groupIds: ["__all__"] }, ["2 Soup"]],
    [
      [{ ...soup, extraPrinterRoutes: ["Bar Printer"] }],
      { ...named("bar"), groupIds: ["bar_printer"] },
      ["2 Soup"],
    ],
  ];
  for (const [items, printer, expected] of cases) {
    // With no ticket the optional chaining yields undefined, which equals the expected value that
    // such a case leaves out.
    const made = ticketFor({ ...order, items }, printer)?.items as (typeof soup)[] | undefined;
    expect(made?.map(({ quantity, name }) => `${quantity} ${name}`)).toEqual(expected);
  }
});

/**
 * Three minutes after the fixture order was created, so that it counts as fresh unless a test
 * moves the clock or the dates.
 */
const NOW = new Date(2026, 0, 18, 15, 10).getTime();

/** What the kitchen has asked for so far, of an order that changes. */
function createKitchen(
  printers: KitchenPrintV2Printer[] = stations,
  clock = { now: NOW },
  jobs: Partial<PrintJob>[] = [],
) {
  // Keyed by order id, so a later row replaces the former state of the same order, while the other
  // orders stay known. Bills that were split or merged need them to find what the kitchen has made
  // already.
  const orders = new Map<string, OrderRow>();
  return (...changes: object[]): string[] => {
    // A change is laid over the fixture order, not over the row of the call before. Whatever a
    // call does not repeat, such as isSplitParent, is gone again.
    const rows = changes.map((change) => ({ ...order, ...change }) as OrderRow);
    // All rows are stored before the first one is looked at. A parent and its parts passed in one
    // call thus see each other, whichever comes first.
    for (const row of rows) orders.set(orderIdOf(row), row);
    return rows.flatMap(look);
  };
  function look(row: OrderRow): string[] {
    // The clock is spread at the moment of the look, so a test can move time by changing the
    // object it handed in. The printers array is likewise read afresh at each look.
    const missing = missingTickets(row, { printers, jobs, orders: [...orders.values()], ...clock });
    for (const { printer, order: ticket } of missing) {
      const job = { requestedAt: clock.now, orderId: row.id, kv2PrinterId: printer.id };
      // The noted job holds the payload as a print job would keep it, not the ticket itself. Later
      // looks thus compare with what is left after sanitizing.
      const orderPayload = sanitizeTicketForPrintJob(ticket)!;
      // each is lost once and printed again by hand: that asks for nothing more
      jobs.push(
        { ...job, orderPayload },
        { ...job, orderPayload: { ...orderPayload, __kitchenReceiptCopy: true } },
      );
    }
    // Gives strings such as "fryer 2: added 1 Rings": the printer, the number of the ticket for
    // that order there, the kind, and the units. ticketFor runs once more here, because only what
    // that station would print should be listed.
    return missing.map(({ printer, number, order: ticket }) => {
      const { items, type } = ticketFor(ticket, printer)!;
      const units = (items as { name: string; quantity: number }[]).map(
        ({ name, quantity }) => `${quantity} ${name}`,
      );
      // A cancellation is tested first, so a ticket of that type reads "not" even if it were
      // marked as an addition.
      const kind = type === "cancel_after_kitchen" ? "not " : ticket.__kitchenAddition ? "added " : "";
      return `${printer.id} ${number}: ${kind}${units.join(", ")}`;
    });
  }
}

test("each dish is asked for once, whatever becomes of the bill, and what is taken back is told", () => {
  const cook = createKitchen();
  const dish = { lineId: "a", name: "Rings", quantity: 2, kitchenQuantity: 2, extraPrinterRoutes: ["fryer"] };
  const dessert = { lineId: "d", name: "Pie", quantity: 1 };
  // nobody has paid at the kiosk yet
  const unpaid = { items: [dish], isVisibleToKitchen: false };
  const apart = { ...unpaid, id: "own", parentOrderId: "kiosk" };
  // None of the three rows is visible to the kitchen, so neither the order nor the split parent
  // nor its part asks for anything.
  expect(cook(unpaid, { ...unpaid, id: "kiosk", isSplitParent: true }, apart)).toEqual([]);
  // Once the part becomes visible it asks for its full 2 Rings, as no ticket was ever made for its
  // parent that could cover them.
  expect(cook({ ...apart, isVisibleToKitchen: true })).toEqual(["kitchen 1: 2 Rings", "fryer 1: 2 Rings"]);
  expect(cook({ items: [dish] })).toEqual(["kitchen 1: 2 Rings", "fryer 1: 2 Rings"]);
  expect(cook({ items: [dish] })).toEqual([]);
  // another program takes one off by a line of its own
  const off = { name: "Pie", quantity: -1 };
  // Rings go from 2 to 3, so just 1 is added. The line of -1 does not offset the Pie, which is
  // asked for as 1.
  expect(cook({ items: [{ ...dish, quantity: 3 }, dessert, off] })).toEqual([
    "kitchen 2: added 1 Rings, 1 Pie",
    "fryer 2: added 1 Rings",
  ]);
  // Rings fall from 3 back to 2 and the Pie is gone. The numbers go on at each printer by
  // themselves, and a cancellation takes a number like any other ticket.
  expect(cook({ items: [dish] })).toEqual(["kitchen 3: not 1 Rings, 1 Pie", "fryer 3: not 1 Rings"]);
  // With 800,000 characters on the order and again on each line, the noted tickets must still tell
  // what was asked for. Otherwise the second call would ask for the Rings again and not just for
  // the Pie.
  const photo = "x".repeat(800_000);
  const photographed = [dish, dessert].map((item) => ({ ...item, photo }));
  expect(cook({ id: "large", photo, items: photographed.slice(0, 1) })).toHaveLength(2);
  expect(cook({ id: "large", photo, items: photographed })).toEqual(["kitchen 2: added 1 Pie"]);
  // taken apart: the bills have what the kitchen made, and one of them orders something more
  expect(cook({ items: [dish], isSplitParent: true })).toEqual([]);
  // These bills are not visible to the kitchen themselves. Their parent was, so additions to them
  // are still asked for.
  const bill = { parentOrderId: "o1", isVisibleToKitchen: false };
  const half = { ...dish, quantity: 1, kitchenQuantity: 1 };
  // The parent's ticket had 2 Rings. This half uses up one and the half in o3 the other, so only
  // the Pie is new there.
  expect(cook({ ...bill, id: "o2", items: [half] })).toEqual([]);
  expect(cook({ ...bill, id: "o3", items: [half, dessert] })).toEqual(["kitchen 1: added 1 Pie"]);
  // A bill whose guest does not show up takes back its inherited Ring as well as its own Pie. The
  // fryer's number is 1 because o3 had no ticket there so far, while the kitchen is at 2 after the
  // Pie.
  expect(cook({ ...bill, id: "o3", items: [half, dessert], noshow: true })).toEqual([
    "kitchen 2: not 1 Rings, 1 Pie",
    "fryer 1: not 1 Rings",
  ]);
});

test("a dish that is wanted otherwise is taken back and asked for anew, where that makes a difference", () => {
  const cook = createKitchen();
  // The labels become options without a route, which only the kitchen reads. The meal is always
  // there and is the fryer's share.
  const burger = (...labels: string[]) => {
    const meal = { id: "m", label: "Fries and soda", extraPrinterRoutes: ["fryer"] };
    const path = [...labels.map((label) => ({ id: label, label })), meal];
    return { items: [{ lineId: "a", name: "Burger", quantity: 2, path }] };
  };
  expect(cook(burger("Rare"))).toEqual(["kitchen 1: 2 Burger", "fryer 1: 2 Fries and soda"]);
  // A dish that changes gives a pair, first the cancellation and then the new request. The fryer
  // gets neither, since its "Fries and soda" are the same as before.
  const changed = ["kitchen 2: not 2 Burger", "kitchen 3: added 2 Burger"];
  expect(cook(burger("Rare", "No nuts"))).toEqual(changed);
  // The same options in another order are the same dish, so nothing is asked for.
  expect(cook(burger("No nuts", "Rare"))).toEqual([]);
  const bill = { id: "o2", mergedFrom: ["o1"], isVisibleToKitchen: false };
  expect(cook({ ...bill, ...burger("No nuts", "Rare") })).toEqual([]);
  // of a bill that was put together twice, the kitchen has only the first order's tickets
  for (const merged of [{ ...bill, id: "o3", mergedFrom: ["o2"] }, bill]) {
    // o3 reaches the first order's tickets by way of o2, and o2 reaches them directly. Both tell
    // the kitchen in full and start at number 1, so what was told for o3 does not count for o2.
    expect(cook({ ...merged, ...burger("No nuts") })).toEqual([
      "kitchen 1: not 2 Burger",
      "kitchen 2: added 2 Burger",
    ]);
  }
  expect(cook({ ...bill, ...burger("No nuts") })).toEqual([]);
  // Without options the kitchen gets its pair again, but the fryer only a cancellation, as nothing
  // of the dish is left for it to make.
  expect(cook({ items: [{ ...burger("No nuts", "Rare").items[0], path: [] }] })).toEqual([
    "kitchen 4: not 2 Burger",
    "kitchen 5: added 2 Burger",
    "fryer 2: not 2 Fries and soda",
  ]);
});

test("a new printer goes on where the former one stopped, also when somebody has saved in between", () => {
  const clock = { now: NOW };
  const printers = [...stations];
  // The new list is worked out against the old one before splice empties it. It is put into the
  // same array because cook holds on to that array, and the clock moves first so that no two saves
  // bear the same time.
  const save = (next: KitchenPrintV2Printer[]) =>
    printers.splice(0, printers.length, ...withNews(next, printers, ++clock.now));
  const cook = createKitchen(printers, clock);
  const rings = (id: string, quantity = 1) => ({
    id,
    items: [{ lineId: id, name: "Rings", quantity, extraPrinterRoutes: ["fryer"] }],
  });
  expect(cook(rings("before"))).toEqual(["kitchen 1: 1 Rings", "fryer 1: 1 Rings"]);
  save(printers.filter(({ id }) => id !== "fryer"));
  expect(cook(rings("between"))).toEqual(["kitchen 1: 1 Rings"]);
  save([...printers, { ...named("fryer"), id: "new" }]);
  // The order "before" is covered by the ticket of the removed fryer, so its successor asks only
  // for "between", which nobody fried.
  expect(cook(rings("before"), rings("between"))).toEqual(["new 1: 1 Rings"]);
  // The new printer counts its tickets from 1 and still says "added 1" rather than 2: the former
  // printer's unit is taken into account, its numbering is not.
  expect(cook(rings("before", 2))).toEqual(["kitchen 2: added 1 Rings", "new 1: added 1 Rings"]);
});

test("a station makes what is ordered from when it takes it, and a branch's first printers what is ordered from then on", () => {
  const clock = { now: NOW };
  const printers = [...stations];
  /** As somebody saves the form. */
  const save = (next: KitchenPrintV2Printer[]) =>
    printers.splice(0, printers.length, ...withNews(next, printers, ++clock.now));
  // Handed in from outside so that the test can change the tickets the kitchen has noted.
  const jobs: Partial<PrintJob>[] = [];
  const cook = createKitchen(printers, clock, jobs);
  // No printer has the group "soda" at first, so Cola is the main kitchen's until a station takes
  // it over.
  const cola = (quantity: number) => ({ lineId: "a", name: "Cola", quantity, extraPrinterRoutes: ["soda"] });
  const [kitchen, fryer, bar] = stations as [
    KitchenPrintV2Printer,
    KitchenPrintV2Printer,
    KitchenPrintV2Printer,
  ];
  const note = { lineId: "n", name: "Hurry", __isKitchenNote: true };
  const shake = { id: "s", label: "Shake", extraPrinterRoutes: ["soda"] };
  const burger = (...path: object[]) => ({
    id: "o9",
    items: [{ lineId: "b", name: "Burger", quantity: 1, path }],
  });
  expect(cook({ items: [cola(2), note] }, burger())).toEqual([
    "kitchen 1: 2 Cola, 1 Hurry",
    "kitchen 1: 1 Burger",
  ]);
  cook({ id: "o8", items: [cola(1)] });
  // an older program has not noted whose they were
  for (const { orderPayload } of jobs) delete orderPayload!.__kitchenMain;
  // The fryer takes the group, gives it up, takes everything, and takes the group again. Nothing
  // already asked for may be printed anew in any of these rounds; the last one leaves the fryer
  // with "soda" for the steps below.
  for (const groupIds of [["fryer", "soda"], ["fryer"], ["__all__"], ["fryer", "soda"]]) {
    save([kitchen, { ...fryer, groupIds }, bar]);
    expect(cook({ items: [cola(2), note] }, burger())).toEqual([]);
  }
  const iced = { id: "o8", items: [{ ...cola(1), note: "No ice" }] };
  // The first two tickets are left out of the comparison. The fryer is told of the old Cola
  // although it never had a ticket for it, because it is the station that now makes the changed
  // one.
  expect(cook(iced).slice(2)).toEqual(["fryer 1: not 1 Cola", "fryer 2: added 1 Cola"]);
  expect(cook(iced)).toEqual([]);
  save([...printers, { ...bar, id: "new", groupIds: ["soda"] }]);
  // Of 3 Colas the two older ones stay with the kitchen, so the stations are asked for 1. They
  // also get the note, which they have not seen for this order, while the kitchen has and gets
  // only the Cola.
  expect(cook({ items: [cola(3), note] })).toEqual([
    "kitchen 2: added 1 Cola",
    "fryer 1: 1 Cola, 1 Hurry",
    "new 1: 1 Cola, 1 Hurry",
  ]);
  expect(cook(burger(shake)).slice(1)).toEqual([
    "kitchen 3: added 1 Burger",
    "fryer 1: 1 Shake",
    "new 1: 1 Shake",
  ]);

  // the kitchen's program has no main one left but the bar's
  const soup = (quantity: number) => ({ lineId: "s", name: "Soup", quantity });
  cook({ id: "o12", items: [soup(2), note, cola(1)] });
  // The kitchen is dropped and the bar moves to the front, where it takes over as the main
  // printer. The next look must stay empty: changing places is no reason to print an order again.
  save(sanitizePrinters([bar, ...printers.slice(1).filter(({ id }) => id !== "bar")]));
  expect(cook({ id: "o12", items: [soup(2), note, cola(1)] })).toEqual([]);
  // The bar adds 1 Soup and not 3, so it goes on from the kitchen's 2. The vanished Cola is told
  // to the main printer and to both stations with its group.
  expect(cook({ id: "o12", items: [soup(3), note] })).toEqual([
    "bar 1: not 1 Cola",
    "bar 2: added 1 Soup",
    "fryer 2: not 1 Cola",
    "new 2: not 1 Cola",
  ]);
  expect(cook({ id: "o13", items: [soup(1)] })).toEqual(["bar 1: 1 Soup"]);

  // Emptying the array first makes the next save look like a branch that has had no printers
  // before.
  printers.length = 0;
  save([...stations]);
  delete printers[0]!.branchSince;
  // Hides the fixture of the same name only in this test. cook still spreads the outer one, so o10
  // keeps its creation time of 15:07, which is before the printers were saved.
  const order = { id: "o10", items: [cola(1)] };
  expect(cook(order)).toEqual([]);
  // Being due now does not help an order that is older than the printers; only the one created at
  // the current time is asked for.
  expect(cook({ ...order, scheduledFor: clock.now })).toEqual([]);
  expect(cook({ ...order, id: "o11", createdAt: clock.now })).toEqual(["kitchen 1: 1 Cola"]);
});

test("a note to the whole order reaches every station that makes something of it", () => {
  const cook = createKitchen();
  const rings = { lineId: "a", name: "Rings", quantity: 1, extraPrinterRoutes: ["fryer"] };
  const note = (name: string) => ({ lineId: name, name, quantity: 1, __isKitchenNote: true });
  // A note alone goes to the main kitchen only. The fryer gets it together with its first dish,
  // and the kitchen is not told a second time.
  expect(cook({ items: [note("No nuts")] })).toEqual(["kitchen 1: 1 No nuts"]);
  expect(cook({ items: [note("No nuts"), rings] })).toEqual([
    "kitchen 2: added 1 Rings",
    "fryer 1: 1 No nuts, 1 Rings",
  ]);
  expect(cook({ items: [note("No nuts"), rings, note("Hurry")] })).toEqual([
    "kitchen 3: added 1 Hurry",
    "fryer 2: added 1 Hurry",
  ]);
});

test("an order that is put off is taken back at once, and asked for when its time comes", () => {
  const clock = { now: NOW };
  const cook = createKitchen(stations, clock);
  const soup = { items: [{ lineId: "a", name: "Soup", quantity: 2 }] };
  expect(cook(soup)).toEqual(["kitchen 1: 2 Soup"]);
  const later = { ...soup, scheduledFor: NOW + 120 * MINUTE };
  expect(cook(later)).toEqual(["kitchen 2: not 2 Soup"]);
  expect(cook(later)).toEqual([]);
  // That leaves 30 minutes until the order is due, and it is asked for again. The step a minute
  // back leaves 31, and the ticket must not be withdrawn for that.
  clock.now += 90 * MINUTE;
  expect(cook(later)).toEqual(["kitchen 3: added 2 Soup"]);
  // on a page whose clock is a little behind
  clock.now -= MINUTE;
  expect(cook(later)).toEqual([]);
  // nobody in the kitchen had a page open when it was put off for days
  clock.now += 48 * HOUR;
  // After two days the earlier tickets no longer count as made, so it reads "2 Soup" without
  // "added". The numbering still goes on at 4.
  expect(cook({ ...soup, scheduledFor: clock.now })).toEqual(["kitchen 4: 2 Soup"]);
  // the ticket is older than half a day by then, and what took it back is not
  const breakfast = { ...soup, id: "breakfast", createdAt: clock.now };
  expect(cook(breakfast)).toEqual(["kitchen 1: 2 Soup"]);
  const tomorrow = { ...breakfast, scheduledFor: clock.now + 13 * HOUR };
  clock.now += HOUR;
  expect(cook(tomorrow)).toEqual(["kitchen 2: not 2 Soup"]);
  // By now the first ticket is 13 hours old and its cancellation 12. Were only the cancellation
  // counted, the units would not add up; the answer has to be 2 Soup, as an addition.
  clock.now += 12 * HOUR;
  expect(cook(tomorrow)).toEqual(["kitchen 3: added 2 Soup"]);
});

/** The fryer's printer was replaced right after the late ticket was asked for. */
const withNewFryer = withNews(
  stations.map((printer) => (printer.id === "fryer" ? { ...printer, id: "new" } : printer)),
  stations,
  2.5,
);
test.each([
  { name: "taken off before it was read", since: [-1], left: ["1 Rings", "1 Fries"] },
  { name: "taken off one that was read", before: 2, since: [-1], left: ["2 Rings", "1 Fries"] },
  { name: "taken off both", before: 1, since: [-2], left: ["1 Rings", "1 Fries"] },
  {
    name: "taken off one that was read in another line",
    before: 1,
    line: "c",
    since: [-1],
    left: ["2 Rings", "1 Fries"],
  },
  {
    name: "taken off, and stands in two lines",
    also: ["Rings"],
    since: [-1],
    left: ["1 Rings", "1 Rings", "1 Fries"],
  },
  { name: "taken off before it was read, and wanted again", since: [-1, 1], left: ["1 Rings", "1 Fries"] },
  { name: "taken off elsewhere", since: [-1], at: "bar", left: ["2 Rings", "1 Fries"] },
  { name: "taken off, but before it was asked for", begin: 1, since: [-1], left: ["2 Rings", "1 Fries"] },
  {
    name: "taken off at the printer that has taken its place",
    since: [-1],
    at: "new",
    printers: withNewFryer,
    left: ["1 Rings", "1 Fries"],
  },
  {
    name: "taken off, but for what was asked of a printer that was gone already",
    since: [-1],
    printers: withNewFryer,
    left: ["2 Rings", "1 Fries"],
  },
  // the cook may have it by the ticket of the whole order, and would take it off there
  {
    name: "taken off, but for a bill",
    since: [-1],
    of: { parentOrderId: "o1" },
    left: ["2 Rings", "1 Fries"],
  },
])(
  "a late ticket asks for nothing that was $name",
  ({
    before = 0,
    line = "a",
    also = [],
    begin = 3,
    since,
    at = "fryer",
    of = {},
    printers = stations,
    left,
  }) => {
    // The request times are small whole numbers that only give an order: 1 for what was read
    // before, 2 for the late ticket, 3 and up for what came since. The replaced fryer is saved at
    // 2.5, between the last two. A negative count makes a cancellation of that many units.
    const ticket = (
      requestedAt: number,
      rings: number,
      lineId = "a",
      more: string[] = [],
    ): Partial<PrintJob> => ({
      kv2PrinterId: "fryer",
      status: "done",
      requestedAt,
      orderPayload: {
        ...of,
        ...(rings < 0 && { type: "cancel_after_kitchen" }),
        items: [
          { lineId, name: "Rings", quantity: Math.abs(rings) },
          ...more.map((name) => ({ lineId: `more ${name}`, name, quantity: 1 })),
        ].map((item) => ({ ...item, extraPrinterRoutes: ["fryer"] })),
      },
    });
    // Each later change is asked for one step after the one before. The printer is overwritten, so
    // that a change can belong to another station than the late ticket.
    const others = since.map((rings, place) => ({ ...ticket(begin + place, rings), kv2PrinterId: at }));
    const late = ticket(2, 2, "a", [...also, "Fries"]);
    // the next till has printed it, and the one that had begun with it has told of its empty printer since
    const read = before
      ? [{ ...ticket(1, before, line), status: "error" as const, cameOut: true as const }]
      : [];
    // What is taken off comes first out of what was read. With 2 read and 1 off, the late ticket
    // keeps its 2; with 1 read and 2 off, one comes out of the late ticket and 1 is left. Units
    // wanted again have a ticket of their own and are not put back here.
    const wanted = withoutTakenBack(late, [...others, ...read], printers);
    const items = wanted?.orderPayload?.items as { quantity: number; name: string }[];
    expect(items.map(({ quantity, name }) => `${quantity} ${name}`)).toEqual(left);
  },
);

test.each([
  ["after midnight, while its guest still waits", new Date(2026, 0, 18, 0, 20), {}, 1],
  ["in the morning", new Date(2026, 0, 18, 8), {}, 0],
  [
    "in the morning, as does one of 0:30",
    new Date(2026, 0, 18, 8),
    { createdAtClient: new Date(2026, 0, 18, 0, 30) },
    0,
  ],
  ["in the morning, for noon", new Date(2026, 0, 18, 11, 45), { scheduledFor: new Date(2026, 0, 18, 12) }, 1],
  [
    "in the morning, and right after it what was changed that night",
    new Date(2026, 0, 18, 8),
    { editedAt: new Date(2026, 0, 18, 8, 1) },
    0,
  ],
  [
    "in the morning, and is changed later on",
    new Date(2026, 0, 18, 8),
    { editedAt: new Date(2026, 0, 18, 8, 30) },
    1,
  ],
  [
    "that night, and in the morning what was added to it at 0:10",
    new Date(2026, 0, 18, 8),
    {
      createdAt: new Date(2026, 0, 17, 23, 50),
      editedAt: new Date(2026, 0, 18, 8),
      editedAtClient: new Date(2026, 0, 18, 0, 10).getTime(),
    },
    0,
  ],
])("an order taken at 23:50 without the cloud arrives %s", (_, arrivedAt, more, tickets) => {
  // With only the main printer there is at most one kind of ticket to expect, so the length says
  // whether the order is cooked. The clock stands at the moment of arrival.
  const cook = createKitchen(stations.slice(0, 1), { now: arrivedAt.getTime() });
  // The till's own time says 23:50, while the stored creation time is that of the arrival. The
  // case's fields are spread last and may replace either of them.
  const taken = { createdAtClient: new Date(2026, 0, 17, 23, 50), createdAt: arrivedAt, ...more };
  expect(cook({ ...taken, items: [{ name: "Soup", quantity: 1 }] })).toHaveLength(tickets);
});

test("an order too large for a print job is asked for once, whatever receipt a counter prints in the kitchen", () => {
  // This job has no payload to compare with. That it exists for this printer is enough for the
  // kitchen not to be asked again.
  const job = { orderId: "o1", kv2PrinterId: "kitchen" };
  // by the counter's clock, which is fast
  const receipt = { orderId: "o1", requestedByMode: "panel", orderPayload: { updatedAt: NOW + 1_000 } };
  const missing = missingTickets({ ...order, updatedAt: NOW } as OrderRow, {
    printers: stations,
    jobs: [job, receipt],
    orders: [],
    now: NOW,
  });
  expect(missing.map(({ printer }) => printer.id)).toEqual(["fryer", "bar"]);
});

test("a page that has an older copy of the order takes nothing back", () => {
  const cook = createKitchen();
  const rings = (quantity: number, seconds: number) => ({
    items: [{ lineId: "a", name: "Rings", quantity }],
    updatedAt: { seconds, nanoseconds: 0 },
  });
  expect(cook(rings(2, 20))).toEqual(["kitchen 1: 2 Rings"]);
  // This row says 1 instead of 2, but its stamp of 10 is older than the 20 the ticket was made
  // from. Only the row stamped 30 may take the unit back.
  expect(cook(rings(1, 10))).toEqual([]);
  expect(cook(rings(1, 30))).toEqual(["kitchen 2: not 1 Rings"]);
});

test("a bill that is taken apart or put together again and again is cooked once, with what was added last", () => {
  const cook = createKitchen();
  const soup = (quantity: number) => ({
    items: [{ lineId: "a", name: "Soup", quantity, kitchenQuantity: quantity }],
  });
  const bill = (id: string, quantity: number, from: object) => ({
    id,
    isVisibleToKitchen: false,
    ...soup(quantity),
    ...from,
  });
  expect(cook(soup(3))).toEqual(["kitchen 1: 3 Soup"]);
  // a fourth one was added a moment before the guests asked to pay apart
  const parts = [bill("o2", 1, { parentOrderId: "o1" }), bill("o3", 3, { parentOrderId: "o1" })];
  // The bills hold 1 + 3 = 4 Soups and the kitchen has made 3, so one is missing. It is asked for
  // once and under number 1, thus for a bill and not again for the parent, which already has a
  // ticket.
  expect(cook({ ...soup(4), isSplitParent: true }, ...parts)).toEqual(["kitchen 1: added 1 Soup"]);
  expect(
    cook(
      { ...parts[1], isSplitParent: true },
      bill("o4", 1, { parentOrderId: "o3" }),
      bill("o5", 2, { parentOrderId: "o3" }),
    ),
  ).toEqual([]);
  // The 1 of o2 and the 2 of o5 make 3, and with the 1 of o4 the next bill has 4. What was made
  // has to be followed through splits and merges alike.
  expect(cook(bill("o6", 3, { mergedFrom: ["o2", "o5"] }))).toEqual([]);
  expect(cook(bill("o7", 4, { mergedFrom: ["o6", "o4"] }))).toEqual([]);
  // a line still says how many were ordered at first
  const grown = { items: [{ lineId: "a", name: "Soup", quantity: 4, kitchenQuantity: 1 }] };
  expect(cook(bill("o8", 4, { mergedFrom: ["o7"], ...grown }))).toEqual([]);
});

test.each([
  ["one", "other"],
  ["other", "one"],
])("a guest's own wish is cooked once also when one pays for all after all, %s first", (...ids) => {
  const cook = createKitchen();
  const soup = { lineId: "a", name: "Soup", quantity: 1, kitchenQuantity: 1, totalPrice: 5 };
  const pie = { ...soup, lineId: "b", name: "Pie" };
  cook({ items: [{ ...soup, quantity: 2, totalPrice: 10 }, pie] });
  const one = { id: "one", parentOrderId: "o1", items: [soup] };
  const other = { ...one, id: "other", items: [soup, pie] };
  cook({ isSplitParent: true }, one, other);
  const wished = { ...other, items: other.items.map((item) => ({ ...item, note: "no nuts" })) };
  // Only this guest's Soup and Pie change, so the other Soup from the common ticket stays as it
  // is.
  expect(cook(wished)).toEqual(["kitchen 1: not 1 Soup, 1 Pie", "kitchen 2: added 1 Soup, 1 Pie"]);
  const bills = { one, other: wished };
  // The ids give the order in which the bills are merged, so both orders are tried: the plain bill
  // first and the changed one first.
  const sources = ids.map((id) => ({ ...order, ...bills[id as keyof typeof bills] }) as BillSource);
  const merged = { ...mergeOrders(sources), id: "all" };
  expect(cook(merged)).toEqual([]);
  // Voids only the lines with the wish. Exactly those, 1 Soup and 1 Pie, have to be taken back,
  // and the Soup without a note stays cooked.
  const items = merged.items!.map((line) => (line.note ? { ...line, voided: true } : line));
  expect(cook({ ...merged, items })).toEqual(["kitchen 1: not 1 Soup, 1 Pie"]);
});

test("a bill of its own tells the kitchen what is taken off it", () => {
  const cook = createKitchen();
  const rings = { lineId: "a", name: "Rings", quantity: 3, kitchenQuantity: 3, totalPrice: 9 };
  cook({ items: [rings] });
  const bill = { id: "o2", parentOrderId: "o1" };
  expect(cook({ ...bill, items: [rings] })).toEqual([]);
  const by = { reason: "other", by: "Ana", at: 0 };
  const { items } = cancelUnits([rings], rings, 1, by)!;
  expect(cook({ ...bill, items })).toEqual(["kitchen 1: not 1 Rings"]);
  const none = cancelUnits(items, items[0]!, 2, by)!.items;
  expect(cook({ ...bill, items: none })).toEqual(["kitchen 2: not 2 Rings"]);
  // Each cancellation keeps a line of its own: the 2 units taken last stand in the first line, and
  // the 1 taken before in the second.
  expect(none.map(({ cancelledQty }) => cancelledQty)).toEqual([2, 1]);
});

test("what was taken off right before a bill was taken apart or put together is not cooked", () => {
  const cook = createKitchen();
  const soup = (quantity: number) => ({ lineId: "a", name: "Soup", quantity, kitchenQuantity: quantity });
  const pie = { lineId: "b", name: "Pie", quantity: 1 };
  expect(cook({ items: [soup(3), pie] })).toEqual(["kitchen 1: 3 Soup, 1 Pie"]);
  const parts = ["o2", "o3"].map((id) => ({ id, parentOrderId: "o1", items: [soup(1)] }));
  const taken = [soup(2), { ...pie, voided: true }];
  // The parent had 3 Soups and a Pie on its ticket and now has 2 Soups. It still reports the
  // difference itself although it is split, and the bills, with 1 Soup each, ask for nothing.
  expect(cook({ items: taken, isSplitParent: true }, ...parts)).toEqual(["kitchen 2: not 1 Soup, 1 Pie"]);
  const merged = { id: "o4", mergedFrom: ["o2", "o3"], items: [soup(1)] };
  // Two Soups were made for the two bills and one is voided just before the merge. The merged bill
  // wants 1, so one is taken back and none is cooked.
  expect(cook({ ...parts[0], items: [{ ...soup(1), voided: true }], isMergedSource: true }, merged)).toEqual([
    "kitchen 1: not 1 Soup",
  ]);
});

test("a counter prints what it is set to, on its own hardware", () => {
  // The fryer is bound twice and the first entry stands, since the later one would switch it off.
  // The port 0 and the shift of 20 are out of range and come out as 9100 and 16 below.
  const own = sanitizeBindings({
    bindings: [
      { printerId: "fryer", connectionType: "tcp", port: 0, leftShiftChars: 20 },
      { printerId: "fryer", enabled: false },
      { printerId: "bar", enabled: false },
    ],
  });
  const jobs = [
    { profileId: "KV2_fryer" },
    { kv2PrinterId: "bar" },
    { kv2PrinterId: "new" },
    { profileId: "panel" },
  ];
  // A job may name its station directly or through a profile id with a prefix. Once a device has
  // bindings, a disabled station and an unlisted one are both refused, while a job for no kitchen
  // station is let through.
  expect(jobs.map((job) => mayPrintJob(own, job))).toEqual([true, false, false, true]);
  expect(printerOnDevice(stations, own, "fryer")).toMatchObject({
    connectionType: "networkandroid",
    outputMode: "raw",
    ipAddress: "192.168.1.51",
    port: 9100,
    leftShiftChars: 16,
  });
  expect(printerOnDevice(stations, own, "bar")).toBeUndefined();
  // Without bindings the device uses the station exactly as stored, the very same object. A
  // disabled station gives undefined instead.
  expect(printerOnDevice(stations, sanitizeBindings({}), "bar")).toBe(named("bar"));
  expect(["Grill", "x", "a b"].map((id) => normalizeRouteId(id, "kitchen"))).toEqual([
    "grill",
    "kitchen",
    "kitchen",
  ]);
});

test("stored printers of any form become sound ones, and two managers undo nothing of each other", () => {
  expect(sanitizePrinters([])).toMatchObject([
    { id: "main", name: "Kitchen Main", connectionType: "usb", fontPt: 12 },
  ]);
  // The entry that is not an object is dropped, but numbering follows the place in the stored
  // list, hence "printer-2". A scale of 150 percent turns the default 12 points into 18, and the
  // only printer left becomes the main one and takes all groups.
  expect(sanitizePrinters(["?", { fontScale: 150, groupIds: ["__no_extra_print__", "x"] }])).toMatchObject([
    { id: "printer-2", name: "Printer 2", isMain: true, fontPt: 18, groupIds: ["__all__"], port: 9100 },
  ]);
  expect(named("bar")).toMatchObject({ copies: 5, leftShiftChars: 0 });
  const [kitchen, fryer, bar] = stations as [
    KitchenPrintV2Printer,
    KitchenPrintV2Printer,
    KitchenPrintV2Printer,
  ];
  const grill = { ...bar, id: "grill" };
  const mine = [kitchen, { ...fryer, copies: 2 }, grill];
  const theirs = [{ ...kitchen, copies: 3 }, { ...fryer, port: 9101 }, bar, { ...bar, id: "dessert" }];
  // The first list is the common starting point, against which both edits are compared. One side
  // removed the bar and the other the grill, and both removals hold. The fryer is merged field by
  // field: 2 copies from one side, port 9101 from the other.
  const merged = mergePrinters([...stations, grill], mine, theirs);
  expect(merged.map(({ id, copies, port }) => `${id} ${copies} ${port}`)).toEqual([
    "kitchen 3 9100",
    "fryer 2 9101",
    "dessert 5 9100",
  ]);
});

test("the menu says what goes to which group, and one entry is moved without touching its neighbours", () => {
  const path = "branches/B/views/main/menu/menustate/m2QuickItems/rings";
  const options = [
    { id: "fries", label: "Fries", extraPrinterRoutes: ["Fryer", "bar", "x"] },
    { label: "Rice" },
    { label: "Salad" },
  ];
  const groups = catalogOf([
    { path, kind: "quickItem", id: "rings", fields: { title: "Rings", extraPrinterRoutes: ["hot_line"] } },
    {
      path: path.replace("rings", "sides"),
      kind: "quickGroup",
      id: "sides",
      fields: { title: "Sides", options },
    },
  ]);
  // Hides the helper of the same name in this test. The lines are sorted before comparing, so the
  // order of the groups in the map does not matter. The route "x" makes no group, and options
  // without a route land under "__no_extra_print__".
  const named = [...groups].map(([id, entries]) => `${id}: ${entries.map(({ name }) => name)}`);
  expect(named.sort()).toEqual([
    "__no_extra_print__: Rice,Salad",
    "bar: Fries",
    "fryer: Fries",
    "hot_line: Rings",
  ]);
  expect(groupsOf(groups).map(({ name, itemCount }) => `${name} ${itemCount}`)).toEqual([
    "Bar 1",
    "Fryer 1",
    "Hot Line 1",
  ]);
  const photoMenu = { categories: [{ cards: [{ title: "Cola", extraPrinterRoutes: ["Bar Printer"] }] }] };
  // This menu has neither the paths nor the kinds that catalogOf is given; the routes are found
  // however deep they lie.
  expect(groupsAnywhereIn([photoMenu])).toContain("bar_printer");
  const [entry] = groups.get("fryer")!;
  // With no routes left the key is removed rather than stored as an empty list. The whole options
  // array is returned, since a single option cannot be written by itself, and the neighbours come
  // back unchanged.
  expect(withRoutes({ options }, entry!, () => [])).toEqual({
    field: "options",
    routes: [],
    value: [{ id: "fries", label: "Fries" }, { label: "Rice" }, { label: "Salad" }],
  });
  const salad = groups.get("__no_extra_print__")!.find(({ name }) => name === "Salad")!;
  // Salad has no id, and neither has Rice beside it, yet only Salad may get the new route.
  expect(withRoutes({ options }, salad, () => ["cold"]).value).toEqual([
    ...options.slice(0, 2),
    { label: "Salad", extraPrinterRoutes: ["cold"] },
  ]);
  // An option that is no longer there raises an error, so that nothing is written over a menu that
  // has changed meanwhile.
  expect(() => withRoutes({}, entry!, () => [])).toThrow("Customization option not found");

  const stations = sanitizePrinters([
    {},
    { name: "Bar ☕", groupIds: ["bar"] },
    { name: "Line", groupIds: ["hot_line"] },
  ]);
  // Groups that the printers name and those that are passed in are joined, and "hot_line", which
  // is in both, appears once. The bar's group takes its printer's name, while "hot_line" gets one
  // made from its id.
  expect(groupsToPrint(stations, ["hot_line", "Fryer"])).toEqual([
    { id: "bar", name: "Bar ☕" },
    { id: "hot_line", name: "Hot Line" },
    { id: "fryer", name: "Fryer" },
  ]);
});

const at = (day: number, hour: number, minute = 0) => new Date(2026, 0, day, hour, minute).getTime();
/**
 * A job in progress at this very moment. Whether this browser may go on with it depends on
 * claimId: the same till id alone is not enough, as two browsers can be the same till.
 */
const claimed = { status: "printing", claimedByDeviceId: "till", claimId: "now", claimedAt: NOW };
test.each([
  ["waits for this till", {}, {}, "print"],
  ["waits for another one", {}, { isMine: false }, undefined],
  ["nobody here can print", { kind: "label" }, {}, undefined],
  ["is in another one's hands", { claimedByDeviceId: "bar" }, {}, undefined],
  ["was claimed, and the answer got lost", claimed, { claimId: "now" }, "print"],
  ["is in the hands of another browser that is this till, too", claimed, {}, undefined],
  ["was left by a power cut", { ...claimed, claimedAt: NOW - 2 * MINUTE }, {}, "brokenOff"],
  ["waits since 6 AM", { requestedAt: at(18, 6) }, { now: at(18, 19) }, "tooOld"],
  ["waits since last night", { requestedAt: at(17, 23) }, { now: at(18, 9) }, "tooOld"],
  ["was asked for right before midnight", { requestedAt: at(17, 23, 50) }, { now: at(18, 0, 20) }, "print"],
  ["seems to, as the date has jumped", { requestedAt: NOW - 13 * HOUR }, { isTimeKnown: false }, "settled"],
  [
    "seems to be left, as the date has jumped",
    { ...claimed, claimedAt: NOW - HOUR },
    { isTimeKnown: false },
    undefined,
  ],
])("a ticket that %s", (_, job, stand, step) => {
  const waiting = { kind: "kitchen_ticket", status: "pending", requestedAt: NOW, ...job } as PrintJob;
  // The case's values replace these defaults. Without a known time, age proves nothing: a ticket
  // that seems 13 hours old is settled instead of tooOld, and a claim that seems an hour old is
  // left alone instead of brokenOff.
  const till = { id: "till", isMine: true, now: NOW, isTimeKnown: true, ...stand };
  expect(nextStep(waiting, till)).toBe(step);
});

/**
 * The time of the request is the character code of the id, so "a" is earlier than "b". The payload
 * adds when the order itself was created, which can put it in another place.
 */
const ordered = (id: string, createdAt: number) => ({
  id,
  requestedAt: id.charCodeAt(0),
  orderPayload: { createdAt, __kitchenLookAt: 1 },
});
const jobs = (...ids: string[]) => ids.map((id) => ({ id, requestedAt: id.charCodeAt(0) }));
test.each([
  ["only live news have come", [{ at: 1, jobs: jobs("a") }], undefined, "a"],
  ["live news stand still", [{ at: 1, jobs: jobs("a", "b") }], { at: 2, jobs: jobs("c", "b") }, "bc"],
  ["live news came meanwhile", [{ at: 3, jobs: jobs("a") }], { at: 2, jobs: jobs("b") }, "ab"],
  [
    "nobody asks for those that failed",
    [{ at: 1, jobs: jobs("a"), isOfFailed: true }],
    { at: 2, jobs: jobs("b") },
    "ab",
  ],
  [
    "the kitchen hears of an outage's orders at once",
    [{ at: 1, jobs: [ordered("b", 2), ordered("d", 1), ...jobs("a", "c")] }],
    undefined,
    "adbc",
  ],
])("the jobs that are open, where %s", (_, live, asked, expected) => {
  // An answer newer than the live news replaces it, so "a" disappears in the second case; failed
  // jobs stay even when their news is older. In the last case "d" comes before "b" because its
  // order was created earlier, although it was requested later.
  expect(
    newestOf(live, asked)
      .map(({ id }) => id)
      .join(""),
  ).toBe(expected);
});
