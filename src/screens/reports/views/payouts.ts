/*
 * Opens a modal with the payouts of the run shown: their count, their total and a numbered row for
 * each. The rows and the count come from the run, the total from the report's figures, so both
 * must belong to the same Shown.
 */
import { html, nothing } from "lit-html";
import { centsOf } from "../../../base/money";
import { textOf } from "../../../base/text";
import { readTime } from "../../../base/time";
import { openModal } from "../../../ui/overlays/modal";
import type { Payout } from "../figures/summary";
import type { Shown } from "../state";
import { formatCurrency, momentText, rangeText } from "../texts";

/** The cash that was taken out of the drawer, one by one. */
export function openPayoutModal({ run, report }: Shown): void {
  const { payouts } = run;
  const modal = openModal({
    name: "payoutModal",
    title: "Payouts",
    subtitle: `Range: ${rangeText(run.days)}`,
    size: "medium",
    // Looked up when the modal is dismissed; by then `modal` has been assigned.
    onDismiss: () => modal.close(),
    content: () => html`<div id="payoutModalBody" class="report-payouts">
      ${run.missing.map((lack) => html`<p class="late">${lack}</p>`)}
      <p>
        <span class="ui-badge ui-badge-off">Count: ${payouts.length}</span>
        <span class="ui-badge ui-badge-off">Total: ${formatCurrency(report.figures.payout)}</span>
      </p>
      ${payouts.length === 0 ? html`<p class="ui-rows-note">No payouts in range.</p>` : nothing}
      <ol>${payouts.map(payoutRow)}</ol>
    </div>`,
  });
}

/**
 * `place` starts at 0, so the first row is number 1.
 */
function payoutRow({ amount, note, createdBy, createdAt, updatedAt }: Payout, place: number) {
  const by = textOf(createdBy);
  // The creation time goes first, and the last update stands in for it if it can't be read. Empty
  // parts are filtered out below.
  const details = [momentText(readTime(createdAt) ?? readTime(updatedAt)), by && `By: ${by}`];
  return html`<li>
    <b class="ui-number">${place + 1}. ${formatCurrency(centsOf(amount))}</b>
    <span>${textOf(note) ? `Note: ${textOf(note)}` : "No note"}</span>
    <small>${details.filter(Boolean).join(" • ")}</small>
  </li>`;
}
