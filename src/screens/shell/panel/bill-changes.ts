import { createSignal } from "../../../base/signal";
import { findOrder, keepOrder } from "../../../services/counter/orders";
import { getDisplayNumber } from "../../../services/orders/rules/numbers";
import type { TodayOrderRow } from "../../../services/orders/today";
import { showToast } from "../../../ui/overlays/toast";

/**
 * Bills that the cloud is changing at this moment. Until it has answered nobody knows what they cost, so nobody is to
 * take money for them.
 */
const changing = new Map<string, string>();

/** Fires when a change of a bill begins or ends. */
export const billChanged = createSignal();

/** "Applying discount…", while that is under way for this order. */
export function changeOf({ screenKey }: TodayOrderRow): string | undefined {
  return changing.get(screenKey);
}

/** Shows the change on these orders until the work has ended. */
export async function whileBillChanges(
  orders: readonly TodayOrderRow[],
  text: string,
  work: () => Promise<void>,
): Promise<void> {
  const keys = orders.map(keep);
  for (const key of keys) changing.set(key, text);
  billChanged.emit();
  const takeAway = showToast(text, "info", { ttlMs: 2_000 });
  try {
    await work();
  } finally {
    takeAway();
    for (const key of keys) changing.delete(key);
    billChanged.emit();
  }
}

/** Only among today's orders the new bill shows at once; one of another day gets another place on the screen there. */
function keep(order: TodayOrderRow): string {
  const find = () => findOrder({ orderId: order.id }) ?? order;
  keepOrder(find());
  return find().screenKey;
}

/** How it ended, and for which orders: by then another one may be selected. */
export function tellOfBill(orders: readonly TodayOrderRow[], text: string, kind: "success" | "error"): void {
  const numbers = orders.map((order) => `#${getDisplayNumber(order)}`).join(", ");
  showToast(`${numbers}: ${text}`, kind, { ttlMs: kind === "error" ? 8_000 : 3_500 });
}
