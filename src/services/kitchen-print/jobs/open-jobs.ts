import { limit, orderBy, query, where } from "firebase/firestore";
import { messageOf } from "../../../base/text";
import { MINUTE } from "../../../base/time";
import { awaitAnswer, branchCollection } from "../../cloud/branch";
import { askOften, followQuery } from "../../cloud/follow";
import { readMatches } from "../../cloud/records";
import { type Answer, newestOf } from "../rules/answers";
import { isDone, type PrintJob } from "../rules/job";

export type Job = PrintJob & { id: string };

/** So many of the last jobs that failed are told of. */
export const MOST_FAILED = 20;

const OPEN = ["pending", "printing"] as const;

interface Reader {
  /** The page only tells what is missing: it hears of the last jobs that failed, too, and asks once a minute. */
  isWatch?: boolean;
  /** A till that prints nothing has no need to ask. */
  isPrinting?: () => boolean;
}

/**
 * Follows all jobs that are not done, whoever they are for. Whoever prints them asks for them besides, as long as the page is
 * open: the live queries of a busy page can be minutes late after an outage, and those of a page that has lost its copy of
 * the data tell nothing any more.
 */
export function followOpenJobs(
  take: (jobs: readonly Job[]) => void,
  { isWatch = false, isPrinting = () => true }: Reader = {},
): () => void {
  const live = new Map<string, Answer<Job>>();
  let asked: Answer<Job> | undefined;
  const tell = () => take(newestOf([...live.values()], asked).filter((job) => !isDone(job)));
  /**
   * A job that is done must not be told as missing. Whoever prints keeps what was found by asking until the next question, as
   * the live news of a busy page may still lack it: the cloud is asked once more for each job that is printed.
   */
  const isOutdated = (answer?: Answer<Job>) =>
    isWatch && [...live.values()].some(({ at, isOfFailed }) => !isOfFailed && at > (answer?.at ?? 0));
  const follow = (status: PrintJob["status"], ...most: Parameters<typeof query>[1][]) =>
    followQuery(
      query(branchCollection("printJobs"), where("status", "==", status), ...most),
      ({ docs }) => {
        const jobs = docs.map((job) => ({ ...(job.data() as PrintJob), id: job.id }));
        live.set(status, { at: performance.now(), jobs, isOfFailed: status === "error" });
        if (isOutdated(asked)) asked = undefined;
        tell();
      },
      (error) => console.warn("[PRINT JOBS] listener error:", messageOf(error)),
    );
  const endings = OPEN.map((status) => follow(status));
  if (isWatch) endings.push(follow("error", orderBy("requestedAt", "desc"), limit(MOST_FAILED)));
  const ask = async () => {
    if (!isPrinting()) return;
    const at = performance.now();
    const jobs = await readOpenJobs();
    // a request that was sent into an outage may be answered after the next one
    const answer = { at, jobs };
    if (at < (asked?.at ?? 0) || isOutdated(answer)) return;
    asked = answer;
    tell();
  };
  endings.push(isWatch ? askEachMinute(ask) : askOften(ask));
  return () => {
    for (const end of endings) end();
  };
}

function askEachMinute(ask: () => Promise<void>): () => void {
  const timer = setInterval(() => ask().catch(() => {}), MINUTE);
  return () => clearInterval(timer);
}

async function readOpenJobs(): Promise<Job[]> {
  const found = await awaitAnswer(readMatches(branchCollection("printJobs").path, { status: OPEN }));
  return found.map(({ id, fields }) => ({ ...(fields as unknown as PrintJob), id }));
}
