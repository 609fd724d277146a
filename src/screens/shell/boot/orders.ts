import { startCounter } from "../../../services/counter/start";
import type { RestaurantContext } from "../../../services/identity/context";
import { editOrder } from "../panel/hooks";
import { getSelectedOrder, selectionChanged } from "../selection";
import { keepSelection } from "./first-selection";
import { publishHandles } from "./handles";
import { ShellLedger } from "./ledger";
import { hearScreens } from "./messages";

/** The shell is a counter with a ledger, and with screens that take orders and money for it. It needs no page around it. */
export async function startOrders(context: RestaurantContext): Promise<void> {
  keepSelection();
  const work = await startCounter(context, {
    notices: document.body,
    selection: { getOrder: getSelectedOrder, changed: selectionChanged },
    editOrder,
  });
  const ledger = ShellLedger.open(work.store).catch((error) => {
    console.error("[BOOT] The ledger cannot be kept on this device:", error);
    return undefined;
  });
  hearScreens(work.store, ledger);
  publishHandles(work, await ledger);
}
