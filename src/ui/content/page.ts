import { html, nothing, type TemplateResult } from "lit-html";
import "../look";
import "./page.css";

/** A screen with a heading, its actions at the top right, and contents that scroll below. */
export function page(props: {
  title: string;
  subtitle?: string;
  actions?: unknown;
  content: unknown;
}): TemplateResult {
  return html`<div class="ui-page">
    <header class="ui-page-head">
      ${mark()}
      <div><h1>${props.title}</h1>${props.subtitle ? html`<p>${props.subtitle}</p>` : nothing}</div>
      <nav>${props.actions}</nav>
    </header>
    <main class="ui-page-body">${props.content}</main>
  </div>`;
}

/** One card in the middle of the window, for signing in, setting up and, `wide`, choosing. */
export function gate(props: {
  title: string;
  subtitle?: string;
  content: unknown;
  footer?: unknown;
  wide?: boolean;
}): TemplateResult {
  return html`<main class="ui-gate ${props.wide ? "ui-gate-wide" : ""}">
    <section>
      <header>${mark()}<h1>${props.title}</h1>${props.subtitle ? html`<p>${props.subtitle}</p>` : nothing}</header>
      ${props.content}
      ${props.footer ? html`<footer>${props.footer}</footer>` : nothing}
    </section>
  </main>`;
}

function mark() {
  return html`<img class="ui-mark" src="/favicon.svg" alt="" />`;
}
