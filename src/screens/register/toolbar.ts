/*
 * Draws the bar above the orders: the filters, the fixed branch and the buttons for menu, drawer,
 * settings and logging out. Each drawing reads the filters from the shared state, and each control
 * sends back only its own field, which setFilters merges with the rest and follows with a redraw.
 * The toolbar itself keeps no choice.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { latePart } from "../../base/late-part";
import { getRestaurantContext } from "../../services/identity/context";
import { whyNoEdit } from "../../services/orders/rules/edits/why-no-edit";
import { button } from "../../ui/controls/button";
import { checkBox } from "../../ui/controls/choices";
import { sign } from "../../ui/signs";
import { openDrawer } from "./drawer";
import { openEditOrderModal } from "./edit/state";
import { showRegisterNotice } from "./notices";
import { DAYS, type Filters, getFilters, getShown, setFilters } from "./state";

/**
 * The keys are the values that go into the payment filter, the texts are for people. "all" must
 * stay, as the state starts with it.
 */
const PAYMENTS = {
  all: "All",
  cash: "Cash",
  card: "Card",
  mixed: "Cash and card",
  pay_later: "Pay later",
  pending: "Pending",
};

export function toolbar(logOut: () => Promise<void>): TemplateResult {
  const { days, payment, pendingCashOnly } = getFilters();
  const { branch } = getRestaurantContext();
  // The cast of the date's value holds because its options are made from the keys of DAYS.
  return html`<h1 id="branchName">${branch}</h1>
    ${pick("filterDateRange", "Date", DAYS, days, (value) => setFilters({ days: value as Filters["days"] }))}
    ${pick("filterPaymentType", "Payment", PAYMENTS, payment, (value) => setFilters({ payment: value }))}
    <div id="filterPendingCashOnly">
      ${checkBox({
        label: "Pending cash only",
        checked: pendingCashOnly,
        onChange: (checked) => setFilters({ pendingCashOnly: checked }),
      })}
    </div>
    <label class="register-pick fixed" title="The branch comes from the restaurant account.">
      <small>Branch</small><select id="branchSelect" disabled><option>${branch}</option></select>${sign("lock")}
    </label>
    ${button({ id: "btnZel", label: "Zel", sign: "plate", look: "quiet", title: "Open the order in the menu", onTap: openInMenu })}
    ${button({ id: "registerCashDrawerBtn", label: "Cash Drawer", sign: "drawer", look: "quiet", onTap: () => void openDrawer() })}
    ${button({ id: "registerSettingsBtn", label: "Settings", sign: "gear", look: "quiet", onTap: () => void openSettings() })}
    ${button({ id: "logout-btn", label: "Log out", sign: "leave", look: "quiet", onTap: () => void logOut() })}`;
}

/** The order beside the list, as its own Edit does. */
function openInMenu(): void {
  // With no order shown, the empty object lets ticket be undefined instead of failing.
  const { ticket } = getShown() ?? {};
  // Holds the reason against editing, if there is one. A missing ticket is such a reason too, so a
  // notice appears instead of the editor.
  const locked = ticket ? whyNoEdit(ticket) : "Select an order first.";
  if (locked) showRegisterNotice(locked);
  else if (ticket) openEditOrderModal(ticket);
}

/**
 * Imported on demand, so the settings and the printing views they need do not have to load with
 * the toolbar.
 */
export const loadSettings = latePart(() => import("./settings"));

async function openSettings(): Promise<void> {
  (await loadSettings()).openRegisterSettingsModal();
}

/**
 * The options appear in the order in which their table is written. The value goes through live
 * because a choice changes the select without lit-html knowing: compared with the last drawn value
 * alone, a needed reset could be skipped.
 */
function pick(
  id: string,
  label: string,
  options: Record<string, string>,
  value: string,
  choose: (value: string) => void,
): TemplateResult {
  const change = (event: Event) => choose((event.target as HTMLSelectElement).value);
  return html`<label class="register-pick">
    <small>${label}</small>
    <select id=${id} .value=${live(value)} @change=${change}>
      ${Object.entries(options).map(([key, text]) => html`<option value=${key}>${text}</option>`)}
    </select>
    ${sign("down")}
  </label>`;
}
