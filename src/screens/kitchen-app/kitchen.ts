import { type Query, query, Timestamp, where } from "firebase/firestore";
import { currentTime, wasClockMoved } from "../../base/clock";
import { timedId } from "../../base/ids";
import { messageOf, textOf } from "../../base/text";
import { HOUR, SECOND } from "../../base/time";
import { delay } from "../../base/wait";
import { awaitAnswer, branchCollection } from "../../services/cloud/branch";
import { NO_ANSWER } from "../../services/cloud/client";
import { followQuery, followRecords } from "../../services/cloud/follow";
import { readMatches } from "../../services/cloud/records";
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
  orderNumberText,
  type PrintJob,
  sanitizeTicketForPrintJob,
  waitsForTill,
} from "../../services/kitchen-print/rules/job";
import type { KitchenPrintV2Printer } from "../../services/kitchen-print/rules/printers";
import { beginOfKitchenDay, missingTickets, originsOf } from "../../services/kitchen-print/rules/to-cook";
import { printersFor, whoPrints } from "../../services/kitchen-print/rules/who-prints";
import { getDisplayNumber } from "../../services/orders/rules/numbers";
import {
  getOrderDateMs,
  type OrderRow,
  orderIdOf,
  startOfCooking,
} from "../../services/orders/rules/order-row";
import { isCancelled } from "../../services/orders/rules/state";
import { sourcesOf } from "../../services/orders/rules/successors";
import { withSoundLists } from "../../services/orders/rules/today/sound-lists";
import { scheduledOrders } from "../../services/orders/today-sync";
import type { PrintedOrder } from "../../services/printing/rules/order";

export interface Kitchen {
  deviceId: string;
  deviceName: string;
  /** Today's, the newest first; nothing until the cloud has told them. */
  orders?: readonly OrderRow[];
  jobs: readonly Job[];
  /** Why nobody gets its tickets now. */
  trouble: string;
}

interface Ticket {
  /** The id of its job. */
  id: string;
  order: PrintedOrder;
  printer: KitchenPrintV2Printer;
  reason: string;
  copies?: number | undefined;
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

