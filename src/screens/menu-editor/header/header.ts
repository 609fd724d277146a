/*
 * Draws the menu editor's top bar and opens what its two buttons lead to. Every draw reads the
 * shared state afresh: in Admin Mode the tools take the place of the button and the title. Both
 * buttons share one guard, and where guests stand a PIN comes first, except for settings in Admin
 * Mode.
 */
import { html, render, type TemplateResult } from "lit-html";
import { latePart } from "../../../base/late-part";
import { firstText } from "../../../base/text";
import { isForGuests } from "../../../services/devices/binding";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import { shownPage } from "../flow/flow";
import { openSettings } from "../settings/open";
import { getState, onDraw } from "../state";
import { headerTools } from "../tools";
import "./header.css";

export function drawHeader(place: HTMLElement): void {
  onDraw(() => render(header(), place));
}

function header(): TemplateResult {
  // If headerTools gives nothing, the button and the title stay, even in Admin Mode.
  const tools = getState().isAdminMode ? headerTools() : undefined;
  return html`<div class="editor-tools">${tools ?? html`${adminButton()}<h1 dir="auto">${titleOfPage()}</h1>`}</div>
    <button type="button" id="settingsIcon" @click=${openSettingsHere}>${sign("gear")}Settings</button>`;
}

function titleOfPage(): string {
  const { menu, flow, views, viewId } = getState();
  const page = shownPage(flow);
  // The page's key goes in last: without a menu, or without that page in it, both names are
  // undefined and the key is the one text left.
  if (page !== undefined) return firstText(menu?.pages[page]?.name, menu?.pages[page]?.title, page);
  return views?.find(({ id }) => id === viewId)?.name ?? "Menu";
}

const adminMode = latePart(() => import("../admin/mode"));

/** Ahead of the tap, where no guest stands. */
export const loadAdminMode = () => (isForGuests() ? undefined : adminMode());

/**
 * Shared by both buttons: while one waits for a PIN, a tap on either does nothing.
 */
let isAsking = false;

/** Taxes, hours and how kiosks take money are no business of guests. Who arranges the menu has given a PIN already. */
async function openSettingsHere(): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  const note = { reason: "Settings", action: "settings" };
  // The order matters: the PIN is asked for only when both checks before it fail.
  const mayOpen = !isForGuests() || getState().isAdminMode || (await psRequirePin("modeChange", note));
  isAsking = false;
  if (mayOpen) await openSettings();
}

/** For who changes the menu. It loads what a cashier never needs. */
export async function openAdminMode(): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  try {
    const note = { reason: "Admin Mode", action: "adminMode" };
    if (isForGuests() && !(await psRequirePin("manageMenu", note))) return;
    // For guests loadAdminMode fetches nothing ahead, so this import waits until the PIN is given.
    const { startAdminMode } = await adminMode();
    startAdminMode();
  } catch (error) {
    console.warn("[ADMIN] Not loaded:", error);
    showToast("Admin Mode could not be loaded. Check the connection, then tap it again.", "error");
  } finally {
    // Runs after a refused PIN too, since that return lies inside the try; otherwise both buttons
    // would stay dead.
    isAsking = false;
  }
}

function adminButton() {
  return html`<button type="button" id="adminToggle" class="editor-mode" @click=${openAdminMode}>${sign("lock")}Admin Mode</button>`;
}
