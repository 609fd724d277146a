import { html, noChange, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { boxOf } from "../../../ui/box";
import { shareOfFullSize } from "../../../ui/fit";
import "../../../ui/content/rows.css";
import type { Sale } from "../figures/dates";
import { amountsIn } from "../figures/lists";
import { COLUMN_KEYS, COLUMNS, type ColumnKey } from "../figures/sorting";
import { flagsOf } from "../figures/statuses";
import type { ReportRights } from "../gate";
import { change, redraw, type Shown, state } from "../state";
import { CELLS, type RowOrder } from "./columns";

/** The orders behind the figures. A month has thousands, so only the rows in sight are in the page. */

/** As high as the styles make them. */
const ROW = 56;
/** Drawn beyond what is seen, for a finger that scrolls fast. */
const SPARE = 3;

let first = 0;
/** Until somebody scrolls: the table takes three quarters of the window, the first row for its heading. */
let inSight = Math.ceil((0.75 * innerHeight) / (shareOfFullSize() * ROW)) - 1;
/** So many of the rows are drawn anew; those below them stay as they are for a moment. */
let drawn = Number.POSITIVE_INFINITY;

export function ordersTable(
  { report, orders }: Shown,
  rights: ReportRights,
  openOrder: (sale: Sale) => void,
): TemplateResult {
  const count = report.lists[state.list].length;
  if (count === 0) return html`<p class="ui-rows-note">No financial orders in range.</p>`;
  // a table that comes anew stands at its top, wherever the last one was scrolled to
  if (!document.querySelector(".orders-frame")) first = 0;
  const columns = COLUMN_KEYS.filter((key) => rights.timestamps || !CELLS[key].isTime);
  const from = Math.max(0, Math.min(first, count - inSight) - SPARE);
  const to = Math.min(count, first + inSight + SPARE);
  const gap = (rows: number) =>
    rows > 0
      ? html`<tr class="orders-gap" aria-hidden="true" style="height: ${rows * ROW}px"><td colspan=${columns.length}></td></tr>`
      : nothing;
  const rowOrder = (sale: Sale): RowOrder => ({
    sale,
    amounts: amountsIn(state.list, sale, report.older),
    flags: flagsOf(sale, rights.edited, report.older.isShownEmpty(sale)),
    open: () => openOrder(sale),
  });
  const sort = (key: ColumnKey) => {
    const { sort } = state;
    choose({ sort: { key, isDescending: sort.key === key && !sort.isDescending } });
  };
  return html`<div class="orders-frame" tabindex="0" role="region" aria-label="Financial Orders" @scroll=${follow}>
    <table
      class="orders ${rights.timestamps ? "with-times" : ""}"
      role="table"
      aria-rowcount=${count + 1}
    >
      <thead role="rowgroup">
        <tr role="row">${columns.map((key) => heading(key, () => sort(key)))}</tr>
      </thead>
      <tbody role="rowgroup">
        ${gap(from)}
        ${repeat(
          orders.rows(state.list, state.sort, from, to),
          // by place: a row that is being tapped stays the same one while the list scrolls
          (_, index) => from + index,
          (sale, index) => (index < drawn ? row(columns, rowOrder(sale)) : noChange),
        )}
        ${gap(count - to)}
      </tbody>
    </table>
  </div>`;
}

/** Other orders, or another order of them, are read from the top. */
export function choose(next: Partial<Pick<typeof state, "list" | "sort">>): void {
  first = 0;
  const frame = document.querySelector(".orders-frame");
  if (frame) frame.scrollTop = 0;
  // in one frame they would take longer than a frame has: the lower ones in sight follow in the next, the rest in a moment
  const seen = rowsInWindow();
  const draw = (rows: number) => {
    // a window that is drawn late hears of both at once, in any order
    drawn = Math.max(drawn, rows);
    redraw();
  };
  drawn = Math.floor(seen / 2);
  change(next);
  requestAnimationFrame(() => draw(seen));
  setTimeout(() => draw(Number.POSITIVE_INFINITY), 100);
}

/** The table often reaches below the window. Its heading, which stays in place, is as high as a row. */
function rowsInWindow(): number {
  const heading = document.querySelector(".orders th");
  const { height, bottom } = heading ? boxOf(heading) : new DOMRect();
  return height === 0 ? Number.POSITIVE_INFINITY : Math.max(1, Math.ceil((innerHeight - bottom) / height));
}

function follow({ currentTarget }: Event): void {
  const frame = currentTarget as HTMLElement;
  frame.classList.toggle("at-end", frame.scrollLeft + frame.clientWidth >= frame.scrollWidth - 1);
  const perRow =
    (frame.querySelector("tbody tr:not(.orders-gap)") as HTMLElement | null)?.offsetHeight || ROW;
  const [next, count] = [frame.scrollTop, frame.clientHeight].map((length) =>
    Math.floor(length / perRow),
  ) as [number, number];
  if (next === first && count + 1 === inSight) return;
  first = next;
  inSight = count + 1;
  drawn = Number.POSITIVE_INFINITY;
  redraw();
}

function heading(key: ColumnKey, onTap: () => void): TemplateResult {
  const { sort } = state;
  const order = sort.key !== key ? "none" : sort.isDescending ? "descending" : "ascending";
  const mark = { none: "", ascending: " ▲", descending: " ▼" }[order];
  return html`<th
    role="columnheader"
    scope="col"
    data-sort-key=${key}
    aria-sort=${order}
    class=${lookOf(key)}
  ><button type="button" @click=${onTap}>${COLUMNS[key]}${mark}</button></th>`;
}

const lookOf = (key: ColumnKey) => `orders-${key} ${CELLS[key].look ?? ""}`;

/**
 * By their names, a template for a row of these columns. One for each cell would be plainer, but then a tap on a column takes
 * longer than a frame.
 */
const templates = new Map<string, TemplateStringsArray>();

function templateOf(columns: readonly ColumnKey[]): TemplateStringsArray {
  const names = columns.join();
  const known = templates.get(names);
  if (known) return known;
  const cells = columns.map((key) => `<td role="cell" class="${lookOf(key)}">`);
  const parts = [`<tr role="row">${cells[0]}`, ...cells.slice(1).map((cell) => `</td>${cell}`), "</td></tr>"];
  const made = Object.assign(parts, { raw: parts });
  templates.set(names, made);
  return made;
}

const row = (columns: readonly ColumnKey[], order: RowOrder) =>
  html(templateOf(columns), ...columns.map((key) => CELLS[key].cell(order)));
