import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { onMessage, sendMessage } from "../../services/frames/frames";
import type { DayRange } from "../../services/frames/messages";
import { getRestaurantContext } from "../../services/identity/context";
import { askForFocus } from "../../services/platform/desktop-focus";
import { startPrinting } from "../../services/printing/thermal-printer";
import { startSignIn } from "../../services/sign-in/sign-in";
import { notice } from "../../ui/content/card";
import { button } from "../../ui/controls/button";
import { textField } from "../../ui/controls/field";
import { tabs } from "../../ui/controls/tabs";
import { fitToWindow } from "../../ui/fit";
import { dismissModals } from "../../ui/overlays/modal";
import { sign } from "../../ui/signs";
import type { Sale } from "./figures/dates";
import type { ListName } from "./figures/lists";
import { type ReportRights, requestReportAccess } from "./gate";
import { printFinancialSummary } from "./print";
import { change, lock, onDraw, redraw, runReports, type Shown, state, unlock } from "./state";
import { rangeText } from "./texts";
import { expenseLines, expenses, readExpenses } from "./views/expenses";
import { openOrderModal } from "./views/order";
import { ordersTable } from "./views/orders";
import { openPayoutModal } from "./views/payouts";
import { summary } from "./views/summary";
import { noShows, unsentOrders } from "./views/unsold";
import "./reports.css";

const isFramed = parent !== window;
const STEP = 320;

const root = document.body.appendChild(document.createElement("div"));
// the shell scrolls it from outside
Object.assign(root, { id: "app-root", className: "reports-container" });
const page = root.appendChild(document.createElement("div"));
page.className = "reports";
fitToWindow(page);
askForFocus();

/** Counts how often the reports were opened or hidden: a PIN counts for the opening that asked for it. */
let openings = 0;

/** Locks the reports until somebody who may see them has entered a PIN, and then runs these days. */
async function openReports(days?: Partial<DayRange>): Promise<void> {
  const opening = hideReports();
  if (days) change({ days: { ...state.days, ...days } });
  const rights = await requestReportAccess();
  if (opening !== openings) return;
  if (!rights) {
    lock("Not allowed.");
    if (isFramed) sendMessage(parent, "reports:close", { reason: "not_allowed" });
    return;
  }
  unlock(rights);
  if (days || !state.run) await run();
}

function hideReports(): number {
  openings++;
  lock();
  dismissModals();
  return openings;
}

async function run(): Promise<void> {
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
    onDraw(() => render(state.rights ? reports(state.rights) : lockScreen(), page));
    // in the shell, nobody has asked for them yet
    if (!isFramed) void openReports(readDays(Object.fromEntries(new URLSearchParams(location.search))));
  },
});

/** Those that are written as a day. */
function readDays(given: { start?: string; end?: string }): Partial<DayRange> | undefined {
  const days = (["start", "end"] as const)
    .map((name) => [name, given[name]?.trim() ?? ""] as const)
    .filter(([, day]) => /^\d{4}-\d\d-\d\d$/.test(day) && !Number.isNaN(Date.parse(day)));
  return days.length > 0 ? Object.fromEntries(days) : undefined;
}

function lockScreen(): TemplateResult {
  return html`<main id="report-lock-screen" class="reports-locked">
    ${sign("lock")}
    <h1>Reports Locked</h1>
    <p>Enter employee PIN to access</p>
    ${button({ id: "reportPinRetryBtn", label: "Enter PIN", look: "main", large: true, onTap: () => void openReports() })}
    <p id="reportLockMsg" class="late" role="status">${state.lockMessage}</p>
  </main>`;
}

let isPrinting = false;

async function print(): Promise<void> {
  const { shown, rights } = state;
  isPrinting = true;
  redraw();
  await printFinancialSummary(shown, shown && rights?.isOwner ? expenseLines(shown) : []).finally(() => {
    isPrinting = false;
    redraw();
  });
}

function reports(rights: ReportRights): TemplateResult {
  const { days, shown, isRunning, failure } = state;
  const dateField = (name: string, label: string, key: keyof DayRange) =>
    textField({
      ...{ name, label, type: "date", value: days[key] },
      onInput: (day) => change({ days: { ...state.days, [key]: day } }),
    });
  return html`${isFramed ? nothing : header()}
    <section class="reports-filters">
      ${dateField("filterStart", "Start Date", "start")} ${dateField("filterEnd", "End Date", "end")}
      <div class="reports-branch">
        <small>Branch</small><output id="filterBranch">${getRestaurantContext().branch}</output>
      </div>
      ${button({ id: "runReportsBtn", label: isRunning ? "Running..." : "Run Reports", look: "main", busy: isRunning, onTap: run })}
      <h2>Financial Summary${shown ? html`<small>${rangeText(shown.run.days)}</small>` : nothing}</h2>
      ${button({ id: "printFinancialSummaryBtn", label: "Print Summary", sign: "printer", busy: isPrinting, onTap: print })}
    </section>
    ${failure ? notice("error", failure) : nothing}
    ${shown ? shown.run.missing.map((lack) => notice("warn", lack)) : nothing}
    ${shown ? figures(shown, rights) : html`<p class="ui-rows-note">${isRunning ? "Reading the orders…" : "No report yet. Choose the days, then Run Reports."}</p>`}`;
}

function header(): TemplateResult {
  const scroll = (top: number) => root.scrollBy({ top, behavior: "smooth" });
  return html`<header class="reports-head">
    <h1>Reports</h1>
    ${button({ id: "reportsScrollUpBtn", label: "▲", title: "Scroll up", onTap: () => scroll(-STEP) })}
    ${button({ id: "reportsScrollDownBtn", label: "▼", title: "Scroll down", onTap: () => scroll(STEP) })}
  </header>`;
}

const LISTS: Record<ListName, string> = {
  all: "All",
  paid: "Paid",
  cash: "Cash",
  card: "Card",
  v2_local_card: "V2 Local Card",
  unpaid: "Unpaid",
  edited: "Edited",
  deleted: "Deleted",
};

function figures(shown: Shown, rights: ReportRights): TemplateResult {
  const { run: read, report } = shown;
  const openOrder = (sale: Sale) =>
    openOrderModal(sale, { branch: read.branch, showsDeleted: rights.deleted, deleted: run });
  const names = (Object.keys(LISTS) as ListName[]).filter(
    (name) => (name !== "edited" || rights.edited) && (name !== "deleted" || rights.deleted),
  );
  return html`${guard([report], () => summary(report.figures, () => openPayoutModal(shown)))}
    ${rights.isOwner ? expenses(shown) : nothing}
    <section class="reports-orders">
      <header>
        <h2>Financial Orders</h2>
        ${tabs({
          label: "Orders",
          options: names.map((value) => ({ value, label: LISTS[value] })),
          chosen: state.list,
          onChoose: (list) => change({ list }),
        })}
      </header>
      <div id="financialOrdersTable">${ordersTable(shown, rights, openOrder)}</div>
    </section>
    ${guard([shown], () => [
      rights.noShow ? noShows(read) : nothing,
      rights.unsent ? unsentOrders(read, openOrder) : nothing,
    ])}`;
}
