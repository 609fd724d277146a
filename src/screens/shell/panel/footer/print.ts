import type { TodayOrderRow } from "../../../../services/orders/today";
import { isOnAndroid } from "../../../../services/platform/android";
import { printByContext } from "../../../../services/printing/print";
import { showToast } from "../../../../ui/overlays/toast";

/** Prints the order's receipt on the counter's own printer. */
export async function printOrderReceipt(order: TodayOrderRow | undefined): Promise<void> {
  if (!order) {
    showToast("Please select an order first.");
    return;
  }
  const result = await printByContext(isOnAndroid() ? "panelapk" : "panel", order);
  if (result.success) showToast("Print job dispatched.", "success", { ttlMs: 2_200 });
  else showToast(result.help, "error", { ttlMs: 7_500 });
}
