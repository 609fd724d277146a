import { createTaxRateForm } from "../../../services/orders/views/tax-rate";
import type { OpenSection } from "./section";

/** What the branch adds to every order, on every till. */
export const taxSection: OpenSection = ({ redraw }) => {
  const { view, end } = createTaxRateForm(redraw);
  return { head: view, end };
};
