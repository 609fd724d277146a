import { html } from "lit-html";
import { reloadPage } from "../../../services/platform/served";
import { button } from "../../../ui/controls/button";
import type { OpenSettingsPage } from "./page";

export const logoutPage: OpenSettingsPage = ({ logOut }) => ({
  content: () => html`<section class="settings-card">
    <p>Orders and payments that are not sent yet stay on this device.</p>
    <div class="settings-actions">
      ${button({ id: "settingsLogoutBtn", label: "Logout", look: "main", large: true, onTap: () => void logOut() })}
      ${button({ id: "settingsReloadBtn", label: "Reload", large: true, onTap: () => void reloadPage() })}
    </div>
  </section>`,
});
