/*
 * Offers a set of colours for the item boxes of New Order and keeps the choice on this device. A
 * tap hands the button's hex value to `chooseItemBoxColour`. The redraw afterwards reads the
 * stored look again, so the pressed button follows what was kept and not what was tapped.
 */
import { html } from "lit-html";
import { chooseItemBoxColour, readOrderScreenLook } from "../../../services/devices/preferences";
import { showToast } from "../../../ui/overlays/toast";
import type { OpenSettingsPage } from "./page";
import "./colour.css";

/**
 * The keys are in lower case because the stored colour is lowered before it is compared with them:
 * "#FFA500" marks Orange. A stored colour that is not listed here leaves no button pressed.
 */
const COLOURS = {
  "#ffffff": "White",
  "#000000": "Black",
  "#ff0000": "Red",
  "#00ff00": "Green",
  "#0000ff": "Blue",
  "#ffff00": "Yellow",
  "#ffa500": "Orange",
  "#800080": "Purple",
  "#ffc0cb": "Pink",
  "#a52a2a": "Brown",
  "#808080": "Grey",
  "#00ffff": "Cyan",
  "#ff00ff": "Magenta",
  "#008080": "Teal",
};

export const colourPage: OpenSettingsPage = ({ redraw }) => {
  const choose = (colour: string) => {
    if (chooseItemBoxColour(colour) !== "stored") {
      showToast("This device's storage is full, so the colour stays as it was.", "error");
    }
    redraw();
  };
  return {
    content() {
      const chosen = readOrderScreenLook().itemBoxColour.toLowerCase();
      return html`<section class="settings-card">
        <h2>Item Box Color (New Order)</h2>
        <div id="settingsItemBoxColorOptions" class="colours">
          ${Object.entries(COLOURS).map(
            ([colour, name]) => html`<button
              type="button"
              data-ps-itembox-color=${colour}
              aria-pressed=${colour === chosen ? "true" : "false"}
              @click=${() => choose(colour)}
            ><i style="background: ${colour}"></i>${name}</button>`,
          )}
        </div>
        <p class="settings-hint">Saved locally on this device.</p>
      </section>`;
    },
  };
};
