/*
 * Turns the records of kind reader_stress into one entry for each test run. They are walked in
 * order of time with at most one run open: iterations gather in it until a finish record or
 * another start closes it. readRun then takes the figures from the finish record, or counts them
 * from the iterations when there is none, so that a run still going shows how far it has come.
 */
import { recordOf, textOf, wordOf } from "../../../../base/text";
import { eventOf, type LogRecord, numberIn, timeOf } from "./records";

export type RunStatus = "finished" | "aborted" | "interrupted" | "in_progress" | "started";

/** One test of a card reader: it is made ready and let go many times over. */
export interface ReaderTestRun {
  startedAt: number;
  /** 0 until it has ended. */
  finishedAt: number;
  deviceId: string;
  status: RunStatus;
  total: number;
  completed: number;
  succeeded: number;
  failed: number;
  averagePrepareMs: number;
  longestPrepareMs: number;
  shortestPrepareMs: number;
  /** What only the kiosk knows, at the end. */
  summary?: { forcedRefreshes: number; forcedDisconnects: number; lastErrors: string[] };
}

interface OpenRun {
  opening: LogRecord;
  planned: number;
  iterations: LogRecord[];
}

/** The newest first. Kiosks that test at the same time share one line of time. */
export function readReaderTests(records: readonly LogRecord[]): ReaderTestRun[] {
  const runs: ReaderTestRun[] = [];
  let open: OpenRun | undefined;
  // Adds nothing while no run is open, so the calls at a first start and after the last finish
  // leave no entry.
  const close = (status: RunStatus, end?: LogRecord) => {
    if (open) runs.push(readRun(open, status, end));
    open = undefined;
  };
  const tests = records.filter(({ fields }) => fields.kind === "reader_stress");
  for (const record of tests.sort((one, other) => timeOf(one) - timeOf(other))) {
    const event = eventOf(record);
    // Must come before the next line: were the old run still open, the new start would fall into
    // it and replace its planned number.
    if (event === "stress_test_started") close("interrupted");
    // Records without a start before them still make a run, dated by the first of them and with
    // nothing planned.
    open ??= { opening: record, planned: 0, iterations: [] };
    if (event === "stress_test_started") open.planned = numberIn(record, "iterations");
    if (event === "stress_test_iter") open.iterations.push(record);
    if (event === "stress_test_finished") close(record.fields.aborted ? "aborted" : "finished", record);
  }
  close(open && open.iterations.length > 0 ? "in_progress" : "started");
  return runs.reverse();
}

function readRun(
  { opening, planned, iterations }: OpenRun,
  status: RunStatus,
  end: LogRecord | undefined,
): ReaderTestRun {
  const run = { startedAt: timeOf(opening), deviceId: textOf(opening.fields.deviceId), status };
  if (end) {
    const figure = (field: string) => numberIn(end, field);
    const { lastErrors } = end.fields;
    return {
      ...run,
      finishedAt: timeOf(end),
      total: figure("total"),
      completed: figure("completed"),
      succeeded: figure("succeeded"),
      failed: figure("failed"),
      averagePrepareMs: figure("averagePrepareMs"),
      longestPrepareMs: figure("longestPrepareMs"),
      shortestPrepareMs: figure("shortestPrepareMs"),
      summary: {
        forcedRefreshes: figure("forcedRefreshes"),
        forcedDisconnects: figure("forcedDisconnects"),
        lastErrors: (Array.isArray(lastErrors) ? lastErrors : []).map((entry) => {
          const { iter, error } = recordOf(entry);
          return `iter #${textOf(iter)}: ${textOf(error)}`;
        }),
      },
    };
  }
  const times = iterations.map((iteration) => numberIn(iteration, "prepareMs"));
  // An outcome that is neither a success nor one of the two failures raises `completed` alone.
  const count = (...outcomes: string[]) =>
    iterations.filter(({ fields }) => outcomes.includes(wordOf(fields.outcome))).length;
  // Times of 800, 1200 and 1000 give an average of 1000, a longest of 1200 and a shortest of 800.
  // Without iterations all three are 0: the sum is divided by 1, and `Math.min` of nothing, which
  // is Infinity, is not asked.
  return {
    ...run,
    finishedAt: 0,
    total: planned || iterations.length,
    completed: iterations.length,
    succeeded: count("succeeded"),
    failed: count("error", "no_token"),
    averagePrepareMs: Math.round(times.reduce((sum, time) => sum + time, 0) / (times.length || 1)),
    longestPrepareMs: Math.max(0, ...times),
    shortestPrepareMs: times.length > 0 ? Math.min(...times) : 0,
  };
}

/** In percent. */
export function passRateOf({ succeeded, total }: ReaderTestRun): number {
  // Measured against `total`, not `completed`: 20 successes of 50 planned are 40, even if only 25
  // have been made.
  return total > 0 ? Math.round((succeeded / total) * 100) : 0;
}
