import { moneyText } from "../../base/money";
import { getDisplayNumber } from "../orders/rules/numbers";
import type { OrderRow } from "../orders/rules/order-row";
import { dueOf } from "./rules/due";
import type { ServiceFee } from "./rules/service-fees";

/**
 * What a guest reads who is to pay at the counter, as his number goes with the screen. By the amount he notices when it
 * became another guest's after an outage.
 */
export function payAtCounterText(order: OrderRow, fees: ServiceFee[]): string {
  const number = getDisplayNumber(order).replace(/^#/, "");
  return `To pay ${moneyText(dueOf(order, "cash", fees).due)} in cash, say #${number} at the counter. The kitchen begins once you have paid.`;
}
