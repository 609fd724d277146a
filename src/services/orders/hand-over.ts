import type { CustomerInfo } from "./rules/customer-info";
import type { OrderLine } from "./rules/items/line";
import type { OrderRow } from "./rules/order-row";
import type { OrderTerms } from "./rules/totals";

/** An order as a screen has taken it down. */
export interface TakenOrder {
  /** Names it for good: handed over again under the same key, it is still one order. */
  key: string;
  lines: readonly OrderLine[];
  /** The order's own note, beyond those among its lines. */
  note: string;
  customer: CustomerInfo;
  terms: OrderTerms;
  /** Milliseconds; nothing for an order that is made at once. */
  readyAt?: number | undefined;
  viewId: string;
}

export interface HandedOver {
  /** As the board shows it from now on. */
  order: OrderRow;
  /** The draft that is paid while the cloud still creates its order. */
  draftId?: string;
}

/**
 * Makes an order safe on the device, from where it finds its way to the cloud. `checkout` is paid next, `kitchen` goes
 * to the kitchen unpaid. Fails with a sentence for the cashier when the device could not store it: then it is not taken.
 */
export function handOver(_order: TakenOrder, _way: "checkout" | "kitchen"): HandedOver {
  throw new Error("Orders can not be handed over yet.");
}
