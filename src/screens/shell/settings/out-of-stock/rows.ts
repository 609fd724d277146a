import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import type { StockMark } from "../../../../services/menu/rules/stock/out-of-stock";
import {
  DURATIONS,
  type Duration,
  LIST_DURATIONS,
  markOf,
} from "../../../../services/menu/rules/stock/stock-changes";
import type { StockRow } from "../../../../services/menu/rules/stock/stock-list";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { rowSelect } from "../../../../ui/controls/field";
import { durationOf, KINDS, nameOf, type OpenList } from "./list";

const optionOf = (value: Duration) => ({ value, label: DURATIONS[value] });
const TIMES = LIST_DURATIONS.map(optionOf);
/** So many rows are drawn at first, and again so many when somebody has scrolled to their end. */
export const PAGE = 20;

interface StockRows extends Pick<OpenList, "marks" | "drafts"> {
  rows: readonly StockRow[];
  /** The rows whose names are being changed, or wait for it. */
  renaming: readonly string[];
  choose(row: StockRow, duration: Duration | ""): void;
  rename(row: StockRow): void;
}

export function stockRows({ rows, marks, drafts, renaming, ...rest }: StockRows): TemplateResult {
  return html`${repeat(rows, nameOf, (row) => {
    const mark = markOf(marks, row);
    const draft = drafts.get(nameOf(row));
    const isRenamed = renaming.includes(nameOf(row));
    return guard([row, mark, draft, isRenamed], () => rowView(row, { mark, draft, isRenamed, ...rest }));
  })}`;
}

type RowState = Pick<StockRows, "choose" | "rename"> & {
  mark: StockMark | undefined;
  draft: Duration | "" | undefined;
  isRenamed: boolean;
};

function rowView(row: StockRow, { mark, draft, isRenamed, choose, rename }: RowState): TemplateResult {
  const isOut = draft === undefined ? mark !== undefined : draft !== "";
  const before = mark ? durationOf(mark) : "end_of_day";
  return html`<li class=${isOut ? "stock-row out" : "stock-row"}>
    ${
      row.kind === "prep"
        ? html`<span></span>`
        : html`<span class="stock-picture">
            ${row.imageUrl ? html`<img src=${row.imageUrl} alt="" loading="lazy" />` : nothing}
          </span>`
    }
    <div>
      <b>${row.label}</b> <span class="stock-kind">${KINDS[row.kind]}</span>
      ${row.parent ? html`<p>Category: ${row.parent}</p>` : nothing}
    </div>
    <p class=${mark ? "stock-state" : nothing}>${stateText(mark)}</p>
    ${
      row.kind === "prep"
        ? button({
            label: isRenamed ? "Working..." : "Edit",
            busy: isRenamed,
            title: "Rename this prep for all cards in this branch",
            onTap: () => rename(row),
          })
        : html`<span></span>`
    }
    ${rowSelect({
      label: "For how long",
      name: `stock-${nameOf(row)}`,
      value: draft || before,
      // one that was marked elsewhere can have another
      options: TIMES.some(({ value }) => value === before) ? TIMES : [optionOf(before), ...TIMES],
      disabled: !isOut,
      onInput: (code) => choose(row, code as Duration),
    })}
    <div class="stock-tick">
      ${checkBox({
        label: "Out of stock",
        checked: isOut,
        onChange: (checked) => choose(row, checked ? before : ""),
      })}
    </div>
  </li>`;
}

function stateText(mark: StockMark | undefined): string {
  if (!mark) return "Available";
  return mark.untilMs ? `Out until ${new Date(mark.untilMs).toLocaleString()}` : "Out of stock (lifetime)";
}
