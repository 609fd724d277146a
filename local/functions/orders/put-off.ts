import { moneyText } from "../../../src/base/money";
import { firstText } from "../../../src/base/text";
import { moneyOf } from "../../../src/services/orders/rules/money/money";
import { dayKeyIn, getDisplayNumber } from "../../../src/services/orders/rules/numbers";
import type { OrderDoc } from "../../../src/services/orders/rules/order-document";
import {
  getOrderDateMs,
  getOrderScheduledMs,
  startOfCooking,
} from "../../../src/services/orders/rules/order-row";
import { addLogEntry } from "../../access/security-log";
import type { Transaction } from "../../database/types";
import type { FunctionContext } from "../types";

/**
 * An order that nobody has paid counts on the day for which it is wanted. Once the kitchen has begun with it, another day
 * takes it out of today's figures, so the log says who has put it off. What this answers is noted with the order: a later
 * hour of the same day, for which the kitchen begins anew, would hide that it had begun.
 */
export function logPutOff(
  transaction: Transaction,
  order: OrderDoc,
  { later, branch, timeZone }: { later: number; branch: string; timeZone: string },
  { caller, now }: FunctionContext,
): Pick<OrderDoc, "hadBegun"> {
  if (!order.hadBegun && startOfCooking(order) > now()) return {};
  const dayOf = (time: number) => dayKeyIn(time, timeZone);
  const day = dayOf(later);
  const own = dayOf(getOrderScheduledMs(order) || getOrderDateMs(order));
  if (day <= own) return { hadBegun: true };
  const date = day.replace(/(\d{4})(..)/, "$1-$2-");
  addLogEntry(transaction, branch, {
    type: "order_put_off",
    approved: false,
    action: "edit",
    requestedPermissionKey: "",
    reason: `Order #${getDisplayNumber(order)} put off to ${date}: ${moneyText(moneyOf(order).total)}`,
    employeeId: "",
    employeeName: firstText(caller.email, caller.uid),
  });
  return { hadBegun: true };
}
