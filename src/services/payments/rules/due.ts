import { type Cents, toCents } from "../../../base/money";
import { moneyOf } from "../../orders/rules/money/money";
import type { AppliedServiceFee, OrderDoc, Tender } from "../../orders/rules/order-document";
import { resolveServiceFeesListForOrder, type ServiceFee } from "./service-fees";

/** What an order costs when it is paid this way: a payment brings the branch's fees along. */
export interface Due {
  /** All that is still owed, additions and fees included. */
  due: Cents;
  /** The part for what was added later and is paid apart. */
  addonsDue: Cents;
  total: Cents;
  paid: Cents;
  /** Those that this payment would add. */
  fees: AppliedServiceFee[];
}

/** Until somebody has chosen how to pay, no fee is owed but those on the order. */
export function dueOf(order: OrderDoc, tender: Tender | undefined, configured: ServiceFee[]): Due {
  const { due, addonsDue, total, paid } = moneyOf(order);
  const isOwing = due > addonsDue;
  const fees = tender && isOwing ? resolveServiceFeesListForOrder(order, tender, configured) : [];
  const added = fees.reduce((sum, { amount }) => sum + toCents(amount), 0);
  return { due: due + added, addonsDue, total: total + added, paid, fees };
}
