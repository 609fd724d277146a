import { getDocsFromServer, limit, orderBy, query, where } from "firebase/firestore";
import { currentTime } from "../../base/clock";
import { HOUR, MINUTE, readTime } from "../../base/time";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { askForDocuments } from "../cloud/follow";
import { type TicketTrouble, ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { getKitchenPrinters } from "../kitchen-print/printers";
import type { PrintJob } from "../kitchen-print/rules/job";
import { missingTickets, originsOf, startOfCooking } from "../kitchen-print/rules/to-cook";
import { getDisplayNumber } from "../orders/rules/numbers";
import { orderIdOf } from "../orders/rules/order-row";
import { sourcesOf } from "../orders/rules/successors";
import type { TodayOrderRow } from "../orders/today";
import { readSettings } from "../platform/settings";
import { listOrders } from "./orders";

/** A screen that is on asks within seconds, one that had no connection a little later. */
const LATE = 3 * MINUTE;

/**
 * The kitchen's screen asks the counters for each ticket. While it is off no station gets any, and the counters have to
 * say so. The function given back looks for orders, and changes of them, that it should have asked for.
 */
export function watchKitchen(): () => Promise<void> {
  const told = new Set<string>();
  let lastAskedAt = 0;
  let isOff = false;
  return async () => {
    const now = currentTime();
    const findNews = () => {
      // once it is known to be off, nobody waits to hear of the next order
      const patience = isOff ? 0 : LATE;
      return listOrders().filter((order) => isUnheard(order, lastAskedAt, now - patience));
    };
    if (findNews().length > 0) {
      const askedAt = await readLastAsked();
      isOff &&= askedAt === lastAskedAt;
      lastAskedAt = askedAt;
    }
    // a kitchen that has not asked for any today prints by itself, or nobody works there
    const news = now - lastAskedAt < 12 * HOUR ? findNews() : [];
    const troubles = (await Promise.all(news.map((order) => findTrouble(order, lastAskedAt)))).flat();
    isOff = troubles.length > 0;
    for (const jobId of told) {
      if (troubles.some((trouble) => trouble.jobId === jobId)) continue;
      told.delete(jobId);
      ticketTroubles.emit({ jobId });
    }
    for (const trouble of troubles) {
      if (told.has(trouble.jobId)) continue;
      told.add(trouble.jobId);
      ticketTroubles.emit(trouble);
    }
  };
}

/** When the kitchen should have asked for its first tickets. One from a kiosk may have waited for its cash. */
const firstTicketAt = (order: TodayOrderRow) =>
  Math.max(readTime(order.createdAt) ?? 0, readTime(order.sentToKitchenAt) ?? 0, startOfCooking(order));

const changedAt = ({ editedAt, cancelledAt }: TodayOrderRow) =>
  Math.max(readTime(editedAt) ?? 0, readTime(cancelledAt) ?? 0);

function isUnheard(order: TodayOrderRow, askedAt: number, until: number): boolean {
  const newsAt = Math.max(firstTicketAt(order), changedAt(order));
  if (newsAt <= askedAt || newsAt > until || newsAt < until - HOUR) return false;
  // what the cloud does not have yet, no screen can ask for
  const { source, pendingEdit } = order.__v2LocalMeta;
  return source === "cloud" && !pendingEdit;
}

/** None for a change that no station has to hear of, such as the guest's name. */
async function findTrouble(order: TodayOrderRow, askedAt: number): Promise<TicketTrouble[]> {
  // what is on a bill that was split or merged, the kitchen may have had before
  const isNew = firstTicketAt(order) > askedAt && sourcesOf(order).length === 0;
  const orders = listOrders();
  const jobs = isNew ? [] : await Promise.all([...originsOf(order, orders)].map(readJobsOf));
  const kitchen = { printers: getKitchenPrinters(), jobs: jobs.flat(), orders };
  if (missingTickets(order, kitchen).length === 0) return [];
  // the next change of the same order is news again
  const jobId = `${orderIdOf(order)} ${changedAt(order)}`;
  return [{ jobId, order: getDisplayNumber(order), sentence: sentence(isNew) }];
}

async function readJobsOf(orderId: string): Promise<PrintJob[]> {
  const own = query(branchCollection("printJobs"), where("orderId", "==", orderId));
  return (await awaitAnswer(askForDocuments(own))).docs.map((job) => job.data() as PrintJob);
}

async function readLastAsked(): Promise<number> {
  // without the receipts that counters have printed in the kitchen
  const tickets = query(branchCollection("printJobs"), where("printEngine", "==", "kv2"));
  const newest = query(tickets, orderBy("requestedAt", "desc"), limit(30));
  const { docs } = await awaitAnswer(getDocsFromServer(newest));
  // a ticket that a counter has begun anew names nobody
  return readTime(docs.find((job) => job.get("requestedByDeviceId"))?.get("requestedAt")) ?? 0;
}

function sentence(isNew: boolean): string {
  const errand = isNew ? "Bring the receipts there" : "Tell the cooks what has changed";
  const remedy = readSettings().localCloud ? "open /kitchen-app.html" : "switch it on";
  return `The kitchen's screen is off. ${errand}, and ${remedy}. Its own tickets come later.`;
}
