import { html, render, type TemplateResult } from "lit-html";
import { firstText } from "../../../base/text";
import { notBuiltText } from "../../../ui/not-built";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import { shownPage } from "../flow/flow";
import { getState, onDraw } from "../state";
import { headerTools } from "../tools";
import { openSettings } from "./settings";
import "./header.css";

export function drawHeader(place: HTMLElement): void {
  onDraw(() => render(header(), place));
}

function header(): TemplateResult {
  const tools = getState().isAdminMode ? headerTools() : undefined;
  return html`<div class="editor-tools">${tools ?? html`${adminButton()}<h1 dir="auto">${titleOfPage()}</h1>`}</div>
    <button type="button" id="settingsIcon" @click=${openSettings}>${sign("gear")}Settings</button>`;
}

function titleOfPage(): string {
  const { menu, flow, views, viewId } = getState();
  const page = shownPage(flow);
  if (page !== undefined) return firstText(menu?.pages[page]?.name, menu?.pages[page]?.title, page);
  return views?.find(({ id }) => id === viewId)?.name ?? "Menu";
}

/** For who changes the menu. It loads what a cashier never needs. */
function adminButton() {
  const open = () => showToast(notBuiltText("Admin Mode"));
  return html`<button type="button" id="adminModeBtn" class="editor-mode" @click=${open}>${sign("lock")}Admin Mode</button>`;
}
