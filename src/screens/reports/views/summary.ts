/*
 * Builds the section of summary figures as rows of cards, each with a label and a value that
 * `cardOf` takes from the same `Figures`. `row` makes one `dl` from a list of names and gives the
 * payout a card of its own, which works as a button and calls `openPayouts`. Nothing is kept
 * between calls.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { sign } from "../../../ui/signs";
import { cardOf, MONEY } from "../figures/cards";
import type { Figures } from "../figures/summary";

/** What the days have brought in. Each row ends in its result: what an owner looks for is the largest. */
export function summary(figures: Figures, openPayouts: () => void): TemplateResult {
  const row = (look: string, names: readonly (keyof Figures)[]) =>
    html`<dl class=${look}>${names.map((name) => (name === "payout" ? payoutCard() : card(name)))}</dl>`;
  const card = (name: keyof Figures) => {
    const { label, value, isDeduction } = cardOf(figures, name);
    return html`<div class=${isDeduction ? "less" : nothing}><dt>${label}</dt><dd class="ui-number">${value}</dd></div>`;
  };
  const payoutCard = () => {
    const { label, value } = cardOf(figures, "payout");
    // A `div` gets no click from the keyboard, whatever its role, so Enter and Space are taken
    // here; Space would otherwise scroll the page, too.
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Enter" && event.key !== " ") return;
      event.preventDefault();
      openPayouts();
    };
    return html`<div
      class="opens"
      data-action="payout-details"
      role="button"
      tabindex="0"
      aria-label="View payout details: ${value}"
      @click=${openPayouts}
      @keydown=${onKey}
    ><dt>${label}</dt><dd class="ui-number">${value}</dd>${sign("forward")}</div>`;
  };
  return html`<section id="financialKpis" class="figures">
    ${row("wide", ["subtotal", "tax", "grossSales"])} ${row("result key", ["netSales"])}
    ${row("result key", ["cashOnHand"])}
    ${row("", MONEY)}
    ${row("wide", ["deliverySubtotal", "deliveryAfterDeduction"])} ${row("result", ["salesBase"])}
  </section>`;
}
