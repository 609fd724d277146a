import type { Signal } from "../../base/signal";
import type { OrderItem } from "../orders/rules/order-document";
import type { TodayOrderRow } from "../orders/today";

/** What a counter knows of the page around it. */
export interface CounterPage {
  /** Where notices stand, above all that is on the page. */
  notices: HTMLElement;
  /** Which order is selected there: what concerns it is told first. */
  selection?: { getOrder: () => TodayOrderRow | undefined; changed: Signal<void> };
  /**
   * Opens an order for editing, with dishes that are still to be added to it. Answers false when it has said why it cannot now:
   * then the warning that asked for it stays.
   */
  editOrder?: (order: TodayOrderRow, added: readonly OrderItem[]) => unknown;
  /** The page sells by what the device has, at the device's own tax rate. */
  isLocalOnly?: boolean;
}
