/*
 * Draws the bar of admin tools: the exit button, the card tools, the tools and list of the views,
 * and the title bar with the submenu tools. Each id is looked up in HEADER_BUTTONS, which says
 * whether the button shows, what it reads and what a tap does. Nothing is remembered here: shown,
 * locked and busy are asked anew at each drawing.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import { isBusy, runOnce } from "./busy";
import { HEADER_BUTTONS, type HeaderButtonId } from "./header-buttons";
import { titleBar } from "./title-bar";
import { viewList } from "./view-list";

/** In place of the page's name: the tools for cards, for views and for the page on screen. */
export function adminHeader(leave: () => void): TemplateResult {
  return html`<button type="button" id="adminToggle" class="admin-tool mode active" @click=${leave}>${sign("lock")}Exit Admin</button>
    ${tray("", ["addCardBtn"])} ${tray("tray", ["autoLayoutBtn", "pasteCardsBtn", "copyCardsBtn"])}
    <div class="admin-tray">${tools(["renameViewBtnHeader", "addViewBtnHeader"])}${viewList()}</div>
    ${titleBar(tools(["submenuDuplicateBtn", "submenuListToggleBtn"]))}`;
}

/**
 * A button that has no `isShown` of its own counts as shown.
 */
const isShown = (id: HeaderButtonId) => HEADER_BUTTONS[id].isShown?.() ?? true;
const tools = (ids: readonly HeaderButtonId[]) => ids.filter(isShown).map(tool);

function tray(kind: "" | "tray", ids: readonly HeaderButtonId[]) {
  // Without this check a tray whose buttons are all hidden would leave an empty box.
  if (!ids.some(isShown)) return nothing;
  return kind === "" ? tools(ids) : html`<div class="admin-tray">${tools(ids)}</div>`;
}

function tool(id: HeaderButtonId): TemplateResult {
  const { label, title, sign: drawing, disabled, onTap } = HEADER_BUTTONS[id];
  const word = typeof label === "string" ? label : label();
  // The reason is also the flag: a text that is not empty locks the button, becomes its title and
  // is what a tap shows.
  const locked = disabled?.();
  const picture = isBusy(id) ? html`<span class="ui-spinner"></span>` : (drawing ?? html`<i>+</i>`);
  // It is `aria-disabled` and not `disabled`, since a disabled button gets no click and could not
  // say why it is locked.
  return html`<button
    type="button"
    id=${id}
    class=${id === "addCardBtn" ? "admin-tool main" : "admin-tool"}
    title=${locked || title || nothing}
    aria-label=${word === "" ? title : nothing}
    aria-disabled=${locked ? "true" : nothing}
    aria-busy=${isBusy(id) ? "true" : nothing}
    @click=${() => (locked ? showToast(locked) : runOnce(id, onTap))}
  >${picture} ${word}</button>`;
}
