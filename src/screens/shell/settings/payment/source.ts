/*
 * Shows which source of orders is in use and switches this device to the other one. A switch
 * passes the PIN, then the check that the page may be loaded, then the storing of the choice, and
 * ends with a reload. The source is worked out again at each drawing, and the button offers the
 * opposite.
 */
import { html } from "lit-html";
import { delay } from "../../../../base/wait";
import { findRestaurantContext } from "../../../../services/identity/context";
import { psRequirePin } from "../../../../services/permissions/shell-gate";
import { mayLoadPage } from "../../../../services/platform/served";
import { button } from "../../../../ui/controls/button";
import { showToast } from "../../../../ui/overlays/toast";
import {
  chooseOrderSource,
  getEventStoreReadMode,
  isBranchAllowed,
  isEventStoreCanaryMatch,
  shouldUseEventStoreRows,
} from "../../boot/read-mode";
import type { OpenSettingsPage } from "../page";

/** With NEW the board also counts card payments that the ledger hears of first. OLD is for when that goes wrong. */
export const sourceSection: OpenSettingsPage = ({ redraw }) => {
  let hint = "";
  const choose = async (source: "NEW" | "OLD") => {
    const note = { reason: `Switch Order Source to ${source}`, action: "eventStoreOrderSource" };
    // Both must pass before anything is stored, because the switch ends in a reload; a refusal of
    // either changes nothing.
    if (!(await psRequirePin("changeService", note)) || !(await mayLoadPage())) return;
    const isStored = chooseOrderSource(source);
    hint = isStored
      ? `Switching to ${source}...`
      : "❌ This device's storage is full, so nothing was switched.";
    redraw();
    if (!isStored) return;
    showToast(`Order source switched to ${source}. Reloading...`, "info", { ttlMs: 1_800 });
    // Leaves the hint and the toast on screen for a moment before the reload wipes them.
    await delay(280);
    location.reload();
  };
  return {
    content() {
      const source = shouldUseEventStoreRows() ? "NEW" : "OLD";
      const other = source === "NEW" ? "OLD" : "NEW";
      // The parts behind the current source, joined with " | ". They give way to `hint` as soon as
      // that has text.
      const state = [
        `Current: ${source}`,
        `mode=${getEventStoreReadMode()}`,
        `canary=${isEventStoreCanaryMatch() ? "yes" : "no"}`,
        `branchAllow=${isBranchAllowed() ? "yes" : "no"}`,
        `branch=${findRestaurantContext()?.branch.toLowerCase() || "unknown"}`,
      ];
      return html`<section id="settingsOrderSourceRow" class="settings-card">
        <h2>Order Source (OLD / NEW)</h2>
        <div class="settings-actions">
          ${button({ label: `Switch to ${other}`, onTap: () => void choose(other) })}
          <p class="settings-hint" role="status">${hint || state.join(" | ")}</p>
        </div>
      </section>`;
    },
  };
};
