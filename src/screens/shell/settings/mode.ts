import { html } from "lit-html";
import { persistDeviceTypeBestEffort } from "../../../services/devices/mode-switcher";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { setDisplayMode } from "../../../services/platform/device-mode";
import { mayLeaveUnsentWork } from "../../../services/sign-in/unsent-work";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import type { OpenSettingsPage } from "./page";

const MODES = [
  {
    id: "new_panel",
    title: "Customer Menu",
    hint: "Photo menu · Open",
    page: "new-panel.html",
    isForGuests: true,
  },
  { id: "m2", title: "Employee Menu", hint: "No photo menu · Open", page: "m2.html", isForGuests: false },
];

/** Makes this device another screen of the restaurant. */
export const modePage: OpenSettingsPage = () => ({
  content: () => html`<section class="settings-card">
    <p>
      The menu at this counter is changed in New Order, by Admin Mode. Here the device leaves the board and becomes the screen
      that you choose; "Corvanta Desktop" in the Settings there brings the board back.
    </p>
    <div id="settingsModeListWrap" class="ui-cards ui-cards-wide">
      ${MODES.map(
        (mode) => html`<button
          type="button"
          class="ui-choice"
          @click=${() => void open(mode)}
        >
          <span class="ui-choice-text">${mode.title}<span class="ui-choice-hint">${mode.hint}</span></span>
          ${sign("forward")}
        </button>`,
      )}
    </div>
  </section>`,
});

async function open({ id, page, isForGuests }: (typeof MODES)[number]): Promise<void> {
  if (!(await psRequirePin("modeChange", { reason: "Change Mode", action: "modeChange" }))) return;
  // the board is what sends it
  if (!(await mayLeaveUnsentWork("Leave the board"))) return;
  if (setDisplayMode(id, { isForGuests }) !== "stored") {
    showToast("This device's storage is full, so the mode stays as it was.", "error");
    return;
  }
  await persistDeviceTypeBestEffort(id);
  // a guest's "Back" leads to no board
  location.replace(page);
}
