import { html } from "lit-html";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { becomeScreen } from "../../../services/sign-in/become-screen";
import { sign } from "../../../ui/signs";
import type { OpenSettingsPage } from "./page";

const MODES = [
  {
    mode: "new_panel",
    deviceType: "new_panel",
    title: "Customer Menu",
    hint: "Photo menu · Open",
    page: "new-panel.html",
    isForGuests: true,
  },
  {
    mode: "m2",
    deviceType: "m2",
    title: "Employee Menu",
    hint: "No photo menu · Open",
    page: "m2.html",
    isForGuests: false,
  },
] as const;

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

async function open(mode: (typeof MODES)[number]): Promise<void> {
  if (await psRequirePin("modeChange", { reason: "Change Mode", action: "modeChange" })) {
    await becomeScreen(mode);
  }
}
