import { html, nothing, type TemplateResult } from "lit-html";
import { wordOf } from "../../../../base/text";
import { healthOf, type KioskHealth } from "../../../../services/channels/rules/kiosk-log/health";
import type { KioskPayment } from "../../../../services/channels/rules/kiosk-log/payments";
import { button } from "../../../../ui/controls/button";
import { sign } from "../../../../ui/signs";
import { showPaymentsOf } from "./payments";
import type { LogReading } from "./reading";

export interface KioskOnCards {
  id: string;
  /** As the cloud has it: a kiosk hears of nothing else. */
  takesCash: boolean;
  /** Its change is on the way. */
  isSaving: boolean;
  takeCash(): void;
}

/** Worked out once a reading, as the page is drawn at each key. */
const known = new WeakMap<readonly KioskPayment[], Map<string, KioskHealth>>();

function healthIn({ payments }: LogReading, id: string): KioskHealth {
  const all = known.get(payments) ?? new Map<string, KioskHealth>();
  known.set(payments, all);
  const health = all.get(id) ?? healthOf(payments.filter(({ deviceId }) => wordOf(deviceId) === wordOf(id)));
  all.set(id, health);
  return health;
}

/** Whether guests can pay by card at this kiosk: since when they cannot, why, and what helps at once. */
export function kioskHealth(reading: LogReading, kiosk: KioskOnCards): TemplateResult {
  const { readAt, failure } = reading;
  const { takesCash, isSaving, takeCash } = kiosk;
  if (readAt === 0) {
    if (failure === undefined) return line({ title: "Card payments", text: "Reading how they went…" });
    return line({
      title: "Nobody knows how its card payments go",
      text: "Its log could not be read. Tap to try again.",
      onTap: () => void reading.refresh(),
    });
  }
  const { tried, paid, trouble } = healthIn(reading, kiosk.id);
  const since = reading.since > 0 ? `since ${day.format(reading.since)}` : "so far";
  if (!trouble) {
    const usual = takesCash ? "Takes cash" : "Takes cards";
    if (tried > 0)
      return line({ title: usual, text: `${paid} of ${tried} card payments went through ${since}` });
    // it may stand there without power
    return line({ title: takesCash ? usual : "No card payments", text: `Nobody has paid by card ${since}` });
  }
  const { lost, left, reason } = trouble;
  const guests = `${left} ${left === 1 ? "guest" : "guests"}`;
  const from = moment.format(trouble.since);
  return line({
    look: takesCash ? "is-mended" : "is-bad",
    title: takesCash
      ? "Takes cash now"
      : left > 0
        ? `Lost ${guests} since ${from}`
        : `Takes no cards since ${from}`,
    text: `${reason && `“${reason}” `}${lost} of ${trouble.tried} cards failed${takesCash ? ` since ${from}` : ""}`,
    onTap: () => showPaymentsOf(reading, kiosk.id, trouble.since),
    action: takesCash ? nothing : button({ label: "Take cash", busy: isSaving, onTap: takeCash }),
  });
}

/** Always as high, so that what stands below does not move when the log has been read. */
function line(props: { look?: string; title: string; text: string; onTap?: () => void; action?: unknown }) {
  const { look = "", title, text, onTap, action } = props;
  const words = html`<span><b>${title}</b><small>${text}</small></span>`;
  return html`<div class="kiosk-health ${look}" role="status">
    ${sign(look === "is-bad" ? "alert" : look === "" ? "card" : "banknote")}
    ${
      onTap
        ? html`<button type="button" class="kiosk-health-more" @click=${onTap}>
          ${words}${sign("forward")}
        </button>`
        : words
    }
    ${action}
  </div>`;
}

// made once: a format costs more than all else in a row
const day = new Intl.DateTimeFormat("en-US", { weekday: "short", month: "short", day: "numeric" });
const moment = new Intl.DateTimeFormat("en-US", { weekday: "short", hour: "numeric", minute: "2-digit" });
