/*
 * Builds the settings dialog of the register and its choice of display mode. The parts for
 * printer, status, restaurant and tax keep their own state and are handed a redraw, directly or
 * through the status, while the dialog puts their views together. The printer's part stays hidden
 * until this computer is registered. Listeners started on opening are ended on closing.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { pause } from "../../base/pause";
import { getRestaurantContext } from "../../services/identity/context";
import { shouldPanelPrintViaKitchen } from "../../services/kitchen-print/jobs/via-kitchen";
import { createTaxRateForm } from "../../services/orders/views/tax-rate";
import { getDisplayMode, setDisplayMode } from "../../services/platform/device-mode";
import { openPage } from "../../services/platform/open-page";
import { onPrinterSettings } from "../../services/printing/settings-store";
import { createReceiptPrinter } from "../../services/printing/views/receipt-printer";
import { createRestaurantInfo } from "../../services/printing/views/restaurant";
import { createStatus } from "../../services/printing/views/status";
import { becomeScreen } from "../../services/sign-in/become-screen";
import { button } from "../../ui/controls/button";
import { selectField } from "../../ui/controls/field";
import { openModal } from "../../ui/overlays/modal";
import { registerDevice } from "./device";
import { showRegisterNotice } from "./notices";
import "./settings.css";

/** The register's own printer, and what is set for the whole branch. */
export function openRegisterSettingsModal(): void {
  const { branch } = getRestaurantContext();
  // Looks modal up at the time of the call, so the parts below can be given this before the dialog
  // exists. None of them may call it before openModal has returned.
  const redraw = () => modal.redraw();
  let isDevice = false;
  const printer = createReceiptPrinter({ redraw, isPrintedInKitchen: shouldPanelPrintViaKitchen });
  const status = createStatus(redraw);
  const restaurant = createRestaurantInfo(status);
  // Gives back the function that ends the listening. Without calling it in close, each opening
  // would leave a listener that redraws a dialog long gone.
  const endNews = onPrinterSettings(() => {
    printer.refresh();
    redraw();
  });
  // The one way out, also for a dismissal: what follows news or runs in the tax form ends before
  // the dialog goes.
  const close = () => {
    endNews();
    tax.end();
    modal.close();
  };
  const tax = createTaxRateForm(redraw, (rate) =>
    showRegisterNotice(
      `Tax rate updated to ${rate}%. This will apply to all apps (kiosk, register, public-kiosk) immediately.`,
      { ttlMs: 6_500 },
    ),
  );
  const modal = openModal({
    name: "registerSettings",
    title: "Register Settings",
    size: "large",
    onDismiss: close,
    // A function, not a finished template, so that a later drawing reads isDevice and the views
    // anew and the waiting text can give way to the printer.
    content: () => html`<div class="register-settings">
      <section>
        <h2>Restaurant</h2>
        ${selectField({
          name: "kioskBranchSelect",
          label: "Branch",
          value: branch,
          disabled: true,
          options: [{ value: branch, label: `${branch} (from the restaurant account)` }],
          onInput: () => {},
        })}
        ${button({ id: "manageUsersBtn", label: "Manage users", sign: "person", onTap: () => openPage("security.html") })}
      </section>
      <section><h2>Display mode</h2>${displayModes(redraw)}</section>
      <section id="printerConfigGroup">
        ${isDevice ? printer.view() : html`<p role="status">This computer is being registered, so that it can have a printer…</p>`}
      </section>
      <section>${restaurant()} ${status.view()}</section>
      <section><h2>Tax</h2>${tax.view()}</section>
    </div>`,
  });
  // Nobody waits for the registration, so the dialog can be used meanwhile. isDevice must be set
  // before the refresh, or a drawing that follows would still show the waiting text.
  void registerDevice(branch).then(() => {
    isDevice = true;
    printer.refresh();
    void pause().then(printer.load);
  });
}

/**
 * A mode with leadsTo moves the device to that page, one without it is just stored. Those with
 * isMissing are listed but cannot be chosen.
 */
const MODES = [
  { value: "register", label: "Register" },
  { value: "kiosk", label: "Kiosk", leadsTo: "index.html" },
  { value: "kitchen", label: "Kitchen", isMissing: true },
  { value: "customer", label: "Customer", isMissing: true },
];

/** What this device shows. It is kept at once, and the screen changes. */
function displayModes(redraw: () => void): TemplateResult {
  const chosen = getDisplayMode();
  // A kept mode that is not in MODES is shown as "register", without being written back, so one of
  // the choices is marked.
  const current = MODES.some(({ value }) => value === chosen) ? chosen : "register";
  return html`<div class="register-modes">
    ${MODES.map(({ value, label, leadsTo, isMissing = false }) => {
      const choose = async () => {
        if (leadsTo) await becomeScreen({ mode: value, page: leadsTo });
        else setDisplayMode(value);
        redraw();
      };
      return html`<label class="ui-check">
        <input type="radio" class="ui-dot" name="displayMode" value=${value} ?disabled=${isMissing} .checked=${live(value === current)} @change=${choose} />
        <span>${label}${isMissing ? " (not installed here)" : ""}</span>
      </label>`;
    })}
  </div>`;
}
