import { html, nothing, type TemplateResult } from "lit-html";
import { sign } from "../signs";
import "./card.css";

/** A subject with its heading and what can be done to all of it. */
export function card(title: string, content: unknown, actions: unknown = nothing): TemplateResult {
  return html`<section class="ui-card">
    <header class="ui-card-head"><h2>${title}</h2><div>${actions}</div></header>
    ${content}
  </section>`;
}

/** The number that matters: due, change, sales of the day. */
export function figure(label: string, value: string, note = ""): TemplateResult {
  return html`<dl class="ui-figure">
    <dt>${label}</dt>
    <dd class="ui-number">${value}</dd>
    ${note ? html`<dd class="ui-figure-note">${note}</dd>` : nothing}
  </dl>`;
}

/** What the person should know before going on. It stays; a passing outcome is a toast. */
export function notice(kind: "info" | "warn" | "error", text: string): TemplateResult {
  return html`<p class="ui-notice ui-notice-${kind}" role="status">
    ${sign(kind === "info" ? "info" : "alert")}<span>${text}</span>
  </p>`;
}
