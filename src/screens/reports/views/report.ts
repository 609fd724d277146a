/*
 * Draws the whole report page from the shared state: day fields, run and print buttons, notices,
 * figures, expenses and the table of orders. Input goes back through `change`, or through `run`
 * from the caller, and the page is drawn anew from there. The rights decide which tabs and
 * sections appear. The parts that are costly and seldom change are guarded, so a redraw for a
 * keystroke or a scroll skips them.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import type { DayRange } from "../../../services/frames/messages";
import { getRestaurantContext } from "../../../services/identity/context";
import { notice } from "../../../ui/content/card";
import { button } from "../../../ui/controls/button";
import { textField } from "../../../ui/controls/field";
import { scrollButton } from "../../../ui/controls/scroll-button";
import { tabs } from "../../../ui/controls/tabs";
import { ignoreSecondTap } from "../../../ui/overlays/second-tap";
import type { Sale } from "../figures/dates";
import type { ListName } from "../figures/lists";
import type { ReportRights } from "../gate";
import { hasWayBack, leaveReports } from "../leave";
import { printFinancialSummary } from "../print";
import { type Run, rangeOf } from "../run";
import { change, redraw, type Shown, state, stopReports } from "../state";
import { momentText, rangeText } from "../texts";
import { expenseLines, expenses } from "./expenses";
import { openOrderModal } from "./order";
import { choose, ordersTable } from "./orders";
import { openPayoutModal } from "./payouts";
import { summary } from "./summary";
import { noShows, unsentOrders } from "./unsold";
import "../reports.css";

/** How far the buttons of the heading scroll. */
const STEP = 320;

/**
 * Kept outside the shared state, so a change of it needs its own redraw.
 */
let isPrinting = false;

async function print(): Promise<void> {
  // Taken once at the start, so the figures and the expense lines on paper come from the same run,
  // even if another one ends meanwhile.
  const { shown, rights } = state;
  isPrinting = true;
  // the printer may be done before it comes
  ignoreSecondTap();
  redraw();
  // Expense lines go along for an owner with a report on screen, otherwise an empty list does.
  // `finally` frees the button after a failed print too, and the failure still reaches the caller.
  await printFinancialSummary(shown, shown && rights?.isOwner ? expenseLines(shown) : []).finally(() => {
    isPrinting = false;
    redraw();
  });
}

/** All that somebody sees who may see the reports. `run` reads the days that the fields say. */
export function reportView(rights: ReportRights, run: () => void): TemplateResult {
  const { days, shown, isRunning, percent, failure } = state;
  const dateField = (name: string, label: string, key: keyof DayRange) =>
    textField({
      name,
      label,
      type: "date",
      value: days[key],
      // Reads the days from the state at the moment of typing, not from the last draw. Otherwise a
      // change of one field could bring back an older value of the other.
      onInput: (day) => change({ days: { ...state.days, [key]: day } }),
    });
  // The heading is drawn when the page stands by itself; inside a frame `parent` is another
  // window. Stop and the percentage appear as long as there is a percentage. After a failure the
  // earlier figures stay, and the notice says when they were read.
  return html`${parent === window ? header() : nothing}
    <section class="reports-filters">
      ${dateField("filterStart", "Start Date", "start")} ${dateField("filterEnd", "End Date", "end")}
      <div class="reports-branch">
        <small>Branch</small><output id="filterBranch">${getRestaurantContext().branch}</output>
      </div>
      <div class="reports-run">
        ${button({ id: "runReportsBtn", label: isRunning ? "Running..." : "Run Reports", look: "main", busy: isRunning, onTap: run })}
        ${percent === undefined ? nothing : button({ id: "stopReportsBtn", label: "Stop", onTap: stopReports })}
        ${percent === undefined ? nothing : html`<output class="ui-number">${percent} %</output>`}
      </div>
      <h2>Financial Summary${shown ? html`<small>${rangeText(shown.run.days)}${asOfText(shown.run)}</small>` : nothing}</h2>
      ${button({ id: "printFinancialSummaryBtn", label: "Print Summary", sign: "printer", busy: isPrinting, onTap: print })}
    </section>
    ${failure ? notice("error", `${failure}${shown ? ` These figures are from ${momentText(shown.run.readAt)}.` : ""}`) : nothing}
    ${shown ? shown.run.missing.map((lack) => notice("warn", lack)) : nothing}
    ${shown ? figures(shown, rights, run) : html`<p class="ui-rows-note">${isRunning ? "Reading the orders…" : "No report yet. Choose the days, then Run Reports."}</p>`}`;
}

