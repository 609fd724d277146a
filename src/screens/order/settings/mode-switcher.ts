/*
 * Draws a modal with one button per entry of MODES and hands the tapped entry to becomeScreen.
 * What is being opened and which pages are missing live in variables of one call; the content
 * reads them anew at every drawing, so a change shows after modal.redraw(). The search for missing
 * pages runs beside the open modal, and until it answers no page counts as missing.
 */
import { html, nothing } from "lit-html";
import { findMissingPages, NOT_INSTALLED } from "../../../services/devices/pages";
import { getDisplayMode } from "../../../services/platform/device-mode";
import { becomeScreen, type DeviceScreen } from "../../../services/sign-in/become-screen";
import { openModal } from "../../../ui/overlays/modal";
import { showToast } from "../../../ui/overlays/toast";
import { sign } from "../../../ui/signs";
import "./mode-switcher.css";

interface ScreenModeOption extends DeviceScreen {
  label: string;
}

/**
 * The page is compared with the lower-cased file name of the address, so it has to be written in
 * lower case here.
 */
const MODES: ScreenModeOption[] = [
  { mode: "panel", label: "Zuriz Ivere", page: "zuriz-ivere.html", deviceType: "register" },
  { mode: "panel_v2", label: "Zuriz Ivere V2", page: "zuriz-ivere-v2.html", deviceType: "register" },
  { mode: "m2", label: "M2", page: "m2.html", deviceType: "register" },
  { mode: "new_panel", label: "New Panel", page: "new-panel.html", deviceType: "register" },
  { mode: "register", label: "Register", page: "register.html", deviceType: "register" },
  { mode: "table", label: "Table", page: "table.html", deviceType: "public" },
  { mode: "public", label: "Public Kiosk", page: "public-kiosk.html", deviceType: "public" },
  { mode: "devices", label: "Devices", page: "devices.html", deviceType: "admin" },
];

/** Lets the person choose what this device shows. A screen in a frame belongs to the one around it and offers none. */
export function openModeSwitcher(): void {
  // "/app/M2.html" gives "m2.html"; a path that ends in a slash gives an empty text, which matches
  // no entry.
  const file = location.pathname.split("/").at(-1)?.toLowerCase();
  const mode = getDisplayMode();
  let opening: ScreenModeOption | undefined;
  let missing: ReadonlySet<string> = new Set();
  const open = async (option: ScreenModeOption) => {
    // A missing page's button is marked with aria-disabled and not disabled, so its tap still
    // arrives here and can say why nothing opens.
    if (missing.has(option.page)) showToast(NOT_INSTALLED);
    if (opening || missing.has(option.page)) return;
    // Set before the wait: it shows the spinner on this button and makes further taps return early
    // until becomeScreen has answered.
    opening = option;
    modal.redraw();
    await becomeScreen(option);
    opening = undefined;
    modal.redraw();
  };
  const modal = openModal({
    title: "Switch Screen",
    size: "medium",
    onDismiss: () => modal.close(),
    content: () => html`<div class="mode-switcher">
      ${MODES.map((option) => {
        const isCurrent = option.mode === mode || option.page === file;
        const mark = isCurrent ? sign("check") : nothing;
        const isMissing = missing.has(option.page);
        return html`<button
          type="button"
          aria-current=${isCurrent}
          aria-disabled=${isMissing ? "true" : nothing}
          title=${isMissing ? NOT_INSTALLED : nothing}
          @click=${() => open(option)}
        >
          <span>${option.label}</span>${option === opening ? html`<span class="ui-spinner"></span>` : mark}
        </button>`;
      })}
    </div>`,
  });
  findMissingPages(MODES.map(({ page }) => page)).then((found) => {
    missing = found;
    modal.redraw();
  });
}
