import { html, nothing, type TemplateResult } from "lit-html";
import { readNumber } from "../../../base/money";
import { messageOf } from "../../../base/text";
import { openPage } from "../../../services/counter/alone";
import { openModeSwitcher } from "../../../services/devices/mode-switcher";
import { getTaxRate, saveTaxRate, taxRateChanged } from "../../../services/orders/tax-rate";
import { type Button, button } from "../../../ui/controls/button";
import { form, numberField } from "../../../ui/controls/field";
import { notBuiltText } from "../../../ui/not-built";
import { openModal } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import { logOut } from "../start/log-out";
import "./settings.css";

/** For who runs the device. In the shell's frame the shell has settings of its own. */
export function openSettings(): void {
  /** Nothing as long as the field shows the branch's rate. */
  let typed: string | undefined;
  let error = "";
  let isSaving = false;

  const save = async () => {
    const text = typed ?? String(getTaxRate());
    const rate = text.trim() === "" ? 0 : readNumber(text);
    const isRate = rate !== undefined && rate >= 0 && rate <= 100;
    error = isRate ? "" : "Please enter a valid tax rate between 0 and 100.";
    isSaving = isRate;
    modal.redraw();
    if (!isRate) return;
    try {
      await saveTaxRate(rate);
      showToast(`The tax rate is ${rate}% now.`, "success", { place: "left" });
    } catch (reason) {
      error = `The tax rate stays at ${getTaxRate()}%. ${messageOf(reason)}`;
    }
    typed = undefined;
    isSaving = false;
    modal.redraw();
  };
  /** An emptied field is perhaps only on its way to another rate, and a branch without tax is none to make by accident. */
  const leaveField = () => {
    if (typed !== undefined && typed.trim() !== "" && !isSaving) void save();
  };

  const close = () => {
    stopListening();
    modal.close();
  };
  const modal = openModal({
    title: "Settings",
    size: "medium",
    onDismiss: close,
    content: () => html`<div id="settingsModal" class="order-settings">
      <section @change=${leaveField}>
        <h3>Tax Rate</h3>
        ${form(
          save,
          html`${numberField({
            ...{ name: "taxRateInput", label: "Tax Rate (%):", placeholder: "8.0", after: "%", error },
            ...{ value: typed ?? String(getTaxRate()), disabled: isSaving },
            hint: "This tax rate applies to all apps (kiosk, register, public-kiosk).",
            onInput: (text) => {
              typed = text;
              error = "";
              modal.redraw();
            },
          })}
          ${button({ label: "Save Tax Rate", busy: isSaving })}`,
        )}
      </section>
      ${section("", "Open sales and order reports.", { label: "Open Reports", onTap: () => openPage("reports.html") })}
      ${section("Admin", "Enable admin tools for editing the menu and layout.", { label: "Admin Mode", disabled: notBuiltText("Admin Mode"), onTap() {} })}
      ${section("Switch Screen", "Open the screen switcher.", { label: "Switch", onTap: openModeSwitcher })}
      ${section("Account", "", { label: "Logout", onTap: () => logOut() })}
    </div>`,
  });
  const stopListening = taxRateChanged.listen(() => modal.redraw());
}

function section(title: string, text: string, action: Button): TemplateResult {
  return html`<section>
    <div>${title ? html`<h3>${title}</h3>` : nothing}${text ? html`<p>${text}</p>` : nothing}</div>
    ${button(action)}
  </section>`;
}
