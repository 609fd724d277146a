import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { formatViewOptionLabel } from "../../../services/menu/views";
import { sign } from "../../../ui/signs";
import { showView } from "../menu/view";
import { getState } from "../state";
import { openCard } from "./state";

/** Which view is arranged. The counter's own menu stays as it is. */
export function viewList(): TemplateResult {
  const { views = [], viewId } = getState();
  // one that was just made is on screen even if the list could not be read again
  const isListed = viewId === "" || views.some(({ id }) => id === viewId);
  const listed = isListed ? views : [...views, { id: viewId, name: viewId }];
  const choose = ({ currentTarget }: Event) => chooseView((currentTarget as HTMLSelectElement).value);
  return html`<label id="viewSelector" class="admin-select">
    <select id="viewSelect" aria-label="View" @change=${choose}>
      <option value="" disabled .selected=${live(viewId === "")}>(No view) Please add view</option>
      ${repeat(
        listed,
        ({ id }) => id,
        (view) =>
          html`<option value=${view.id} .selected=${live(view.id === viewId)}>${formatViewOptionLabel(view)}</option>`,
      )}
    </select>
    ${sign("down")}
  </label>`;
}

export function chooseView(viewId: string): void {
  openCard(undefined);
  showView(viewId);
}
