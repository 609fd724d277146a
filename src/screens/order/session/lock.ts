import { isOrderPaymentLockedForEdit } from "../../../services/orders/rules/payment-state";
import { getState } from "../state";

/** Why discount and tax cannot be changed; nothing when they can. */
export function lockedTerms(): string | undefined {
  const { order } = getState().session;
  if (!order || !isOrderPaymentLockedForEdit(order)) return undefined;
  return "This order is paid: its discount and tax stay as they are.";
}
