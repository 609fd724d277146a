/*
 * Puts the page for kitchen printers together from its parts: routes, group check, this device's
 * printers, receipt printer and preview. The parts hold their own state and share one status line
 * and one redraw; here are kept just the open tab and whether the first reading of the menu is
 * over. On opening, the page starts to listen for changes and then begins its readings without
 * waiting for them, so it can be drawn at once and fills up as answers arrive. Its end must be
 * called, or the listeners outlive it.
 */
import { html, nothing } from "lit-html";
import { messageOf } from "../../../../base/text";
import { getRestaurantContext } from "../../../../services/identity/context";
import { getDiscoveredGroups, refreshExtraPrintCatalog } from "../../../../services/kitchen-print/groups";
import { shouldPanelPrintViaKitchen } from "../../../../services/kitchen-print/jobs/via-kitchen";
import {
  areKitchenPrintersKnown,
  isUiEnabled,
  kitchenPrintersChanged,
  setUiEnabled,
} from "../../../../services/kitchen-print/printers";
import { takeBranchPrinters } from "../../../../services/printing/branch-settings";
import { onPrinterSettings } from "../../../../services/printing/settings-store";
import { createReceiptPrinter } from "../../../../services/printing/views/receipt-printer";
import { createRestaurantInfo } from "../../../../services/printing/views/restaurant";
import { createStatus } from "../../../../services/printing/views/status";
import { button } from "../../../../ui/controls/button";
import { switchBox } from "../../../../ui/controls/choices";
import { tabs } from "../../../../ui/controls/tabs";
import { guardEntry } from "../../../../ui/overlays/unsaved";
import type { OpenSettingsPage } from "../page";
import { createDevicePrinters } from "./devices";
import { createGroupCheck } from "./group-check";
import { createPreview } from "./preview";
import { createRoutes } from "./routes";
import "./page.css";

/**
 * Being constant, the list also gives the type of the open tab, so a tab added here widens that
 * type too.
 */
const TABS = [
  { value: "printers", label: "Printer Routes" },
  { value: "groups", label: "Group Check" },
] as const;

