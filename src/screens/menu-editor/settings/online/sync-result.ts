/*
 * Shows how an OrderOut sync went in one modal: the counters, the dishes without a match grouped
 * by category, and the names that occur twice. The result is turned into plain numbers and lists
 * once, before the modal opens, and the content draws only from those. A list that turns out empty
 * is left out, heading and note included.
 */
import { html, nothing } from "lit-html";
import { readNumber } from "../../../../base/money";
import { naturalOrder, textOf } from "../../../../base/text";
import { normalizeOrderOutUnmatchedEntries } from "../../../../services/channels/rules/order-out";
import type { OrderOutSync } from "../../../../services/cloud/rules/channel-functions";
import { button } from "../../../../ui/controls/button";
import { openModal } from "../../../../ui/overlays/modal";

/** Which dishes at OrderOut know ours, and which are spelled in another way. */
export function showOrderOutSyncResultModal(result: OrderOutSync): void {
  // The names on the left go by position, so both lists must keep the same order. A count that
  // cannot be read as a number shows as 0.
  const [matched, updated, unchanged, unmatched, total] = [
    result.matchedCount,
    result.updatedCount,
    result.unchangedCount,
    result.unmatchedCount,
    result.totalOrderOutItems,
  ].map((count) => readNumber(count) ?? 0) as [number, number, number, number, number];
  // These can be fewer than `unmatched`: with 50 unmatched and 20 listed, the heading says 50 and
  // the note below says "Showing 20 of 50".
  const dishes = normalizeOrderOutUnmatchedEntries(result.unmatchedSample, result.unmatchedByCategory);
  // Each category once, so that no dish is listed under two headings.
  const categories = [...new Set(dishes.map(({ category }) => category))].sort(naturalOrder);
  // Empty names go first, so the number in the heading equals the rows below it.
  const twice = (result.duplicateNameSamples ?? []).map(textOf).filter((name) => name !== "");
  // Goes by the count and not by the list: unmatched dishes give the warning title even when none
  // is named.
  const hasIssues = unmatched > 0 || twice.length > 0;
  const counter = (label: string, count: number, look: string) => html`<div class=${look}>
    <dt>${label}</dt><dd class="ui-number">${count}</dd>
  </div>`;

  const modal = openModal({
    title: hasIssues ? "⚠️ Sync completed with issues" : "✅ Sync completed successfully",
    name: "oo-sync-modal",
    // `modal` is read only when this runs, after `openModal` has returned it.
    onDismiss: () => modal.close(),
    content: () => html`<div class="sync-result">
      <dl>
        ${counter("Matched", matched, "setting-done")}${counter("Updated", updated, "sync-updated")}
        ${counter("Unchanged", unchanged, "")}${counter("Unmatched", unmatched, unmatched > 0 ? "setting-failed" : "")}
      </dl>
      <p>Total OrderOut items scanned: <b>${total}</b></p>
      ${
        dishes.length > 0
          ? html`<h3 class="setting-failed">Unmatched Items (${unmatched})</h3>
            <p class="setting-note">
              Grouped by OrderOut category — add matching items in the same category in your POS view:
            </p>
            <div class="sync-list" tabindex="0">
              ${categories.map((category) => {
                const listed = dishes.filter((dish) => dish.category === category);
                return html`<h4>${category} (${listed.length})</h4>
                  <ul>${listed.map(({ name }) => html`<li>${name}</li>`)}</ul>`;
              })}
            </div>
            ${
              dishes.length < unmatched
                ? html`<p class="setting-note">
                    Showing ${dishes.length} of ${unmatched} unmatched (increase limit in cloud function if needed).
                  </p>`
                : nothing
            }`
          : nothing
      }
      ${
        twice.length > 0
          ? html`<h3 class="setting-waiting">Duplicate Names (${twice.length})</h3>
            <p class="setting-note">These names appear more than once in your POS — only the first match was used:</p>
            <ul class="sync-list" tabindex="0">${twice.map((name) => html`<li>${name}</li>`)}</ul>`
          : nothing
      }
      ${button({ label: "Close", look: "main", large: true, onTap: () => modal.close() })}
    </div>`,
  });
}
