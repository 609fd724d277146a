import { html, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { textOf, wordOf } from "../../../../base/text";
import { type LogRecord, logTime, numberIn } from "../../../../services/channels/rules/kiosk-log/records";
import { notice } from "../../../../ui/content/card";
import { table } from "../../../../ui/content/table";
import { isBlockOpen, logBlock } from "./block";
import type { LogReading } from "./reading";

const NAME = "kioskAutoCashHistory";
const MOST = 50;

/** Each time a kiosk has not found its card reader and has let the order go on as cash. */
export function autoCashHistory(reading: LogReading): TemplateResult {
  const isStuck = ({ fields }: LogRecord) => fields.event === "reader_search_stuck_auto_cash";
  const entries = isBlockOpen(NAME) ? reading.records.filter(isStuck).slice(0, MOST) : [];
  const [newest, oldest] = [entries[0], entries.at(-1)];
  return logBlock(reading, {
    name: NAME,
    title: "Kiosk Auto-Cash History",
    note: html`Logs every time a kiosk got stuck on <b>“Searching for reader…”</b> and was auto-switched to Cash. Use this to
      diagnose recurring M2 reader issues per kiosk.`,
    loading: "Loading history…",
    failed: "Failed to load history",
    from: entries.length < MOST ? 0 : Number.POSITIVE_INFINITY,
    status:
      newest && oldest
        ? `${entries.length} events — branch: ${reading.branch} — ${timeIn(oldest)} → ${timeIn(newest)}`
        : "No events.",
    body: () => (entries.length > 0 ? history(reading, entries) : none(reading)),
    onShow: () => void reading.readNews(),
  });
}

const timeIn = ({ fields }: LogRecord) => logTime(fields.ts ?? fields.at);
const deviceIn = ({ fields }: LogRecord) => textOf(fields.deviceId);
const nameIn = (reading: LogReading, { fields }: LogRecord) => reading.nameOf(wordOf(fields.deviceId));

function none({ since }: LogReading) {
  return notice(
    "info",
    since > 0
      ? `No auto-cash events since ${logTime(since)}.`
      : "No auto-cash events recorded yet. (This is good — your kiosks have never been auto-switched to cash because of a stuck reader.)",
  );
}

function history(reading: LogReading, entries: readonly LogRecord[]) {
  const counts = new Map<string, number>();
  for (const entry of entries) {
    const device = wordOf(entry.fields.deviceId);
    counts.set(device, (counts.get(device) ?? 0) + 1);
  }
  return html`<p class="log-counts">
      <b>Per-kiosk count (last ${entries.length}):</b>
      ${repeat(
        counts,
        ([device]) => device,
        ([device, count]) =>
          html`<span class="log-count log-stuck">${reading.nameOf(device) ?? "Unknown"}: ${count}</span>`,
      )}
    </p>
    <div class="log-table">
      ${table({
        label: "Kiosk Auto-Cash History",
        content: { state: "loaded", rows: entries },
        emptyText: "",
        key: ({ id }) => id,
        columns: [
          { title: "When", cell: (entry) => html`<code>${timeIn(entry)}</code>` },
          { title: "Kiosk", cell: (entry) => nameIn(reading, entry) ?? "—" },
          { title: "Device ID", cell: (entry) => html`<code>${deviceIn(entry) || "—"}</code>` },
          {
            title: "Elapsed",
            number: true,
            cell: (entry) => html`<b class="log-elapsed">${elapsed(entry)}</b>`,
          },
          { title: "Reader Hint", cell: ({ fields }) => textOf(fields.readerHint) || "—" },
        ],
      })}
    </div>`;
}

function elapsed(entry: LogRecord): string {
  const ms = numberIn(entry, "elapsedMs");
  return ms > 0 ? `${(ms / 1_000).toFixed(1)}s` : "—";
}
