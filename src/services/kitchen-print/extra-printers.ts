import { html, type TemplateResult } from "lit-html";
import { checkBox } from "../../ui/controls/choices";
import { loadCustomRoutes } from "../printing/routes";
import { normalizeRouteContextId } from "../printing/rules/routes";
import { getKitchenPrinters } from "./printers";
import { groupsToPrint } from "./rules/print-groups";
import "./extra-printers.css";

/** A printer that also gets a ticket of a dish or an option, such as the bar's. */
export interface ExtraPrinter {
  id: string;
  name: string;
}

/** The kitchen's stations, what the menu names already, and the routes of older devices. */
export function listExtraPrinters(named: readonly string[]): ExtraPrinter[] {
  const custom = loadCustomRoutes();
  const groups = groupsToPrint(getKitchenPrinters(), named);
  return [...custom, ...groups.filter(({ id }) => !custom.some((route) => route.id === id))];
}

/** The part of a dish's form that names its extra printers. Chosen ones that this device does not know of stay. */
export function extraPrinters(
  printers: readonly ExtraPrinter[],
  chosen: readonly string[],
  onChange: (chosen: string[]) => void,
): TemplateResult {
  return html`<fieldset class="extra-printers">
    <legend>Extra Printers (Custom Routes)</legend>
    ${
      printers.length === 0
        ? html`<p class="ui-field-note">No custom routes found in Printer Setup.</p>`
        : html`<div>${printers.map((printer) => printerBox(printer, chosen, onChange))}</div>`
    }
    <p class="ui-field-note">When selected, this item prints as full item ticket to these extra routes.</p>
  </fieldset>`;
}

export function printerBox(
  { id, name }: ExtraPrinter,
  chosen: readonly string[],
  onChange: (chosen: string[]) => void,
): TemplateResult {
  // older menus name a route as people write it, such as "Bar Printer"
  const others = chosen.filter((other) => normalizeRouteContextId(other) !== id);
  return checkBox({
    label: name,
    checked: others.length < chosen.length,
    onChange: (isOn) => onChange(isOn ? [...chosen, id] : others),
  });
}
