/*
 * Lists the custom printer routes for the menu's dishes and options, and lets staff pick some for
 * one option. The picker works on its own copy of the choice and hands it to onApply when Apply is
 * tapped; any other way out drops it.
 */
import { html } from "lit-html";
import { getRestaurantContext } from "../../../../services/identity/context";
import {
  type ExtraPrinter,
  listExtraPrinters,
  printerBox,
} from "../../../../services/kitchen-print/extra-printers";
import { followKitchenPrinters } from "../../../../services/kitchen-print/printers";
import { button } from "../../../../ui/controls/button";
import { openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { adminModeEnded } from "../state";
import { currentRecords } from "./menu";

// Runs once, when the module loads, for the branch of that moment.
followKitchenPrinters(getRestaurantContext().branch);

export function knownRoutes(): ExtraPrinter[] {
  const { items, customizations } = currentRecords();
  // An options value that is no array counts as none, so such a group cannot stop the list.
  const options = customizations.flatMap((group) => (Array.isArray(group.options) ? group.options : []));
  return listExtraPrinters([...items, ...options].flatMap(({ extraPrinterRoutes: routes }) => routes ?? []));
}

export function pickRoutes(before: readonly string[], onApply: (chosen: string[]) => void): void {
  const routes = knownRoutes();
  if (routes.length === 0) {
    showToast("No custom routes found. Add routes in Zuriz Ivere -> Printer Setup first.", "warning");
    return;
  }
  let chosen = [...before];
  const set = (next: string[]) => {
    chosen = next;
    modal.redraw();
  };
  // Cancel, Apply, dismissal and the end of Admin Mode come through here, so the listener goes
  // together with the modal.
  const close = () => {
    unlisten();
    modal.close();
  };
  const unlisten = adminModeEnded.listen(close);
  const modal = openModal({
    title: "Select printer routes for this option",
    onDismiss: close,
    // Clear empties the choice in the modal; Apply must still be tapped for it to count.
    content: () => html`<div class="menu-route-list">
        ${routes.map(({ id, name }) => printerBox({ id, name: `${name} (${id})` }, chosen, set))}
      </div>
      <div class="ui-modal-actions">
        ${button({ label: "Cancel", onTap: close })} ${button({ label: "Clear", onTap: () => set([]) })}
        ${button({
          label: "Apply",
          look: "main",
          onTap() {
            close();
            onApply(chosen);
          },
        })}
      </div>`,
  });
}
