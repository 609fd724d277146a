import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import { idOrder, textOf, wordOf } from "../../../../base/text";
import { HOUR, SECOND } from "../../../../base/time";
import type { KioskPayment, Outcome } from "../../../../services/channels/rules/kiosk-log/payments";
import { stepName, stuckStepOf } from "../../../../services/channels/rules/kiosk-log/payments";
import {
  durationText,
  type LogRecord,
  logTime,
  timeOf,
} from "../../../../services/channels/rules/kiosk-log/records";
import { createArrivals } from "../../../../ui/arrivals";
import { boxOf } from "../../../../ui/box";
import { button } from "../../../../ui/controls/button";
import { selectField } from "../../../../ui/controls/field";
import { isBlockOpen, logBlock, openBlock } from "./block";
import type { LogReading } from "./reading";
import { timeline } from "./timeline";

const NAME = "kioskPaymentDiag";
const LIVE_EVERY = 15 * SECOND;
/** Rows that are drawn at once; others follow when somebody scrolls to them. */
const ROWS = 15;
/** First what says how many there are, then the table, then its rows: all at once would hold up a tap. */
const arrivals = createArrivals(1, 2);

const RANGES = [
  { value: "2", label: "Last 2h" },
  { value: "6", label: "Last 6h" },
  { value: "24", label: "Last 24h" },
  { value: "72", label: "Last 3 days" },
  { value: "168", label: "Last 7 days" },
];

const OUTCOMES: Record<Outcome, { badge: string; choice: string; look: string }> = {
  succeeded: { badge: "Succeeded", choice: "Succeeded", look: "log-good" },
  failed: { badge: "Failed", choice: "Failed", look: "log-bad" },
  auto_cash: { badge: "Stuck → Auto-cash", choice: "Stuck → Auto-cash", look: "log-stuck" },
  retry: { badge: "User retried", choice: "User retried", look: "log-retry" },
  home: { badge: "User left", choice: "User left (home)", look: "log-left" },
  switched_to_cash: { badge: "Picked cash", choice: "User picked cash", look: "log-cash" },
  active: { badge: "Active", choice: "Currently active", look: "log-active" },
  unknown: { badge: "Unknown", choice: "Broke off (unknown)", look: "log-unknown" },
};

const chosen = { hours: "24", outcome: "", device: "" };
const unfolded = new Set<string>();
let isLive = false;
let timer: ReturnType<typeof setInterval> | undefined;
let drawn = ROWS;

/** All payments of one kiosk since then. */
export function showPaymentsOf(reading: LogReading, deviceId: string, since: number): void {
  const hours = (Date.now() - since) / HOUR;
  const range = RANGES.find(({ value }) => Number(value) >= hours) ?? RANGES.at(-1)!;
  Object.assign(chosen, { hours: range.value, outcome: "", device: wordOf(deviceId) });
  openBlock(NAME);
  restart(reading);
  requestAnimationFrame(() => document.getElementById(`${NAME}Filters`)?.parentElement?.scrollIntoView());
}

/** Every card payment at every kiosk; one unfolds into what happened, step by step. */
export function paymentDiagnostics(reading: LogReading): TemplateResult {
  const isOpen = isBlockOpen(NAME);
  const from = reading.readAt - Number(chosen.hours) * HOUR;
  const inRange = isOpen ? reading.payments.filter(({ events }) => timeOf(events.at(-1)!) >= from) : [];
  const shown = inRange.filter(
    ({ outcome, deviceId }) =>
      (chosen.outcome === "" || outcome === chosen.outcome) &&
      (chosen.device === "" || wordOf(deviceId) === chosen.device),
  );
  // looked for only where it is said: each drawing would go through thousands of records
  const others =
    isOpen && shown.length === 0
      ? reading.records.filter((record) => timeOf(record) >= from && isOther(record)).length
      : 0;
  return logBlock(reading, {
    name: NAME,
    title: "Kiosk Payment Diagnostics",
    note: html`Every card payment attempt on every kiosk, with the complete step-by-step timeline. Click <b>Expand</b> on a row to
      see exactly where a payment got stuck, including the native reader events such as <i>waiting_for_input</i> and
      <i>processing</i>.`,
    actions: html`<button
      type="button"
      id="${NAME}AutoRefreshBtn"
      class="log-live"
      aria-pressed=${isLive ? "true" : "false"}
      @click=${() => setLive(reading, !isLive)}
    >Live: ${isLive ? "ON" : "OFF"}</button>`,
    filters: filters(reading, inRange),
    loading: "Loading diagnostics…",
    failed: "Failed to load diagnostics",
    from,
    status: shown[0]
      ? `Branch: ${reading.branch} — last ${chosen.hours}h — newest: ${logTime(shown[0].startedAt)}${isLive ? " — Live ON (refreshing every 15s)" : ""}`
      : `${inRange.length} sessions in range (${others} orphan events) — 0 match filter.`,
    body: () => (shown.length > 0 ? sessions(reading, shown, inRange.length) : none(others)),
    onShow: () => {
      restart(reading);
      void reading.readNews();
    },
    onHide: () => setLive(reading, false),
  });
}

/** Of no payment: a test of the reader, or its search. */
const isOther = ({ fields }: LogRecord) => textOf(fields.sessionId) === "";

function none(others: number) {
  return html`<div class="ui-rows-note">
    <p>No card payment sessions match the selected filters in the last ${chosen.hours}h.</p>
    ${
      others > 0
        ? html`<p class="setting-note">
            (${others} log entries with no session id were skipped — these are unrelated reader events.)
          </p>`
        : nothing
    }
  </div>`;
}

