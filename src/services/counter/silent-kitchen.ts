import { currentTime, wasClockMoved } from "../../base/clock";
import { DAY, HOUR, MINUTE, readTime, startOfDay } from "../../base/time";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { readMatches, readNewest } from "../cloud/records";
import { isSilentDevice } from "../devices/heartbeat";
import { isDeviceActive } from "../devices/rules/device-types";
import { findUnprinted } from "../kitchen-print/counters";
import { type TicketTrouble, ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { getKitchenPrinters, kitchenPrintersChanged } from "../kitchen-print/printers";
import { isKv2CloudPrintJob, type PrintJob } from "../kitchen-print/rules/job";
import { isTooOldToCook } from "../kitchen-print/rules/next-step";
import { beginOfKitchenDay, missingTickets, originsOf } from "../kitchen-print/rules/to-cook";
import { getDisplayNumber } from "../orders/rules/numbers";
import { getOrderDateMs, getOrderScheduledMs, orderIdOf, startOfCooking } from "../orders/rules/order-row";
import type { TodayOrderRow } from "../orders/today";
import { readSettings } from "../platform/settings";
import { findOrder, listOrders } from "./orders";

/** A screen that is on asks within seconds, one that had no connection a little later. */
const LATE = 3 * MINUTE;
/** A kitchen's screen that has asked for a ticket within that time asks for today's, too. */
const NEWS_FOR = 12 * HOUR;

interface Silence extends TicketTrouble {
  /** No screen is on that would ask for the ticket. Otherwise there is one, which cannot ask for this ticket. */
  isOff: boolean;
}

/**
 * The kitchen's screen asks the counters for each ticket. While none is on no station gets any, and the counters have to
 * say so. The function given back looks for orders, and changes of them, that it should have asked for.
 */
export function watchKitchen(): () => Promise<void> {
  /** The troubles that were told, each with its order as it was then. */
  const told = new Map<string, TodayOrderRow>();
  /**
   * What was found out of an order, until it changes or the kitchen is heard of again. For one without trouble the time until
   * which that holds: an order for later that was changed has to be looked at once more when its time comes.
   */
  let known = new WeakMap<TodayOrderRow, Silence | number>();
  let heardAt = 0;
  let isOff = false;
  /** Gone with an older copy of the cloud's data: the cooks have had the tickets, and no screen can ask for any. */
  const lost = new Set<string>();
  addEventListener("ps:v2:today-sync", ({ detail }) => {
    if (detail.event === "orders_lost") for (const id of detail.orderIds) lost.add(id);
  });
  const forget = () => {
    known = new WeakMap();
  };
  kitchenPrintersChanged.listen(forget);
  const findNews = () => {
    const now = currentTime();
    // at midnight such orders leave the board, and the kitchen lacks them all the same
    const ofYesterday = [...told.values()].filter(
      (order) => getOrderDateMs(order) < startOfDay(now) && !findOrder({ orderId: orderIdOf(order) }),
    );
    // once the kitchen's screen is known to be off, the next order is told at once
    const until = now - (isOff ? 0 : LATE);
    const isSettled = (found: Silence | number = 0) => typeof found === "number" && now < found;
    return [...listOrders(), ...ofYesterday].filter(
      (order) =>
        !lost.has(orderIdOf(order)) &&
        !isSettled(known.get(order)) &&
        // no screen will ask for these, so there is nothing to wait for
        isUnheard(order, heardAt, isChangedTooLate(order, now) ? now : until),
    );
  };
  return async () => {
    // after a jump of the clock the kitchen would seem to be off for hours
    if (getKitchenPrinters().length === 0 || wasClockMoved()) return;
    if (findNews().length > 0) {
      const lastHeardAt = await readLastSign();
      if (lastHeardAt > heardAt) {
        isOff = false;
        heardAt = lastHeardAt;
        forget();
      }
    }
    const troubles = new Map<string, Silence>();
    let unprinted: ReturnType<typeof findUnprinted> | undefined;
    const askUnprinted = () => {
      unprinted ??= findUnprinted();
      return unprinted;
    };
    for (const order of findNews()) {
      const now = currentTime();
      const before = known.get(order);
      const found = typeof before === "object" ? before : await findTrouble(order, askUnprinted, now);
      const begin = startOfCooking(order);
      known.set(order, found ?? (begin > now ? begin : Infinity));
      if (!found) continue;
      troubles.set(found.jobId, found);
      if (!told.has(found.jobId)) ticketTroubles.emit(found);
      told.set(found.jobId, order);
    }
    isOff = [...troubles.values()].some((trouble) => trouble.isOff);
    for (const jobId of told.keys()) {
      if (troubles.has(jobId)) continue;
      told.delete(jobId);
      ticketTroubles.emit({ jobId });
    }
  };
}

/** When the kitchen should have asked for an order's first tickets. One from a kiosk may have waited for its cash. */
const firstTicketAt = (order: TodayOrderRow) =>
  Math.max(readTime(order.createdAt) ?? 0, readTime(order.sentToKitchenAt) ?? 0, startOfCooking(order));

const changedAt = ({ editedAt, cancelledAt }: TodayOrderRow) =>
  Math.max(readTime(editedAt) ?? 0, readTime(cancelledAt) ?? 0);

/**
 * Whether an order was changed after the day that it was made for: the kitchen's screen follows it no more, and asks for
 * nothing.
 */
function isChangedTooLate(order: TodayOrderRow, now: number): boolean {
  const madeFor = Math.max(readTime(order.createdAt) ?? 0, getOrderScheduledMs(order));
  const begin = beginOfKitchenDay(now);
  return madeFor < begin && changedAt(order) > begin;
}

/** Whether an order of the kitchen's day is on a bill that is as old as the oldest of its orders. */
const hasNewsOfToday = ({ newestAt = 0 }: TodayOrderRow, now: number) =>
  newestAt >= beginOfKitchenDay(now) && startOfDay(newestAt) <= now;

function isUnheard(order: TodayOrderRow, heardAt: number, until: number): boolean {
  // a bill is as old as the oldest order on it, and the kitchen may lack the others
  const [, ...sources] = originsOf(order, listOrders());
  const found = sources.flatMap((orderId) => findOrder({ orderId }) ?? []);
  const times = [order, ...found].flatMap((each) => [firstTicketAt(each), changedAt(each)]);
  const newsAt = Math.max(0, ...times.filter((at) => at <= until));
  const isAskedFor = newsAt <= heardAt && !isChangedTooLate(order, until);
  if (isAskedFor || isTooOldToCook(newsAt, until)) return false;
  // what the cloud does not have yet, no screen can ask for
  const { source, pendingEdit } = order.__v2LocalMeta;
  return source === "cloud" && !pendingEdit;
}

/**
 * What the kitchen lacks of an order, and why; nothing for a change that no station has to hear of, such as the guest's name.
 */
async function findTrouble(
  order: TodayOrderRow,
  askUnprinted: typeof findUnprinted,
  now: number,
): Promise<Silence | undefined> {
  const orders = listOrders();
  const jobs = (await Promise.all([...originsOf(order, orders)].map(readJobsOf))).flat();
  const missing = missingTickets(order, { printers: getKitchenPrinters(), jobs, orders, now });
  // the next change of the same order is news again
  const number = getDisplayNumber(order);
  const about = { jobId: `${orderIdOf(order)} ${changedAt(order)}`, order: number };
  if (isChangedTooLate(order, now)) {
    // what is cancelled of such an order nobody is making, unless a bill for the week has today's lunch on it
    const isOfToday = hasNewsOfToday(order, now);
    const isNews = missing.some(({ order: ticket }) => isOfToday || ticket.type !== "cancel_after_kitchen");
    // where it never had a ticket, the kitchen prints by itself
    if (!isNews || !jobs.some(isKv2CloudPrintJob)) return undefined;
    return { ...about, sentence: ofOtherDay(isOfToday ? "changed" : "added"), isOff: false };
  }
  if (missing.length === 0) return undefined;
  const stations = new Set(missing.map(({ printer }) => printer.id));
  const unprinted = (await askUnprinted()).filter(({ id }) => stations.has(id));
  const isOff = unprinted.length < stations.size;
  const names = unprinted.map(({ name }) => `"${name}"`).join(", ");
  const isNew = jobs.length === 0;
  return {
    ...about,
    order: isNew ? number : `${number} (changed)`,
    sentence: sentence(isOff ? "" : names),
    isOff,
  };
}

const ofOtherDay = (change: "added" | "changed") =>
  `The kitchen gets no ticket for what was ${change}, as this order is of another day. Tell the cooks.`;

async function readJobsOf(orderId: string): Promise<PrintJob[]> {
  const jobs = await awaitAnswer(readMatches(branchCollection("printJobs").path, { orderId }));
  return jobs.map(({ fields }) => fields as unknown as PrintJob);
}

/** When the kitchen was last heard of; 0 when it never was. */
async function readLastSign(): Promise<number> {
  // without the receipts that counters have printed in the kitchen
  const tickets = { values: { printEngine: "kv2" }, most: 1 };
  const [job] = await awaitAnswer(readNewest(branchCollection("printJobs").path, "requestedAt", tickets));
  const askedAt = readTime(job?.fields.requestedAt) ?? 0;
  const now = currentTime();
  if (now - askedAt < NEWS_FOR) return askedAt;
  // a kitchen's screen that is on and has asked for no ticket today prints by itself
  const screens = await awaitAnswer(readMatches(branchCollection("devices").path, { type: "kitchen" }));
  const isOn = ({ fields: device }: (typeof screens)[number]) =>
    isDeviceActive(device) && device.runtimeLastSeenAt && !isSilentDevice(device, now);
  if (!screens.some(isOn)) return askedAt;
  // unless it has asked for tickets these days, and finds no counter any more that would print them
  const isAsking = now - askedAt < 7 * DAY;
  return isAsking && (await findUnprinted()).length > 0 ? askedAt : now;
}

const ERRAND = "Bring the receipts there, tell the cooks what has changed,";

/**
 * `unprinted` names the stations whose tickets no counter prints. New orders and changed ones share a sentence: of two
 * notices the later one hides the other.
 */
function sentence(unprinted: string): string {
  if (unprinted !== "") {
    return `No counter prints the kitchen's tickets for ${unprinted}. ${ERRAND} and tick it in Settings, Printer Setup, under "Device printers".`;
  }
  const remedy = readSettings().localCloud ? "open /kitchen-app.html" : "switch one on";
  return `No screen is on in the kitchen. ${ERRAND} and ${remedy}. The tickets come later.`;
}
