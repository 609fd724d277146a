import type { Cents } from "../../base/money";
import { moneyOf } from "./rules/money/money";
import { stateOf } from "./rules/state";
import type { TodayOrdersStore } from "./today";

/** What was paid or changed on orders that the cloud still has, and is gone, as an older copy of its data was put back. */
export interface LostChanges {
  payments: { orderId: string; cents: Cents }[];
  /** Orders without such a payment that cost something else before, or were cancelled. */
  changed: string[];
}

/** Notes how these orders stand here. The function given back answers what is no more of them by then. */
export function noteChanges(store: TodayOrdersStore, orderIds: readonly string[]): () => LostChanges {
  const look = (orderId: string) => {
    const order = store.find({ orderId });
    const { paid, total } = order ? moneyOf(order) : { paid: 0, total: 0 };
    return { paid, bill: order && `${stateOf(order)} ${total}` };
  };
  const before = orderIds.map((orderId) => ({ orderId, ...look(orderId) }));
  return () => {
    const payments = before
      .map(({ orderId, paid }) => ({ orderId, cents: paid - look(orderId).paid }))
      .filter(({ cents }) => cents > 0);
    const changed = before
      .filter(({ orderId, bill }) => bill !== undefined && bill !== look(orderId).bill)
      .map(({ orderId }) => orderId)
      .filter((id) => payments.every(({ orderId }) => orderId !== id));
    return { payments, changed };
  };
}
