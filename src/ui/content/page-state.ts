/*
 * Fills the screen with a spinner or an alert sign, a title and a message, and offers "Try again"
 * only after a failure, wired to the caller's `retry`.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { button } from "../controls/button";
import { sign } from "../signs";
import "./page.css";

export type PageState =
  | { state: "loading"; title: string; message?: string }
  | { state: "failed"; title: string; message: string; retry: () => void };

/** In place of a whole screen that has nothing to show yet. */
export function pageState(props: PageState): TemplateResult {
  // `props` stays in use below: testing the unpacked `state` would not tell the compiler that
  // `props.retry` is there.
  const { state, title, message } = props;
  return html`<main class="ui-state ui-state-${state}" role=${state === "failed" ? "alert" : "status"}>
    <span class="ui-state-sign">
      ${state === "loading" ? html`<span class="ui-spinner"></span>` : sign("alert")}
    </span>
    <h1>${title}</h1>
    ${message ? html`<p>${message}</p>` : nothing}
    ${
      props.state === "failed"
        ? button({ label: "Try again", sign: "refresh", look: "main", large: true, onTap: props.retry })
        : nothing
    }
  </main>`;
}
