import { type Cents, centsOf } from "../../../../base/money";
import { moneyOf, type OrderMoney } from "../money/money";
import { eachWay, NO_MONEY, paymentEntriesOf, recordsOf, type Way, type Ways, wayOf } from "../money/taken";
import type { OrderDoc } from "../order-document";
import { isOrderOutDeliveryOrder } from "../order-kinds";
import { type SaleKind, saleKindOf } from "./kinds";

/** An order as the figures of a day see it. */
export interface Sale<Order extends OrderDoc = OrderDoc> {
  order: Order;
  money: OrderMoney;
  kind: SaleKind;
  /** A delivery platform has sold it, and settles it by itself. */
  isPlatform: boolean;
  /** Less refunds, whether or not somebody has paid. */
  dishes: Cents;
  takings: Takings;
}

/**
 * What an order brings to the figures: 0 where it does not count. Shares keep their fractions until they are shown. By each
 * way what was taken less given back; "other" has no figure of its own.
 */
interface Takings extends Ways {
  /** What was paid, at most what the order costs. */
  gross: Cents;
  subtotal: Cents;
  tax: Cents;
  discount: Cents;
  tips: Cents;
  /** Taken beyond what was sold. */
  over: Cents;
  refunded: Record<"total" | "count" | Way, number>;
}

/** What a delivery platform pays out of each sale. */
export const PLATFORM_SHARE = 0.65;

/** Fields of older refunds. */
interface RefundMarks {
  originalTotalBeforeRefund?: number;
  originalTotal?: number;
  refundAmount?: number;
  refund_amount?: number;
  refund_method?: string;
}

/** Sales and no-shows for which money was taken, and refunds. */
export function isCounted({ kind, money }: Pick<Sale, "kind" | "money">): boolean {
  return kind === "refund" || ((kind === "sale" || kind === "no-show") && money.paid > 0);
}

export function saleOf<Order extends OrderDoc>(order: Order): Sale<Order> {
  const kind = saleKindOf(order);
  const money = moneyBeforeRefund(order);
  const isPlatform = isOrderOutDeliveryOrder(order);
  if (kind === "refund") {
    const takings = refundOf(order);
    return { order, money, kind, isPlatform, dishes: takings.subtotal, takings };
  }
  const dishes = dishesOf(money) - money.refunded.subtotal;
  const takings = isCounted({ kind, money }) ? takingsOf(order, money) : NOTHING;
  return { order, money, kind, isPlatform, dishes, takings };
}

/** A refund once set the total of its order to 0. */
function moneyBeforeRefund(order: OrderDoc & RefundMarks): OrderMoney {
  const money = moneyOf(order);
  const before = centsOf(order.originalTotalBeforeRefund) || centsOf(order.originalTotal);
  if (money.total !== 0 || before === 0) return money;
  return moneyOf({ ...order, total: before / 100, totalCents: before });
}

/** Before the discount. Some writers store no sum of the dishes. */
function dishesOf({ subtotal, total, tax, fees, discount }: OrderMoney): Cents {
  return subtotal || total - tax - fees + discount;
}

/** Of a part payment dishes, tax and discount count with their share. */
function takingsOf({ items }: OrderDoc, money: OrderMoney): Takings {
  const { total, paid, refunded, tips, tax, discount } = money;
  const gross = Math.min(paid, total);
  const share = total > 0 ? gross / total : 1;
  const count = recordsOf(items).reduce((sum, item) => sum + recordsOf(item.refunds).length, 0);
  return {
    gross,
    tips,
    over: paid - gross,
    discount: discount * share,
    subtotal: dishesOf(money) * share - refunded.subtotal,
    tax: tax * share - refunded.tax,
    ...eachWay((way) => money[way] - refunded[way]),
    refunded: { ...refunded, count },
  };
}

/** Below 0, whichever sign its ticket was stored with. */
function refundOf(order: OrderDoc & RefundMarks): Takings {
  const [subtotal, storedTax, total] = [order.subtotal, order.tax, order.total].map((amount) =>
    Math.abs(centsOf(amount)),
  ) as [Cents, Cents, Cents];
  const tax = storedTax || (order.taxExempt ? 0 : (subtotal * (order.taxRate ?? 0)) / 100);
  const [payment] = paymentEntriesOf(order);
  const said = order.refundMethod || order.refund_method || payment?.method || payment?.type;
  const amount = Math.abs(centsOf(order.refundAmount ?? order.refund_amount)) || total;
  const back = { ...NO_MONEY, other: total - amount };
  back[wayOf(said || order.paymentType)] += amount;
  return {
    ...NOTHING,
    subtotal: -(subtotal || total - tax),
    tax: -tax,
    ...eachWay((way) => -back[way]),
    refunded: { ...back, total, count: 0 },
  };
}

const NOTHING: Takings = {
  ...NO_MONEY,
  gross: 0,
  subtotal: 0,
  tax: 0,
  discount: 0,
  tips: 0,
  over: 0,
  refunded: { ...NO_MONEY, total: 0, count: 0 },
};
