/*
 * Puts the tax rate form into a settings card; the form redraws through the page, and its `end`
 * becomes the section's own.
 */
import { html } from "lit-html";
import { createTaxRateForm } from "../../../../services/orders/views/tax-rate";
import type { OpenSettingsPage } from "../page";

/** What the branch adds to every order. */
export const taxSection: OpenSettingsPage = ({ redraw }) => {
  const { view, end } = createTaxRateForm(redraw);
  return {
    content: () => html`<section id="settingsTaxRateRow" class="settings-card">
      <h2>Tax Rate</h2>
      ${view()}
    </section>`,
    end,
  };
};
