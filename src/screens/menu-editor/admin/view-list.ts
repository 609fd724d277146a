import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { formatViewOptionLabel } from "../../../services/menu/views";
import { sign } from "../../../ui/signs";
import { showView } from "../menu/view";
import { getState } from "../state";
import { openCard } from "./state";

/** Which view is arranged. The counter's own menu stays as it is. */
export function viewList(): TemplateResult {
  const { views = [], viewId } = getState();
  const choose = ({ currentTarget }: Event) => chooseView((currentTarget as HTMLSelectElement).value);
  return html`<label id="viewSelector" class="admin-select">
    <select id="viewSelect" aria-label="View" .value=${live(viewId)} @change=${choose}>
      <option value="" disabled ?selected=${viewId === ""}>(No view) Please add view</option>
      ${views.map((view) => html`<option value=${view.id} ?selected=${view.id === viewId}>${formatViewOptionLabel(view)}</option>`)}
    </select>
    ${sign("down")}
  </label>`;
}

export function chooseView(viewId: string): void {
  openCard(undefined);
  showView(viewId);
}
