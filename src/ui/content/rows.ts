import { html, type TemplateResult } from "lit-html";
import { button } from "../controls/button";
import "./rows.css";

/** Records on their way to the screen. */
export type Rows<Row> =
  | { state: "loading"; text?: string }
  | { state: "failed"; message: string; retry: () => void }
  | { state: "loaded"; rows: readonly Row[] };

/** The sentence that stands in place of rows, or nothing when there are some. */
export function rowsNote<Row>(content: Rows<Row>, emptyText: string): TemplateResult | undefined {
  if (content.state === "loading") {
    return html`<p class="ui-rows-note" role="status"><span class="ui-spinner"></span>${content.text ?? "Loading…"}</p>`;
  }
  if (content.state === "failed") {
    return html`<div class="ui-rows-note" role="alert">
      <p>${content.message}</p>
      ${button({ label: "Try again", sign: "refresh", onTap: content.retry })}
    </div>`;
  }
  return content.rows.length === 0 ? html`<p class="ui-rows-note">${emptyText}</p>` : undefined;
}
