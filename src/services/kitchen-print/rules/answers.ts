import { MINUTE, readTime, SECOND } from "../../../base/time";

/** What the cloud has said of the jobs that are open. */
export interface Answer<Job> {
  /** By `performance.now()`: when live news came, or when the request was sent that this answers. */
  at: number;
  jobs: readonly Job[];
  /** Live news of jobs that have failed always count: no request asks for these. */
  isOfFailed?: boolean;
}

/** Of live news and the answer to a question the newer ones count. The oldest job comes first. */
export function newestOf<Job extends { id: string; requestedAt?: unknown }>(
  live: readonly Answer<Job>[],
  asked?: Answer<Job>,
): Job[] {
  const news = live.filter(({ at, isOfFailed }) => !asked || isOfFailed || at >= asked.at);
  const answers = [...(asked ? [asked] : []), ...news].sort((one, other) => one.at - other.at);
  const once = new Map(answers.flatMap(({ jobs }) => jobs).map((job) => [job.id, job]));
  const timeOf = (job: Job) => readTime(job.requestedAt) ?? 0;
  return [...once.values()].sort((one, other) => timeOf(one) - timeOf(other));
}

/**
 * How long a device that prints waits before it asks for jobs again: ever longer where the cloud refuses, perhaps all night.
 */
export const pauseAfter = (pause: number, isRefused: boolean) =>
  Math.min(isRefused ? MINUTE : 10 * SECOND, 1.3 * pause);
