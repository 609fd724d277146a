import { html, render } from "lit-html";

/** In place of a screen that this version does not have yet. */
export function showNotBuilt(screen: string): void {
  render(html`<p>${screen} is not part of this version yet.</p>`, document.body);
}
