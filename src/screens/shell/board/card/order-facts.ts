import { type Cents, centsOf } from "../../../../base/money";
import { firstText, wordOf } from "../../../../base/text";
import { isOrderType } from "../../../../services/orders/rules/customer-info";
import { isEmptied, isGivenAway, moneyOf, overText } from "../../../../services/orders/rules/money/money";
import { PAID_FIELDS } from "../../../../services/orders/rules/money/tenders";
import {
  isKitchenDonePanelOrder,
  isOrderOutDeliveryOrder,
  isVoidedPanelOrder,
} from "../../../../services/orders/rules/order-kinds";
import { type OrderRow, sourceOf } from "../../../../services/orders/rules/order-row";
import { type Origin, originOf } from "../../../../services/orders/rules/origin";
import type { BoardTab } from "../view";

/** What a card says at a glance. */
export interface OrderFacts {
  /** Where the order comes from or how it leaves. */
  type: string;
  total: Cents;
  due: Cents;
  /** What has to be said of money that was taken and is not owed. */
  over: string;
  paid: "unpaid" | "partly-paid" | "paid" | "overpaid" | "free";
  /** Says more than the payment, and takes its place in the card's colour. */
  special?: "doordash" | "kitchen-done" | "replaced" | "cancelled" | "cancelled-delivery" | undefined;
  isCash: boolean;
}

export function factsOf(order: OrderRow, tab: BoardTab): OrderFacts {
  const money = moneyOf(order);
  const { total, due, state, isLocked } = money;
  const type = typeText(order);
  const isOpen = state === "unpaid" || (state === "free" && !isLocked);
  return {
    type,
    total,
    due,
    over: overText(money),
    paid:
      isGivenAway(money) || isEmptied(order)
        ? "free"
        : isOpen
          ? "unpaid"
          : state === "partly-paid" || state === "overpaid"
            ? state
            : "paid",
    special: state === "replaced" ? state : specialOf(order, type, tab),
    isCash: isCashOrder(order),
  };
}

function specialOf(order: OrderRow, type: string, tab: BoardTab): OrderFacts["special"] {
  if (isVoidedPanelOrder(order)) return isOrderOutDeliveryOrder(order) ? "cancelled-delivery" : "cancelled";
  // their guests have paid; what matters there is which bags stand ready
  if (tab === "delivery" && isKitchenDonePanelOrder(order)) return "kitchen-done";
  return type === "doordash" ? type : undefined;
}

function isCashOrder(order: OrderRow): boolean {
  const paid = PAID_FIELDS.filter((field) => centsOf(order[field]) > 0);
  return wordOf(order.paymentType) === "cash" || paid.join() === "cashPaid";
}

function typeText(order: OrderRow): string {
  const type = firstText(order.orderType, order.type, "walkin").toLowerCase();
  if (order.isRefundDisplayOnly) return "refund";
  if (`${sourceOf(order)} ${type}`.includes("doordash")) return "doordash";
  if (type.includes("pick")) return "pickup";
  if (type.includes("deliv")) return "delivery";
  // a kiosk's also when the counter has sent it on; for the other two it counts where the order came from
  if (isOrderType(type) && type !== "walkin" && type !== "online") return type;
  return ORIGIN_TYPES[originOf(order) ?? "counter"];
}

const ORIGIN_TYPES: Record<Origin, string> = {
  counter: "walkin",
  kiosk: "kiosk",
  platform: "walkin",
  website: "online",
};
