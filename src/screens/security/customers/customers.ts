/*
 * Shows a window of the customers found in up to 600 orders of the branch, to be searched, sorted
 * and read anew. `openCustomers` reads the orders through `scanOrders` unless a scan of the
 * current branch is kept, which it then shows at once. `scan`, `search` and `sort` belong to the
 * module and outlast the window, while `isLoading` and `failure` belong to one opening. Each
 * change sets this state first and then calls `modal.redraw()`, and `findRows` turns the state
 * into what the table shows.
 */
import { limit, orderBy, query } from "firebase/firestore";
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { messageOf } from "../../../base/text";
import { MINUTE, SECOND } from "../../../base/time";
import { branchCollection } from "../../../services/cloud/branch";
import { getRestaurantContext } from "../../../services/identity/context";
import { type Rows, rowsNote } from "../../../ui/content/rows";
import { button } from "../../../ui/controls/button";
import { textField } from "../../../ui/controls/field";
import { showMessage } from "../../../ui/overlays/dialog";
import { openModal } from "../../../ui/overlays/modal";
import { readOrdered } from "../cloud";
import { dollars } from "../texts";
import { openCustomerOrders } from "./orders";
import { type CustomerSort, type CustomerSummary, findCustomers, summarizeCustomers } from "./summary";

/** The customers of the latest orders. They are read once; searching and sorting reads nothing. */

interface Scan {
  /**
   * Where the orders were read; a scan of another branch is not used again.
   */
  branch: string;
  rows: CustomerSummary[];
  /** How many orders were read. */
  scannedSize: number;
  fetchedAt: number;
}

/**
 * Undefined before the first load has ended, and again after a failed one.
 */
let scan: Scan | undefined;
let search = "";
let sort: CustomerSort = { key: "paid", direction: "desc" };

const COLUMNS: { key: CustomerSort["key"]; title: string; sortedBy: string }[] = [
  { key: "name", title: "Customer", sortedBy: "name" },
  { key: "orders", title: "Orders", sortedBy: "orders" },
  { key: "tickets", title: "Tickets", sortedBy: "tickets" },
  { key: "paid", title: "Paid", sortedBy: "paid" },
  { key: "cancelled", title: "Cancel Orders", sortedBy: "cancel orders" },
];

export async function openCustomers(): Promise<void> {
  // Without a scan the left side is undefined, so one comparison covers the first opening and a
  // change of branch. The age plays no part: an old scan stays until Refresh.
  let isLoading = scan?.branch !== getRestaurantContext().branch;
  let failure = "";

  async function load(): Promise<void> {
    isLoading = true;
    modal.redraw();
    try {
      scan = await scanOrders();
    } catch (error) {
      // `findRows` knows a failure by the missing scan, so a failed refresh gives up the earlier
      // rows, too.
      scan = undefined;
      failure = messageOf(error);
    }
    isLoading = false;
    modal.redraw();
  }

  async function refresh(): Promise<void> {
    await load();
    // `load` catches its errors, so the missing scan tells of the failure. Only Refresh adds a
    // dialog; the first load and the retry leave it at the message in the table.
    if (!scan) await showMessage(failure);
  }

  const find = (text: string) => {
    search = text;
    modal.redraw();
  };

  const sortBy = (key: CustomerSort["key"]) => {
    // Another column starts from the top, the same one turns round: from paid "desc" a tap on Paid
    // gives "asc", and one on Customer gives name "desc", from Z to A.
    const isReversed = sort.key === key && sort.direction === "desc";
    sort = { key, direction: isReversed ? "asc" : "desc" };
    modal.redraw();
  };

  function findRows(): Rows<CustomerSummary> {
    // This goes first, since the earlier scan is still there during a refresh and its rows would
    // pass for the new ones.
    if (isLoading) return { state: "loading" };
    if (!scan) return { state: "failed", message: `Failed to load: ${failure}`, retry: load };
    return { state: "loaded", rows: findCustomers(scan.rows, search, sort) };
  }

  const modal = openModal({
    title: "Customers",
    size: "large",
    onDismiss: () => modal.close(),
    content() {
      const rows = findRows();
      return html`<div class="security-bar">
          ${textField({ label: "Search", name: SEARCH, type: "search", placeholder: "Search name/phone", value: search, onInput: find })}
          ${button({ label: "Refresh", sign: "refresh", busy: isLoading, onTap: refresh })}
        </div>
        <p class="security-status" role="status">${statusText(rows)}</p>
        ${customerTable(rows, sortBy)}`;
    },
  });
  // `load` redraws the modal, so it can only run once `modal` is set.
  if (isLoading) await load();
  if (scan) document.getElementById(SEARCH)?.focus();
}

