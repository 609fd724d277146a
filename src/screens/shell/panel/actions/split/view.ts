/*
 * Draws the tickets of a division with their lines and totals, and turns taps into calls to its
 * owner. It keeps no state: the division, the error and the waiting come in as props, and a tap
 * changes the picture only once the owner draws again. Ticket numbers and line ids are written
 * into data attributes, from which the one click handler reads them back.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import { moneyText } from "../../../../../base/money";
import { ticketLetter, ticketTotals } from "../../../../../services/orders/rules/billing/split";
import type { OrderLine } from "../../../../../services/orders/rules/items/line";
import { lineTexts } from "../../../../../services/orders/rules/items/line-texts";
import type { OrderDoc } from "../../../../../services/orders/rules/order-document";
import { button } from "../../../../../ui/controls/button";
import { sign } from "../../../../../ui/signs";
import type { BillDialogState } from "../bill-dialog";
import type { Division } from "./division";
import "./split.css";

/**
 * Ticket numbers are positions in the division's list, starting at 0.
 */
interface SplitProps extends BillDialogState {
  order: OrderDoc;
  division: Division;
  onLine: (ticket: number, lineId: string) => void;
  onTicket: (ticket: number) => void;
  onAdd: () => void;
}

/** The tickets side by side. With a line in hand, what a tap on a ticket would fill is blue. */
export function splitView(props: SplitProps): TemplateResult {
  const { division, error, isWaiting } = props;
  // Worked out for all tickets together and then matched by position, so there has to be one total
  // for each ticket.
  const totals = ticketTotals(props.order, division.tickets);
  // One listener serves every ticket and line, also those added later. The tap may land on a text
  // or sign inside a button, so the search goes upwards from there.
  const tap = (event: Event) => {
    const target = event.target as Element;
    // Ticket A is number 0, so a tap outside the tickets has to become NaN to be told apart from
    // it.
    const ticket = Number(target.closest<HTMLElement>(".split-ticket")?.dataset.ticket ?? Number.NaN);
    const lineId = target.closest<HTMLElement>(".split-line")?.dataset.line;
    // A line lies inside a ticket and would match both, so it is asked about before the ticket.
    if (target.closest(".split-add")) props.onAdd();
    else if (lineId !== undefined) props.onLine(ticket, lineId);
    else if (!Number.isNaN(ticket)) props.onTicket(ticket);
  };
  return html`<div class="split">
    <div class="split-tickets" id="splitBoxesHost" @click=${tap}>
      ${division.tickets.map((lines, at) => ticketBox(division, { lines, at, total: totals[at]! }))}
      <button type="button" class="split-add">${sign("plus")}Add</button>
    </div>
    <footer>
      <p class="split-note">
        <span id="splitError" class="split-error" role="alert">${error}</span>
        ${error ? nothing : "Tap a dish, then the ticket on which it belongs."}
      </p>
      ${button({ label: "Cancel", onTap: props.onCancel })}
      ${button({ label: "Split", look: "main", busy: isWaiting, onTap: props.onConfirm })}
    </footer>
  </div>`;
}

/**
 * Rows are keyed by line id, so they keep their elements when others come or go. The guard draws a
 * row again only if its line object or its being in hand has changed. A change to a line must
 * therefore make a new object, as a move between tickets does, or the old quantity would stay on
 * screen.
 */
function ticketBox(
  { selected, active }: Division,
  { lines, at, total }: { lines: readonly OrderLine[]; at: number; total: number },
): TemplateResult {
  // The ticket that the line in hand lies on does not offer itself, since a tap there moves
  // nothing.
  const takes = selected !== undefined && selected.ticket !== at;
  // The first ticket is never marked as active, even after it was tapped.
  const looks = ["split-ticket", at === active && at > 0 ? "active" : "", takes ? "takes" : ""];
  const letter = ticketLetter(at);
  return html`<section class=${looks.join(" ")} data-ticket=${at} aria-label="Ticket ${letter}">
    <button type="button" class="split-head">
      <strong>Ticket ${letter}</strong><span class="split-count ui-number">${lines.length}</span>
      <b class="ui-number">${moneyText(total)}</b>
    </button>
    <div class="split-lines">
      ${repeat(
        lines,
        ({ lineId }) => lineId,
        (line) => {
          const isInHand = selected?.ticket === at && selected.lineId === line.lineId;
          return guard([line, isInHand], () => lineRow(line, isInHand));
        },
      )}
      ${lines.length === 0 ? html`<p class="split-empty">—</p>` : nothing}
      ${takes ? html`<div class="split-free">${sign("into")}</div>` : nothing}
    </div>
  </section>`;
}

function lineRow(line: OrderLine, isInHand: boolean): TemplateResult {
  // The first text is the dish, with the line's own name if there is none; the others follow as
  // separate spans.
  const [name, ...others] = lineTexts(line);
  return html`<button
    type="button"
    class="split-line ${line.quantity > 1 ? "many" : ""}"
    data-line=${line.lineId}
    aria-pressed=${isInHand ? "true" : "false"}
  >
    <i>×${line.quantity}</i><b>${name?.text ?? line.name}</b>${others.map(({ text }) => html`<span>${text}</span>`)}
  </button>`;
}
