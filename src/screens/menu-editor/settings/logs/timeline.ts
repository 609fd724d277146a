/*
 * Draws one kiosk payment as a table of its events, in the order in which the payment holds them.
 * The caller says at which step it got stuck: timeline tells that above the table, and step marks
 * the row of the same event. What a row tells comes from two lists of fields, the first with
 * shorter names and limits of their own, the second under the fields' own names.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { textOf } from "../../../../base/text";
import {
  type EventKind,
  type KioskPayment,
  kindOfEvent,
  reasonOf,
  type StuckStep,
  stepName,
} from "../../../../services/channels/rules/kiosk-log/payments";
import {
  durationText,
  errorIn,
  type LogRecord,
  timeOf,
} from "../../../../services/channels/rules/kiosk-log/records";

/**
 * The class names do not follow the kinds word for word: "again" shares its look with a stuck
 * payment, and "step" has that of a retry.
 */
const LOOK: Record<EventKind, string> = {
  good: "log-good",
  bad: "log-bad",
  again: "log-stuck",
  reader: "log-reader",
  step: "log-retry",
};

/** What is told of an event, its shorter name, and how much of it there is room for. */
const FIRST_FIELDS = [
  ["stage", "stage", 120],
  ["nativePhase", "phase", 120],
  ["nativeStatus", "status", 120],
  ["orderId", "order", 12],
  ["paymentIntentId", "pi", 14],
] as const;

/**
 * These come after the fields above and are cut to 120 characters each.
 */
const MORE_FIELDS = [
  ...["outcome", "bridgeStatus", "choice", "elapsedMs", "amountCents", "tipCents", "nativeMessage", "code"],
  ...["attempt", "prepState", "prepError", "nativePaymentIntentId"],
];

/** One payment from its first step to its last, with the one at which it got stuck. */
export function timeline(payment: KioskPayment, stuck: StuckStep | undefined): TemplateResult {
  // The stuck row is found by identity, so stuck.event has to be one of these very objects; an
  // equal copy would leave the table without a mark.
  const { events, startedAt, sessionId } = payment;
  const reason = reasonOf(payment);
  return html`${
    stuck
      ? html`<p class="log-reason">
          Got stuck at <b>“${stepName(stuck.event)}”</b>
          ${stuck.waitedMs > 0 ? `for ${durationText(stuck.waitedMs)}` : "and was not heard of any more"}${reason && `: ${reason}`}
        </p>`
      : nothing
  }
    <table class="log-events">
      <thead>
        <tr><th scope="col">+Δ</th><th scope="col">Event</th></tr>
      </thead>
      <tbody>
        ${events.map((event) => step(event, startedAt, event === stuck?.event))}
      </tbody>
    </table>
    <p class="setting-note">sessionId: <code>${sessionId}</code></p>`;
}

/**
 * The time is the distance from the payment's start: an event at 5,000 of a payment that began at
 * 2,000 hands 3,000 ms to durationText. Without a known start there is a dash.
 */
function step(event: LogRecord, startedAt: number, isStuck: boolean) {
  const { fields } = event;
  const error = errorIn(event).slice(0, 400);
  const told = [
    ...FIRST_FIELDS.flatMap(([field, name, most]) =>
      fields[field] ? [[name, textOf(fields[field]).slice(0, most)]] : [],
    ),
    ...MORE_FIELDS.flatMap((field) => {
      // Zero passes on purpose of this check, so a tipCents of 0 is told, whereas the first list
      // drops whatever is falsy.
      const value = fields[field];
      if (value === undefined || value === null || value === "" || value === false) return [];
      return [[field, String(value).slice(0, 120)]];
    }),
  ];
  return html`<tr class=${isStuck ? "is-stuck" : ""}>
    <td>${startedAt > 0 ? `+${durationText(timeOf(event) - startedAt)}` : "—"}</td>
    <td>
      <b class="log-event ${LOOK[kindOfEvent(event)]}">${textOf(fields.event) || "event"}</b>
      ${isStuck ? html`<span class="log-stuck-here">Stuck here</span>` : nothing}
      ${told.length > 0 ? html`<p>${told.map(([name, value]) => html`<span>${name}=<b>${value}</b></span> `)}</p>` : nothing}
      ${error ? html`<p class="log-error">${error}</p>` : nothing}
    </td>
  </tr>`;
}
