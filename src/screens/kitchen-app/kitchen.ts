import { type Query, query, Timestamp, where } from "firebase/firestore";
import type { Transaction } from "firebase/firestore/lite";
import { currentTime, wasClockMoved } from "../../base/clock";
import { timedId } from "../../base/ids";
import { messageOf, textOf } from "../../base/text";
import { HOUR, readTime, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { awaitAnswer, branchCollection } from "../../services/cloud/branch";
import { NO_ANSWER } from "../../services/cloud/client";
import { followQuery, followRecords } from "../../services/cloud/follow";
import { readMatches, recordAt } from "../../services/cloud/records";
import { createDevice, type DeviceRecord, getBranchDevicesForPicker } from "../../services/devices/registry";
import { readCounters } from "../../services/kitchen-print/counters";
import type { Job } from "../../services/kitchen-print/jobs/open-jobs";
import { queueJobs } from "../../services/kitchen-print/jobs/queue";
import { enqueuePrintOrder } from "../../services/kitchen-print/print";
import {
  areKitchenPrintersKnown,
  followKitchenPrinters,
  getKitchenPrinters,
  kitchenPrintersChanged,
} from "../../services/kitchen-print/printers";
import {
  isDone,
  orderNumberText,
  type PrintJob,
  sanitizeTicketForPrintJob,
} from "../../services/kitchen-print/rules/job";
import type { KitchenPrintV2Printer } from "../../services/kitchen-print/rules/printers";
import { beginOfKitchenDay, originsOf } from "../../services/kitchen-print/rules/to-cook";
import { whoPrints } from "../../services/kitchen-print/rules/who-prints";
import { getDisplayNumber } from "../../services/orders/rules/numbers";
import { getOrderScheduledMs, type OrderRow, orderIdOf } from "../../services/orders/rules/order-row";
import { isMergedSource, isSplitSource } from "../../services/orders/rules/state";
import { withSoundLists } from "../../services/orders/rules/today/sound-lists";
import { scheduledOrders } from "../../services/orders/today-sync";
import {
  type CompleteOrders,
  firstOfEach,
  isBill,
  newestCopies,
  printersWithoutTill,
  type Ticket,
  type WantedOrder,
  wantedOrders,
} from "./wanted";

export interface Kitchen {
  deviceId: string;
  deviceName: string;
  /** Today's, the newest first; nothing until the cloud has told them. */
  orders?: readonly OrderRow[];
  jobs: readonly Job[];
  /** Why nobody gets its tickets now. */
  trouble: string;
}

/** What one look finds. */
interface Found {
  /** The tickets that it goes by. */
  jobs: readonly Job[];
  /** By printer, why its station lacks a ticket. */
  troubles: Map<string, string>;
  /** The cloud has left a question without an answer. */
  isSilent: boolean;
}

/** What is sent into an outage holds up all other tickets. It is asked for again, and comes once. */
const PATIENCE = 5 * SECOND;
/** For so many orders tickets are asked for at a time: a browser opens six connections to one host. */
const AT_ONCE = 4;

/** Windows that do so at the same time make one. */
function addKitchen(branchCode: string): Promise<DeviceRecord> {
  const deviceId = `${branchCode.toLowerCase()}-kitchen`;
  return createDevice({ deviceId, type: "kitchen", branchCode, name: "Kitchen" });
}

/** Follows what is ordered, and asks the counters for each ticket that a station still lacks. */
export async function startKitchen(branch: string, draw: (kitchen: Kitchen) => void): Promise<Kitchen> {
  const devices = await getBranchDevicesForPicker([branch]);
  const own = devices.find(({ type }) => type === "kitchen") ?? (await addKitchen(branch));
  const kitchen: Kitchen = {
    deviceId: own.id,
    deviceName: textOf(own.name) || own.id,
    jobs: [],
    trouble: "",
  };
  let counters = await readCounters(devices);
  const readCountersAnew = async () => {
    const reading = getBranchDevicesForPicker([branch]).then(readCounters);
    counters = await awaitAnswer(reading, PATIENCE).catch(() => counters);
  };
  /**
   * In the morning a counter that has just been switched on is still known as off: another one would get its tickets, which may
   * reach no printer.
   */
  const findCountersFor = async (printers: readonly KitchenPrintV2Printer[]) => {
    const allOn = counters.map((counter) => ({ ...counter, isOff: false }));
    const isUsualOff = (printer: KitchenPrintV2Printer) => {
      const usual = whoPrints(printer, allOn).counter;
      return counters.find(({ id }) => id === usual?.id)?.isOff;
    };
    if (printers.some(isUsualOff)) await readCountersAnew();
  };

  let complete: CompleteOrders = new WeakMap();
  kitchenPrintersChanged.listen(() => {
    complete = new WeakMap();
  });

  /** What the live news do not have: tickets that were asked for just now, and those of an order that was put off. */
  const beside = new Map<string, Job>();
  const know = (jobs: readonly Job[]) => {
    const known = new Set(kitchen.jobs.map(({ id }) => id));
    const news = jobs.filter(({ id }) => !known.has(id));
    for (const job of news) beside.set(job.id, job);
    kitchen.jobs = [...kitchen.jobs, ...news];
  };
  /** Answers whether one of them is new to somebody who knows these. */
  const readTicketsOf = async (order: OrderRow, known: readonly Job[]) => {
    const found = await readJobsOf([...originsOf(order, kitchen.orders ?? [])]);
    const ids = new Set(known.map(({ id }) => id));
    know(found);
    return found.some(({ id }) => !ids.has(id));
  };

  /** After an outage a till's orders come within a second, in any order: then the page waits for the others first. */
  let gatheredAt = Number.NEGATIVE_INFINITY;

  const look = async () => {
    draw(kitchen);
    // somebody has set the clock, or the device has slept: what is for tonight would be cooked now
    while (wasClockMoved()) await delay(SECOND);
    const { orders, jobs } = kitchen;
    if (!orders) return;
    const day = { orders, jobs, printers: getKitchenPrinters(), now: currentTime() };
    const wanted = wantedOrders(day, complete);
    if (wanted.some(({ isLate }) => isLate) && performance.now() > gatheredAt + 5 * SECOND) {
      gatheredAt = performance.now();
      await delay(SECOND);
      return lookInTurn();
    }
    await findCountersFor(wanted.flatMap(({ tickets }) => tickets.map(({ printer }) => printer)));
    const found: Found = { jobs, troubles: new Map(), isSilent: false };
    const waiting = wanted.filter(({ order }) => !isBill(order));
    const askInTurn = async () => {
      for (let next = waiting.shift(); next; next = waiting.shift()) await askFor(next, found);
    };
    // the oldest one prints while the others come
    for (const oldest of waiting.splice(0, 1)) await askFor(oldest, found);
    // after an outage a dozen orders come at once, and each takes two trips to the cloud
    await Promise.all(Array.from({ length: AT_ONCE }, askInTurn));
    // a bill goes by what was asked for the orders that it was made of
    for (const bill of wanted.filter(({ order }) => isBill(order))) await askFor(bill, found);
    for (const printer of printersWithoutTill({ ...day, jobs: kitchen.jobs, counters }))
      noteLacking(found, printer, nobodyPrints(printer));
    kitchen.trouble = troubleOf(found);
    draw(kitchen);
  };
  /** Asks for what the stations lack of one order, until another page proves quicker. What goes wrong is noted in `found`. */
  const askFor = async ({ order, tickets, isLate }: WantedOrder, found: Found) => {
    // the next look is for what has changed meanwhile, too
    const isWanted = () => !found.isSilent && kitchen.orders?.includes(order);
    const isOvertaken = async () => {
      const hasNews = await readTicketsOf(order, found.jobs);
      // the next look goes on with what they say
      if (hasNews) lookInTurn();
      return hasNews;
    };
    if (!isWanted()) return;
    let left = tickets;
    let next = firstOfEach(left);
    try {
      // another page may just have asked for the dishes of a bill, by the order that they come from
      if (isBill(order) && (await isOvertaken())) return;
      do {
        next = firstOfEach(left);
        // only of a late order another page may know more. Any other is paid in this moment, which would hold its tickets up
        const known = await ask(next, isLate ? order : undefined);
        // the news of the bills that took its place are on their way
        if (!known) return;
        // another page was quicker, or the first tickets of an order that was put off are days old
        if (known.length > 0 && (await isOvertaken())) return;
        for (const { id, name } of known)
          found.troubles.set(id, `${name} lacks a ticket of #${getDisplayNumber(order)}: print it below.`);
        // who lacks one that was asked for before gets no later one of the order
        left = left.filter((ticket) =>
          known.length > 0 ? !known.includes(ticket.printer) : !next.includes(ticket),
        );
      } while (left.length > 0 && isWanted());
    } catch (error) {
      const reason = messageOf(error);
      for (const { printer } of next) noteLacking(found, printer, reason);
      // by the time that the cloud answers again there may be something else to cook
      found.isSilent ||= reason === NO_ANSWER;
    }
  };
  const counterOf = (printer: KitchenPrintV2Printer) => whoPrints(printer, counters).counter;
  /**
   * Whether the order was split or merged since. Another page may know that, and ask for the same dishes by the bills that took
   * its place. With a bill of an earlier day no page goes on, unless it is due today.
   */
  const isReplacedSince = async (transaction: Transaction, order: OrderRow) => {
    const read = async (id: string): Promise<OrderRow> =>
      (await transaction.get(recordAt(`${branchCollection("orders").path}/${id}`))).data() ?? {};
    const stored = await read(orderIdOf(order));
    if (!isMergedSource(stored) || isMergedSource(order))
      return isSplitSource(stored) && !isSplitSource(order);
    const bill = await read(textOf(stored.mergedIntoOrderId));
    return Math.max(readTime(bill.createdAt) ?? 0, getOrderScheduledMs(bill)) >= begin;
  };
  /**
   * Asks for all of them, or for none. Answers which printers had been asked for theirs before; then it is none. Answers nothing
   * when other bills have taken the place of `order` meanwhile.
   */
  const ask = async (
    tickets: readonly Ticket[],
    order?: OrderRow,
  ): Promise<KitchenPrintV2Printer[] | undefined> => {
    const jobs = tickets.map((ticket): [string, ReturnType<typeof jobFor>] => [
      ticket.id,
      jobFor(ticket, { from: own.id, target: counterOf(ticket.printer)?.id }),
    ]);
    const known = await queueJobs(
      new Map(jobs),
      PATIENCE,
      order && ((transaction) => isReplacedSince(transaction, order)),
    );
    if (!known) return undefined;
    // the live news come later: an order that is split meanwhile would be cooked twice
    if (known.length === 0)
      know(jobs.map(([id, job]) => ({ ...job, id, status: "pending", requestedAt: undefined })));
    return tickets.filter(({ id }) => known.includes(id)).map(({ printer }) => printer);
  };

  // one look at a time: the next one knows what this one has asked for
  let turn = Promise.resolve();
  let isWaiting = false;
  const lookInTurn = () => {
    if (isWaiting) return;
    isWaiting = true;
    turn = turn
      .then(() => {
        isWaiting = false;
        return look();
      })
      .catch((error) => console.warn("[KITCHEN]", messageOf(error)));
  };
  const follow = (begin: number) =>
    followDay(branch, begin, (day) => {
      for (const { id } of day.jobs) beside.delete(id);
      Object.assign(kitchen, { ...day, jobs: [...day.jobs, ...beside.values()] });
      lookInTurn();
    });
  let begin = beginOfKitchenDay(currentTime());
  let endDay = follow(begin);
  followKitchenPrinters(branch);
  kitchenPrintersChanged.listen(lookInTurn);
  addEventListener("online", lookInTurn);
  // the next order may come right after a counter was logged out
  followQuery(branchCollection("devices"), readCountersAnew, (error) =>
    console.warn("[KITCHEN] The counters are looked at now and then:", messageOf(error)),
  );
  setInterval(async () => {
    const today = beginOfKitchenDay(currentTime());
    // nobody reloads the page, and each day more would make it slow
    if (today !== begin && !wasClockMoved()) {
      begin = today;
      endDay();
      endDay = follow(begin);
    }
    await readCountersAnew();
    lookInTurn();
  }, 30 * SECOND);

  // a ticket that is asked for by hand is one more of the same
  window.enqueueKitchenKv2PrintJob = async (order, { printer, reason, copies }) => {
    await findCountersFor([printer]);
    if (!counterOf(printer)) throw new Error(nobodyPrints(printer));
    const again = { ...order, __kitchenReceiptCopy: true };
    await ask([{ id: timedId("again"), order: again, printer, reason, copies }]);
  };
  window._printKitchenOrderUnified = async (order, options) => {
    const { success, errors = [], error } = await enqueuePrintOrder(order, options);
    if (!success || errors.length > 0) throw new Error(errors.join("; ") || error);
  };
  window.getKitchenPrintRouteMode = () => "panel";
  return kitchen;
}

/** Follows the orders since then and those for later, with the tickets that the kitchen has asked for. */
function followDay(
  branch: string,
  begin: number,
  take: (day: Required<Pick<Kitchen, "orders" | "jobs">>) => void,
): () => void {
  const since = (field: string, time: number) => where(field, ">=", Timestamp.fromMillis(time));
  const finds = [
    // also the tickets of orders that were taken long before and are changed now
    query(branchCollection("printJobs"), since("requestedAt", begin - 12 * HOUR)),
    query(branchCollection("orders"), since("createdAt", begin)),
    ...scheduledOrders(branch),
  ];
  const found = new Map<Query, { id: string }[]>();
  /** The cooks have had them, also when an older copy of the data is put back that lacks them. */
  const printed = new Map<string, Job>();
  const endings = finds.map((find) =>
    followRecords(
      find,
      // one order that nobody can go through would keep the tickets of all others
      withSoundLists,
      (records) => {
        found.set(find, records);
        if (found.size < finds.length) return;
        const [jobs, ...orders] = finds.map((each) => found.get(each)!) as [Job[], ...OrderRow[][]];
        const known = new Set(jobs.map(({ id }) => id));
        const gone = [...printed.values()].filter(({ id }) => !known.has(id));
        for (const job of jobs) if (isDone(job)) printed.set(job.id, job);
        take({ jobs: [...jobs, ...gone], orders: newestCopies(orders.flat()) });
      },
      (error) => console.warn("[KITCHEN]", error),
    ),
  );
  return () => {
    for (const end of endings) end();
  };
}

async function readJobsOf(orderIds: readonly string[]): Promise<Job[]> {
  const path = branchCollection("printJobs").path;
  const found = await Promise.all(orderIds.map((orderId) => awaitAnswer(readMatches(path, { orderId }))));
  return found.flat().map(({ id, fields }) => ({ ...(fields as unknown as PrintJob), id }));
}

function noteLacking({ troubles }: Found, { id, name }: KitchenPrintV2Printer, reason: string): void {
  troubles.set(id, `${name} has not got its ticket: ${reason}`);
}

const troubleOf = ({ troubles }: Found) =>
  areKitchenPrintersKnown() && getKitchenPrinters().length === 0
    ? "No kitchen printer yet: choose one at a counter, in Settings, Printer Setup."
    : [...troubles.values()].join(" ");

const nobodyPrints = ({ name }: KitchenPrintV2Printer) =>
  `No counter prints "${name}". Tick it in Settings, Printer Setup.`;

function jobFor(
  { order, printer, reason, copies }: Ticket,
  { from, target }: { from: string; target: string | undefined },
) {
  const orderPayload = sanitizeTicketForPrintJob(order);
  return {
    kind: "kitchen_ticket" as const,
    profileId: printer.profileId,
    orderId: textOf(order.id),
    orderNumber: orderNumberText(order),
    requestedByDeviceId: from,
    requestedByMode: "kitchen",
    reason,
    ...(target ? { targetDeviceId: target } : { isForAnyTill: true as const }),
    ...(orderPayload && { orderPayload }),
    printEngine: "kv2",
    kv2PrinterId: printer.id,
    ...(copies && { copies }),
  };
}
