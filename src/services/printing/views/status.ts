import { html, nothing, type TemplateResult } from "lit-html";
import "./views.css";

/** The one line that says what became of the last tap. */
export interface Status {
  say(text: string, kind?: "ok" | "error"): void;
  /** `trouble` stands beside it for as long as it lasts. */
  view(trouble?: string): TemplateResult;
}

export function createStatus(redraw: () => void): Status {
  let [line, look] = ["", ""];
  return {
    say(text, kind) {
      line = text;
      look = kind ?? "";
      redraw();
    },
    view: (trouble = "") =>
      html`<p class="printers-status ${look}" role="status">${line}${trouble ? html` <span>${trouble}</span>` : nothing}</p>`,
  };
}
