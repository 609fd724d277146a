import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { wordOf } from "../../../../base/text";
import { newestMenu } from "../../../../services/menu/edits/card-entry";
import type { CardPatch } from "../../../../services/menu/rules/cards/save-card";
import { readTarget, typedTargetsOf } from "../../../../services/menu/rules/cards/targets";
import { NEW_SUBMENU } from "../../../../services/menu/rules/editing/card-form";
import { askText } from "../../../../ui/overlays/dialog";
import { redraw } from "../../state";

/** The submenu that a card opens: typing a part of its name finds it, and its whole name chooses it. */

interface Picker {
  viewId: string;
  target: string;
  /** Its name, as long as it is being made. */
  newSubmenu: string;
  choose(patch: CardPatch): void;
  /** Nothing more is chosen for now. */
  leave(): void;
}

interface Search {
  /** What the submenus of the list have in their names. */
  part: string;
  /** What the field says instead of the submenu that was chosen. */
  typed?: string;
}

/** While its list is open. */
let search: Search | undefined;

function show(next: Search | undefined): void {
  search = next;
  redraw();
}

export function targetPicker({ viewId, target, newSubmenu, choose, leave }: Picker): TemplateResult {
  const menu = newestMenu(viewId);
  const all = menu ? typedTargetsOf(menu) : [];
  const isNew = target === NEW_SUBMENU;
  const gone = target === "" || isNew ? undefined : { value: target, label: target, shown: target };
  const chosen = all.find(({ value }) => value === target) ?? gone;
  const text = (isNew ? newSubmenu : chosen?.shown) ?? "";
  const part = wordOf(search?.part);
  const found = all.filter(({ value, label }) => `${label}\n${value}`.toLowerCase().includes(part));
  const listed = chosen && !found.includes(chosen) ? [chosen, ...found] : found;
  const take = (value: string) => {
    show(undefined);
    choose({ target: value });
  };
  const type = (typed: string) => {
    const named = readTarget(all, typed);
    const isOther = named !== undefined && named !== target;
    show(isOther ? { part: named && typed } : { part: typed, typed });
    if (isOther) choose({ target: named });
  };
  const create = async () => {
    const value = (search?.typed ?? text).trim();
    const name = (await askText({ title: "New submenu", message: "New submenu name:", value }))?.trim();
    // the field has the focus again, and nothing more is looked for
    show(undefined);
    if (!name) return;
    choose({ target: NEW_SUBMENU, newSubmenu: name });
    leave();
  };
  const open = ({ currentTarget }: Event) => {
    if (search) return;
    // the next letter takes the place of what was chosen
    (currentTarget as HTMLInputElement).select();
    show({ part: "" });
  };
  const onKey = (event: KeyboardEvent) => {
    if (event.key === "Enter" || event.key === "Escape") show(undefined);
    if (event.key === "ArrowDown") open(event);
  };
  const onBlur = () => {
    show(undefined);
    leave();
  };
  const entry = (label: string, onTap: () => void) =>
    html`<button type="button" class="qe-target-option" @pointerdown=${keepFocus} @click=${onTap}>${label}</button>`;
  return html`<div class="qe-target">
    <input
      type="text"
      role="combobox"
      aria-label="Target"
      aria-expanded=${String(search !== undefined)}
      autocomplete="off"
      placeholder="Target submenu / +new"
      .value=${live(search?.typed ?? text)}
      @focus=${open}
      @click=${open}
      @input=${({ target }: Event) => type((target as HTMLInputElement).value)}
      @keydown=${onKey}
      @blur=${onBlur}
    />
    ${
      search === undefined
        ? nothing
        : html`<div class="qe-target-options open">
            ${entry("None", () => take(""))} ${entry("+ Create new submenu", create)}
            ${listed.map(({ value, shown }) => entry(shown, () => take(value)))}
            ${listed.length === 0 ? html`<p class="qe-target-option empty">No matches</p>` : nothing}
          </div>`
    }
  </div>`;
}

/** Else the field would be left, and its list gone, before the tap ends. */
const keepFocus = (event: Event) => event.preventDefault();
