import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { badge } from "../content/badge";
import { type SignName, sign } from "../signs";
import "./choices.css";

interface Check {
  /** Unique on the page, for what finds it from outside. */
  id?: string;
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  hint?: string;
  disabled?: boolean;
}

/** One of several that belong together, or a consent that is handed in with its form. */
export function checkBox(check: Check): TemplateResult {
  return html`<label class="ui-check">
    <input type="checkbox" id=${check.id ?? nothing} class="ui-tick" .checked=${live(check.checked)} ?disabled=${check.disabled} @change=${tell(check)} />
    <span>${check.label}${hintOf(check)}</span>
  </label>`;
}

/** The same box for a button that is pressed as long as it is ticked. */
export const tick = html`<i class="ui-tick"></i>`;

/** A setting that takes effect at once. */
export function switchBox(check: Check): TemplateResult {
  return html`<label class="ui-check ui-check-switch">
    <input type="checkbox" role="switch" class="ui-switch" .checked=${live(check.checked)} ?disabled=${check.disabled} @change=${tell(check)} />
    <span>${check.label}${hintOf(check)}</span>
  </label>`;
}

function tell({ onChange }: Check) {
  return (event: Event) => onChange((event.target as HTMLInputElement).checked);
}

export interface Choice<Value extends string = string> {
  value: Value;
  label: string;
  hint?: string;
  sign?: SignName;
  /** Marks what is chosen already, in a word. */
  current?: string;
}

/** One of a few, each with room for a word about it. */
export function radioCards<Value extends string>(props: {
  label: string;
  /** Unique on the page. */
  name: string;
  options: readonly Choice<Value>[];
  chosen: Value | undefined;
  onChoose: (value: Value) => void;
}): TemplateResult {
  const { label, name, options, chosen, onChoose } = props;
  return html`<fieldset>
    <legend class="ui-cards-label">${label}</legend>
    <div class="ui-cards">
      ${options.map(
        (option) => html`<label class="ui-choice">
          <input
            type="radio"
            class="ui-dot"
            name=${name}
            .checked=${live(option.value === chosen)}
            @change=${() => onChoose(option.value)}
          />${choiceText(option)}
        </label>`,
      )}
    </div>
  </fieldset>`;
}

/** Cards that lead on at a tap: a restaurant, a screen, a device. */
export function pickCards<Value extends string>(
  options: readonly Choice<Value>[],
  onPick: (value: Value) => void,
): TemplateResult {
  return html`<div class="ui-cards ui-cards-wide">
    ${options.map(
      (option) => html`<button
        type="button"
        class="ui-choice"
        aria-current=${option.current ? "true" : nothing}
        @click=${() => onPick(option.value)}
      >
        ${choiceText(option)}${option.current ? badge("info", option.current) : sign("forward")}
      </button>`,
    )}
  </div>`;
}

function choiceText(option: Choice) {
  return html`${option.sign ? sign(option.sign) : nothing}
    <span class="ui-choice-text">${option.label}${hintOf(option)}</span>`;
}

function hintOf({ hint }: { hint?: string }) {
  return hint ? html`<span class="ui-choice-hint">${hint}</span>` : nothing;
}
