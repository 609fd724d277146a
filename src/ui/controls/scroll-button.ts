/*
 * Draws an arrow button that hands its click to `onTap`; the scrolling is left to the caller, and
 * one text names it for tooltip and screen reader.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "./button.css";

/** A hand that is busy scrolls with one tap. */
export function scrollButton(
  way: "up" | "down",
  onTap: (event: Event) => void,
  { id, isHidden = false }: { id?: string; isHidden?: boolean } = {},
): TemplateResult {
  const name = `Scroll ${way}`;
  return html`<button type="button" id=${id ?? nothing} class="ui-scroll" title=${name} aria-label=${name} ?hidden=${isHidden} @click=${onTap}>
    ${way === "up" ? "▲" : "▼"}
  </button>`;
}
