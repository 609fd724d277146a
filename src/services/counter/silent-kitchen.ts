import { getDocsFromServer, limit, orderBy, query } from "firebase/firestore";
import { currentTime } from "../../base/clock";
import { HOUR, MINUTE, readTime } from "../../base/time";
import { awaitAnswer, branchCollection } from "../cloud/branch";
import { ticketTroubles } from "../kitchen-print/jobs/for-counter";
import { getKitchenPrinters } from "../kitchen-print/printers";
import { isPanelRoutedJob, type PrintJob } from "../kitchen-print/rules/job";
import { missingTickets, startOfCooking } from "../kitchen-print/rules/to-cook";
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
 * say so. The function given back looks for orders that it should have asked for.
 */
export function watchKitchen(): () => Promise<void> {
  const told = new Set<string>();
  let lastAskedAt = 0;
  return async () => {
    const now = currentTime();
    const findLate = () => listOrders().filter((order) => isLate(order, lastAskedAt, now));
    if (findLate().length > 0) lastAskedAt = await readLastAsked();
    // a kitchen that has not asked for any today prints by itself, or nobody works there
    const late = now - lastAskedAt < 12 * HOUR ? findLate() : [];
    const ids = late.map(orderIdOf);
    for (const jobId of told) {
      if (ids.includes(jobId)) continue;
      told.delete(jobId);
      ticketTroubles.emit({ jobId });
    }
    for (const order of late) {
      const jobId = orderIdOf(order);
      if (told.has(jobId)) continue;
      told.add(jobId);
      ticketTroubles.emit({ jobId, order: getDisplayNumber(order), sentence: sentence() });
    }
  };
}

/** What is on a bill that was split or merged, the kitchen had before. */
function isLate(order: TodayOrderRow, askedAt: number, now: number): boolean {
  // one from a kiosk may have waited for its cash
  const sentAt = Math.max(readTime(order.createdAt) ?? now, readTime(order.sentToKitchenAt) ?? 0);
  const dueAt = Math.max(sentAt, startOfCooking(order));
  if (dueAt <= askedAt || now - dueAt < LATE || now - dueAt > HOUR) return false;
  if (order.__v2LocalMeta.source !== "cloud" || sourcesOf(order).length > 0) return false;
  return missingTickets(order, { printers: getKitchenPrinters(), jobs: [], orders: [] }).length > 0;
}

async function readLastAsked(): Promise<number> {
  const newest = query(branchCollection("printJobs"), orderBy("requestedAt", "desc"), limit(10));
  const jobs = (await awaitAnswer(getDocsFromServer(newest))).docs.map((job) => job.data());
  const isOfKitchen = (job: Partial<PrintJob>) => !isPanelRoutedJob(job) && Boolean(job.requestedByDeviceId);
  return readTime(jobs.find(isOfKitchen)?.requestedAt) ?? 0;
}

function sentence(): string {
  const remedy = readSettings().localCloud ? "open /kitchen-app.html" : "switch it on";
  return `The kitchen's screen is off. Bring the receipts there, and ${remedy}. Its own tickets come later.`;
}
