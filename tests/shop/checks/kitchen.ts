import { readTime } from "../../../src/base/time";
import { isDone, type PrintJob } from "../../../src/services/kitchen-print/rules/job";
import { withoutTakenBack } from "../../../src/services/kitchen-print/rules/late-ticket";
import { type KitchenPrintV2Printer, printersIn } from "../../../src/services/kitchen-print/rules/printers";
import { printersFor } from "../../../src/services/kitchen-print/rules/who-prints";
import { recordsOf } from "../../../src/services/orders/rules/money/taken";
import type { OrderItem } from "../../../src/services/orders/rules/order-document";
import { type OrderRow, orderIdOf, startOfCooking } from "../../../src/services/orders/rules/order-row";
import { isCancelled, isReplaced } from "../../../src/services/orders/rules/state";
import { type BookedOrder, unitsOf } from "../book";
import { BRANCH } from "../cloud/cloud";
import { COLD } from "../cloud/menu";
import type { Run } from "../day";
import { MENU, type Shop } from "../shop";
import { ordersInCloud } from "./words";

/** What a printer of the kitchen was asked for. */
interface Ticket {
  id: string;
  orderId: string;
  station: string;
  status: PrintJob["status"];
  items: OrderItem[];
  /** Not to be made any more. */
  takesBack: boolean;
  /** As it reads on paper. */
  text: string;
  isPrintedTwice: boolean;
  /**
   * All ways in which it may read if it came out late: without what was taken back by then, which the cloud can have heard
   * later. Empty when nothing was left.
   */
  reads: string[];
}

const STATIONS = ["main", COLD];

/** Each dish was asked for once, and each ticket came out once; of what did not come out each till has told. */
export function checkKitchen({ shop, book }: Run): void {
  const [settings] = shop.cloud.find({ collection: `branches/${BRANCH}/settings`, id: "config" });
  const printers = printersIn(settings?.fields) ?? [];
  const jobs = shop.cloud
    .find({ collection: `branches/${BRANCH}/printJobs` })
    .map(({ path, fields }) => ({ ...(fields as unknown as StoredJob), id: path.split("/").at(-1)! }))
    // the next printer has a ticket of its own for what was asked of the former one in the moment in which it was replaced
    .filter((job) => printersFor(job, printers).length > 0);
  const tickets = jobs.map((job) => toTicket(job, jobs, printers));
  checkPapers(shop, tickets);
  checkAsked(shop, book, tickets);
  const orders = ordersInCloud(shop)
    .filter((order) => !isReplaced(order) && !order.noshow)
    // it is asked for later
    .filter((order) => startOfCooking(order) <= shop.clock.now());
  for (const station of STATIONS) {
    const units = new Map<string, number>();
    const add = (items: readonly OrderItem[] = [], sign = 1) => {
      for (const item of items.filter((each) => goesTo(station, each))) {
        const name = `${item.name} (${item.lineId})`;
        units.set(name, (units.get(name) ?? 0) + sign * unitsOf(item));
      }
    };
    for (const { items, takesBack } of tickets.filter((ticket) => ticket.station === station))
      add(items, takesBack ? -1 : 1);
    for (const { items } of orders) add(items, -1);
    for (const [name, count] of units) {
      if (count !== 0)
        shop.fault(
          "kitchen",
          `makes ${Math.abs(count)} ${name} too ${count > 0 ? "many" : "few"}, ${station}`,
        );
    }
  }
}

/**
 * A dish that was asked for twice and taken back once is cooked twice: cooks begin when they read it. So what was taken back
 * makes up for nothing.
 */
function checkAsked(shop: Shop, book: readonly BookedOrder[], tickets: readonly Ticket[]): void {
  const entered = enteredUnits(book);
  const orders = ordersInCloud(shop);
  for (const station of STATIONS) {
    const asked = new Map<string, number>();
    for (const { orderId, items } of tickets.filter((each) => each.station === station && !each.takesBack)) {
      for (const item of items.filter((each) => goesTo(station, each))) {
        const lineId = firstNameOf(item.lineId ?? "", orderId, orders);
        asked.set(lineId, (asked.get(lineId) ?? 0) + unitsOf(item));
      }
    }
    for (const [lineId, count] of asked) {
      const most = entered.get(lineId) ?? 0;
      if (count > most)
        shop.fault("kitchen", `was asked for ${count} of ${lineId}, and staff entered ${most}, ${station}`);
    }
  }
}

/** By line, how many staff have ever ordered, whatever was taken off again. */
function enteredUnits(book: readonly BookedOrder[], units = new Map<string, number>()): Map<string, number> {
  const add = (lineId: string, count: number) => units.set(lineId, (units.get(lineId) ?? 0) + count);
  for (const { lines, edits, sources } of book) {
    if (sources) {
      enteredUnits(sources, units);
      continue;
    }
    for (const { lineId, quantity } of lines) add(lineId, quantity);
    for (const { line, before = 0, taken } of edits) {
      const isShared = edits.some(
        (other) => other.line.lineId === line.lineId && other.taken.till !== taken.till,
      );
      // the one that arrives last counts, and may raise again what another till has lowered
      add(line.lineId, isShared ? line.quantity : Math.max(0, line.quantity - before));
    }
  }
  return units;
}

