/*
 * Draws the row of admin buttons for the kind of menu in view and runs what they do. A tap goes
 * through run, which marks the button busy in a set shared with the drawing code and redraws
 * before and after the work.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { messageOf } from "../../../base/text";
import { isCardView } from "../../../services/menu/place";
import { showToast } from "../../../ui/overlays/toast";
import { getState, redraw } from "../state";
import { ADMIN_BUTTONS, type AdminButtonId, GROUPS } from "./buttons";
import { viewSelector } from "./views/selector";

/** The tools of Admin Mode, in a band above the menu. */
export function adminHeader(): TemplateResult {
  const kind = isCardView(getState().viewId) ? "cards" : "quick";
  // A button without "only" falls back to the current kind, so it shows in both kinds of menu.
  const isShown = (id: AdminButtonId) => (ADMIN_BUTTONS[id].only ?? kind) === kind;
  return html`${viewSelector()}
    ${GROUPS.map((ids) => html`<div>${ids.filter(isShown).map(tool)}</div>`)}`;
}

const busy = new Set<AdminButtonId>();

function tool(id: AdminButtonId): TemplateResult {
  const button = ADMIN_BUTTONS[id];
  const label = typeof button.label === "string" ? button.label : button.label();
  // The lock is a text giving the reason: it becomes the tooltip, and a tap shows it as a toast.
  // The button gets aria-disabled instead of disabled so that this tap still arrives.
  const locked = button.disabled?.();
  const isBusy = busy.has(id);
  return html`<button
    type="button"
    id=${id}
    class=${button.isMain ? "admin-tool main" : "admin-tool"}
    title=${locked || button.title || nothing}
    aria-disabled=${locked ? "true" : nothing}
    aria-busy=${isBusy ? "true" : nothing}
    @click=${() => (locked ? showToast(locked) : run(id))}
  >${isBusy ? html`<span class="ui-spinner"></span>` : button.sign}${(isBusy && button.busyLabel) || label}</button>`;
}

/** Its work takes one tap at a time. */
async function run(id: AdminButtonId): Promise<void> {
  if (busy.has(id)) return;
  busy.add(id);
  redraw();
  try {
    await ADMIN_BUTTONS[id].onTap();
  } catch (error) {
    console.warn(`[ADMIN] ${id}:`, error);
    showToast(`❌ ${messageOf(error)}`, "error", { ttlMs: 6_500 });
  }
  // Reached after a failure too, since the catch above does not rethrow; otherwise the button
  // would stay busy and ignore further taps.
  busy.delete(id);
  redraw();
}