  /**
   * Orders of which no station lacks anything, each with how many tickets it had then. It is looked at again once it has
   * changed, or has a ticket more: another page may have asked for that by an older copy of the order. A bill that was made
   * of other orders changes with them, so it is always looked at.
   */
  let complete = new WeakMap<OrderRow, number>();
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
    const printers = getKitchenPrinters();
    const now = currentTime();
    const asked = new Map<string, number>();
    for (const { orderId } of jobs) asked.set(orderId, (asked.get(orderId) ?? 0) + 1);
    const askedOf = (order: OrderRow) => asked.get(orderIdOf(order)) ?? 0;
    const isDue = (order: OrderRow) => startOfCooking(order) <= now;
    // one that was put off may have tickets from before
    const isAsked = (order: OrderRow) => [...originsOf(order, orders)].some((id) => asked.has(id));
    const wanted = orders
      .filter((order) => complete.get(order) !== askedOf(order) && (isDue(order) || isAsked(order)))
      // who has ordered first eats first
      .toReversed()
      .map((order) => {
        const missing = missingTickets(order, { printers, jobs, orders, now });
        if (missing.length === 0 && sourcesOf(order).length === 0 && isDue(order))
          complete.set(order, askedOf(order));
        return { of: order, missing };
      })
      .filter(({ missing }) => missing.length > 0);
    const isLate = ({ of }: (typeof wanted)[number]) =>
      askedOf(of) === 0 && now - getOrderDateMs(of) > 10 * SECOND;
    if (wanted.some(isLate) && performance.now() > gatheredAt + 5 * SECOND) {
      gatheredAt = performance.now();
      await delay(SECOND);
      return lookInTurn();
    }
    const troubles = new Map<string, string>();
    /** Those whose tickets were read in this look. The next one goes on with what they say. */
    const read = new Set<OrderRow>();
    const overtaken = new Set<OrderRow>();
    const isOvertaken = async (order: OrderRow) => {
      read.add(order);
      if (!(await readTicketsOf(order, jobs))) return false;
      overtaken.add(order);
      lookInTurn();
      return true;
    };
    let isSilent = false;
    const tellLacking = ({ id, name }: KitchenPrintV2Printer, reason: string) =>
      troubles.set(id, `${name} has not got its ticket: ${reason}`);
    const askFor = async ({ of, missing }: (typeof wanted)[number]) => {
      let left = missing.map((ticket) => ({
        ...ticket,
        id: `${orderIdOf(of)}_${ticket.printer.id}_${ticket.number}`,
        reason: "kitchen_auto",
      }));
      const leaveOut = (printers: readonly KitchenPrintV2Printer[]) => {
        left = left.filter(({ printer }) => !printers.includes(printer));
      };
      // the next look is for what has changed meanwhile, too
      while (left.length > 0 && !isSilent && !overtaken.has(of) && kitchen.orders?.includes(of)) {
        // each printer gets its tickets in turn, and all get theirs together: where a station's printer is replaced in between,
        // the new one would take for told what the main one was asked for
        const next = left.filter(
          ({ printer }, at) => left.findIndex((one) => one.printer === printer) === at,
        );
        try {
          // another page may just have asked for the dishes of a bill, by the order that they come from
          if (sourcesOf(of).length > 0 && !read.has(of) && (await isOvertaken(of))) return;
          const known = await ask(next);
          if (known.length === 0) {
            left = left.filter((ticket) => !next.includes(ticket));
            continue;
          }
          // another page was quicker, or the first tickets of an order that was put off are days old
          if (await isOvertaken(of)) return;
          for (const { id, name } of known)
            troubles.set(id, `${name} lacks a ticket of #${getDisplayNumber(of)}: print it below.`);
          // nor do they get a later one of the order
          leaveOut(known);
        } catch (error) {
          const reason = messageOf(error);
          for (const { printer } of next) tellLacking(printer, reason);
          // by the time that the cloud answers again there may be something else to cook
          isSilent ||= reason === NO_ANSWER;
          return;
        }
      }
    };
    await findCountersFor(wanted.flatMap(({ missing }) => missing.map(({ printer }) => printer)));
    // after an outage a dozen orders come at once, and each takes two trips to the cloud
    const isBill = ({ of }: (typeof wanted)[number]) => sourcesOf(of).length > 0;
    const waiting = wanted.filter((each) => !isBill(each));
    const askInTurn = async () => {
      for (let next = waiting.shift(); next; next = waiting.shift()) await askFor(next);
    };
    // the oldest one prints while the others come
    for (const oldest of waiting.splice(0, 1)) await askFor(oldest);
    await Promise.all(Array.from({ length: AT_ONCE }, askInTurn));
    // a bill goes by what was asked for the orders that it was made of
    for (const bill of wanted.filter(isBill)) await askFor(bill);
    for (const job of kitchen.jobs.filter((each) => waitsForTill(each, now))) {
      const isWanted = !orders.some((order) => orderIdOf(order) === job.orderId && isCancelled(order));
      for (const printer of isWanted ? printersFor(job, printers) : [])
        if (!counterOf(printer)) tellLacking(printer, nobodyPrints(printer));
    }
    kitchen.trouble =
      areKitchenPrintersKnown() && printers.length === 0
        ? "No kitchen printer yet: choose one at a counter, in Settings, Printer Setup."
        : [...troubles.values()].join(" ");
    draw(kitchen);
  };
  const counterOf = (printer: KitchenPrintV2Printer) => whoPrints(printer, counters).counter;
  /** Asks for all of them, or for none. Answers which printers had been asked for theirs before; then it is none. */
  const ask = async (tickets: readonly Ticket[]): Promise<KitchenPrintV2Printer[]> => {
    const jobs = tickets.map((ticket): [string, ReturnType<typeof jobFor>] => [
      ticket.id,
      jobFor(ticket, { from: own.id, target: counterOf(ticket.printer)?.id }),
    ]);
    const known = await queueJobs(new Map(jobs), PATIENCE);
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
        const once = new Map(orders.flat().map((order) => [order.id, order]));
        const known = new Set(jobs.map(({ id }) => id));
        const gone = [...printed.values()].filter(({ id }) => !known.has(id));
        for (const job of jobs) if (job.status === "done") printed.set(job.id, job);
        take({
          jobs: [...jobs, ...gone],
          orders: [...once.values()].sort((one, other) => getOrderDateMs(other) - getOrderDateMs(one)),
        });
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