const SEARCH = "customersSearch";

async function scanOrders(): Promise<Scan> {
  const { branch } = getRestaurantContext();
  const orders = branchCollection("orders");
  const latest = query(orders, orderBy("createdAt", "desc"), limit(600));
  // The second query has no order, so its 600 need not be the latest. The first passes over orders
  // without `createdAt`, as Firestore does when it sorts by a field.
  const found = await readOrdered(latest, query(orders, limit(600)));
  return { branch, rows: summarizeCustomers(found), scannedSize: found.length, fetchedAt: Date.now() };
}

function statusText(rows: Rows<CustomerSummary>): string {
  if (rows.state === "loading") return "Loading…";
  if (rows.state === "failed" || !scan) return "Error loading customers";
  // The `!` holds because each sort key has its column in `COLUMNS`; a new key needs one, too.
  const { sortedBy } = COLUMNS.find(({ key }) => key === sort.key)!;
  // Whole units, rounded down: 59,900 ms reads "59s" and 125,000 ms "2m". If the clock was set
  // back since, the age is 0 and not negative.
  const age = Math.max(0, Date.now() - scan.fetchedAt);
  return [
    `Showing ${rows.rows.length} customers`,
    `Recent orders scanned: ${scan.scannedSize}`,
    `Branch ${scan.branch}`,
    `Sorted by ${sortedBy} (${sort.direction === "asc" ? "low to high" : "high to low"})`,
    `Cached ${age < MINUTE ? `${Math.floor(age / SECOND)}s` : `${Math.floor(age / MINUTE)}m`} ago — click Refresh for latest`,
  ].join(" • ");
}

function customerTable(
  content: Rows<CustomerSummary>,
  sortBy: (key: CustomerSort["key"]) => void,
): TemplateResult {
  if (content.state !== "loaded") return rowsNote(content, "")!;
  return html`<div class="security-rows" tabindex="-1">
    <table class="ui-table customers">
      <thead>
        <tr>
          ${COLUMNS.map((column) => columnHead(column, sortBy))}
        </tr>
      </thead>
      <tbody>${repeat(content.rows, (customer) => customer.phoneNormalized, customerRow)}</tbody>
    </table>
    ${rowsNote(content, "No customers found.")}
  </div>`;
}

const SORTED = { asc: ["ascending", "↑"], desc: ["descending", "↓"] };

function columnHead(
  { key, title }: (typeof COLUMNS)[number],
  sortBy: (key: CustomerSort["key"]) => void,
): TemplateResult {
  // `nothing` leaves `aria-sort` out, so that only the column in use is announced as sorted.
  const [order, mark] =
    sort.key === key ? SORTED[sort.direction] : [nothing, html`<span class="customers-unsorted">⇅</span>`];
  return html`<th scope="col" class=${key === "name" ? "" : "ui-table-number"} aria-sort=${order}>
    <button type="button" class="ui-table-sort" @click=${() => sortBy(key)}>${title} ${mark}</button>
  </th>`;
}

/** A tap anywhere in the row opens the orders; the name is the button for the keyboard. */
function customerRow(customer: CustomerSummary) {
  const { name, phone, ordersCount, ticketsCount, totalPaid, cancelOrdersCount } = customer;
  // The button has no handler of its own: its click, from the keyboard as well, rises to the row.
  // A second handler there would open the orders twice.
  return html`<tr title="Click to view all orders" @click=${() => openCustomerOrders(customer)}>
    <td><button type="button" class="customers-name"><strong>${name || "Unknown"}</strong><small>${phone}</small></button></td>
    <td class="ui-table-number ui-number">${ordersCount} Orders</td>
    <td class="ui-table-number ui-number">${ticketsCount} Tickets</td>
    <td class="ui-table-number ui-number">${dollars(totalPaid)} Paid</td>
    <td class="ui-table-number ui-number ${cancelOrdersCount > 0 ? "security-warning" : ""}">${cancelOrdersCount} Cancel Orders</td>
  </tr>`;
}
