import { serviceFeeCentsOf } from "../../../services/orders/rules/money/fees";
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

/** The sums as the order will keep them, in cents. Fees that came with a payment stay on it. */
export function cartTotals() {
  const { order } = getState().session;
  const feeCents = order ? serviceFeeCentsOf(order) : 0;
  const { subtotalCents, taxCents, totalCents } = storedTotals(
    calculateCartTotalsFromCart(cart.lines, orderTerms()),
  );
  const afterDiscountCents = totalCents - taxCents;
  return { subtotalCents, afterDiscountCents, taxCents, feeCents, totalCents: totalCents + feeCents };
}
