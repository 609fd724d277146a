import { readTime } from "../../../base/time";
import { getOrderDateMs, type OrderRow } from "../../orders/rules/order-row";
import type { PrintJob } from "./job";

/** What the cloud has said of the jobs that are open. */
export interface Answer<Job> {
  /** By `performance.now()`: when live news came, or when the request was sent that this answers. */
  at: number;
  jobs: readonly Job[];
  /** Live news of jobs that have failed always count: no request asks for these. */
  isOfFailed?: boolean;
}

/**
 * Of live news and the answer to a question the newer ones count. The oldest job comes first, and of those that one look of
 * the kitchen has asked for the one whose guest ordered first: after an outage it asks for many at once.
 */
export function newestOf<Job extends Partial<PrintJob> & { id: string }>(
  live: readonly Answer<Job>[],
  asked?: Answer<Job>,
): Job[] {
  const news = live.filter(({ at, isOfFailed }) => !asked || isOfFailed || at >= asked.at);
  const answers = [...(asked ? [asked] : []), ...news].sort((one, other) => one.at - other.at);
  const once = new Map(answers.flatMap(({ jobs }) => jobs).map((job) => [job.id, job]));
  const timeOf = (job: Job) => readTime(job.requestedAt) ?? 0;
  const lookOf = ({ id, orderPayload }: Job) => orderPayload?.__kitchenLookAt ?? id;
  const begins = new Map<unknown, number>();
  for (const job of once.values())
    begins.set(lookOf(job), Math.min(timeOf(job), begins.get(lookOf(job)) ?? Infinity));
  const beginOf = (job: Job) => begins.get(lookOf(job))!;
  const orderedAt = ({ orderPayload = {} }: Job) => getOrderDateMs(orderPayload as OrderRow);
  return [...once.values()].sort(
    (one, other) =>
      beginOf(one) - beginOf(other) || orderedAt(one) - orderedAt(other) || timeOf(one) - timeOf(other),
  );
}
