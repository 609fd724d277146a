/*
 * Draws two sections of a report from the sales of a run: the orders marked as no-shows, and those
 * of the kind `never-sent`. Both leave out platform orders, add up the values and hand rows sorted
 * by `rowsOf` to the same kind of table. Each section has its own `worthOf` and `dateOf`: the
 * first serves both the sum and the Value column, the second both the sorting and the Date column,
 * so these agree. Without any no-shows the first section is still drawn, with zeros, while the
 * second is left out when empty.
 */
import { html, type TemplateResult } from "lit-html";
import { type Cents, readCents } from "../../../base/money";
import { firstText, textOf } from "../../../base/text";
import { getFullNumber } from "../../../services/orders/rules/numbers";
import { getOrderCreatedAtForDisplay } from "../../../services/orders/rules/sales/date";
import { card, figure } from "../../../ui/content/card";
import { table } from "../../../ui/content/table";
import { getOrderSentAtForDisplay, getOrderVoidedAtForDisplay, type Sale } from "../figures/dates";
import { getOrderSentModeLabel } from "../figures/statuses";
import type { Run } from "../run";
import { formatCurrency, formatReportDateOnly } from "../texts";
import { DASH, orderLink, sentText, timeText } from "./columns";

/** Orders that never became sales: nobody fetched them, or nobody sent them. */

/** The newest first. */
const rowsOf = (sales: readonly Sale[], timeOf: (sale: Sale) => number | undefined) => ({
  state: "loaded" as const,
  rows: sales.toSorted((one, other) => (timeOf(other) ?? 0) - (timeOf(one) ?? 0)),
});
const sumOf = (sales: readonly Sale[], worthOf: (sale: Sale) => Cents) =>
  sales.reduce((sum, sale) => sum + worthOf(sale), 0);

export function noShows({ sales, employees }: Run): TemplateResult {
  // What the percentage is measured against: hidden and never-sent orders count neither as missed
  // nor in the whole.
  const own = sales.filter(
    ({ kind, isPlatform }) => !isPlatform && kind !== "hidden" && kind !== "never-sent",
  );
  const missed = own.filter(isListedNoShow);
  // Without orders this is 0, as 0 / 0 would show "NaN%". With 3 missed of 40 it is 7.5, shown as
  // "7.50%".
  const share = own.length === 0 ? 0 : (missed.length / own.length) * 100;
  // An order whose total gives no amount is still counted and listed, but adds 0 to the value.
  const worthOf = ({ order }: Sale) => readCents(order.total) ?? 0;
  // The first time that is known counts. An order with none of the three is sorted as time 0,
  // behind the later ones.
  const dateOf = ({ order }: Sale) =>
    getOrderCreatedAtForDisplay(order) ??
    getOrderSentAtForDisplay(order) ??
    getOrderVoidedAtForDisplay(order);
  return html`<div id="noShowSection">
    ${card(
      "No-Show Orders",
      html`<div id="noShowStats" class="unsold-figures">
          ${figure("No-Show Count", String(missed.length))}
          ${figure("Total No-Show Value", formatCurrency(sumOf(missed, worthOf)))}
          ${figure("No-Show Percentage", `${share.toFixed(2)}%`)}
        </div>
        <div id="noShowTable">
          ${table<Sale>({
            label: "No-Show Orders",
            content: rowsOf(missed, dateOf),
            emptyText: "No No-Show orders found.",
            key: ({ order }) => order.id,
            columns: [
              {
                title: "Order",
                cell: ({ order }) => `#${getFullNumber(order)}`,
              },
              { title: "Value", number: true, cell: (sale) => formatCurrency(worthOf(sale)) },
              { title: "Date", cell: (sale) => formatReportDateOnly(dateOf(sale)) || DASH },
              { title: "Created", cell: ({ order }) => timeText(getOrderCreatedAtForDisplay(order)) },
              { title: "Sent", cell: sentText },
              { title: "Voided", cell: ({ order }) => timeText(getOrderVoidedAtForDisplay(order)) },
              { title: "By", cell: ({ order }) => whoVoided(order, employees) },
            ],
          })}
        </div>`,
    )}
  </div>`;
}

/** Fewer than those of the figures: reasons in other words are not listed here. */
function isListedNoShow({ order }: Sale): boolean {
  const status = firstText(order.orderStatus, order.status).toLowerCase();
  // The mark must be exactly `true`. Without it, both the status and the reason must fit: a
  // cancelled order with another reason, or with none, is not listed.
  return (
    order.noshow === true ||
    (status === "cancelled" && textOf(order.cancellationReason).toLowerCase() === "no-show")
  );
}

/** A till says by which account it was done, and beside it who has shown a PIN for that. */
function whoVoided({ noshowBy, cancelledBy }: Sale["order"], employees: Run["employees"]): string {
  // The account in `noshowBy` goes first if it is a known employee. Otherwise `cancelledBy` is
  // shown, or `noshowBy` as it stands where that is empty.
  return employees.get(textOf(noshowBy)) ?? employeeName(cancelledBy || noshowBy, employees);
}

/** Orders name an employee by the id, the name or an e-mail address. */
function employeeName(by: unknown, employees: Run["employees"]): string {
  const said = textOf(by);
  // Whoever is not in the map is shown by what the order says, an e-mail address only by the part
  // before the @.
  return said === "" ? DASH : (employees.get(said) ?? said.replace(/@.*/, ""));
}

/** As other programs may leave them: no screen of this one does, and an empty list would say that nobody forgets any. */
export function unsentOrders({ sales }: Run, openOrder: (sale: Sale) => void): TemplateResult | undefined {
  const unsent = sales.filter(({ kind, isPlatform }) => !isPlatform && kind === "never-sent");
  // From here on there is at least one row, so the table needs no text for an empty list.
  if (unsent.length === 0) return undefined;
  // `localTotal` steps in only where `total` gives no amount; a total of 0 is an amount and stays.
  const worthOf = ({ order }: Sale) => readCents(order.total) ?? readCents(order.localTotal) ?? 0;
  const dateOf = ({ order }: Sale) => getOrderCreatedAtForDisplay(order) ?? getOrderSentAtForDisplay(order);
  return html`<div id="unsentSection">
    ${card(
      "Unsent Orders",
      html`<div id="unsentStats" class="unsold-figures">
          ${figure("Unsent Count", String(unsent.length))}
          ${figure("Unsent Value", formatCurrency(sumOf(unsent, worthOf)))}
        </div>
        <div id="unsentTable">
          ${table<Sale>({
            label: "Unsent Orders",
            content: rowsOf(unsent, dateOf),
            emptyText: "",
            key: ({ order }) => order.id,
            columns: [
              {
                title: "Order",
                cell: (sale) => orderLink(sale.order, () => openOrder(sale)),
              },
              { title: "Value", number: true, cell: (sale) => formatCurrency(worthOf(sale)) },
              { title: "Date", cell: (sale) => formatReportDateOnly(dateOf(sale)) || DASH },
              { title: "Created", cell: ({ order }) => timeText(getOrderCreatedAtForDisplay(order)) },
              { title: "Sent", cell: sentText },
              { title: "Sent Via", cell: ({ order }) => getOrderSentModeLabel(order) || DASH },
            ],
          })}
        </div>`,
    )}
  </div>`;
}
