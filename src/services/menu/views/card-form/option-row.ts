/*
 * Draws one option of a choice as a row of inputs, and hands each change to the caller's
 * callbacks, which know the whole list. The kitchen's fields appear only when the caller passes
 * its tools.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { button } from "../../../../ui/controls/button";
import { sign } from "../../../../ui/signs";
import type { OptionRow } from "../../rules/editing/group-form";
import { typedIn } from "../../rules/editing/item-form";

/** An option of a choice, as a row of its form. */

export interface KitchenTools {
  /** Asks on which other printers it comes out. */
  pickRoutes(routes: readonly string[], onPick: (routes: string[]) => void): void;
}

interface Row {
  /**
   * Concerns the price: that input alone is marked invalid, while the text stands below the row.
   */
  error: string | undefined;
  kitchen: KitchenTools | undefined;
  /**
   * Takes changes to this row only; the caller merges them into its list.
   */
  set(patch: Partial<OptionRow>): void;
  /** It is the default, or no longer. */
  choose(): void;
  remove(): void;
}

type RowText = "label" | "price" | "prep" | "printToKitchen" | "printToKitchenSecondLanguage";

export function optionRow(row: OptionRow, { error, kitchen, set, choose, remove }: Row): TemplateResult {
  // The name serves as the class, the key in the row and the key of the patch.
  const input = (name: RowText, placeholder: string) => html`<div class="ui-input ${name}">
    <input
      type="text"
      class=${name === "price" ? "ui-input-number ui-number" : ""}
      inputmode=${name === "price" ? "decimal" : nothing}
      autocomplete="off"
      placeholder=${placeholder}
      aria-label=${placeholder}
      aria-invalid=${name === "price" && error ? "true" : nothing}
      .value=${live(row[name])}
      @input=${(event: Event) => set(typedIn(row, name, (event.target as HTMLInputElement).value))}
    />
  </div>`;
  // The radio listens to click because a second click on a chosen one fires no change event, and
  // that click has to clear the default. The browser leaves the dot on then, so live is needed to
  // take it off.
  return html`<div class="choice-option-row" role="group" aria-label=${row.label || "New option"}>
    ${input("label", "Option label")} ${input("price", "Price")}
    <label class="ui-check"><input type="radio" class="ui-dot" name="choice-option-default" .checked=${live(row.isDefault)} @click=${choose} />Default</label>
    <button type="button" class="choice-option-remove" title="Remove option" aria-label="Remove option: ${row.label}" @click=${remove}>${sign("cross")}</button>
    ${kitchen ? kitchenFields(kitchen) : nothing}
    ${error ? html`<p class="ui-field-note ui-field-error">${error}</p>` : nothing}
  </div>`;

  function kitchenFields({ pickRoutes }: KitchenTools) {
    // Two routes give "Printer (2)"; none gives plain "Printer".
    const { length } = row.routes;
    return html`${input("prep", "Prep")} ${input("printToKitchen", "Kitchen Text")}
    ${input("printToKitchenSecondLanguage", "Kitchen Text 2nd (print only)")}
    ${button({
      label: length > 0 ? `Printer (${length})` : "Printer",
      title: length > 0 ? `Selected ${length} custom printer route(s)` : "Select custom printer routes",
      onTap: () => pickRoutes(row.routes, (routes) => set({ routes })),
    })}`;
  }
}
