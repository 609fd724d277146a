/*
 * Sets up the page of the reports and keeps it behind a PIN. After sign-in it draws the lock
 * screen or the report, depending on whether the state holds rights. Inside the shell it waits for
 * messages to show or hide; on its own it asks for the PIN at once. Opening and hiding both go
 * through hideReports, whose count tells a late PIN answer from a current one.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { MINUTE } from "../../base/time";
import { isForGuests } from "../../services/devices/binding";
import { onMessage, sendMessage } from "../../services/frames/frames";
import type { DayRange } from "../../services/frames/messages";
import { getRestaurantContext } from "../../services/identity/context";
import { askForFocus } from "../../services/platform/desktop-focus";
import { keepPageWhile } from "../../services/platform/start-anew";
import { startPrinting } from "../../services/printing/thermal-printer";
import { startSignIn } from "../../services/sign-in/sign-in";
import { button } from "../../ui/controls/button";
import { ANY, fitToWindow } from "../../ui/fit";
import { dismissModals } from "../../ui/overlays/modal";
import { sign } from "../../ui/signs";
import { whenUntouched } from "../../ui/untouched";
import { requestReportAccess } from "./gate";
import { hasWayBack, leaveReports } from "./leave";
import { change, lock, onDraw, runReports, state, unlock } from "./state";
import { readExpenses } from "./views/expenses";
import { reportView } from "./views/report";

const isFramed = parent !== window;

const root = document.body.appendChild(document.createElement("div"));
// the shell scrolls it from outside
Object.assign(root, { id: "app-root", className: "reports-container" });
const page = root.appendChild(document.createElement("div"));
page.className = "reports";
fitToWindow(page, ANY);
askForFocus();

/** Counts how often the reports were opened or hidden: a PIN counts for the opening that asked for it. */
let openings = 0;

/** Locks the reports until somebody who may see them has entered a PIN, and then runs these days. */
async function openReports(days?: Partial<DayRange>): Promise<void> {
  // Locks before asking, so nothing of the last employee's view stays open behind the prompt.
  const opening = hideReports();
  // A day that was not given keeps its present value.
  if (days) change({ days: { ...state.days, ...days } });
  const rights = await requestReportAccess();
  // If the reports are hidden while the prompt of opening 1 waits, the count is 2 and its answer
  // is dropped. This comes before the refusal, so that an outdated prompt cannot tell the shell to
  // close.
  if (opening !== openings) return;
  if (!rights) {
    if (isFramed) sendMessage(parent, "reports:close", { reason: "not_allowed" });
    return;
  }
  unlock(rights);
  // Has to follow unlock, because run reads the rights. Without new days, a report that has
  // already run is not run again.
  if (days || !state.run) await run();
}

function hideReports(): number {
  openings++;
  lock();
  dismissModals();
  return openings;
}

async function run(): Promise<void> {
  // Not waited for, so the expenses do not hold up the report.
  if (state.rights?.isOwner) void readExpenses(getRestaurantContext().branch);
  await runReports();
}

if (isFramed) {
  onMessage(() => [parent], {
    "zuriz-ivere:reports:show": ({ start, end }) => void openReports(readDays({ start, end })),
    "zuriz-ivere:reports:hide": hideReports,
  });
}

startSignIn({
  element: root,
  login: { title: "Admin Reports", subtitle: "Email/Password Login", footer: "Corvanta · Point of sale" },
  device: "none",
  onSignedIn() {
    startPrinting();
    onDraw(() => render(state.rights ? reportView(state.rights, run) : lockScreen(), page));
    // in the shell, nobody has asked for them yet
    if (isFramed) return;
    // whoever reads touches nothing, and would have to enter the PIN and the days anew
    keepPageWhile(() => state.rights !== undefined);
    // The days may stand in the address; without a usable one, those in the state are kept.
    void openReports(readDays(Object.fromEntries(new URLSearchParams(location.search))));
    // Locks before leaving, so the reports are shut even if the other page may not be loaded.
    whenUntouched(2 * MINUTE, () => {
      if (!isForGuests()) return undefined;
      hideReports();
      void leaveReports();
      return undefined;
    });
  },
});

/** Those that are written as a day. */
function readDays(given: { start?: string; end?: string }): Partial<DayRange> | undefined {
  // The pattern alone would let 2026-13-01 through; Date.parse turns it down.
  const days = (["start", "end"] as const)
    .map((name) => [name, given[name]?.trim() ?? ""] as const)
    .filter(([, day]) => /^\d{4}-\d\d-\d\d$/.test(day) && !Number.isNaN(Date.parse(day)));
  // One good day is enough. With none the answer is undefined and not an empty object, which
  // openReports would take for new days and run again.
  return days.length > 0 ? Object.fromEntries(days) : undefined;
}

function lockScreen(): TemplateResult {
  return html`<main id="report-lock-screen" class="reports-locked">
    ${sign("lock")}
    <h1>Reports Locked</h1>
    <p>Enter employee PIN to access</p>
    ${button({ id: "reportPinRetryBtn", label: "Enter PIN", look: "main", large: true, onTap: () => void openReports() })}
    ${hasWayBack ? button({ label: "Back", sign: "back", large: true, onTap: leaveReports }) : nothing}
  </main>`;
}
