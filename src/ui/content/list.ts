/*
 * Draws records as rows of text with something at the end, or the note from `rowsNote` in their
 * place while they load, have failed or are none. The caller's `row` turns each record into what
 * is shown, and `key` ties it to its element across redraws, so keys must be unique. With `onTap`
 * the whole row becomes a button; `isChosen` is asked only then.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { type Rows, rowsNote } from "./rows";

interface ListRow {
  title: unknown;
  detail?: unknown;
  /** A badge or, where the row itself has no `onTap`, a button. */
  end?: unknown;
  amount?: string;
}

export function list<Row>(props: {
  label: string;
  content: Rows<Row>;
  emptyText: string;
  key: (row: Row) => unknown;
  row: (row: Row) => ListRow;
  onTap?: (row: Row) => void;
  isChosen?: (row: Row) => boolean;
}): TemplateResult {
  const { label, content, key, row, onTap, isChosen } = props;
  const note = rowsNote(content, props.emptyText);
  // Without a note the rows are loaded and not empty; the second test only tells the compiler so.
  if (note || content.state !== "loaded") return note!;
  return html`<ul class="ui-list" aria-label=${label}>
    ${repeat(content.rows, key, (record) => {
      const { title, detail, end, amount } = row(record);
      const inside = html`<span class="ui-row-text">
          <strong>${title}</strong>${detail ? html`<small>${detail}</small>` : nothing}
        </span>
        <span class="ui-row-end">${end}${amount ? html`<span class="ui-row-amount ui-number">${amount}</span>` : nothing}</span>`;
      if (!onTap) return html`<li class="ui-row">${inside}</li>`;
      const current = isChosen?.(record) ? "true" : nothing;
      return html`<li>
        <button type="button" class="ui-row" aria-current=${current} @click=${() => onTap(record)}>${inside}</button>
      </li>`;
    })}
  </ul>`;
}
