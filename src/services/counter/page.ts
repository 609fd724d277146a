import type { Signal } from "../../base/signal";
import type { OrderItem } from "../orders/rules/order-document";
import type { TodayOrderRow } from "../orders/today";

/** What a counter knows of the page around it. */
export interface CounterPage {
  /** Which order is selected there. */
  selection?: { getOrder: () => TodayOrderRow | undefined; changed: Signal<void> };
  /** Opens an order for editing, with dishes that are still to be added to it. */
  editOrder?: (order: TodayOrderRow, added: readonly OrderItem[]) => void;
}
