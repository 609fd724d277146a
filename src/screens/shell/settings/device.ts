import { html } from "lit-html";
import { textOf } from "../../../base/text";
import { describeDevice } from "../../../services/devices/binding";
import { findAccount, findRestaurantContext, getChosenRestaurant } from "../../../services/identity/context";
import { restaurantOf } from "../../../services/identity/rules/restaurant-record";
import type { OpenSettingsPage } from "./page";

export const devicePage: OpenSettingsPage = () => ({
  content() {
    const restaurant = restaurantOf(findAccount()?.record ?? {}, getChosenRestaurant());
    return html`<section class="settings-card">
      <dl class="settings-place">
        <dt>Restaurant</dt><dd>${textOf(restaurant?.name) || "—"}</dd>
        <dt>Branch</dt><dd id="settingsBranch">${findRestaurantContext()?.branch || "—"}</dd>
        <dt>Device</dt><dd id="settingsDevice">${describeDevice() || "—"}</dd>
      </dl>
    </section>`;
  },
});
