/*
 * Builds the block of the logs page that lists the stress test runs of kiosk card readers over the
 * last seven days. The records that the shared LogReading holds are cut to that time, joined into
 * runs by readReaderTests and drawn as a card for each run. Nothing is kept here: while the block
 * is open, the runs are worked out anew at each draw. Showing the block asks the reading for news.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { DAY } from "../../../../base/time";
import {
  passRateOf,
  type ReaderTestRun,
  type RunStatus,
  readReaderTests,
} from "../../../../services/channels/rules/kiosk-log/reader-tests";
import { durationText, logTime, timeOf } from "../../../../services/channels/rules/kiosk-log/records";
import { isBlockOpen, logBlock } from "./block";
import type { LogReading } from "./reading";

/**
 * isBlockOpen and logBlock must get the same name: otherwise the runs would be worked out for
 * another block than the one that is drawn.
 */
const NAME = "kioskStressDiag";

/**
 * The Record type makes the compiler ask for an entry here as soon as RunStatus gets another
 * value.
 */
const STATUS: Record<RunStatus, { text: string; look: string }> = {
  finished: { text: "Finished", look: "log-good" },
  aborted: { text: "Aborted", look: "log-stuck" },
  interrupted: { text: "Interrupted", look: "log-bad" },
  in_progress: { text: "In progress", look: "log-active" },
  started: { text: "Started", look: "log-active" },
};

/** Whether a kiosk's card reader can be relied on, from the tests that somebody ran there. */
export function readerTests(reading: LogReading): TemplateResult {
  // Counted back from the last reading and not from now, so that a mere redraw does not drop runs
  // from the list.
  const from = reading.readAt - 7 * DAY;
  // While the block is closed, this spares the work of going through some thousands of records at
  // each draw.
  const runs = isBlockOpen(NAME)
    ? readReaderTests(reading.records.filter((record) => timeOf(record) >= from))
    : [];
  // Undefined when there are no runs, which chooses the other status and body below. It counts on
  // readReaderTests giving the newest run first.
  const [newest] = runs;
  return logBlock(reading, {
    name: NAME,
    title: "Reader Stress Test Runs",
    note: html`Runs come from the kiosk's hidden reader set-up overlay. Each cycles through many reader prepare and disconnect
      iterations. Stable runs with no failures and a low average prepare time mean that the kiosk is ready.`,
    loading: "Loading stress test runs…",
    failed: "Failed to load stress runs",
    from,
    status: newest
      ? `${runs.length} ${runs.length === 1 ? "run" : "runs"} — newest: ${logTime(newest.startedAt)}`
      : "0 runs found.",
    // Numbers follow the place in the list, so Run #1 is the newest and a run gets a higher number
    // once another comes in.
    body: () =>
      newest
        ? html`<ol class="reader-tests">${runs.map((run, index) => runCard(reading, run, index + 1))}</ol>`
        : html`<p class="ui-rows-note">
            No stress test runs in the last 7 days. Run one from the kiosk via Reader USB Setup → Stress Test.
          </p>`,
    onShow: () => void reading.readNews(),
  });
}

/**
 * The full device id is handed over as its own fallback, so a reader without a name shows that and
 * not the shortened id; only an empty id ends as "(unknown device)". A duration of zero or less is
 * left out. The badge of the pass rate turns at 99 and 90: 99 looks good, 98 and 90 look stuck, 89
 * looks bad.
 */
function runCard(reading: LogReading, run: ReaderTestRun, number: number) {
  const { startedAt, finishedAt, failed, summary } = run;
  const duration = finishedAt - startedAt;
  const rate = passRateOf(run);
  const figure = (label: string, value: string | number, look = "") =>
    html`<div class=${look}><dt>${label}</dt><dd class="ui-number">${value}</dd></div>`;
  return html`<li>
    <header>
      <div>
        <h4>Run #${number} — ${reading.nameOf(run.deviceId, run.deviceId) ?? "(unknown device)"}</h4>
        <p class="setting-note">
          Started ${logTime(startedAt)}${duration > 0 ? ` · Duration ${durationText(duration)}` : nothing}
        </p>
      </div>
      <span class="log-badge ${STATUS[run.status].look}">${STATUS[run.status].text}</span>
      <span class="log-badge ${rate >= 99 ? "log-good" : rate >= 90 ? "log-stuck" : "log-bad"}">${rate}% pass</span>
    </header>
    <dl>
      ${figure("Iterations", `${run.completed} / ${run.total}`)}
      ${figure("Succeeded", run.succeeded)}
      ${figure("Failed", failed, failed > 0 ? "is-bad" : "")}
      ${figure("Avg prep", durationText(run.averagePrepareMs))}
      ${figure("Longest prep", durationText(run.longestPrepareMs))}
      ${figure("Shortest prep", durationText(run.shortestPrepareMs))}
      ${
        summary
          ? html`${figure("Force refresh", summary.forcedRefreshes)}${figure("Forced disc.", summary.forcedDisconnects)}`
          : nothing
      }
    </dl>
    ${
      summary && summary.lastErrors.length > 0
        ? html`<p class="reader-test-errors"><b>Last errors:</b>${summary.lastErrors.map((error) => html`<span>${error}</span>`)}</p>`
        : nothing
    }
  </li>`;
}