/** Two lines of a merged bill may have had one name. */
function firstNameOf(lineId: string, orderId: string, orders: readonly OrderRow[]): string {
  const renamed = recordsOf(orders.find((order) => orderIdOf(order) === orderId)?.renamedLines);
  const before = renamed.find((line) => line.lineId === lineId);
  return before ? firstNameOf(`${before.before}`, `${before.orderId}`, orders) : lineId;
}

function checkPapers(shop: Shop, tickets: readonly Ticket[]): void {
  const papers = shop.devices.flatMap(({ printing }) => printing.papers.map(readTicket));
  const takeAway = ({ reads }: Ticket) => {
    const paper = reads.find((text) => papers.includes(text));
    if (paper) papers.splice(papers.indexOf(paper), 1);
    return paper !== undefined || reads.includes("");
  };
  // one that may read in two ways could take another one's paper
  const inTurn = tickets.toSorted((one, other) => one.reads.length - other.reads.length);
  const isTold = ({ id }: Ticket) => shop.devices.every(({ toldOfTickets }) => toldOfTickets.get(id));
  // it waited at a till that was replaced until its order was cancelled
  const cancelled = new Set(ordersInCloud(shop).filter(isCancelled).map(orderIdOf));
  const isForNobody = ({ orderId, takesBack }: Ticket) => !takesBack && cancelled.has(orderId);
  // of one that was in hand as its till died nobody knows more
  const isInDoubt = ({ status }: Ticket) => status === "error" || status === "printing";
  for (const ticket of inTurn.filter((each) => !isInDoubt(each))) {
    const isLacking = ticket.status !== "done" || !takeAway(ticket);
    if (isLacking && !isForNobody(ticket)) shop.fault("kitchen", `lacks ${ticket.text}`);
  }
  // a till without a network has printed it again, and so has another one that could not know
  for (const ticket of tickets.filter(({ isPrintedTwice }) => isPrintedTwice)) takeAway(ticket);
  for (const ticket of tickets.filter(isInDoubt)) {
    // it may have come out without an answer
    takeAway(ticket);
    if (!isTold(ticket)) shop.fault("kitchen", `was not told that it lacks ${ticket.text}`);
  }
  for (const text of papers) shop.fault("kitchen", `has once too often ${text}`);
}

type StoredJob = PrintJob & { id: string };

function toTicket(
  job: StoredJob,
  jobs: readonly StoredJob[],
  printers: readonly KitchenPrintV2Printer[],
): Ticket {
  const { id, orderId, kv2PrinterId, orderPayload = {} } = job;
  const status = isDone(job) ? "done" : job.status;
  // whichever printer it has by then
  const station = kv2PrinterId === "main" ? "main" : COLD;
  const takesBack = orderPayload.type === "cancel_after_kitchen";
  const textOf = ({ orderPayload: { displayNumber, items } = {} }: PrintJob) => {
    const dishes = (items as OrderItem[])
      .filter((item) => goesTo(station, item))
      .map(({ quantity, name }) => `${takesBack ? "-" : ""}${quantity} ${name}`);
    return inWords(station, `#${displayNumber}`, dishes);
  };
  // a till that wakes late tells once more that it has begun with it, and takes away when it came out
  const out = readTime(job.printedAt) ?? (job.cameOut ? Number.POSITIVE_INFINITY : 0);
  // one that somebody has left out was never claimed, and counts as read
  const beganAt = (other: StoredJob) => readTime(other.claimedAt) ?? (other.status === "done" ? 0 : out);
  const before = jobs
    .filter((other) => other !== job && other.orderId === orderId && beganAt(other) < out)
    .sort((one, other) => beganAt(one) - beganAt(other));
  // of a cancelled order somebody has left it out
  const isLeftOut = status === "done" && job.printedAt === undefined;
  // the last ones were still in hand then, also those that failed in the end
  const inHand = before.map((other): StoredJob => ({ ...other, status: "printing" }));
  const reads = [...before, job].flatMap((_, count) =>
    [...before.slice(0, count), job].map((_, over) => {
      const left = withoutTakenBack(job, [...before.slice(0, over), ...inHand.slice(over, count)], printers);
      return left ? textOf(left) : "";
    }),
  );
  const items = orderPayload.items as OrderItem[];
  return {
    id,
    orderId,
    station,
    status,
    items,
    takesBack,
    isPrintedTwice: job.askedAgainAt !== undefined && job.claimedByDeviceId !== job.targetDeviceId,
    text: textOf(job),
    reads: [...new Set(isLeftOut ? [...reads, ""] : reads)],
  };
}

function readTicket(lines: readonly string[]): string {
  const number = lines.find((line) => line.startsWith("#")) ?? "";
  const dishes = lines.flatMap((line) => {
    const [, quantity, name = ""] = /^(-?\d+) +(\w+)/.exec(line) ?? [];
    return MENU.has(name) ? [`${quantity} ${name}`] : [];
  });
  return inWords(lines[0]!.trim().toLowerCase(), number, dishes);
}

const inWords = (station: string, number: string, dishes: string[]) =>
  `${station} ${number}: ${dishes.sort().join(", ")}`;

function goesTo(station: string, { extraPrinterRoutes }: OrderItem): boolean {
  return station === "main" || (Array.isArray(extraPrinterRoutes) && extraPrinterRoutes.includes(station));
}
