import { html, nothing, type TemplateResult } from "lit-html";
import { openModeSwitcher } from "../../../services/devices/mode-switcher";
import { openPage } from "../../../services/frames/open-page";
import { createTaxRateForm } from "../../../services/orders/views/tax-rate";
import { type Button, button } from "../../../ui/controls/button";
import { notBuiltText } from "../../../ui/not-built";
import { openModal } from "../../../ui/overlays/modal";
import { logOut } from "../start/log-out";
import "./settings.css";

/** For who runs the device. In the shell's frame the shell has settings of its own. */
export function openSettings(): void {
  const close = () => {
    taxRate.end();
    modal.close();
  };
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
      ${section("", "Open sales and order reports.", { label: "Open Reports", onTap: () => openPage("reports.html") })}
      ${section("Admin", "Enable admin tools for editing the menu and layout.", { label: "Admin Mode", disabled: notBuiltText("Admin Mode"), onTap() {} })}
      ${section("Switch Screen", "Open the screen switcher.", { label: "Switch", onTap: openModeSwitcher })}
      ${section("Account", "", { label: "Logout", onTap: () => logOut() })}
    </div>`,
  });
}

function section(title: string, text: string, action: Button): TemplateResult {
  return html`<section>
    <div>${title ? html`<h3>${title}</h3>` : nothing}${text ? html`<p>${text}</p>` : nothing}</div>
    ${button(action)}
  </section>`;
}