function filters(reading: LogReading, inRange: readonly KioskPayment[]) {
  const devices = [...new Set([chosen.device, ...inRange.map(({ deviceId }) => wordOf(deviceId))])];
  const select = (field: keyof typeof chosen, label: string, options: { value: string; label: string }[]) =>
    selectField({
      label,
      options,
      value: chosen[field],
      name: `${NAME}${{ hours: "Range", outcome: "Outcome", device: "Device" }[field]}Select`,
      onInput: (value) => {
        chosen[field] = value;
        restart(reading);
      },
    });
  const outcomes = Object.entries(OUTCOMES).map(([value, { choice }]) => ({ value, label: choice }));
  return html`<div id="${NAME}Filters" class="log-filters">
    ${select("hours", "Range:", RANGES)}
    ${select("outcome", "Outcome:", [{ value: "", label: "All" }, ...outcomes])}
    ${select("device", "Device:", [
      { value: "", label: "All devices" },
      ...devices
        .filter((id) => id !== "")
        .sort(idOrder)
        .map((id) => ({ value: id, label: reading.nameOf(id)! })),
    ])}
  </div>`;
}

function sessions(reading: LogReading, shown: readonly KioskPayment[], all: number) {
  const count = (outcome: Outcome) => shown.filter((payment) => payment.outcome === outcome).length;
  const chip = (outcome: Outcome, text: string, isRare = false) =>
    isRare && count(outcome) === 0
      ? nothing
      : html`<span class="log-count ${OUTCOMES[outcome].look}">${text} ${count(outcome)}</span>`;
  const isHere = arrivals(() => reading.onNews());
  const counts = () => html`<p class="log-counts">
    ${chip("succeeded", "✓")} ${chip("failed", "✗")} ${chip("auto_cash", "stuck")} ${chip("active", "active", true)}
    ${chip("unknown", "broke off", true)}
    <span>— ${shown.length} of ${all} sessions shown</span>
  </p>`;
  const table = () => html`<div
      class="log-table ui-table-frame"
      tabindex="0"
      role="region"
      aria-label="Kiosk Payment Diagnostics"
      @scroll=${(event: Event) => drawMore(reading, event)}
    >
      <table class="ui-table log-payments">
        <thead>
          <tr>
            <th scope="col">Started</th>
            <th scope="col">Kiosk</th>
            <th scope="col">Outcome</th>
            <th scope="col">Duration</th>
            <th scope="col">Order</th>
            <th scope="col" class="ui-table-number">Detail</th>
          </tr>
        </thead>
        ${repeat(
          shown.slice(0, drawn).filter(({ sessionId }) => isHere(sessionId)),
          ({ sessionId }) => sessionId,
          (payment) => {
            const isUnfolded = unfolded.has(payment.sessionId);
            const name = reading.nameOf(payment.deviceId) ?? "—";
            return html`<tbody>
              ${guard([payment, isUnfolded, name], () => row(reading, payment, { name, isUnfolded }))}
            </tbody>`;
          },
        )}
      </table>
    </div>`;
  return html`${isHere("counts") ? counts() : nothing}${isHere("table") ? table() : nothing}`;
}

function row(
  reading: LogReading,
  payment: KioskPayment,
  { name, isUnfolded }: { name: string; isUnfolded: boolean },
) {
  const { sessionId, startedAt, totalElapsedMs, orderId, orderDisplayNumber } = payment;
  const stuck = stuckStepOf(payment);
  const order = orderDisplayNumber === "" ? orderId.slice(0, 8) : `#${orderDisplayNumber}`;
  const toggle = () => {
    if (!unfolded.delete(sessionId)) unfolded.add(sessionId);
    reading.onNews();
  };
  return html`<tr class=${isUnfolded ? "is-unfolded" : ""}>
      <td><code>${logTime(startedAt)}</code></td>
      <td>${name}</td>
      <td>
        ${outcomeBadge(payment.outcome)}
        ${stuck ? html`<small>at “${stepName(stuck.event)}”</small>` : nothing}
      </td>
      <td>${durationText(totalElapsedMs)}</td>
      <td><code>${order || "—"}</code></td>
      <td class="ui-table-number">
        ${button({ label: isUnfolded ? "Hide" : "Expand", look: isUnfolded ? "plain" : "soft", onTap: toggle })}
      </td>
    </tr>
    ${isUnfolded ? html`<tr><td colspan="6" class="log-detail">${timeline(payment, stuck)}</td></tr>` : nothing}`;
}

function outcomeBadge(outcome: string) {
  const known = Object.hasOwn(OUTCOMES, outcome) ? OUTCOMES[outcome as Outcome] : undefined;
  return html`<span class="log-badge ${known?.look ?? ""}">${known?.badge ?? outcome}</span>`;
}

function restart(reading: LogReading): void {
  drawn = ROWS;
  reading.onNews();
}

/** A week has hundreds of rows, and nobody scrolls through all of them. */
function drawMore(reading: LogReading, { currentTarget }: Event): void {
  const { scrollTop, clientHeight, scrollHeight } = currentTarget as HTMLElement;
  if (scrollTop + 2 * clientHeight < scrollHeight || drawn >= reading.payments.length) return;
  drawn += ROWS;
  reading.onNews();
}

/** Each reading costs money, so it reads only for somebody who looks. */
function setLive(reading: LogReading, on: boolean): void {
  isLive = on;
  clearInterval(timer);
  if (on) {
    timer = setInterval(() => {
      if (isInSight(document.getElementById(`${NAME}Body`))) void reading.readNews();
    }, LIVE_EVERY);
  }
  reading.onNews();
}

function isInSight(element: HTMLElement | null): boolean {
  if (!element || document.hidden) return false;
  const { top, bottom } = boxOf(element);
  return bottom > 0 && top < innerHeight;
}
