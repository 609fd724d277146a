import { SECOND } from "../../../../base/time";
import { printCounterReceipt } from "../../../../services/kitchen-print/jobs/via-kitchen";
import { getDisplayNumber } from "../../../../services/orders/rules/numbers";
import type { TodayOrderRow } from "../../../../services/orders/today";
import { isOnAndroid } from "../../../../services/platform/android";
import { showToast } from "../../../../ui/overlays/toast";

/** A printer at work is faster. A print service that hangs takes half a minute to be given up. */
const SLOW_MS = 4 * SECOND;

/** Prints the order's receipt on the counter's own printer. */
export async function printOrderReceipt(order: TodayOrderRow | undefined): Promise<void> {
  if (!order) {
    showToast("Please select an order first.");
    return;
  }
  // by the time that a printer answers, another order may be selected
  const name = `Receipt of #${getDisplayNumber(order)}`;
  const slow = setTimeout(() => {
    showToast(`${name}: the printer has not answered yet.`, "info", { ttlMs: 7_500 });
  }, SLOW_MS);
  const result = await printCounterReceipt(isOnAndroid() ? "panelapk" : "panel", order).finally(() =>
    clearTimeout(slow),
  );
  if (result.isSent) showToast(`${name} was sent to the kitchen's printer.`, "success");
  else if (result.success) showToast("Print job dispatched.", "success", { ttlMs: 2_200 });
  else showToast(`${name}: ${result.help}`, "error", { ttlMs: 7_500 });
}
