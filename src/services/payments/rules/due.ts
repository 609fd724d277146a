import { type Cents, moneyText, toCents } from "../../../base/money";
import { feeBaseOf, serviceFeeCentsOf } from "../../orders/rules/money/fees";
import { moneyOf, moneyOfAll } from "../../orders/rules/money/money";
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
  /** The fees that this payment would add. */
  fees: AppliedServiceFee[];
}

/** Until somebody has chosen how to pay, no fee is owed but those on the order. */
export function dueOf(order: OrderDoc, tender: Tender | undefined, configured: ServiceFee[]): Due {
  return dueOfAll([order], tender, configured);
}

/** What an order and its tickets cost when they are paid together: the guest pays a fee once. */
export function dueOfAll(
  tickets: readonly OrderDoc[],
  tender: Tender | undefined,
  configured: ServiceFee[],
): Due {
  const { due, addonsDue, total, paid } = moneyOfAll(tickets);
  const owing = tickets.filter((ticket) => moneyOf(ticket).due > moneyOf(ticket).addonsDue);
  const isCharged = tickets.some((ticket) => serviceFeeCentsOf(ticket) > 0);
  const [first] = isCharged ? [] : owing;
  const fees =
    tender && first ? resolveServiceFeesListForOrder(first, tender, configured, feeBaseOf(owing)) : [];
  const added = fees.reduce((all, { amount }) => all + toCents(amount), 0);
  return { due: due + added, addonsDue, total: total + added, paid, fees };
}

/** For whoever has the guest's money in hand by then. Empty while it is what the guest was told, or nothing is due. */
export function newDueText(told: Cents, due: Cents): string {
  if (told <= 0 || due <= 0 || told === due) return "";
  return `This order was changed meanwhile: ${moneyText(due)} is due now, not ${moneyText(told)}.`;
}
