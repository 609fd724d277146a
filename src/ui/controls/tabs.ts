/*
 * Draws a group of buttons and marks as pressed the one whose value equals `chosen`. It keeps no
 * state: a tap only calls `onChoose`, and the mark moves when the caller draws again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "../look";
import "./tabs.css";

/** One view or filter out of a few. */
export function tabs<Value extends string>(props: {
  label: string;
  /**
   * A count of 0 is shown; only an undefined one leaves its badge out.
   */
  options: readonly { value: Value; label: string; count?: number; id?: string }[];
  chosen: Value;
  onChoose: (value: Value) => void;
}): TemplateResult {
  return html`<div class="ui-tabs" role="group" aria-label=${props.label}>
    ${props.options.map(
      ({ value, label, count, id }) => html`<button
        type="button"
        id=${id ?? nothing}
        class="ui-tab"
        aria-pressed=${value === props.chosen ? "true" : "false"}
        @click=${() => props.onChoose(value)}
      >${label}${count === undefined ? nothing : html`<span class="ui-tab-count ui-number">${count}</span>`}</button>`,
    )}
  </div>`;
}
