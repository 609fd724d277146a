/*
 * Draws records as a table whose columns say how to fill their own cells, or the note from
 * `rowsNote` while there are no rows to show. Rows appear in the order they are given: a tap on a
 * sortable heading only calls `onSort`, and the caller has to come back with sorted rows and a new
 * `sorted`.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { sign } from "../signs";
import { type Rows, rowsNote } from "./rows";

export interface Column<Row> {
  title: string;
  cell: (row: Row) => unknown;
  /** Amounts and counts stand at the right, digit under digit. */
  number?: boolean;
  /** Under the last row. */
  total?: unknown;
  /**
   * Only announced through `aria-sort`; it moves no rows.
   */
  sorted?: "ascending" | "descending" | undefined;
  onSort?: () => void;
}

export function table<Row>(props: {
  label: string;
  columns: readonly Column<Row>[];
  content: Rows<Row>;
  emptyText: string;
  /**
   * Must differ from row to row, as `repeat` uses it to match rows with their elements when the
   * order changes.
   */
  key: (row: Row) => unknown;
}): TemplateResult {
  const { label, columns, content } = props;
  const note = rowsNote(content, props.emptyText);
  if (note || content.state !== "loaded") return note!;
  // Used for heading, body and total alike, so that a number column lines up from top to bottom.
  // `nothing` leaves the class attribute out.
  const place = (column: Column<Row>) => (column.number ? "ui-table-number ui-number" : nothing);
  // One column with a total is enough for the footer; the others get an empty cell there. A total
  // of 0 counts, as the test is against undefined.
  return html`<div class="ui-table-frame" tabindex="0" role="region" aria-label=${label}>
    <table class="ui-table">
      <thead>
        <tr>
          ${columns.map(
            (column) => html`<th scope="col" class=${place(column)} aria-sort=${column.sorted ?? nothing}>
              ${
                column.onSort
                  ? html`<button type="button" class="ui-table-sort" @click=${column.onSort}>
                      ${column.title}${sign("down")}
                    </button>`
                  : column.title
              }
            </th>`,
          )}
        </tr>
      </thead>
      <tbody>
        ${repeat(
          content.rows,
          props.key,
          (row) => html`<tr>
            ${columns.map((column) => html`<td class=${place(column)}>${column.cell(row)}</td>`)}
          </tr>`,
        )}
      </tbody>
      ${
        columns.some((column) => column.total !== undefined)
          ? html`<tfoot>
              <tr>${columns.map((column) => html`<td class=${place(column)}>${column.total}</td>`)}</tr>
            </tfoot>`
          : nothing
      }
    </table>
  </div>`;
}
