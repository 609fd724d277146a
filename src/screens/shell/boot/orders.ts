import { loadForSure } from "../../../base/wait";
import { startCounter } from "../../../services/counter/start";
import type { RestaurantContext } from "../../../services/identity/context";
import { whyNoEdit } from "../../../services/orders/rules/edits/why-no-edit";
import type { OrderItem } from "../../../services/orders/rules/order-document";
import type { TodayOrderRow } from "../../../services/orders/today";
import { showToast } from "../../../ui/overlays/toast";
import { editOrder } from "../panel/hooks";
import { getSelectedOrder, selectionChanged } from "../selection";
import { keepSelection } from "./first-selection";
import { hearScreens } from "./messages";

/** The shell is a counter with a ledger, and with screens that take orders and money for it. It needs no page around it. */
export async function startOrders(context: RestaurantContext): Promise<void> {
  keepSelection();
  const work = await startCounter(context, {
    notices: document.body,
    selection: { getOrder: getSelectedOrder, changed: selectionChanged },
    editOrder: editFromWarning,
  });
  // nothing on the board waits for them, so they come after it
  const handles = loadForSure(() => import("./handles"));
  const ledger = loadForSure(() => import("./ledger"))
    .then(({ ShellLedger }) => ShellLedger.open(work.store))
    .catch((error) => {
      console.error("[BOOT] The ledger cannot be kept on this device:", error);
      return undefined;
    });
  hearScreens(work.store, ledger);
  const { publishHandles } = await handles;
  publishHandles(work, await ledger);
}

/** A warning can stand there until long after its order was cancelled. */
function editFromWarning(order: TodayOrderRow, added: readonly OrderItem[]): boolean {
  const why = whyNoEdit(order);
  if (why) showToast(why);
  else editOrder(order, added);
  return !why;
}
