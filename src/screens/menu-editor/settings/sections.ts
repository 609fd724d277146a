/*
 * Lists the sections of the settings page in their order, with the text, layout and condition of
 * each and the function that opens it. Some of these functions come from modules of their own.
 * Others are made here: buttons that lead elsewhere, the views of Admin Mode, and layout tools
 * whose code is loaded at need. Nothing is opened by the list itself: showSettings calls open with
 * the shared settings and draws the head and content of the view it gets back.
 */
import { html } from "lit-html";
import { psRequirePin } from "../../../services/permissions/shell-gate";
import { mayLoadPage } from "../../../services/platform/served";
import { type Rows, rowsNote } from "../../../ui/content/rows";
import { type Button, button } from "../../../ui/controls/button";
import { logOut } from "../header/log-out";
import { getState } from "../state";
import { adminSections } from "../tools";
import { kiosksSection } from "./kiosks/kiosks";
import { menuBackupSection } from "./menu-backup";
import { modesSection } from "./modes";
import { holidaySection } from "./online/holidays";
import { onlineOrderingSection } from "./online/online-ordering";
import { orderFontSection } from "./order-font";
import { prepTimesSection } from "./prep-times";
import type { OpenSection, SectionView, Settings } from "./section";
import { taxSection } from "./tax";

export interface Section {
  id?: string;
  title: string;
  note?: string;
  /** Takes a whole row. */
  isWide?: boolean;
  /** Shows its contents only when somebody asks for them. */
  folds?: boolean;
  /**
   * Asked again at each drawing. A section without it is shown, because only a plain false hides
   * one.
   */
  isShown?(branch: string): boolean;
  /**
   * Called once for each time the settings are open, when the section is first drawn unfolded.
   * State held in its closure therefore lasts through redraws and folding.
   */
  open: OpenSection;
}

/** In the order of the page. */
export const SECTIONS: readonly Section[] = [
  { title: "Modes", folds: true, open: modesSection },
  { title: "Tax Rate", open: taxSection },
  {
    title: "Reports",
    open: leadingTo({ label: "Open Reports", onTap: () => showPage("reports.html") }),
  },
  {
    title: "Views",
    note: "A new menu, empty or with all that this one has.",
    isWide: true,
    isShown: isAdminMode,
    // With nothing to show from adminSections, the empty view still leaves the title and note on
    // the page.
    open: (settings) => adminSections.views(settings) ?? {},
  },
  {
    title: "Devices Management",
    note: "Manage registered devices for your restaurant.",
    isWide: true,
    open: () => ({
      head: () =>
        button({
          id: "openDevicesBtn",
          label: "Open Devices",
          disabled: "Each device is set up on itself: in its Settings, under Device.",
        }),
    }),
  },
  {
    id: "onlineOrderSettingsSection",
    title: "Online Ordering",
    note: "Online ordering stays available according to the weekly schedule below. OrderOut API key is saved on the server only (staff cannot read it back from the app).",
    isWide: true,
    folds: true,
    open: onlineOrderingSection,
  },
  {
    id: "kioskSettingsSection",
    title: "Kiosk (Local)",
    note: "Kiosk stays available according to the weekly schedule below.",
    isWide: true,
    folds: true,
    open: kiosksSection,
  },
  {
    id: "uberSettingsSection",
    title: "Holiday Hours",
    note: "Add holiday exceptions for Online Order and Kiosk. If an Uber Store ID is set, these dates also sync to Uber.",
    isWide: true,
    folds: true,
    open: holidaySection,
  },
  {
    title: "Kitchen Prep Time",
    note: "Configure default prep time and optional auto-prep rules by IN PROGRESS count.",
    isWide: true,
    folds: true,
    open: prepTimesSection,
  },
  {
    id: "kitchenOptionalGroupsSection",
    title: "Kitchen Optional Groups",
    isShown: hasKitchenGroups,
    open: () => ({
      content: () => html`<div class="setting-body">
        <p>Open the dedicated Kitchen Optional Groups page to organize OPTIONAL and OPTIONAL_WITH_LEVEL cards.</p>
        ${button({
          id: "openKitchenOptionalGroupsPageBtn",
          label: "Open Kitchen Optional Groups",
          onTap: () => void openKitchenGroups(),
        })}
      </div>`,
    }),
  },
  { title: "Order Font Settings", isWide: true, folds: true, open: orderFontSection },
  { title: "Layout Tools", isWide: true, folds: true, open: layoutTools },
  { title: "Menu Backup", isWide: true, folds: true, open: menuBackupSection },
  { title: "Account", open: leadingTo({ id: "logout-btn", label: "Logout", onTap: () => logOut() }) },
];

function isAdminMode(): boolean {
  return getState().isAdminMode;
}

/** Their button asks for a PIN, so they need no Admin Mode, but its modules: a guests' screen loads these only now. */
function layoutTools(settings: Settings): SectionView {
  // Empty until the module of Admin Mode has been loaded. The content function reads this variable
  // at each drawing, so a view that comes later is picked up.
  let view = adminSections.layout(settings);
  let state: Rows<never> = { state: "loading" };
  // Also serves as its own retry. The state goes back to loading and is drawn first, so an earlier
  // failure disappears while the next attempt runs.
  const load = async () => {
    state = { state: "loading" };
    settings.redraw();
    try {
      await import("../admin/mode");
      // The import is awaited for its effect alone. The same question is then asked again, as
      // adminSections may have an answer by now.
      view = adminSections.layout(settings);
    } catch (error) {
      console.warn("[SETTINGS] Layout Tools were not loaded:", error);
      const message = "Layout Tools could not be loaded. Check the connection, then try again.";
      state = { state: "failed", message, retry: load };
    }
    settings.redraw();
  };
  // This runs while the section is still being opened, before viewOf has kept its view. It relies
  // on redraw waiting for the next frame: an immediate drawing would open the section again, and
  // so start another load, without end.
  if (!view) void load();
  return {
    content: () => view?.content?.() ?? html`<div class="setting-body">${rowsNote(state, "")}</div>`,
  };
}

/**
 * Takes no notice of the settings. The button is built anew at each drawing from the same
 * description.
 */
function leadingTo(way: Button): OpenSection {
  return () => ({ head: () => button(way) });
}

/** A guest may stand here, and the page behind it asks nobody who he is. */
async function openKitchenGroups(): Promise<void> {
  const note = { reason: "Kitchen Optional Groups", action: "modeChange" };
  // The page is opened only after the PIN step has agreed. Otherwise nothing happens and the
  // settings stay as they are.
  if (await psRequirePin("modeChange", note)) await showPage("kitchen-optional-groups.html");
}

async function showPage(page: string): Promise<void> {
  // The check comes before this page is given up. Because replace takes over the current history
  // entry, the browser's Back does not return here.
  if (await mayLoadPage()) location.replace(page);
}

/** The main restaurant's kitchen keeps its own order. */
function hasKitchenGroups(branch: string): boolean {
  // Makes spellings comparable: " north  side " becomes "NORTH_SIDE". A hyphen is kept, so
  // "north-side" would be a different code. A blank branch has no such section.
  const code = branch.trim().toUpperCase().replace(/\s+/g, "_");
  return code !== "" && code !== "ZEL_MAIN";
}
