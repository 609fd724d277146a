/*
 * Draws the overlay for each state it can be in: loading, ready, or ready without costs. With
 * costs known, it has the expenses worked out twice, for the part of the day that is over and for
 * the whole day, and sets the two side by side. Without costs only the sales are listed, since a
 * profit would be made up. Nothing is kept here; whoever calls it passes the state in and redraws.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { type Cents, moneyText } from "../../../../base/money";
import { twoDigits } from "../../../../base/time";
import { type Costs, expensesOf } from "../../../../services/expenses/rules/costs";
import { notice } from "../../../../ui/content/card";
import { button } from "../../../../ui/controls/button";
import type { WorkingDay } from "./hours";
import type { NetFigures } from "./net";
import "./todays-net.css";

/**
 * The figures exist in the ready state only, so the state has to be checked before they are read.
 */
export type Shown =
  | { state: "loading" }
  | {
      state: "ready";
      figures: NetFigures;
      /** Without them nobody can say what is left. */
      costs: Costs | undefined;
      day: WorkingDay;
      /** The cloud has not told all that was paid today. */
      isPartial: boolean;
    };

export function netView(
  shown: Shown,
  { onRefresh, onDone }: { onRefresh: () => void; onDone: () => void },
): TemplateResult {
  return html`<div class="net">
    ${
      shown.state === "loading"
        ? html`<p class="net-loading" role="status"><span class="ui-spinner"></span>Loading…</p>`
        : html`${shown.isPartial ? notice("error", PARTIAL) : nothing}
          ${shown.costs ? result(shown.figures, shown.costs, shown.day) : failed(shown.figures)}`
    }
    <div class="ui-modal-actions">
      ${button({ label: "Refresh", onTap: onRefresh })} ${button({ label: "Done", look: "main", onTap: onDone })}
    </div>
  </div>`;
}

const PARTIAL =
  "The cloud does not answer, so some orders that were paid today may be missing here. Check the connection, then tap Refresh.";

/**
 * The sales do not depend on the costs, so they are still worth showing.
 */
function failed(figures: NetFigures) {
  return html`${notice(
    "error",
    "The restaurant's costs could not be read, so nobody can say what is left. Check the connection, then tap Refresh.",
  )}
  ${sales(figures)}`;
}

function result(figures: NetFigures, costs: Costs, day: WorkingDay) {
  const { salesBase, card, lostSubtotal, lostOrders } = figures;
  // The costs go by weekday, and the part scales that one day: 0.25 for a quarter of it, 1 for all
  // of it.
  const days = (part: number) => [{ weekday: day.weekday, part }];
  // These are the amounts that count: the net, the total and the loss of food all come from here.
  const now = expensesOf(costs, { days: days(day.part), salesBase, card, lost: lostSubtotal });
  // Used only for the "of … / day" notes on rent, labor and utilities. The lost dishes are left
  // out, as none of these notes shows them.
  const whole = expensesOf(costs, { days: days(1), salesBase, card });
  // For display only; the expenses use the exact part. With 180 of 720 minutes over it is 25, and
  // from 99.5% on it already reads 100.
  const percent = Math.round(day.part * 100);
  return html`<p class="net-hours">${hoursText(day, percent)}</p>
    <div class="net-hero ${now.net < 0 ? "loss" : ""}">
      Profit so far today<b class="ui-number">${amountText(now.net)}</b>
      <div class="net-bar"><i style="width: ${percent}%"></i></div>
      <small>${percent}% of working day complete</small>
    </div>
    ${sales(figures)}
    <h3>Expenses (pro-rated to ${percent}% of day)</h3>
    <ul class="net-cells">
      ${cell("Rent", now.rent, `of ${amountText(whole.rent)} / day`)}
      ${cell("Labor", now.labor, `of ${amountText(whole.labor)} / day`)}
      ${cell("Insurance + Utilities", now.utilities, `of ${amountText(whole.utilities)} / day`)}
      ${cell("Food + Clean + Packaging", now.food, "ratio of actual sales")}
      ${cell(
        `Merchant Fee (${costs.merchantFeePercent.toFixed(2)}%)`,
        now.cardFee,
        `of ${amountText(card)} card sales`,
      )}
    </ul>
    ${
      lostOrders > 0
        ? html`<div class="net-loss">
            <b>3rd-Party Cancellation Food Loss</b>
            <span>${lostOrders} cancelled OrderOut order${lostOrders === 1 ? "" : "s"} • ${amountText(lostSubtotal)} subtotal × ratio</span>
            <span class="ui-number">${amountText(now.foodLoss)}</span>
          </div>`
        : nothing
    }
    <p class="net-total">Total Expenses (so far)<span class="ui-number">${amountText(now.total)}</span></p>`;
}

/**
 * Shown with and without costs. What is not named here, the delivery figures among them, stays
 * together in the rest object.
 */
function sales({ subtotal, orders, salesBase, ...delivery }: NetFigures) {
  return html`<ul class="net-cells">
    ${cell("Subtotal (paid)", subtotal, `${orders} orders`)}
    ${cell("Delivery Subtotal (OrderOut)", delivery.deliverySubtotal, `${delivery.deliveryOrders} orders`)}
    ${cell("Delivery After 35% Deduction", delivery.deliveryAfterDeduction, "×0.65")}
    ${cell("Sales Base for Expenses", salesBase, "subtotal + delivery×0.65")}
  </ul>`;
}

function cell(label: string, cents: Cents, note: string) {
  // Amounts are rounded only here, at display, so sums are made from exact values. A result of
  // -0.4 cents rounds to minus zero, which amountText turns into a plain 0.
  return html`<li>${label}<b class="ui-number">${amountText(cents)}</b>${note}</li>`;
}

/** Shares of a day have fractions of a cent. */
const amountText = (cents: Cents) => moneyText(Math.round(cents) || 0);

function hoursText({ closed, opens, closes, elapsed, total, isUsual }: WorkingDay, percent: number): string {
  // Comes first because a closed day counts as fully elapsed, and its hours would read as if the
  // restaurant had been open.
  if (closed) return "Closed today (full-day expenses applied)";
  const open = `Open ${clockText(opens)}–${clockText(closes)}`;
  const passed = `Elapsed ${spanText(elapsed)} of ${spanText(total)} (${percent}%)`;
  return `${open} • ${passed}${isUsual ? " • using default 10:00–22:00" : ""}`;
}

function clockText(minutes: number): string {
  // The remainder by 24 keeps an hour count of 24 on the clock: 1440 minutes become 00:00, and
  // 1110 become 18:30.
  const parts = [Math.floor(minutes / 60) % 24, minutes % 60];
  return parts.map(twoDigits).join(":");
}

function spanText(minutes: number): string {
  // Full hours go without minutes: 150 becomes "2h 30m" and 480 becomes "8h".
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)}h${rest > 0 ? ` ${rest}m` : ""}`;
}
