/*
 * Builds the form controls: text, number, password, several lines and selection. The caller owns
 * each value; a control shows what it is given and reports changes through `onInput`. Most pass
 * through `framed`, which adds the label and the note, and the one-line fields share `input`. They
 * are tied together by `name`, which serves as the element's id and as the stem of the ids for its
 * note and its suggestions, so two fields with one name would get mixed up.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { sign } from "../signs";
import "./field.css";

interface Field {
  label: string;
  /** Beside the label, such as "(required)". */
  mark?: string;
  /** Unique on the page. */
  name: string;
  value: string;
  onInput: (value: string) => void;
  hint?: string;
  /** Takes the place of the hint. An empty one keeps the line free, so that a later error moves nothing. */
  error?: string | undefined;
  disabled?: boolean;
}

interface TextField extends Field {
  type?: "text" | "email" | "tel" | "search" | "date" | "datetime-local";
  placeholder?: string;
  autocomplete?: AutoFill;
  /** Offered while somebody types; anything else can be entered too. */
  suggestions?: readonly string[];
}

/** Fields with a button that has no `onTap` of its own: that button, or Enter, hands them in. */
export function form(onSubmit: () => void, content: unknown): TemplateResult {
  const submit = (event: Event) => {
    // Otherwise the browser would send the form itself and load a new page. As `novalidate` turns
    // its own checks off too, `onSubmit` has to deal with empty or malformed entries.
    event.preventDefault();
    onSubmit();
  };
  return html`<form class="ui-form" novalidate @submit=${submit}>${content}</form>`;
}

export function textField(field: TextField): TemplateResult {
  // The datalist's id has to match the `list` attribute that `input` writes: a field named "city"
  // uses "city-list" in both.
  return framed(
    field,
    html`${field.type === "search" ? html`<span class="ui-input-unit">${sign("search")}</span>` : nothing}
      ${input(field, { type: field.type ?? "text", autocomplete: field.autocomplete ?? "off" })}
      ${field.suggestions ? html`<datalist id="${field.name}-list">${field.suggestions.map((one) => html`<option value=${one}></option>`)}</datalist>` : nothing}`,
  );
}

/** For a text of several lines. */
export function textArea(field: Field & { placeholder?: string; rows?: number }): TemplateResult {
  const { name, value, placeholder, error, disabled = false, rows = 2, onInput } = field;
  return framed(
    field,
    html`<textarea
      id=${name}
      name=${name}
      rows=${rows}
      autocomplete="off"
      placeholder=${placeholder ?? nothing}
      ?disabled=${disabled}
      aria-invalid=${error ? "true" : nothing}
      aria-describedby="${name}-note"
      .value=${live(value)}
      @input=${(event: Event) => onInput((event.target as HTMLTextAreaElement).value)}
    ></textarea>`,
  );
}

/** The value stays as typed ("12." on the way to "12.5"); base/typed-amount reads money and rates. */
export function numberField(
  field: Field & { placeholder?: string; before?: string; after?: string },
): TemplateResult {
  return framed(
    field,
    html`${unit(field.before)} ${input(field, { type: "text", inputmode: "decimal", autocomplete: "off", look: "ui-input-number ui-number" })}
      ${unit(field.after)}`,
  );
}

export function passwordField(
  field: Field & { placeholder?: string; autocomplete: "current-password" | "new-password" | "off" },
): TemplateResult {
  // The input must stay directly before the button, with no element between them, because `show`
  // finds it as the previous sibling.
  return framed(
    field,
    html`${input(field, { type: "password", autocomplete: field.autocomplete })}
      <button type="button" class="ui-input-show" aria-label="Show password" aria-pressed="false" @click=${show}>
        Show
      </button>`,
  );
}

/**
 * Switches the element itself and keeps no state. This outlasts redraws, since lit-html writes
 * `type` only when the bound value changes, and that stays "password". A first tap finds
 * "password", so `shown` is true, the type becomes "text" and the button counts as pressed.
 */
function show({ currentTarget }: Event): void {
  const button = currentTarget as HTMLButtonElement;
  const field = button.previousElementSibling as HTMLInputElement;
  const shown = field.type === "password";
  field.type = shown ? "text" : "password";
  button.ariaPressed = String(shown);
}

type SelectField = Field & { options: readonly { value: string; label: string }[] };

export function selectField(field: SelectField): TemplateResult {
  return framed(field, select(field, `${field.name}-note`));
}

/** For a row of a list, where the label is only read out. */
export function rowSelect(field: Omit<SelectField, "hint" | "error" | "mark">): TemplateResult {
  return html`<div class="ui-input">${select(field)}</div>`;
}

/**
 * `note` also tells whether there is a frame around it. In a frame the visible label names the
 * control; in a row of a list there is none, so the label goes into `aria-label`.
 */
function select({ label, name, value, options, disabled = false, onInput }: SelectField, note?: string) {
  // The selection is set on the options, because on the first drawing a value bound to the select
  // would be written before they exist.
  return html`<select
        id=${name}
        name=${name}
        ?disabled=${disabled}
        aria-label=${note ? nothing : label}
        aria-describedby=${note ?? nothing}
        @change=${(event: Event) => onInput((event.target as HTMLSelectElement).value)}
      >
        ${options.map(
          (option) =>
            html`<option value=${option.value} .selected=${live(option.value === value)}>${option.label}</option>`,
        )}
      </select>
      ${sign("down")}`;
}

function input(
  {
    name,
    value,
    placeholder,
    error,
    disabled = false,
    suggestions,
    onInput,
  }: Field & Pick<TextField, "placeholder" | "suggestions">,
  {
    type,
    look,
    inputmode,
    autocomplete,
  }: { type: string; look?: string; inputmode?: string; autocomplete: string },
) {
  // `live` compares with what the element holds now, not with what was drawn last. If "" was
  // drawn, somebody types "abc" without a redraw and the caller then resets to "", a plain binding
  // would see no change and leave "abc" standing.
  return html`<input
    id=${name}
    name=${name}
    class=${look ?? nothing}
    type=${type}
    inputmode=${inputmode ?? nothing}
    autocomplete=${autocomplete}
    spellcheck=${suggestions || type === "search" ? "false" : nothing}
    placeholder=${placeholder ?? nothing}
    list=${suggestions ? `${name}-list` : nothing}
    ?disabled=${disabled}
    aria-invalid=${error ? "true" : nothing}
    aria-describedby="${name}-note"
    .value=${live(value)}
    @input=${(event: Event) => onInput((event.target as HTMLInputElement).value)}
  />`;
}

/**
 * The note line is there as soon as a hint or an error is given, even an empty one. Hint "A" with
 * error "" shows "A"; with error "B" it shows "B" in the error style; error "" alone gives an
 * empty line; neither gives no line.
 */
function framed({ label, mark, name, hint, error }: Field, control: TemplateResult): TemplateResult {
  return html`<div class="ui-field">
    <label for=${name}>${label}${mark ? html` <span class="ui-field-mark">${mark}</span>` : nothing}</label>
    <div class="ui-input">${control}</div>
    ${
      (hint ?? error) === undefined
        ? nothing
        : html`<p id="${name}-note" class="ui-field-note ${error ? "ui-field-error" : ""}">${error || hint}</p>`
    }
  </div>`;
}

function unit(text: string | undefined) {
  return text ? html`<span class="ui-input-unit">${text}</span>` : nothing;
}
