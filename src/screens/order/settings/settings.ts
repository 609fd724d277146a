/*
 * Builds the settings modal out of sections, a tax rate form and tools for the menu that load
 * later. The form and the tools keep their own state and get a callback that redraws the modal.
 * Dismissing, switching admin mode and the tools share one close function, which ends the form as
 * well.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { createTaxRateForm } from "../../../services/orders/views/tax-rate";
import { BESIDE, openPage } from "../../../services/platform/open-page";
import { type Button, button } from "../../../ui/controls/button";
import { openModal } from "../../../ui/overlays/modal";
import { switchAdminMode } from "../open-late";
import { logOut } from "../start/log-out";
import { getState } from "../state";
import { openModeSwitcher } from "./mode-switcher";
import "./settings.css";

/** For who runs the device. In the shell's frame the shell has settings of its own. */
export function openSettings(): void {
  // The form and the modal are declared further down, so this may not run before both exist.
  const close = () => {
    taxRate.end();
    modal.close();
  };
  const toggle = () => {
    close();
    switchAdminMode();
  };
  let tools: (() => TemplateResult) | undefined;
  // The modal opens without waiting for this import; until it arrives, or when it fails, the place
  // of the tools stays empty and the other sections work.
  import("../admin/settings/tools")
    .then(({ menuTools }) => {
      tools = menuTools({ redraw: () => modal.redraw(), close });
      modal.redraw();
    })
    .catch((error) => console.warn("[ADMIN] The tools of the menu are not loaded:", error));
  const taxRate = createTaxRateForm(() => modal.redraw());
  const modal = openModal({
    title: "Settings",
    size: "medium",
    onDismiss: close,
    content: () => html`<div id="settingsModal" class="order-settings">
      <section>
        <h3>Tax Rate</h3>
        ${taxRate.view()}
      </section>
      ${section("", "Open sales and order reports.", { label: "Open Reports", onTap: () => openPage(`reports.html?${BESIDE}=1`, "reports.html") })}
      ${section("Admin", "Enable admin tools for editing the menu and layout.", { id: "adminToggle", label: getState().isAdminMode ? "Exit Admin" : "Admin Mode", onTap: toggle })}
      ${tools?.()}
      ${section("Switch Screen", "Open the screen switcher.", { label: "Switch", onTap: openModeSwitcher })}
      ${section("Account", "", { label: "Logout", onTap: () => logOut() })}
    </div>`,
  });
}

/**
 * An empty title or text leaves its element out: "Account" with no text has a heading and a
 * button, but no paragraph.
 */
function section(title: string, text: string, action: Button): TemplateResult {
  return html`<section>
    <div>${title ? html`<h3>${title}</h3>` : nothing}${text ? html`<p>${text}</p>` : nothing}</div>
    ${button(action)}
  </section>`;
}
