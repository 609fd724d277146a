/*
 * Lists the screens that this device can become and marks the one it is now. A tap leads to
 * switchTo, which asks for a PIN and then hands the chosen entry to becomeScreen. No state is
 * kept: which entry is active is worked out from the display mode and the address at each draw.
 */
import { html, nothing } from "lit-html";
import { isForGuests } from "../../../services/devices/binding";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { getDisplayMode, SHELL_MODE } from "../../../services/platform/device-mode";
import { becomeScreen, type DeviceScreen } from "../../../services/sign-in/become-screen";
import { sign } from "../../../ui/signs";
import type { OpenSection } from "./section";

/**
 * The title is for the button; the other fields tell becomeScreen what to turn into.
 */
interface Mode extends DeviceScreen {
  title: string;
}

/**
 * Pages are written in lower case because the name from the address is lowered before the two are
 * compared.
 */
const MODES: readonly Mode[] = [
  { mode: "m2", title: "M2", page: "m2.html", deviceType: "m2" },
  {
    mode: SHELL_MODE,
    title: "Corvanta Desktop",
    page: "zuriz-ivere-v2.html",
    deviceType: "register",
  },
  { mode: "new_panel", title: "New Panel", page: "new-panel.html", deviceType: "new_panel" },
];

/** Makes this device another screen of the restaurant. */
export const modesSection: OpenSection = () => ({
  content: () => {
    // The last part of the path: "/pos/M2.html" gives "m2.html", and a path that ends in a slash
    // gives an empty text, which matches no entry.
    const page = location.pathname.split("/").at(-1)?.toLowerCase();
    // Either sign is enough, the display mode or the open page.
    const isActive = (mode: Mode) => mode.mode === getDisplayMode() || mode.page === page;
    return html`<div id="settingsModeList" class="setting-body setting-modes">
      ${MODES.map(
        (mode) => html`<button
          type="button"
          class="ui-choice ${isActive(mode) ? "active" : ""}"
          aria-current=${isActive(mode) ? "true" : nothing}
          @click=${() => void switchTo(mode)}
        >
          <span class="ui-choice-text">${mode.title}<span class="ui-choice-hint">Open</span></span>
          ${sign(isActive(mode) ? "check" : "forward")}
        </button>`,
      )}
    </div>`;
  },
});

/** A guest may stand here: to the board leads only the PIN of somebody who may. */
async function switchTo(mode: Mode): Promise<void> {
  // Without the approval the device stays as it is. The setting for guests is carried over to the
  // new panel alone; the other modes get false.
  if (!(await psRequirePin("modeChange", { reason: "Change Mode", action: "modeChange" }))) return;
  // whoever chooses the same again changes nothing
  await becomeScreen({ ...mode, isForGuests: mode.mode === "new_panel" && isForGuests() });
}
