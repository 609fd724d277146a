import { html, type TemplateResult } from "lit-html";
import { getRestaurantContext } from "../../../../services/identity/context";
import { followKitchenPrinters, getKitchenPrinters } from "../../../../services/kitchen-print/printers";
import { groupsToPrint } from "../../../../services/kitchen-print/rules/print-groups";
import { loadCustomRoutes } from "../../../../services/printing/routes";
import { normalizeRouteContextId } from "../../../../services/printing/rules/routes";
import { button } from "../../../../ui/controls/button";
import { checkBox } from "../../../../ui/controls/choices";
import { openModal } from "../../../../ui/overlays/modal";
import { showToast } from "../../../../ui/overlays/toast";
import { adminModeEnded } from "../state";
import { currentRecords } from "./menu";

/**
 * The printers that also get a ticket of a dish or an option, such as the bar's. What this device does not know of stays as it
 * is, unless somebody clears all.
 */

followKitchenPrinters(getRestaurantContext().branch);

/** The kitchen's stations, what the menu names already, and the routes of older devices. */
export function knownRoutes(): { id: string; name: string }[] {
  const { items, customizations } = currentRecords();
  const options = customizations.flatMap((group) => (Array.isArray(group.options) ? group.options : []));
  const named = [...items, ...options].flatMap(({ extraPrinterRoutes: routes }) => routes ?? []);
  const custom = loadCustomRoutes();
  const groups = groupsToPrint(getKitchenPrinters(), named);
  return [...custom, ...groups.filter(({ id }) => !custom.some((route) => route.id === id))];
}

export function routeBoxes(chosen: readonly string[], onChange: (chosen: string[]) => void): TemplateResult {
  const routes = knownRoutes();
  if (routes.length === 0) return html`<p class="ui-field-note">No custom routes found in Printer Setup.</p>`;
  return html`<div class="menu-routes">
    ${routes.map(({ id, name }) =>
      checkBox({
        label: name,
        checked: chosen.some(isRoute(id)),
        onChange: (isOn) => onChange(toggled(chosen, id, isOn)),
      }),
    )}
  </div>`;
}

/** Older menus name a route as people write it, such as "Bar Printer". */
const isRoute = (id: string) => (chosen: string) => normalizeRouteContextId(chosen) === id;

const toggled = (chosen: readonly string[], id: string, isOn: boolean) =>
  isOn ? [...chosen, id] : chosen.filter((other) => !isRoute(id)(other));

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
  const close = () => {
    unlisten();
    modal.close();
  };
  const unlisten = adminModeEnded.listen(close);
  const modal = openModal({
    title: "Select printer routes for this option",
    onDismiss: close,
    content: () => html`<div class="menu-route-list">
        ${routes.map(({ id, name }) =>
          checkBox({
            label: `${name} (${id})`,
            checked: chosen.some(isRoute(id)),
            onChange: (isOn) => set(toggled(chosen, id, isOn)),
          }),
        )}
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
