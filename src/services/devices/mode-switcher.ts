/*
 * Shows a modal of screens and moves this device to the one that is tapped. The list appears at
 * once, and the search for absent pages fills in afterwards through a redraw. A tap runs `open`,
 * which lets one choice through and hands it to `switchTo`: display mode first, then the registry,
 * then the navigation. The content is drawn from `opening` and `missing`, so a change to either
 * needs `modal.redraw()` to be seen.
 */
import { html, nothing } from "lit-html";
import { SECOND } from "../../base/time";
import { withLimit } from "../../base/wait";
import { openModal } from "../../ui/overlays/modal";
import { showToast } from "../../ui/overlays/toast";
import { sign } from "../../ui/signs";
import { getDisplayMode, setDisplayMode } from "../platform/device-mode";
import { getStoredDeviceId } from "./binding";
import { findMissingPages, NOT_INSTALLED } from "./pages";
import { updateDevice } from "./registry";
import type { DeviceType } from "./rules/device-types";
import "./mode-switcher.css";

interface ScreenModeOption {
  id: string;
  label: string;
  href: string;
  /**
   * Goes to the registry, where several screens share "register"; only `id` tells them apart.
   */
  deviceType: DeviceType;
}

const MODES: ScreenModeOption[] = [
  { id: "panel", label: "Zuriz Ivere", href: "zuriz-ivere.html", deviceType: "register" },
  { id: "panel_v2", label: "Zuriz Ivere V2", href: "zuriz-ivere-v2.html", deviceType: "register" },
  { id: "m2", label: "M2", href: "m2.html", deviceType: "register" },
  { id: "new_panel", label: "New Panel", href: "new-panel.html", deviceType: "register" },
  { id: "register", label: "Register", href: "register.html", deviceType: "register" },
  { id: "table", label: "Table", href: "table.html", deviceType: "public" },
  { id: "public", label: "Public Kiosk", href: "public-kiosk.html", deviceType: "public" },
  { id: "devices", label: "Devices", href: "devices.html", deviceType: "admin" },
];

/** Lets the person choose what this device shows. A screen in a frame belongs to the one around it and offers none. */
export function openModeSwitcher(): void {
  // "/shop/M2.html" gives "m2.html"; a path that ends in "/" gives "", which matches no option.
  const file = location.pathname.split("/").at(-1)?.toLowerCase();
  const mode = getDisplayMode();
  let opening: ScreenModeOption | undefined;
  let missing: ReadonlySet<string> = new Set();
  const open = (option: ScreenModeOption) => {
    if (missing.has(option.href)) showToast(NOT_INSTALLED);
    // `opening` is never cleared, so a second tap cannot start another switch before the page
    // unloads.
    if (opening || missing.has(option.href)) return;
    opening = option;
    modal.redraw();
    switchTo(option);
  };
  const modal = openModal({
    title: "Switch Screen",
    size: "medium",
    onDismiss: () => modal.close(),
    content: () => html`<div class="mode-switcher">
      ${MODES.map((option) => {
        const isCurrent = option.id === mode || option.href === file;
        const mark = isCurrent ? sign("check") : nothing;
        const isMissing = missing.has(option.href);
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
  // Until this answers, `missing` is empty and any option can be opened.
  findMissingPages(MODES.map(({ href }) => href)).then((found) => {
    missing = found;
    modal.redraw();
  });
}

async function switchTo({ id, href, deviceType }: ScreenModeOption): Promise<void> {
  setDisplayMode(id);
  // Awaited before the navigation, which could cut the request off.
  await persistDeviceTypeBestEffort(deviceType);
  location.href = href;
}

/**
 * Tells the registry what the device shows now. Nothing waits long for that, or fails by it: where the database keeps
 * a copy on the device, the next screen sends what this one could not.
 */
export async function persistDeviceTypeBestEffort(type: string): Promise<void> {
  const deviceId = getStoredDeviceId();
  if (deviceId === "" || type.trim() === "") return;
  // `updateDevice` is async, so even a branch it refuses arrives here as a rejection and is only
  // logged.
  await withLimit(updateDevice(deviceId, { type: type.trim() }), SECOND).catch((error) =>
    console.warn("[DEVICE] Device type not stored:", error),
  );
}