/** The kitchen's printers: which there are, what each of them prints, and on which hardware the counters reach them. */
export const printersPage: OpenSettingsPage = ({ redraw }) => {
  const status = createStatus(redraw);
  const routes = createRoutes(status, redraw);
  const groupCheck = createGroupCheck(status, redraw);
  const restaurant = createRestaurantInfo(status);
  const devices = createDevicePrinters(redraw);
  const receiptPrinter = createReceiptPrinter({ redraw, isPrintedInKitchen: shouldPanelPrintViaKitchen });
  const preview = createPreview(redraw);
  let tab: (typeof TABS)[number]["value"] = "printers";
  // Tells that a reading has ended, not that it succeeded. Until then the routes get undefined
  // instead of an empty list of groups.
  let isMenuRead = false;

  /** What was known before a failed reading stays. */
  async function loadGroups(force = false): Promise<boolean> {
    // Turns the outcome into true or false, so a failure is reported here once and loadGroups goes
    // on.
    const isRead = await refreshExtraPrintCatalog({ force }).then(
      () => true,
      (error) => {
        status.say(`The menu could not be read: ${messageOf(error)}`, "error");
        return false;
      },
    );
    isMenuRead = true;
    redraw();
    // Comes after the catalog was refreshed, because the group check looks up there whether its
    // chosen group still exists.
    await groupCheck.reload();
    return isRead;
  }
  // The catalog is read anew only after saving has finished. A failure of that second reading is
  // dropped without a message, as the saving itself is done.
  const save = async () => {
    await routes.save();
    // somebody may just have sent dishes to a new station
    await refreshExtraPrintCatalog({ force: true }).then(redraw, () => {});
  };
  const routeGroups = () => getDiscoveredGroups().filter(({ isNoExtra }) => !isNoExtra);
  const refresh = async () => {
    // Remembered before the wait, so the closing message fits the tab on which the button was
    // tapped, even if another is open by then.
    const isPrinters = tab === "printers";
    status.say(isPrinters ? "Refreshing groups from menu…" : "Refreshing menu groups…");
    // Stops after a failure, or the count of what was known before would replace the error in the
    // status line.
    if (!(await loadGroups(true))) return;
    routes.takeNews();
    const found = isPrinters
      ? `Found ${routeGroups().length} extra print group(s) in menu.`
      : `Found ${getDiscoveredGroups().length} group(s) in menu.`;
    status.say(found, "ok");
  };

  // One guard covers both places with unsaved input, so leaving asks about either of them.
  const unsaved = guardEntry(() => routes.isChanged() || devices.isChanged());
  // News about the kitchen's printers reaches the routes and the devices before the redraw, so
  // both are drawn from the same state.
  const endFollowing = kitchenPrintersChanged.listen(() => {
    routes.takeNews();
    devices.load();
    redraw();
  });
  // Gathers changes that come close together: each one cancels the waiting frame and asks for a
  // new one, so ten changes before the next frame cause one refresh and one redraw. Cancelling the
  // initial 0 does nothing.
  let nextFrame = 0;
  const endSettings = onPrinterSettings(() => {
    cancelAnimationFrame(nextFrame);
    nextFrame = requestAnimationFrame(() => {
      receiptPrinter.refresh();
      redraw();
    });
  });
  // These start after the listeners are in place, so a change that a reading brings about is
  // heard. None is awaited; a failure to take the branch's printers is only logged.
  void loadGroups();
  devices.load();
  receiptPrinter.load();
  takeBranchPrinters(getRestaurantContext().branch).catch((error) =>
    console.warn("[PRINTER] The branch's printers are those that were known:", messageOf(error)),
  );

  // Without content there is no card at all. The callback given along scrolls to the receipt
  // printer's section further down, found by its id, so the two ids must stay the same.
  const summary = () => {
    const content = receiptPrinter.summary(() =>
      document.getElementById("psReceiptPrinter")?.scrollIntoView(),
    );
    return content ? html`<div class="settings-card printers-summary">${content}</div>` : nothing;
  };

  return {
    mayLeave: unsaved.mayDiscard,
    end() {
      unsaved.end();
      endFollowing();
      endSettings();
    },
    // A function, so each redraw reads the current tab and state. Saving stays disabled until the
    // branch's printers are known. Gaps in the devices are shown only while the routes are saved.
    content:
      () => html`<div class="printers-beside">${preview()}<div id="kitchenPrintV2Embedded" class="printers">
      ${summary()}
      <section class="settings-card">
        <div class="printers-head">
          <h2>Kitchen routes</h2>
          <p>
            Branch-wide printer routes and print groups (shared with Zuriz Ivere). Save to cloud — Zuriz Ivere prints;
            Kitchen sends jobs here.
          </p>
          ${switchBox({
            label: "Per-printer buttons on order cards",
            checked: isUiEnabled(),
            onChange: (checked) =>
              status.say(
                setUiEnabled(checked)
                  ? "Per-printer buttons enabled on order cards."
                  : "Using single Print button on order cards.",
                "ok",
              ),
          })}
          ${button({
            label: "Save to Cloud",
            look: "main",
            onTap: () => void save(),
            ...(!areKitchenPrintersKnown() && { disabled: "The branch's printers could not be read yet." }),
          })}
        </div>
        ${restaurant()}
        ${tabs({
          label: "Kitchen routes",
          options: TABS,
          chosen: tab,
          onChoose(value) {
            tab = value;
            // what is typed and not saved stays
            routes.takeNews();
            redraw();
            void loadGroups();
          },
        })}
        ${
          !areKitchenPrintersKnown()
            ? html`<p class="printers-none">Reading the branch's printers…</p>`
            : tab === "printers"
              ? routes.view(isMenuRead ? routeGroups() : undefined, () => void refresh())
              : groupCheck.view(getDiscoveredGroups(), isMenuRead, () => void refresh())
        }
        ${status.view(routes.isSaved() ? devices.gaps(routeGroups().map(({ id }) => id)) : "")}
      </section>
      ${devices.view()} <section class="settings-card" id="psReceiptPrinter">${receiptPrinter.view()}</section>
    </div></div>`,
  };
};
