/*
 * Checks the choice of tickets with plain data and a fixed clock, without a page or a cloud. The
 * helpers build orders by age and the jobs already asked for them, and `wantedOrders` must name
 * what is still lacking. Tests that look twice share one `complete` map, because what the first
 * look notes there decides what the second one skips.
 */
import { expect, test } from "vitest";
import { HOUR, MINUTE, SECOND } from "../../base/time";
import type { PrintJob } from "../../services/kitchen-print/rules/job";
import { sanitizePrinters } from "../../services/kitchen-print/rules/printers";
import type { OrderRow } from "../../services/orders/rules/order-row";
import { firstOfEach, newestCopies, wantedOrders } from "./wanted";

const NOW = new Date(2026, 0, 18, 12).getTime();
const printers = sanitizePrinters([
  { id: "kitchen", name: "Kitchen" },
  { id: "bar", name: "Bar", groupIds: ["bar"] },
]);
/**
 * `age` is in milliseconds before `NOW`, so a greater age means an earlier order. The beer is
 * routed to the bar as well, so both stations need a ticket for it.
 */
const order = (id: string, age: number, more: object = {}) =>
  ({
    id,
    createdAt: NOW - age,
    items: [{ lineId: id, name: "Beer", quantity: 1, extraPrinterRoutes: ["bar"] }],
    ...more,
  }) as OrderRow;
/** What was asked for such an order. */
const asked = (id: string, ...stations: string[]): Partial<PrintJob>[] =>
  stations.map((kv2PrinterId) => ({
    orderId: id,
    kv2PrinterId,
    requestedAt: NOW - MINUTE,
    orderPayload: { items: order(id, 0).items },
  }));
/**
 * The same jobs as `asked`, but requested a minute later and as cancellations, so they count as
 * the later word on the order.
 */
const takenBack = (id: string, ...stations: string[]): Partial<PrintJob>[] =>
  asked(id, ...stations).map((job) => ({
    ...job,
    requestedAt: NOW,
    orderPayload: { ...job.orderPayload, type: "cancel_after_kitchen" },
  }));
const tonight = { scheduledFor: NOW + 6 * HOUR };

test.each([
  [
    "who has ordered first eats first",
    [order("b", 1), order("a", 2)],
    [],
    ["a: kitchen bar", "b: kitchen bar"],
  ],
  ["one station has not been asked yet", [order("a", 1)], asked("a", "kitchen"), ["a: bar"]],
  ["all is asked for", [order("a", 1)], asked("a", "kitchen", "bar"), []],
  ["nobody cooks tonight's dinner at noon", [order("a", 1, tonight)], [], []],
  [
    "it was put off until tonight, with its ticket out",
    [order("a", 1, tonight)],
    asked("a", "kitchen"),
    ["a: kitchen"],
  ],
  ["others may come behind a late one", [order("a", 11 * SECOND)], [], ["a: kitchen bar, late"]],
  [
    "the rest of an order that has a ticket is not late",
    [order("a", MINUTE)],
    asked("a", "bar"),
    ["a: kitchen"],
  ],
])("%s", (_, orders, jobs, wanted) => {
  const found = wantedOrders({ orders, jobs, printers, now: NOW }, new WeakMap());
  expect(
    found.map(
      ({ order: { id }, tickets, isLate }) =>
        `${id}: ${tickets.map(({ printer }) => printer.id).join(" ")}${isLate ? ", late" : ""}`,
    ),
  ).toEqual(wanted);
});

test("an order that lacks nothing is looked at again once more was asked for it, and a bill always", () => {
  // The bill has no jobs under its own id; its dish is the line of "source". Its own count stays 0
  // when "source" gets another job, so a note in `complete` would hide the change.
  const bill = order("bill", 1, { mergedFrom: ["source"], items: order("source", 1).items });
  const orders = [bill, order("a", 2)];
  const complete = new WeakMap();
  const look = (jobs: Partial<PrintJob>[]) =>
    wantedOrders({ orders, jobs, printers, now: NOW }, complete).map(({ order: { id } }) => id);
  const ids = ["a", "source"];
  const jobs = ids.flatMap((id) => asked(id, "kitchen", "bar"));
  // This look notes "a" with 2 jobs. The next one counts 3 and therefore examines it again.
  expect(look(jobs)).toEqual([]);
  // by an older copy of the order
  expect(look([...jobs, ...ids.flatMap((id) => takenBack(id, "bar"))])).toEqual(["a", "bill"]);
});

test("a meal that was put off after its ticket lacks nothing now, and gets one ticket at its time", () => {
  const stations = ["kitchen", "bar"];
  const jobs = [...asked("a", ...stations), ...takenBack("a", ...stations)];
  const orders = [order("a", 1, tonight)];
  // At noon nothing is lacking, but the order is not due, so it must not be noted as complete. Its
  // count is still 4 in the evening, and a note would suppress the ticket that is needed then.
  const complete = new WeakMap();
  const look = (now: number) =>
    wantedOrders({ orders, jobs, printers, now }, complete).flatMap(({ tickets }) =>
      tickets.map(({ id }) => id),
    );
  expect(look(NOW)).toEqual([]);
  // Each station has had number 1, the ticket, and number 2, its cancellation, so the next is 3.
  expect(look(tonight.scheduledFor)).toEqual(["a_kitchen_3", "a_bar_3"]);
});

test("of an order that two queries bring the newest copy counts, whichever comes first", () => {
  // Both copies have the same id and age; they differ in `updatedAt` alone, which has to decide.
  const [older, newer] = [1, 2].map((updatedAt) => order("a", 2, { updatedAt })) as [OrderRow, OrderRow];
  const next = order("b", 1);
  expect(newestCopies([older, newer, next])).toEqual([next, newer]);
  expect(newestCopies([newer, next, older])).toEqual([next, newer]);
});

test("each station hears what is taken back before it hears what comes instead", () => {
  // The line keeps its id but is now another dish. Both stations must drop the beer and make the
  // stout, which gives two tickets for each of them, four in all. The replacements have to wait
  // for a later round.
  const stout = { lineId: "a", name: "Stout", quantity: 1, extraPrinterRoutes: ["bar"] };
  const orders = [order("a", 1, { items: [stout] })];
  const jobs = asked("a", "kitchen", "bar");
  const [found] = wantedOrders({ orders, jobs, printers, now: NOW }, new WeakMap());
  expect(found!.tickets).toHaveLength(4);
  expect(firstOfEach(found!.tickets).map(({ id, order: { type } }) => `${id} ${type}`)).toEqual([
    "a_kitchen_2 cancel_after_kitchen",
    "a_bar_2 cancel_after_kitchen",
  ]);
});