/** Reports that stay open lack what was sold since, unless their days were over. */
function asOfText({ days, readAt }: Run): string {
  // Compares the moment of reading with the end of the last day. Today's orders read at 14:00 get
  // the "as of" text; yesterday's read today get none.
  return readAt < rangeOf(days).end ? ` as of ${momentText(readAt)}` : "";
}

function header(): TemplateResult {
  // Looks for the container at each tap, and does nothing if it is not in the page.
  const scroll = (top: number) =>
    document.querySelector(".reports-container")?.scrollBy({ top, behavior: "smooth" });
  return html`<header class="reports-head">
    ${hasWayBack ? button({ label: "Back", sign: "back", onTap: leaveReports }) : nothing}
    <h1>Reports</h1>
    ${scrollButton("up", () => scroll(-STEP), { id: "reportsScrollUpBtn" })}
    ${scrollButton("down", () => scroll(STEP), { id: "reportsScrollDownBtn" })}
  </header>`;
}

/**
 * The order here is the order of the tabs. The type asks for an entry for each list name, so a new
 * list does not compile without its label and id.
 */
const LISTS: Record<ListName, { label: string; id: string }> = {
  all: { label: "All", id: "filterAllBtn" },
  paid: { label: "Paid", id: "filterPaidBtn" },
  cash: { label: "Cash", id: "filterCashBtn" },
  card: { label: "Card", id: "filterCardBtn" },
  v2_local_card: { label: "V2 Local Card", id: "filterV2LocalCardBtn" },
  unpaid: { label: "Unpaid", id: "filterUnpaidBtn" },
  edited: { label: "Edited", id: "filterEditedBtn" },
  deleted: { label: "Deleted", id: "filterDeletedBtn" },
};

function figures(shown: Shown, rights: ReportRights, run: () => void): TemplateResult {
  const { run: read, report } = shown;
  // The branch is the one the run was read for. After a deletion `run` reads the days again, so
  // that the order leaves the figures as well as the list.
  const openOrder = (sale: Sale) =>
    openOrderModal(sale, { branch: read.branch, showsDeleted: rights.deleted, deleted: run });
  // The lists of edited and deleted orders have a right each; the others are there for whoever
  // sees the reports.
  const names = (Object.keys(LISTS) as ListName[]).filter(
    (name) => (name !== "edited" || rights.edited) && (name !== "deleted" || rights.deleted),
  );
  // The summary is drawn again when `report` is another object, and the last sections when `shown`
  // is. Changing either in place would leave old figures on the page. The expenses and the table
  // stand outside the guards because they also depend on state of their own, such as typed text
  // and scrolling.
  return html`${guard([report], () => summary(report.figures, () => openPayoutModal(shown)))}
    ${rights.isOwner ? expenses(shown) : nothing}
    <section class="reports-orders">
      <header>
        <h2>Financial Orders</h2>
        ${tabs({
          label: "Orders",
          options: names.map((value) => ({ value, ...LISTS[value] })),
          chosen: state.list,
          onChoose: (list) => choose({ list }),
        })}
      </header>
      <div id="financialOrdersTable">${ordersTable(shown, rights, openOrder)}</div>
    </section>
    ${guard([shown], () => [
      rights.noShow ? noShows(read) : nothing,
      rights.unsent ? unsentOrders(read, openOrder) : nothing,
    ])}`;
}
