import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { newestMenu } from "../../../../services/menu/edits/card-entry";
import { type CardPatch, targetsOf } from "../../../../services/menu/rules/cards/save-card";
import { NEW_SUBMENU } from "../../../../services/menu/rules/editing/card-form";
import { askText } from "../../../../ui/overlays/dialog";
import { redraw } from "../../state";

/** The submenu that a card opens: typing a part of its name finds it. */

interface Picker {
  viewId: string;
  target: string;
  /** Its name, as long as it is being made. */
  newSubmenu: string;
  choose(patch: CardPatch): void;
}

/** What is typed while the list is open. */
let query: string | undefined;

function search(next: string | undefined): void {
  query = next;
  redraw();
}

export function targetPicker({ viewId, target, newSubmenu, choose }: Picker): TemplateResult {
  const menu = newestMenu(viewId);
  const targets = menu ? targetsOf(menu, target) : [];
  const chosen = target === NEW_SUBMENU ? newSubmenu : targets.find(({ value }) => value === target)?.label;
  const wanted = (query ?? "").trim().toLowerCase();
  const found = targets.filter(
    ({ value, label }) =>
      value !== "" && value !== NEW_SUBMENU && `${label}\n${value}`.toLowerCase().includes(wanted),
  );
  const take = (patch: CardPatch) => {
    search(undefined);
    choose(patch);
  };
  const create = async () => {
    const value = query?.trim() ?? "";
    search(undefined);
    const name = await askText({ title: "New submenu", message: "New submenu name:", value });
    if (name?.trim()) take({ target: NEW_SUBMENU, newSubmenu: name.trim() });
  };
  /** A name that was typed in full is as good as a tap on it. */
  const finish = () => {
    const same = found.find(({ label }) => label.toLowerCase() === wanted);
    if (wanted !== "" && same && same.value !== target) take({ target: same.value });
    else if (query !== undefined) search(undefined);
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key === "Enter") finish();
    if (event.key === "Escape") search(undefined);
    if (event.key === "ArrowDown" && query === undefined) search("");
  };
  const entry = (label: string, onTap: () => void) =>
    html`<button type="button" class="qe-target-option" @pointerdown=${keepFocus} @click=${onTap}>${label}</button>`;
  return html`<div class="qe-target">
    <input
      type="text"
      role="combobox"
      aria-label="Target"
      aria-expanded=${String(query !== undefined)}
      autocomplete="off"
      placeholder="Target submenu / +new"
      .value=${live(query ?? chosen ?? "")}
      @focus=${({ target }: Event) => {
        search("");
        (target as HTMLInputElement).placeholder = chosen || "Target submenu / +new";
      }}
      @input=${({ target }: Event) => search((target as HTMLInputElement).value)}
      @keydown=${onKey}
      @blur=${finish}
    />
    ${
      query === undefined
        ? nothing
        : html`<div class="qe-target-options open">
            ${entry("None", () => take({ target: "" }))} ${entry("+ Create new submenu", create)}
            ${found.map(({ value, label }) => entry(label, () => take({ target: value })))}
            ${found.length === 0 ? html`<p class="qe-target-option empty">No matches</p>` : nothing}
          </div>`
    }
  </div>`;
}

/** Else the field would be left, and its list gone, before the tap ends. */
const keepFocus = (event: Event) => event.preventDefault();
