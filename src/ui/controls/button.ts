import { html, nothing, type TemplateResult } from "lit-html";
import { showToast } from "../overlays/toast";
import { type SignName, sign } from "../signs";
import "./button.css";

export interface Button {
  /** Unique on the page, for what finds it from outside. */
  id?: string;
  label: string;
  /** Without it the button hands in its form. */
  onTap?: () => void;
  /**
   * One `main` a screen; `pay` and `dangerous` only for what takes money in or takes something away. `delete` stands
   * beside other work: its tap alone takes nothing away.
   */
  look?: "plain" | "quiet" | "soft" | "main" | "pay" | "dangerous" | "delete";
  sign?: SignName;
  /** The sign above the label, or alone; the label is then still read out and shown as a tip. */
  shape?: "row" | "stacked" | "bare";
  large?: boolean;
  title?: string;
  /** Why it cannot be used now. It stays in reach, so that a tap or a screen reader gets the reason. */
  disabled?: string | undefined;
  /** Its work is running; further taps do nothing. */
  busy?: boolean;
  /** Takes the focus when its dialog opens. */
  autofocus?: boolean;
}

export function button(props: Button): TemplateResult {
  const { label, disabled, busy = false, look = "plain", shape = "row" } = props;
  const tap = (event: Event) => {
    if (busy || disabled) event.preventDefault();
    if (busy) return;
    if (disabled) showToast(disabled);
    else props.onTap?.();
  };
  const styles = [
    "ui-button",
    `ui-button-${look}`,
    `ui-button-${shape}`,
    props.large ? "ui-button-large" : "",
  ];
  const drawing = busy ? html`<span class="ui-spinner"></span>` : props.sign ? sign(props.sign) : nothing;
  return html`<button
    id=${props.id ?? nothing}
    type=${props.onTap ? "button" : "submit"}
    class=${styles.join(" ")}
    title=${disabled || props.title || (shape === "bare" ? label : nothing)}
    aria-label=${shape === "bare" ? label : nothing}
    aria-disabled=${disabled ? "true" : nothing}
    aria-busy=${busy ? "true" : nothing}
    ?autofocus=${props.autofocus}
    @click=${tap}
  >${drawing}${shape === "bare" ? nothing : html`<span>${label}</span>`}</button>`;
}
