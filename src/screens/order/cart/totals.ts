import {
  calculateCartTotalsFromCart,
  type OrderTerms,
  storedTotals,
} from "../../../services/orders/rules/totals";
import { getTaxRate } from "../../../services/orders/tax-rate";
import { cart, getState } from "../state";

/** What turns the lines into what the guest pays. */
export function orderTerms(): OrderTerms {
  const { discount, isTaxExempt, taxRate = getTaxRate() } = getState();
  return { ...(discount && { discount }), taxExempt: isTaxExempt, taxRate };
}

/** The sums as the order will keep them, in cents. */
export function cartTotals() {
  const { subtotalCents, taxCents, totalCents } = storedTotals(
    calculateCartTotalsFromCart(cart.lines, orderTerms()),
  );
  return { subtotalCents, taxCents, totalCents, afterDiscountCents: totalCents - taxCents };
}
