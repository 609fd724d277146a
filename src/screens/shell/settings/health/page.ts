/*
 * Shows what the cloud's last check of a day's orders has found, as a mark for the settings tile
 * and as a page. `psRefreshSystemHealthSection` reads it and keeps the result in the module's
 * `verdict`, `day` and `isMarked`; `content` and `healthTileNews` only read these. Because that
 * state lives outside the page, a page opened again can show the last known day while a new
 * refresh runs. Changes are announced through `tileNewsChanged`, as the page takes no `redraw`.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { currentTime } from "../../../../base/clock";
import { messageOf } from "../../../../base/text";
import { findRestaurantContext } from "../../../../services/identity/context";
import { button } from "../../../../ui/controls/button";
import type { OpenSettingsPage } from "../page";
import { tileNewsChanged } from "../tile-news";
import { readCheckedDay, readLastCheck } from "./reading";
import { type CheckedDay, type OrderRow, psHealthRelTime, reviewText, summarizeDay } from "./summary";
import "./page.css";

const CHECKING = "Checking…";

/** What the newest refresh has found. The day and the mark outlive one that fails: it says nothing about them. */
let verdict: { text: string; look: "none" | "new" | "ok" } = { text: CHECKING, look: "none" };
/**
 * `undefined` means that nothing is known yet, "none" that the branch has no check. A refresh for
 * the verdict alone leaves it untouched when it finds a check.
 */
let day: CheckedDay | "none" | undefined;
let isMarked = false;

let latest = 0;

/** The tile needs only the verdict, the page all that stands behind it. */
export async function psRefreshSystemHealthSection(wanted: "verdict" | "page" = "page"): Promise<void> {
  // Numbers this refresh so that an older answer cannot replace a newer one. If the tile's refresh
  // is 1 and the page's is 2, and 1 answers last, it finds `latest` at 2 and changes nothing.
  const mine = ++latest;
  const say = (text: string, look: typeof verdict.look = "none") => {
    verdict = { text, look };
    tileNewsChanged.emit();
  };
  // Comes after the counter has gone up, so an answer that is still on its way no longer counts
  // once the branch is gone.
  if (!findRestaurantContext()?.branch) return say("Unavailable");
  say(CHECKING);
  try {
    const check = await readLastCheck(currentTime());
    // The tile is content with the last check, which spares it the reports and counts of the whole
    // day.
    const found = check && wanted === "page" ? await readCheckedDay(check) : undefined;
    if (mine !== latest) return;
    const count = check?.toReview.length ?? 0;
    // The mark and the day are set before `say`, because `say` emits the signal at once and a
    // listener may read them right then.
    isMarked = count > 0;
    if (found) day = found;
    if (!check) day = "none";
    if (!check) say("No check yet");
    else if (isMarked) say(reviewText(count), "new");
    else say("All good ✅", "ok");
  } catch (error) {
    // A late failure is dropped too, or it would write "Check failed" over the verdict of a newer
    // refresh.
    if (mine !== latest) return;
    console.warn("[systemHealth] refresh failed", messageOf(error));
    say("Check failed");
  }
}

export function healthTileNews(): { mark?: string } {
  return isMarked ? { mark: "!" } : {};
}

/** Whether today's orders add up, and which of them do not. */
export const healthPage: OpenSettingsPage = () => {
  const refresh = () => void psRefreshSystemHealthSection();
  // Not awaited, but it runs at once up to its first read. The first drawing therefore finds
  // "Checking…" or "Unavailable" and not the verdict of an earlier visit.
  refresh();
  return {
    content() {
      // Stays `undefined` both when nothing is known and when there is no check; the next line
      // tells these apart.
      const known = typeof day === "object" ? { ...day, ...summarizeDay(day) } : undefined;
      // "…" promises an answer, so it stands only while a refresh runs and no day is known. After
      // a failure the verdict is no longer "Checking…", and the dash takes its place.
      const nothingKnown = day === "none" || verdict.text !== CHECKING ? "—" : "…";
      return html`<section id="psSystemHealthCard" class="settings-card health">
        <div class="health-verdict health-${verdict.look}">
          <h2>Status</h2>
          <p role="status"><i id="psHealthBadgeDot"></i><strong id="psHealthBadgeText">${verdict.text}</strong></p>
          ${button({ id: "psHealthRefreshBtn", label: "Refresh", sign: "refresh", large: true, onTap: refresh })}
        </div>
        <dl>
          <div>
            <dt>Last check</dt>
            <dd id="psHealthLastCheck">${known ? psHealthRelTime(known.lastCheckedAt, currentTime()) : "—"}</dd>
          </div>
          <div>
            <dt>Orders checked</dt>
            <dd id="psHealthSummary">${known?.counts ?? (day === "none" ? NO_REPORT : nothingKnown)}</dd>
          </div>
          <div>
            <dt>Item details check</dt>
            <dd id="psHealthItemsMode" class=${known?.areItemsEnforced ? "health-enforced" : ""}>
              ${known ? (known.areItemsEnforced ? "ON (enforced in green/red)" : "SHADOW (monitor only)") : nothingKnown}
            </dd>
          </div>
        </dl>
        <ul id="psHealthList">${repeat(known?.rows ?? [], ({ id }) => id, rowView)}</ul>
        ${known?.hint ? html`<p class="settings-hint">${known.hint}</p>` : nothing}
        <p class="settings-hint">
          Every 15 minutes the system rebuilds each order from its saved change history and checks that subtotal, tax, total,
          amount paid (cash and card), balance due and payment status all match the live order.
        </p>
        <ul class="health-legend">
          <li>${tag("ok")} Everything matches.</li>
          <li>${tag("new")} A recent order does not match and needs review.</li>
          <li>${tag("old")} Earlier test orders differ, which is expected.</li>
        </ul>
      </section>`;
    },
  };
};

const NO_REPORT = "No check report has arrived for this branch yet — try again shortly.";

/**
 * The state serves as class and as text: "old" gives `health-old` and the word OLD.
 */
const tag = (state: OrderRow["state"]) =>
  html`<b class="health-tag health-${state}">${state.toUpperCase()}</b>`;

function rowView({ state, order, detail }: OrderRow): TemplateResult {
  return html`<li class="health-row health-${state}">${tag(state)}<strong>${order}</strong><span>${detail}</span></li>`;
}
